// What the pack says about the page in sentences. Each states something that was observed, or that it wasn't.
import { firstDistinct } from "../../../agent/texts/website-evidence.ts";
import type { WebsiteClonerViewportCapture as Capture } from "../capture/capture-records.ts";
import { isSmallIcon, publicPathOf } from "./asset-paths.ts";
import type { ComponentSpec, PackAsset, PackSection } from "./pack-records.ts";
import type { PageLabels } from "./page-labels.ts";
import { websiteClonerComponentNameForSection } from "./section-names.ts";

/**
 * The inventory and the limitations both read this list, so they name the same overlays, at most
 * six over all captures.
 */
const overlaysOf = (captures: readonly Capture[]) =>
  firstDistinct(
    captures.flatMap(({ overlayDetections }) => overlayDetections),
    6,
  );
/**
 * An empty list joins to an empty string, which falls through to "none observed". Two labels such
 * as "Home" and "Docs" give "Home | Docs".
 */
const listed = (labels: readonly string[]) => labels.join(" | ") || "none observed";

export function componentInventory(
  labels: PageLabels,
  sections: PackSection[],
  captures: readonly Capture[],
): string[] {
  return [
    `Header navigation: ${listed(labels.navLabels)}`,
    `Hero heading: ${labels.headings[0] ?? "none observed"}`,
    `Calls to action: ${listed(labels.ctaLabels)}`,
    `Sections: ${listed(sections.map(({ name }) => name))}`,
    `Overlays, not to be rebuilt: ${listed(overlaysOf(captures))}`,
  ];
}

/**
 * Lists the sections first, then one line per capture with the page's full height. A section
 * without a height was never measured as a block, so its line says that it is known from text
 * alone. A height of 0 still counts as measured, because only undefined is tested.
 */
export function layoutArchitecture(sections: PackSection[], captures: readonly Capture[]): string[] {
  return [
    ...sections.map(({ order, name, height, sourceViewport }) =>
      height === undefined
        ? `${order}. ${name}: named by the page's text, not seen as a block of its own`
        : `${order}. ${name}: ${Math.round(height)}px high on ${sourceViewport}`,
    ),
    ...captures.map(
      ({ viewport, pageMetrics: { viewportWidth, scrollHeight } }) =>
        `${viewport}: the page is ${scrollHeight}px high at a width of ${viewportWidth}px`,
    ),
  ];
}

export function interactionPatterns(assets: PackAsset[], captures: readonly Capture[]): string[] {
  // The limit of 16 applies after the filter, so assets in other states don't use up places. Names
  // aren't made distinct here: two assets of one name take two places.
  const inState = (state: string) =>
    listed(
      assets
        .filter(({ assetState }) => assetState === state)
        .map(({ name }) => name)
        .slice(0, 16),
    );
  // Only the first capture with a summary that isn't empty is quoted, cut to 400 characters. The
  // last line is fixed, since it holds for any page.
  return [
    `Assets shown on hover: ${inState("hover")}`,
    `Assets hidden at the capture (tabs, carousels, lazy content): ${inState("hidden")}`,
    `Background requests: ${captures.find(({ xhrSummary }) => xhrSummary)?.xhrSummary?.slice(0, 400) ?? "none observed"}`,
    "Nothing was clicked, so the behaviour of menus, tabs and dialogs is unknown.",
  ];
}

/**
 * Makes one spec for each section, in the order given. A section with a generic name keeps its
 * spec, but its component name is empty, so a reader must check for that.
 */
export function componentSpecs(sections: PackSection[], assets: PackAsset[]): ComponentSpec[] {
  // An asset belongs to a section only if the names are exactly equal. Assets without a local file
  // and small icons yield an empty list, which flatMap drops.
  const pathsIn = (name: string) =>
    assets.flatMap(({ section, localPath }) =>
      section === name && localPath && !isSmallIcon(localPath) ? publicPathOf(localPath) : [],
    );
  return sections.map(({ name }) => ({
    section: name,
    component: websiteClonerComponentNameForSection(name),
    assetPaths: firstDistinct(pathsIn(name), 16),
  }));
}

// The quality gate searches these lines for their first words, so nothing that the site chose may appear in them.
const flagLimitations = new Map([
  ["challenge", "challenge: a bot check was shown"],
  ["login", "login: the page asks the visitor to sign in"],
  ["error", "error-page: the site answered with an error"],
  ["blank-screenshot", "blank-screenshot: a screenshot shows nothing"],
  ["screenshot-unavailable", "A screenshot is missing."],
  ["screenshot-truncated", "A screenshot shows only a part of the page."],
  ["dom-extraction-failed", "The page could not be read at one size."],
]);

export function limitations(captures: readonly Capture[], visibleText: string): string[] {
  // The flags of all captures are pooled, so a flag raised at three sizes still gives one line.
  const flags = new Set(captures.flatMap(({ qualityFlags }) => qualityFlags));
  // The lines follow the order of the map above, not that of the captures, and a flag that the map
  // lacks adds nothing. Without captures there are no flags or overlays, so only the first two
  // lines can appear.
  return [
    ...(captures.length === 0 ? ["No browser evidence: styles, sections and assets are unknown."] : []),
    ...(visibleText === "" ? ["blank-content: the page shows no text"] : []),
    ...[...flagLimitations].flatMap(([flag, line]) => (flags.has(flag) ? line : [])),
    ...overlaysOf(captures).map((overlay) => `overlay detected: ${overlay}`),
  ];
}
