/*
 * Builds the list of a page's sections from what the browser measured, and fills gaps from links,
 * headings, markup and text. Every find passes through one inner function, which gives it a
 * canonical name and drops generic names and repeats, so the earlier source wins. A second step
 * sorts the list into page order and numbers it anew. The last functions lead from a section of
 * the pack back to the browser's block.
 */
import type { WebsiteClonerSectionCandidate } from "../capture/capture-records.ts";
import type { PackSection } from "./pack-records.ts";
import { normalizeEvidenceLabel } from "./plain-text.ts";
import { canonicalWebsiteClonerSectionName, downloadWords, isGenericSectionName } from "./section-names.ts";

export interface SectionEvidence {
  rawEvidence: string;
  renderedEvidence: string;
  browserSections: readonly Partial<WebsiteClonerSectionCandidate>[];
  navLabels: readonly string[];
  headings: readonly string[];
  visibleText: string;
  ctaLabels: readonly string[];
}

export function websiteClonerHeadingCoveredBySectionEvidence(
  heading: string,
  sections: readonly Pick<PackSection, "evidence">[],
): boolean {
  const wanted = normalizeEvidenceLabel(heading);
  // Either text may contain the other, so "Pricing" is covered by "Pricing plans" and the reverse.
  // Empty evidence must be ruled out first, as every string includes the empty one and each
  // heading would count as covered.
  const covers = (evidence: string) => evidence !== "" && (evidence.includes(wanted) || wanted.includes(evidence));
  // A heading without letters or digits normalizes to nothing. It counts as covered, so it never
  // makes a section.
  return wanted === "" || sections.some(({ evidence }) => covers(normalizeEvidenceLabel(evidence)));
}

/** Each section costs a component, so headings make sections only on a page that has few. */
const isCoreHeading = (heading: string, sectionCount: number) => heading.length <= 80 && sectionCount < 6;

export function extractWebsiteClonerSections(page: SectionEvidence): PackSection[] {
  const { navLabels, ctaLabels, visibleText } = page;
  const markup = `${page.rawEvidence}\n${page.renderedEvidence}`;
  const [firstHeading, ...otherHeadings] = page.headings;
  const sections: PackSection[] = [];
  const has = (...names: string[]) => sections.some(({ name }) => names.includes(name));
  function add(label: string, evidence = ""): void {
    // The position is the count of sections kept so far, so a dropped one uses up no number. With
    // two kept, a label of utility classes becomes "section-3".
    const name = canonicalWebsiteClonerSectionName(label, sections.length);
    if (isGenericSectionName(name) || has(name)) return;
    sections.push({ order: sections.length + 1, name, evidence: evidence || label });
  }

  // Sorts a copy, since the input is read-only. Blocks without an order count as 0 and come first.
  for (const section of page.browserSections.toSorted((left, right) => (left.order ?? 0) - (right.order ?? 0))) {
    const { name, tagName, order = 0, text, selector } = section;
    add(name || tagName || `section-${order}`, text || selector || name);
  }
  if (navLabels.length > 0 || /<(?:header|nav)\b/i.test(markup))
    add("header", navLabels.join(" ") || "header navigation");
  const showsHero = firstHeading || /<section\b[^<>]*(?:hero|home)|\bclass=["'][^"'<>]*hero/i.test(markup);
  // An opening block may have been named either way, so both names are checked. Otherwise the page
  // would get two openings.
  if (showsHero && !has("hero", "home")) add("hero", firstHeading || visibleText.slice(0, 180));
  for (const heading of otherHeadings) {
    const isNew = !websiteClonerHeadingCoveredBySectionEvidence(heading, sections);
    // Both tests look at the growing list: a heading added here covers its own repeat, and
    // headings stop once there are six sections.
    if (isNew && isCoreHeading(heading, sections.length)) add(heading);
  }
  const downloadLabel = ctaLabels.find((label) => downloadWords.test(label));
  // Without a matching label the evidence falls back to the word "download".
  if (downloadLabel || downloadWords.test(visibleText)) add("download", downloadLabel);
  if (/<footer\b/i.test(markup) || /support|contact/i.test(visibleText)) add("footer", "footer support/contact");
  if (sections.length === 0) add("home", visibleText.slice(0, 240) || "Static fetch found no visible section text.");
  return sections;
}

/**
 * Names that aren't listed rank by their position, which falls between the openings and the
 * closing blocks. So plans, features, header becomes header (-2000), features (1), plans (9000),
 * numbered 1 to 3.
 */
const ranks = new Map(
  Object.entries({ header: -2000, hero: -1000, home: -1000, plans: 9000, download: 9100, footer: 10_000 }),
);

export function normalizeWebsiteClonerPageTopologyOrder(sections: readonly PackSection[]): PackSection[] {
  return sections
    .map((section, position) => ({ section, rank: ranks.get(section.name) ?? position }))
    .sort((left, right) => left.rank - right.rank)
    .map(({ section }, index) => ({ ...section, order: index + 1 }));
}

/**
 * The browser counts from 1 and the naming function from 0. The lower bound keeps an order of 0
 * from giving -1.
 */
export const nameOfBrowserSection = ({ name, tagName, order }: WebsiteClonerSectionCandidate): string =>
  canonicalWebsiteClonerSectionName(name || tagName, Math.max(0, order - 1));

/** `candidates` are in the order desktop, tablet, mobile, which is also the order of preference. */
export function browserSectionFor<Candidate extends WebsiteClonerSectionCandidate>(
  { name, evidence }: PackSection,
  candidates: readonly Candidate[],
): Candidate | undefined {
  // A numbered name counts the sections that were kept, not the page's blocks, so the text is the surer sign.
  const sameText = candidates.find(({ text }) => text !== "" && text.startsWith(evidence));
  if (sameText && /^(?:section-\d+|home)$/.test(name)) return sameText;
  // With position 0 an unknown name such as "features" would turn into "home". Position 1 lets it
  // keep its own name.
  const wanted = canonicalWebsiteClonerSectionName(name, 1);
  return candidates.find((candidate) => nameOfBrowserSection(candidate) === wanted);
}
