/*
 * Visits one address in desktop, tablet and mobile size at the same time, judges from the three
 * records whether the site itself was seen, and only then downloads its pictures. The visits share
 * one abort signal, so the first visit that throws ends the others. Judging comes before
 * downloading, so a wall or an empty page costs no asset requests.
 */
import type { HiddenPages } from "../../../../shared/system/hidden-pages.ts";
import type { WebPolicy } from "../../../providers/web/native/web-target-policy.ts";
import type { WebsiteClonerEvidenceCapture, WebsiteClonerViewport } from "./capture-records.ts";
import { CAPTURE_LIMITS, captureWebsiteClonerViewportWithTimeout, VIEWPORTS } from "./capture-viewport.ts";
import { evaluateWebsiteClonerCrawlability } from "./crawlability.ts";
import { fetchAssets } from "./fetch-assets.ts";
import { reachOf } from "./site-reach.ts";

export interface CaptureRequest {
  url: string;
  expectedFinalUrl?: string;
  hiddenPages: HiddenPages;
  webPolicy?: WebPolicy;
  signal?: AbortSignal;
  limits?: Partial<typeof CAPTURE_LIMITS>;
  log?(message: string): void;
}

/** Looks at a page in three sizes at once. However it ends, no hidden page is left. */
export async function captureWebsiteClonerEvidence(request: CaptureRequest): Promise<WebsiteClonerEvidenceCapture> {
  const { url, expectedFinalUrl = url, hiddenPages, log = () => {} } = request;
  const failure = new AbortController();
  const signal = AbortSignal.any([failure.signal, ...(request.signal ? [request.signal] : [])]);
  const limits = { ...CAPTURE_LIMITS, ...request.limits };
  const tools = { hiddenPages, reach: await reachOf(url, request.webPolicy), limits, signal, log };

  const visits = (Object.keys(VIEWPORTS) as WebsiteClonerViewport[]).map((viewport) =>
    captureWebsiteClonerViewportWithTimeout(tools, url, viewport, expectedFinalUrl),
  );
  // Catching each failure makes this wait last until all three visits have settled and closed
  // their pages; a bare Promise.all would go on at the first error. Only the first abort sets the
  // reason, which the next line throws.
  await Promise.all(visits.map((visit) => visit.catch((error) => failure.abort(error))));
  signal.throwIfAborted();
  const captures = await Promise.all(visits);

  const assets = new Set(captures.flatMap((capture) => capture.assets));
  // Text and sections count by the best size, but a flag from a single size is enough to refuse.
  // Texts of 0, 900 and 700 characters are judged as 900.
  const crawlability = evaluateWebsiteClonerCrawlability({
    assetCount: assets.size,
    sectionCount: Math.max(...captures.map(({ sectionCandidates }) => sectionCandidates.length)),
    qualityFlags: captures.flatMap(({ qualityFlags }) => qualityFlags),
    renderedTextLength: Math.max(...captures.map(({ renderedText }) => renderedText?.length ?? 0)),
  });
  if (!crawlability.ok) return { captures, crawlability };

  const drawnInPage = new Set(captures.flatMap(({ assetContents }) => assetContents.map(({ source }) => source)));
  for (const content of await fetchAssets(
    tools,
    [...assets].filter((source) => !drawnInPage.has(source)),
    url,
  )) {
    // A record is found for certain, as the sources come from these same lists. The first record
    // that lists a source holds its bytes, and the others only its address.
    captures.find((capture) => capture.assets.includes(content.source))!.assetContents.push(content);
  }
  return { captures, crawlability };
}
