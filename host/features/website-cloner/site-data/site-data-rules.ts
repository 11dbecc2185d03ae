import { namedImports } from "../project/type-exports.ts";
import { collectWebsiteClonerObjectProperties, findWebsiteClonerMatchingBrace } from "./source-scanner.ts";

/** For each section key, the files that read it. */
export type SectionAccesses = Map<string, Set<string>>;

/** The position of the brace with which the pattern ends. */
function braceAfter(pattern: RegExp, text: string): number | undefined {
  const found = pattern.exec(text);
  return found ? found.index + found[0].length - 1 : undefined;
}

function propertiesAt(text: string, opening: number | undefined): Map<string, number> | null {
  if (opening === undefined || text[opening] !== "{") return null;
  const closing = findWebsiteClonerMatchingBrace(text, opening);
  return closing === null ? null : collectWebsiteClonerObjectProperties(text, opening, closing);
}

/** Null unless `siteData` and its `sections` are object literals. */
export function websiteClonerSiteDataSectionKeys(dataModule: string): Set<string> | null {
  const siteData = propertiesAt(dataModule, braceAfter(/\bconst\s+siteData\b[^=]{0,500}=\s*\{/, dataModule));
  const sections = propertiesAt(dataModule, siteData?.get("sections"));
  return sections && new Set(sections.keys());
}

export function websiteClonerImportsAuthoritativeSiteData(dataModule: string): boolean {
  return namedImports(dataModule).some(
    ({ names, module }) =>
      /\bSiteData\b/.test(names) && /(?:^|[\\/])types(?:[\\/]index)?$/.test(module.replace(/\.tsx?$/i, "")),
  );
}

export function websiteClonerSiteDataContractIsWeak(typesModule: string): boolean {
  if (/\bexport\s+type\s+SiteData\s*=\s*(?:any\b|Record\s*<\s*string\s*,\s*any\s*>)/.test(typesModule)) return true;
  const opening = braceAfter(/\bexport\s+(?:type\s+SiteData\s*=\s*|interface\s+SiteData\b[^{]*)\{/, typesModule);
  const closing = opening === undefined ? null : findWebsiteClonerMatchingBrace(typesModule, opening);
  return closing !== null && /\[\s*[\w$]+\s*:\s*string\s*\]\s*:\s*any\b/.test(typesModule.slice(opening, closing));
}

const sectionRead =
  /\bsiteData\s*\??\.\s*sections\s*(?:\??\.\s*([A-Za-z_$][\w$]*)|(?:\?\.\s*)?\[\s*(["'])([^"']*)\2\s*\])/g;

export function recordWebsiteClonerSectionAccesses(
  source: string,
  relativePath: string,
  accesses: SectionAccesses,
): void {
  for (const [, dotted, , quoted] of source.matchAll(sectionRead)) {
    const key = (dotted ?? quoted!).trim();
    if (key) accesses.set(key, (accesses.get(key) ?? new Set<string>()).add(relativePath));
  }
}
