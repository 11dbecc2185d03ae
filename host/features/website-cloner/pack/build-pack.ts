/*
 * Merges the text of the fetch tool and the browser's captures into the one pack that describes
 * the target site. Rendered text is preferred and the fetched text stands in when there is none;
 * from the chosen text and markup come the labels, and from these the sections. Assets are
 * described before the topology is finished, because each section's icons are resolved to the
 * assets' local paths. The remarks come last, since they judge the finished topology, and they
 * decide the quality status.
 */
import type { ToolCallResult } from "../../../../shared/agent/tool-records.ts";
import { firstDistinct } from "../../../agent/texts/website-evidence.ts";
import { textStart } from "../../../core/cut-text.ts";
import {
  MOST_SECTION_TEXT,
  type WebsiteClonerEvidenceCapture,
  type WebsiteClonerViewportCapture,
} from "../capture/capture-records.ts";
import { extractWebsiteClonerUrl } from "../evidence/target-address.ts";
import { publicPathOf } from "./asset-paths.ts";
import { describeAssets, matchAsset } from "./assets.ts";
import {
  type BrowserSection,
  fullScreenshotPath,
  PACK_SCHEMA,
  type PackAsset,
  type PackFont,
  type PackSection,
  type TargetEvidencePack,
  type ViewportSummary,
} from "./pack-records.ts";
import { readPageLabels } from "./page-labels.ts";
import * as notes from "./page-notes.ts";
import { sanitizeWebsiteClonerToolEvidenceContent, sanitizeWebsiteEvidenceContent } from "./plain-text.ts";
import { remarksOn } from "./remarks.ts";
import {
  browserSectionFor,
  extractWebsiteClonerSections,
  normalizeWebsiteClonerPageTopologyOrder,
} from "./sections.ts";
import { extractStyleTokensFromSamples } from "./style-tokens.ts";
import { extractWebsiteClonerEvidenceTerms, forbiddenTermsFor } from "./terms.ts";

const mostSections = 16;

export function buildTargetEvidencePack(
  prompt: string,
  toolResults: readonly ToolCallResult[],
  browserEvidence: WebsiteClonerEvidenceCapture | null,
): TargetEvidencePack {
  const captures = browserEvidence?.captures ?? [];
  // Failed results are left out. The line break between results matters: the pattern below finds a
  // label only at the start of a line.
  const report = toolResults.flatMap(({ content, is_error }) => (is_error ? [] : content)).join("\n");
  // For "Title: Plain" this gives "Plain", and for a missing label undefined. It reads the report
  // itself, because the cleaned evidence has lost the tool's own lines.
  const reported = (label: string) => new RegExp(`^${label}: *(.+)$`, "m").exec(report)?.[1]?.trim();
  const rawEvidence = sanitizeWebsiteClonerToolEvidenceContent(report);
  // The first viewport with text that isn't blank supplies text, markup and final address
  // together, so the three belong to the same rendering.
  const rendered = captures.find(({ renderedText }) => renderedText?.trim());
  const renderedEvidence = rendered?.renderedDom ?? "";
  const visibleText =
    rendered?.renderedText?.replace(/\s+/g, " ").trim() ?? sanitizeWebsiteEvidenceContent(rawEvidence);
  const labels = readPageLabels(renderedEvidence);
  const { headings, navLabels, ctaLabels } = labels;

  // Flattening mixes the viewports, so each section takes the name of its own along.
  const browserSections = captures.flatMap(({ viewport, sectionCandidates }) =>
    sectionCandidates.map((section) => ({ ...section, sourceViewport: viewport })),
  );
  // Sections are drawn from one viewport only, while describeAssets and withCapture below search
  // the candidates of all viewports.
  const sections = extractWebsiteClonerSections({
    ...labels,
    rawEvidence,
    renderedEvidence,
    visibleText,
    browserSections: sectionsOfOneViewport(browserSections),
  });
  const assets = describeAssets(captures, browserSections);
  const pageTopology = normalizeWebsiteClonerPageTopologyOrder(sections).map((section) =>
    withCapture(section, browserSections, assets),
  );
  // Any entry here turns a rendered pack from "complete" to "limited". Without rendered text the
  // status is "static-only" whatever this list holds.
  const limitations = [...notes.limitations(captures, visibleText), ...remarksOn({ ctaLabels, pageTopology }, "en-US")];

  return {
    schema: PACK_SCHEMA,
    targetUrl: extractWebsiteClonerUrl(prompt),
    finalUrl: (rendered ?? captures[0])?.finalUrl ?? reported("Final URL"),
    fetchModes: [...(report ? (["static-fetch"] as const) : []), ...(rendered ? (["browser-render"] as const) : [])],
    title: labels.title || (reported("Title") ?? ""),
    headings,
    navLabels,
    ctaLabels,
    links: firstDistinct(
      captures.flatMap(({ links }) => links).filter((link) => link.length <= 500),
      80,
    ),
    assets,
    pageTopology,
    fonts: copiedFonts(captures, assets),
    designTokens: extractStyleTokensFromSamples(captures.flatMap(({ computedStyles }) => computedStyles)),
    componentInventory: notes.componentInventory(labels, pageTopology, captures),
    layoutArchitecture: notes.layoutArchitecture(pageTopology, captures),
    interactionPatterns: notes.interactionPatterns(assets, captures),
    componentSpecs: notes.componentSpecs(pageTopology, assets),
    targetTerms: extractWebsiteClonerEvidenceTerms([labels.title, ...navLabels, ...ctaLabels, ...headings], 32),
    forbiddenHallucinationTerms: forbiddenTermsFor(`${visibleText} ${renderedEvidence}`),
    visibleTextExcerpt: textStart(visibleText, 6000),
    browserEvidence: captures.map(summarize),
    evidenceQualityStatus: rendered ? (limitations.length > 0 ? "limited" : "complete") : "static-only",
    limitations,
  };
}

/** A block without a telling name is numbered anew each time it is met, so three viewports would give it three times. */
function sectionsOfOneViewport(sections: BrowserSection[]): BrowserSection[] {
  // The viewport of the first candidate is taken. Of 20 sections, numbers 1 to 15 and 20 remain,
  // 16 in all. For an empty list the callback never runs, so the assertion on the first element
  // isn't reached.
  const own = sections.filter(({ sourceViewport }) => sourceViewport === sections[0]!.sourceViewport);
  // The last one is usually the footer.
  return own.filter((_, index) => index < mostSections - 1 || index === own.length - 1);
}

/**
 * Adds to a section what the browser measured of it. Without a matching candidate those members
 * stay undefined, and evidenceDocuments takes a missing height as the sign of that.
 */
function withCapture(section: PackSection, candidates: BrowserSection[], assets: PackAsset[]): PackSection {
  const {
    selector,
    top,
    height,
    sourceViewport,
    background,
    textColor,
    fields,
    icons = [],
  } = browserSectionFor(section, candidates) ?? {};
  // An icon is kept with the path of its copied drawing, or else with its glyph alone; one that
  // has neither is dropped. The source address is taken out in both cases, so an icon in the pack
  // has a path or a glyph to show.
  const copied = icons.flatMap(({ source, ...icon }) => {
    const path = source && copiedPath(assets, source);
    if (path) return { path, ...icon };
    return icon.glyph ? icon : [];
  });
  // Spreading undefined, 0 or false adds nothing, so a section without fields or icons lacks the
  // member instead of holding an empty list.
  return {
    ...section,
    evidence: textStart(section.evidence, MOST_SECTION_TEXT),
    selector,
    top,
    height,
    sourceViewport,
    background,
    textColor,
    ...(fields?.length && { fields }),
    ...(copied.length > 0 && { icons: copied }),
  };
}

/**
 * "public/images/logo.svg" becomes "/images/logo.svg". Null means that the asset isn't in the list
 * or was not copied.
 */
function copiedPath(assets: readonly PackAsset[], source: string): string | null {
  const localPath = matchAsset(assets, source)?.localPath;
  return localPath ? publicPathOf(localPath) : null;
}

/**
 * The same rule met in three viewports counts once, since the key is the whole record. Faces of
 * one family that differ in weight or range stay apart. A font without a local copy is left out,
 * for the style sheet could not point to it.
 */
function copiedFonts(captures: readonly WebsiteClonerViewportCapture[], assets: readonly PackAsset[]): PackFont[] {
  const fonts = captures.flatMap(({ fonts = [] }) => fonts);
  const byRule = new Map(fonts.map((font) => [JSON.stringify(font), font]));
  return [...byRule.values()].flatMap(({ source, ...font }) => {
    const path = copiedPath(assets, source);
    return path ? { ...font, path } : [];
  });
}

/**
 * The path is named under the same condition by which evidenceBinaries writes the file: a
 * full-page picture, or else the viewport's own. The two must change together.
 */
function summarize(capture: WebsiteClonerViewportCapture): ViewportSummary {
  const { viewport, pageMetrics, qualityFlags } = capture;
  return {
    viewport,
    pageMetrics,
    qualityFlags,
    sectionCount: capture.sectionCandidates.length,
    assetCount: capture.assets.length,
    screenshot: capture.fullPageScreenshotBase64 || capture.screenshotBase64 ? fullScreenshotPath(viewport) : null,
  };
}
