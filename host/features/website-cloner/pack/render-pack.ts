/*
 * Writes the evidence pack as the text of a prompt. First come a few lines about the target, then
 * the files to be written and the rules to be kept, and last a marker with the pack as JSON. The
 * JSON is a shortened copy: the pack passed in keeps its full lists.
 */
import { SUMMARY_MARKER, type TargetEvidencePack } from "./pack-records.ts";

/**
 * These lines go into the prompt word for word, so a change of wording here changes what the model
 * is told to write.
 */
const artifacts = [
  "- TARGET_SNAPSHOT.json: target URL, final URL if known, fetch modes, visible text, headings, nav labels, CTA labels, target terms, forbidden hallucination terms, limitations, and screenshot references.",
  "- DESIGN_TOKENS.md: colors, typography, spacing, radii, shadows, breakpoints, and motion notes extracted from evidence.",
  "- COMPONENT_INVENTORY.md: header, hero, CTA, plan/download cards, footer, overlays, and observed states.",
  "- LAYOUT_ARCHITECTURE.md: section order, first viewport composition, desktop/mobile layout, fixed layers, and z-index notes.",
  "- INTERACTION_PATTERNS.md: hover, click, nav, scroll, responsive, and unknown behavior notes.",
  "- PAGE_TOPOLOGY.md: ordered sections, DOM/content hierarchy, visual tokens, responsive notes, and section-level fidelity requirements.",
  "- BEHAVIORS.md: menus, tabs, carousels, modals, hover/click/scroll behavior, XHR notes, and unknown behavior.",
  "- ASSET_MANIFEST.json: images, videos, SVGs, favicons, background images, reuse status, local path, assetState (default/hover/active/hidden when known), and notes.",
  "- docs/research/components/<section>.spec.md: per-section specs with real text, DOM hierarchy, computed style notes, asset paths, interactions, responsive rules, and forbidden hallucinations.",
];

const requirements = [
  "- Preserve target business category, visible text, navigation, CTA labels, section names, and key claims.",
  "- Do not invent products, specs, CTAs, or business categories that are absent from the evidence.",
  "- Preserve target-specific product names, plan names, category labels, game/card names, and CTA terms only when they appear in TARGET_SNAPSHOT, PAGE_TOPOLOGY, component specs, or visible text evidence. Do not rename real cards into generic placeholders.",
  "- Asset entries marked assetState hover/active are state variants of the same card or component. Do not render them as independent games/products/cards; wire them into the matching state behavior or document why they were not used. An asset marked hidden was simply not visible at the capture instant and may be an inactive tab/carousel panel or lazy content; preserve its evidenced interaction/layout relationship without inventing duplicates.",
];

/** A Chinese font comes in dozens of files, each with a list of its characters. Styles name none of that. */
function fontFaces({ fonts }: TargetEvidencePack) {
  // Picking the three fields anew leaves out the file and character lists, and gives the keys a
  // fixed order, on which the comparison in the next step relies.
  const faces = fonts.map(({ family, weight, style }) => ({ family, weight, style }));
  // Objects are compared by identity, so their JSON serves as the key. Thirty files of one family,
  // all with weight 400 and normal style, become one entry, at the place of the first.
  return [...new Map(faces.map((face) => [JSON.stringify(face), face])).values()];
}

/** The fidelity checks read the summary back from this text, so nothing follows it. */
export function renderTargetEvidencePackForPrompt(pack: TargetEvidencePack): string {
  // The three fields after the spread replace the pack's own. Of 40 assets the summary shows 16,
  // so whoever reads it back can't take it for the complete list. Lines are joined by single
  // breaks, and the empty strings make the blank lines between the parts.
  return [
    "Target Evidence Pack",
    `Schema: ${pack.schema}`,
    `Target URL: ${pack.targetUrl ?? "unknown"}`,
    `Fetch modes: ${pack.fetchModes.join(", ")}`,
    "",
    "Use this structured evidence as the only source of truth for the rebuild. Do not rely on raw tool-output blobs.",
    "",
    "Required evidence artifacts to write:",
    ...artifacts,
    "",
    "Fidelity requirements:",
    ...requirements,
    "",
    SUMMARY_MARKER,
    JSON.stringify(
      { ...pack, links: pack.links.slice(0, 16), assets: pack.assets.slice(0, 16), fonts: fontFaces(pack) },
      null,
      2,
    ),
  ].join("\n");
}
