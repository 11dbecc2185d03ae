/*
 * Turns the captures of a page into at most 80 asset records for the pack. Addresses, details and
 * contents from all viewports are pooled and joined by exact address; then the list is ranked, cut
 * and only after that numbered, so "asset-1" is the top-ranked one. An asset with captured content
 * gets a local path that no other asset of the same call has; the rest stay remote references. Its
 * section is sought among the browser's sections first and in its own label last.
 */
import { firstDistinct } from "../../../agent/texts/website-evidence.ts";
import type { WebsiteClonerAssetDetail, WebsiteClonerViewportCapture } from "../capture/capture-records.ts";
import { assetFileName, isSmallIcon, localWebsiteClonerAssetPath } from "./asset-paths.ts";
import type { BrowserSection, PackAsset } from "./pack-records.ts";
import { canonicalWebsiteClonerSectionName, isGenericSectionName } from "./section-names.ts";
import { nameOfBrowserSection } from "./sections.ts";
import { isUtilityClassLabel } from "./utility-classes.ts";

/**
 * describeAssets passes five times this, 400, to firstDistinct, so the ranking can lift an address
 * that stands far down the page into the final 80.
 */
const mostAssets = 80;

const fileKey = (address: string) => assetFileName(address).toLowerCase();

/** Only the address counts: "team/1.jpg" and "work/1.jpg" are two pictures, as are all that one resizing service serves. */
export function matchAsset<Item extends { source: string }>(items: readonly Item[], source: string): Item | undefined {
  return items.find((item) => item.source === source);
}

/** The prompt shows only the first assets, so what a visitor sees first comes first. */
export function describeAssets(
  captures: readonly WebsiteClonerViewportCapture[],
  sections: readonly BrowserSection[],
): PackAsset[] {
  const details = captures.flatMap(({ assetDetails }) => assetDetails);
  const contents = captures.flatMap(({ assetContents }) => assetContents);
  const addresses = captures.flatMap(({ assets }) => assets).filter((address) => /^https?:/i.test(address));
  const takenPaths = new Set<string>();
  // Two addresses may end in the same file name: the second "public/images/1.jpg" becomes
  // "public/images/1-2.jpg", the third "1-3.jpg". The loop relies on an extension at the end,
  // which extensionForWebsiteClonerAsset supplies even if only as ".bin"; without one the name
  // would never change and the loop never end.
  function freePath(wanted: string): string {
    let path = wanted;
    for (let number = 2; takenPaths.has(path); number++) path = wanted.replace(/(?=\.\w+$)/, `-${number}`);
    takenPaths.add(path);
    return path;
  }
  // Sorting is stable, so equal ranks keep the order of the page. Paths are handed out after the
  // sort, which leaves the plain file name to the higher-ranked asset.
  return firstDistinct(addresses, 5 * mostAssets)
    .map((source) => ({ source, detail: matchAsset(details, source), content: matchAsset(contents, source) }))
    .sort((left, right) => rankOf(left.source, left.detail) - rankOf(right.source, right.detail))
    .slice(0, mostAssets)
    .map(({ source, detail, content }, index) => ({
      name: `asset-${index + 1}`,
      type: types.find(([pattern]) => pattern.test(source))?.[1] ?? "image",
      source,
      role: roleOf(source, index, detail?.section),
      section: sectionOf(source, detail?.section?.trim() ?? "", sections),
      dimensions: dimensionsOf(detail),
      assetState: detail?.assetState,
      ...(content?.base64 ? copiedTo(freePath(localWebsiteClonerAssetPath(source, index, content.mimeType))) : remote),
    }));
}

const copiedTo = (localPath: string) =>
  ({
    reuseStatus: "copied-local",
    localPath,
    notes:
      "Captured during browser evidence pass and staged under the matching public asset directory for local reuse.",
  }) as const;

const remote = {
  reuseStatus: "remote-reference",
  localPath: null,
  notes: "Discovered during static or browser evidence pass.",
} as const;

const fontFile = /\.(?:woff2?|ttf|otf|eot)(?:[?#]|$)/i;
const isFont = (source: string) => fontFile.test(source);

/**
 * The first matching pattern wins, so "favicon.svg" is an "svg" and not a "favicon".
 */
const types: [RegExp, PackAsset["type"]][] = [
  [/\.svg$/i, "svg"],
  [/\.(?:mp4|webm)(?:[?#]|$)/i, "video"],
  [fontFile, "font"],
  [/favicon|apple-touch-icon|mask-icon/i, "favicon"],
];

function rankOf(source: string, detail: WebsiteClonerAssetDetail | undefined): number {
  // The sections and the fonts' own list name these, so they needn't be among the first.
  if (isSmallIcon(source) || isFont(source)) return 2;
  // An address that no capture describes goes last, even if its file name contains "logo".
  if (!detail) return 3;
  if (detail.assetState !== "default") return 2;
  return detail.section === "hero" || detail.section === "header" || /logo|brand/i.test(fileKey(source)) ? 0 : 1;
}

function roleOf(source: string, index: number, section: string | null | undefined): string {
  if (section === "header" || /logo|brand|favicon/i.test(source)) return "logo or brand asset";
  if (section === "hero") return "hero visual";
  return index === 0 || /hero|banner|phone|cloud|game/i.test(source) ? "primary visual reference" : "page asset";
}

/**
 * Three separate searches, strongest first: a weak match by file name in an early section must not
 * beat an exact address in a later one.
 */
function sectionOf(source: string, label: string, sections: readonly BrowserSection[]): string | null {
  const section =
    sections.find(({ name }) => label !== "" && name.trim().toLowerCase() === label.toLowerCase()) ??
    sections.find(({ assetUrls }) => assetUrls.includes(source)) ??
    sections.find(({ assetUrls }) => assetUrls.some((address) => fileKey(address) === fileKey(source)));
  if (section) return nameOfBrowserSection(section);
  if (label === "" || isUtilityClassLabel(label)) return null;
  // Index 0 would turn a label such as "Our teas" into "home"; 1 lets it keep its own name.
  const name = canonicalWebsiteClonerSectionName(label, 1);
  return isGenericSectionName(name) ? null : name;
}

/**
 * A side that is zero, negative or not finite makes the whole size unknown. 99.6 by 40.2 becomes
 * 100 by 40.
 */
function dimensionsOf(detail: WebsiteClonerAssetDetail | undefined): PackAsset["dimensions"] {
  if (!detail || ![detail.width, detail.height].every((side) => Number.isFinite(side) && side > 0)) return null;
  return { width: Math.round(detail.width), height: Math.round(detail.height) };
}
