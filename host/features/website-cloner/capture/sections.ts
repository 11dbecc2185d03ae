/*
 * Gives the sections that a page reported their names, order and asset addresses, and finds the
 * section that an asset belongs to. nameSections has heroAmong pick the hero first, by the rule in
 * classifyWebsiteClonerCapturedSection, then names the other sections from top to bottom of the
 * list. The order counts, since a name taken from a label by one section is closed to those after
 * it.
 */
import { assetFileName } from "../pack/asset-paths.ts";
import { canonicalWebsiteClonerSectionName, isGenericSectionName } from "../pack/section-names.ts";
import { isUtilityClassLabel } from "../pack/utility-classes.ts";
import type { WebsiteClonerSectionCandidate as Section } from "./capture-records.ts";
import type { PageReport, ReportedSection } from "./page-report.ts";

type Placed = Pick<Section, "name" | "tagName" | "top" | "height" | "containsPrimaryHeading">;

export function classifyWebsiteClonerCapturedSection(section: Placed, viewportHeight: number): string {
  const { name, tagName, top, height } = section;
  if (!section.containsPrimaryHeading || /^(?:header|nav|footer)$/i.test(tagName)) return name;
  const screen = Number.isFinite(viewportHeight) && viewportHeight > 0 ? viewportHeight : 900;
  // With a screen of 900 a hero may start at 0 to 450 and be 160 to 2025 high. With one of 200 the
  // floors apply instead, which are 120 for the start and 900 for the height.
  const isAtTop = top >= 0 && top <= Math.max(120, screen / 2);
  return isAtTop && height >= 160 && height <= Math.max(900, 2.25 * screen) ? "hero" : name;
}

/** Of several sections that show the asset, the innermost. */
export function resolveWebsiteClonerAssetSectionName<Fallback>(
  source: string,
  fallbackSection: Fallback,
  sections: readonly Pick<Section, "name" | "order" | "height" | "assetUrls">[],
): string | Fallback {
  // A section that lists the very address wins over one that has just a file of the same name.
  const exact = sections.filter(({ assetUrls }) => assetUrls.includes(source));
  const hasSameFile = (address: string) => assetFileName(address) === assetFileName(source);
  const matches = exact.length > 0 ? exact : sections.filter(({ assetUrls }) => assetUrls.some(hasSameFile));
  // The lowest height counts as the innermost. At equal heights the later section wins, and
  // without a match the fallback is returned.
  const [innermost] = matches.toSorted((left, right) => left.height - right.height || right.order - left.order);
  return innermost?.name ?? fallbackSection;
}

/** The pack keeps one section of each name, so no two get the same. */
export function nameSections({ sections, assets }: PageReport, viewportHeight: number): Section[] {
  const hero = heroAmong(sections, viewportHeight);
  const hasFooter = sections.some(({ landmark }) => landmark === "footer");
  // "header" and "hero" are closed to labels even if no section has them. "footer" is closed if a
  // landmark holds it; otherwise the last section may still earn it by a label.
  const taken = new Set(["header", "hero", ...(hasFooter ? ["footer"] : [])]);
  function freeName({ labels }: ReportedSection, index: number): string {
    const name = labels
      .filter((label) => !isUtilityClassLabel(label))
      .map((label) => canonicalWebsiteClonerSectionName(label, Math.max(1, index)))
      .find((name) => !taken.has(name) && !isGenericSectionName(name) && !saysNothing.test(name) && fitsPlace(name));
    function fitsPlace(name: string): boolean {
      return name !== "footer" || index === sections.length - 1;
    }
    if (name) taken.add(name);
    // The third section without a usable label becomes "section-3". No label can have taken that
    // name, because saysNothing refuses names that end in a hyphen and digits.
    return name ?? `section-${index + 1}`;
  }

  return sections.map((section, index) => {
    const { landmark, labels: _, ...measured } = section;
    // An asset with block -1, or with none, matches no index and so is listed under no section.
    const sources = assets.flatMap(({ block, source }) => (block === index ? source : []));
    // The hero is found by identity, so heroAmong must return an element of this same array and
    // not a copy.
    const name = landmark ?? (section === hero ? "hero" : freeName(section, index));
    return { ...measured, name, order: index + 1, assetUrls: [...new Set(sources)] };
  });
}

/** Names of layout, and the numbers that stand for labels without Latin letters. */
const saysNothing = /^(?:.*-\d+|page-section|(?:bg|text|col|container|wrapper|row)-.*)$/;

/** On a plain page no block meets the rule, and the first one is what a visitor sees first. */
function heroAmong(sections: readonly ReportedSection[], viewportHeight: number): ReportedSection | undefined {
  const blocks = sections.filter(({ landmark }) => !landmark);
  const isHero = (block: ReportedSection) =>
    classifyWebsiteClonerCapturedSection({ ...block, name: "" }, viewportHeight) === "hero";
  const opensPage = ({ containsPrimaryHeading, top }: ReportedSection) =>
    containsPrimaryHeading && top < viewportHeight / 2;
  return blocks.find(isHero) ?? blocks.find(opensPage) ?? blocks[0];
}
