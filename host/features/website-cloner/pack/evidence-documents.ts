// The files of a cloned project that the host writes from the evidence. The model writes the site.
import { inferWebsiteClonerLocaleFromUrl } from "../../../agent/texts/website-evidence.ts";
import type { WebsiteClonerEvidenceCapture } from "../capture/capture-records.ts";
import { FONT_SHEET } from "../project/font-sheet.ts";
import { jsonFileText } from "../project/scaffold.ts";
import { matchAsset } from "./assets.ts";
import { withoutScripts } from "./inert-svg.ts";
import { type ComponentSpec, fullScreenshotPath, type PackFont, type TargetEvidencePack } from "./pack-records.ts";
import { browserSectionFor } from "./sections.ts";

/** Contents by their path in the project, with "/". */
export type ProjectContents = Map<string, string>;

/**
 * An empty list still gives a sentence, so a heading never stands over nothing.
 */
const list = (lines: readonly string[]) => lines.map((line) => `- ${line}`).join("\n") || "None observed.";
const markdown = (title: string, ...blocks: string[]) => `${[`# ${title}`, ...blocks].join("\n\n")}\n`;

/**
 * Each key is both the path in the project and an entry of EVIDENCE_DOCUMENT_NAMES, so a document
 * added here is written and listed at once.
 */
const documents: Record<string, (pack: TargetEvidencePack) => string> = {
  "TARGET_SNAPSHOT.json"(pack) {
    // The locale follows the address reached in the end, with the requested one as a fallback.
    // Both may be missing, which leaves null here.
    const finalUrl = pack.finalUrl ?? pack.targetUrl;
    return jsonFileText({ ...pack, finalUrl, locale: inferWebsiteClonerLocaleFromUrl(finalUrl) });
  },
  "DESIGN_TOKENS.md": ({ designTokens }) =>
    markdown(
      "Design tokens",
      ...Object.entries(designTokens).flatMap(([kind, values]) => [`## ${kind}`, list(values)]),
    ),
  "COMPONENT_INVENTORY.md": (pack) => markdown("Component inventory", list(pack.componentInventory)),
  "LAYOUT_ARCHITECTURE.md": (pack) => markdown("Layout", list(pack.layoutArchitecture)),
  "INTERACTION_PATTERNS.md": (pack) => markdown("Interaction patterns", list(pack.interactionPatterns)),
  "PAGE_TOPOLOGY.md": ({ pageTopology }) =>
    markdown(
      "Page topology",
      ...pageTopology.flatMap(({ order, name, evidence }) => [`## ${order}. ${name}`, evidence]),
    ),
  "BEHAVIORS.md": (pack) =>
    markdown("Behaviors", list(pack.interactionPatterns), "## Limitations", list(pack.limitations)),
  "ASSET_MANIFEST.json": ({ assets }) => jsonFileText({ assets }),
};

/** The documents that every cloned project has, beside one spec for each section. */
export const EVIDENCE_DOCUMENT_NAMES: readonly string[] = Object.keys(documents);

/**
 * The font sheet exists only if at least one font was copied. As in any Map, a later entry with
 * the same path replaces the earlier one, so two specs with one section name would leave a single
 * file.
 */
export function evidenceDocuments(pack: TargetEvidencePack): ProjectContents {
  return new Map([
    ...(pack.fonts.length > 0 ? [[FONT_SHEET, fontSheet(pack.fonts)] as const] : []),
    ...Object.entries(documents).map(([name, write]) => [name, write(pack)] as const),
    ...pack.componentSpecs.map(
      (spec) => [`docs/research/components/${spec.section}.spec.md`, specDocument(spec, pack)] as const,
    ),
  ]);
}

/** Declares the site's web fonts, so that the model only has to name them. */
function fontSheet(fonts: readonly PackFont[]): string {
  // A stranger's text goes into a style sheet.
  const plain = (value: string) => value.replace(/[^\p{L}\p{N} .,%+?_-]/gu, "");
  // Quotes, semicolons, braces and backslashes fall out, so a family name can't end its string or
  // its rule; plus signs, commas and hyphens stay because ranges such as "U+4E00-9FFF, U+3000"
  // need them. The path goes in unfiltered: localWebsiteClonerAssetPath reduces the file name to
  // letters, digits, dots, underscores and hyphens.
  const rules = fonts.map(({ family, weight, style, unicodeRange, path }) => {
    const optional = { "font-weight": weight, "font-style": style, "unicode-range": unicodeRange };
    // A descriptor without a value is left out, and the browser then applies its default.
    const lines = Object.entries(optional).flatMap(([name, value]) => (value ? `  ${name}: ${plain(value)};` : []));
    return `@font-face {\n  font-family: "${plain(family)}";\n  src: url("${path}");\n  font-display: swap;\n${lines.join("\n")}\n}\n`;
  });
  return rules.join("\n");
}

/**
 * The spec's section must be a name in the pack's topology: for an unknown one the lookup gives
 * undefined, and taking it apart throws.
 */
function specDocument({ section, component, assetPaths }: ComponentSpec, pack: TargetEvidencePack): string {
  const {
    evidence,
    selector,
    height,
    sourceViewport,
    background,
    textColor,
    fields = [],
    icons = [],
  } = pack.pageTopology.find(({ name }) => name === section)!;
  // withCapture sets selector, height, viewport and colours from one candidate, so the missing
  // height stands for all of them.
  const captured =
    height === undefined
      ? []
      : [
          `Element: ${selector}`,
          `Height on ${sourceViewport}: ${Math.round(height)}px`,
          `Background: ${background}, text: ${textColor}`,
        ];
  // Form fields and icons get a heading only if there are some, whereas the asset and exclusion
  // lists appear even when empty.
  return markdown(
    section,
    list([`Component: src/components/${component}.tsx`, ...captured, "Styles and breakpoints: DESIGN_TOKENS.md"]),
    "## Text",
    evidence,
    ...(fields.length > 0 ? ["## Form fields", list(fields)] : []),
    ...(icons.length > 0
      ? ["## Icons", list(icons.map(({ path, glyph, beside }) => `${path ?? glyph} beside "${beside}"`))]
      : []),
    "## Assets",
    list(assetPaths),
    "## Must not appear",
    list(pack.forbiddenHallucinationTerms),
  );
}

/** The screenshots and copied assets, as Base64. */
export function evidenceBinaries(
  pack: TargetEvidencePack,
  { captures }: WebsiteClonerEvidenceCapture,
): ProjectContents {
  // Candidates without a picture are removed before the search, so a section can't be matched to a
  // viewport that has no screenshot of it.
  const candidates = captures
    .flatMap(({ sectionCandidates }) => sectionCandidates)
    .filter(({ screenshotBase64 }) => screenshotBase64);
  const contents = captures.flatMap(({ assetContents }) => assetContents);
  const binaries: ProjectContents = new Map();
  // The first content for a path wins, and a missing path or content is skipped. The callers below
  // can therefore pass on whatever they have.
  function add(path: string | null, base64: string | null | undefined): void {
    if (path && base64 && !binaries.has(path)) binaries.set(path, base64);
  }
  for (const { viewport, fullPageScreenshotBase64, screenshotBase64 } of captures) {
    add(fullScreenshotPath(viewport), fullPageScreenshotBase64 || screenshotBase64);
  }
  for (const section of pack.pageTopology) {
    add(
      `docs/design-references/sections/${section.name}.png`,
      browserSectionFor(section, candidates)?.screenshotBase64,
    );
  }
  // A remote asset has no local path and is skipped by add. A drawing is decoded, freed of its
  // scripts and encoded again, while other files keep their content as captured. The local path
  // decides which is which, not the type that the site reported.
  for (const { localPath, source } of pack.assets) {
    const base64 = matchAsset(contents, source)?.base64;
    const isDrawing = base64 && localPath?.endsWith(".svg");
    add(localPath, isDrawing ? withoutScripts(Buffer.from(base64, "base64")).toString("base64") : base64);
  }
  return binaries;
}
