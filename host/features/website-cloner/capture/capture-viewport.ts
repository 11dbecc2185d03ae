/*
 * Opens one hidden page in one size and turns it into a record: it loads the address, scrolls and
 * hides overlays, takes the first screen, reads the page, and then takes the whole page. The steps
 * share one record and depend on their order, as the last one cuts the sections that the reading
 * found. Each step has its own time limit inside a limit for the whole visit. A failed step
 * becomes a flag, a visit that runs out of time becomes an almost empty record, and an abort from
 * outside is thrown.
 */
import type { HiddenPage, HiddenPages } from "../../../../shared/system/hidden-pages.ts";
import { errorMessage } from "../../../../shared/text/error-message.ts";
import { isSameSite } from "../evidence/approved-target.ts";
import { isLikelyBlankScreenshot } from "./blank-picture.ts";
import type { WebsiteClonerViewportCapture as Capture, WebsiteClonerViewport } from "./capture-records.ts";
import { wallFlagOf } from "./crawlability.ts";
import { describePageAssets } from "./page-assets.ts";
import { base64Of, captureWholePage, cropSections } from "./page-pictures.ts";
import { OverlayReport, PageReport, pageCall, renderedMarkup } from "./page-report.ts";
import { nameSections } from "./sections.ts";
import type { SiteReach } from "./site-reach.ts";
import * as timed from "./timed-page.ts";

export const VIEWPORTS = {
  desktop: { width: 1440, height: 1100 },
  tablet: { width: 768, height: 1024 },
  mobile: { width: 390, height: 844 },
} satisfies Record<WebsiteClonerViewport, unknown>;

/**
 * The first limit spans a whole visit, opening the page included, and the others bound one step
 * each. Slow steps can therefore use up the 140 seconds though none of them passes its own limit.
 * The picture limit also bounds measuring the page, and the download of all assets together.
 */
export const CAPTURE_LIMITS = { viewportMs: 140_000, loadMs: 45_000, scriptMs: 30_000, pictureMs: 20_000 };

export interface CaptureTools {
  hiddenPages: HiddenPages;
  reach: SiteReach;
  limits: typeof CAPTURE_LIMITS;
  signal: AbortSignal;
  log(message: string): void;
}

export async function captureWebsiteClonerViewportWithTimeout(
  tools: CaptureTools,
  url: string,
  viewport: WebsiteClonerViewport,
  expectedFinalUrl: string,
): Promise<Capture> {
  const { viewportMs } = tools.limits;
  const message = timed.timedOut(`Website Cloner ${viewport} browser evidence`, viewportMs);
  const limit = AbortSignal.timeout(viewportMs);
  try {
    const signal = AbortSignal.any([tools.signal, limit]);
    return await captureWebsiteClonerViewport({ ...tools, signal }, url, viewport, expectedFinalUrl);
  } catch (error) {
    // Only this visit's own time limit becomes a record. If the caller has aborted, the error is
    // thrown even when the limit has passed too, so a cancelled capture never looks like a slow
    // site.
    if (tools.signal.aborted || !limit.aborted) throw error;
    tools.log(message);
    return websiteClonerViewportTimeoutCapture(url, viewport, message);
  }
}

function websiteClonerViewportTimeoutCapture(url: string, viewport: WebsiteClonerViewport, error: string): Capture {
  // What the visit had gathered is dropped. With no text, sections or assets, and a flag that the
  // crawlability check doesn't look for, this record neither helps nor refuses the other sizes.
  return { ...emptyCapture(url, viewport), qualityFlags: ["screenshot-unavailable"], error };
}

function emptyCapture(finalUrl: string, viewport: WebsiteClonerViewport): Capture {
  const { width, height } = VIEWPORTS[viewport];
  return {
    viewport,
    finalUrl,
    screenshotBase64: null,
    renderedText: null,
    renderedDom: null,
    computedStyles: [],
    assets: [],
    assetDetails: [],
    assetContents: [],
    links: [],
    xhrSummary: null,
    sectionCandidates: [],
    overlayDetections: [],
    qualityFlags: [],
    pageMetrics: { scrollHeight: 0, viewportWidth: width, viewportHeight: height },
  };
}

/** The signal closes the page, which makes whatever waits for it fail. */
async function captureWebsiteClonerViewport(
  tools: CaptureTools,
  url: string,
  viewport: WebsiteClonerViewport,
  expectedFinalUrl: string,
): Promise<Capture> {
  const { reach, signal } = tools;
  // Opening stands before the try, since a page that failed to open can't be closed.
  const page = await tools.hiddenPages.open({ ...VIEWPORTS[viewport], ...reach, signal });
  try {
    const visit = new Visit(page, tools, emptyCapture(url, viewport));
    return await visit.run(url, expectedFinalUrl);
  } finally {
    await page.close();
  }
}

/** Fills the record step by step. A step that fails leaves a flag, and the others still tell what they can. */
class Visit {
  readonly #page: HiddenPage;
  readonly #tools: CaptureTools;
  readonly #capture: Capture;

  constructor(page: HiddenPage, tools: CaptureTools, capture: Capture) {
    this.#page = page;
    this.#tools = tools;
    this.#capture = capture;
  }

  async run(url: string, expectedFinalUrl: string): Promise<Capture> {
    const capture = this.#capture;
    if (!(await this.#load(url))) return capture;
    await this.#attempt("scroll-failed", () => this.#prepare());
    await this.#attempt("screenshot-unavailable", () => this.#captureFirstScreen());
    await this.#attempt("dom-extraction-failed", () => this.#read());
    // The reading must come first, because it supplies the sections to crop and replaces the list
    // of candidates. If it failed, the list is empty and the whole page is still captured, without
    // crops.
    if (capture.screenshotBase64) await this.#attempt("screenshot-truncated", () => this.#captureWholePage());
    // The address is taken after the steps, so a redirect by a script during the visit shows as
    // well. After a refused load the record keeps the requested address.
    capture.finalUrl = this.#page.address;
    if (!isSameSite(capture.finalUrl, expectedFinalUrl)) {
      capture.qualityFlags.push(`final-url-mismatch:${URL.parse(capture.finalUrl)?.hostname ?? ""}`);
    }
    return capture;
  }

  /** Returns false if there is no page to look at. */
  async #load(url: string): Promise<boolean> {
    try {
      await timed.loadUrlWithTimeout(this.#page, url, this.#tools.limits.loadMs);
    } catch (error) {
      const message = errorMessage(error);
      // One tracker that never answers keeps a complete page loading.
      if (error instanceof timed.PageTimeoutError && this.#page.address !== "about:blank") return true;
      // An error status without a page of its own, or a demand for a password.
      const flag = /ERR_HTTP_RESPONSE_CODE/.test(message) ? "error" : /AUTH/.test(message) && "login";
      // A failure that is no sign of a wall leaves the visit, a timeout still at about:blank
      // included. The caller then aborts the other sizes with this error.
      if (!flag) throw error;
      Object.assign(this.#capture, { qualityFlags: [flag, "screenshot-unavailable"], error: message });
      return false;
    }
    return true;
  }

  async #attempt(failureFlag: string, step: () => Promise<void>): Promise<void> {
    try {
      await step();
    } catch (error) {
      // An abort closes the page, and so makes the running step fail. Throwing here keeps that
      // from being flagged as the step's own failure, and stops the steps that would follow.
      this.#tools.signal.throwIfAborted();
      this.#capture.qualityFlags.push(failureFlag);
      // Flags add up, but only the first error is kept, as later ones often follow from it.
      this.#capture.error ??= errorMessage(error);
    }
  }

  async #call(...call: Parameters<typeof pageCall>): Promise<unknown> {
    const label = `Website Cloner ${this.#capture.viewport} page script`;
    return timed.runScriptWithTimeout(this.#page, await pageCall(...call), this.#tools.limits.scriptMs, label);
  }

  #picture(area?: Parameters<HiddenPage["capture"]>[0]) {
    const label = `Website Cloner ${this.#capture.viewport} screenshot`;
    return timed.capturePageWithTimeout(this.#page, this.#tools.limits.pictureMs, label, area);
  }

  async #prepare(): Promise<void> {
    // Both calls run under one flag. If scrolling fails, the overlays are not hidden either, and
    // the list of them stays empty.
    await this.#call("prepare-page", "scrollThrough");
    const overlays = OverlayReport.parse(await this.#call("prepare-page", "hideOverlays"));
    this.#capture.overlayDetections = overlays.map(({ kind, percent }) => `${kind} covers ${percent}% viewport`);
  }

  async #captureFirstScreen(): Promise<void> {
    const { image, qualityFlags } = await timed.captureAfterBestEffortScrollReset({
      reset: () => this.#call("prepare-page", "returnToTop"),
      capture: () => this.#picture(),
      onResetWarning: this.#tools.log,
      warningFlag: "scroll-reset-failed",
    });
    // A blank picture is still stored. Its flag alone makes the crawlability check refuse the
    // site, even if the other sizes look fine.
    if (await isLikelyBlankScreenshot(image)) qualityFlags.push("blank-screenshot");
    this.#capture.screenshotBase64 = base64Of(image.png);
    this.#capture.qualityFlags.push(...qualityFlags);
  }

  async #read(): Promise<void> {
    const capture = this.#capture;
    const report = PageReport.parse(await this.#call("read-page", "readPage"));
    const sectionCandidates = nameSections(report, capture.pageMetrics.viewportHeight);
    const wall = wallFlagOf(report);
    // The values are all worked out before the first one is assigned, so an error above or in here
    // leaves the record as it was. The flag of a wall goes in front of the flags that earlier
    // steps left.
    Object.assign(capture, {
      renderedText: report.text,
      renderedDom: renderedMarkup(report),
      computedStyles: report.styles,
      fonts: report.fonts.flatMap(({ source, family, weight = "", style = "", unicodeRange = "" }) =>
        family ? { source, family, weight, style, unicodeRange } : [],
      ),
      links: report.links,
      // A query may hold a visitor's token.
      xhrSummary: report.requests.map((address) => address.replace(/[?#].*/s, "")).join(", ") || null,
      sectionCandidates,
      ...describePageAssets(report.assets, sectionCandidates),
      qualityFlags: [...(wall ? [wall] : []), ...capture.qualityFlags],
    } satisfies Partial<Capture>);
  }

  async #captureWholePage(): Promise<void> {
    const capture = this.#capture;
    const { pageMetrics, sectionCandidates } = capture;
    const { pictureMs } = this.#tools.limits;
    const size = await timed.withinLimit(this.#page.contentSize(), pictureMs, timed.timedOut("Measuring", pictureMs));
    // A page shorter than the screen counts as one screen: a mobile page of 600 pixels is captured
    // 844 high.
    pageMetrics.scrollHeight = Math.max(Math.round(size.height), pageMetrics.viewportHeight);
    const whole = await captureWholePage(
      (area) => this.#picture(area),
      pageMetrics.viewportWidth,
      pageMetrics.scrollHeight,
    );
    capture.fullPageScreenshotBase64 = base64Of(whole.png);
    // The same flag stands for a page higher than 128,000 pixels and for this step failing, so it
    // doesn't tell whether a picture of the whole page exists.
    if (whole.isTruncated) capture.qualityFlags.push("screenshot-truncated");
    // The project keeps one picture of each section.
    if (capture.viewport !== "desktop") return;
    const crops = await cropSections(whole, sectionCandidates);
    // The crops come in the order of the sections, so the index pairs them. A section outside the
    // picture gets undefined.
    capture.sectionCandidates = sectionCandidates.map((section, index) => ({
      ...section,
      screenshotBase64: crops[index],
    }));
  }
}
