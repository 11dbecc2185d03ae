// What a fetched page says, for the evidence from which a website is rebuilt.

/** The website cloner's own rules for reading a page. */
export interface EvidenceRules {
  visibleText(html: string): string;
  isCtaLabel(text: string): boolean;
  /**
   * Tested against the raw attributes of one link after another, so it must not carry the `g`
   * flag, which would make each test start where the last match ended.
   */
  ctaAttributePattern: RegExp;
}

const localeBySegment = new Map([
  ["tc", "zh-Hant"],
  ["zh-tw", "zh-Hant"],
  ["zh-hant", "zh-Hant"],
  ["cn", "zh-Hans"],
  ["zh-cn", "zh-Hans"],
  ["zh-hans", "zh-Hans"],
]);

export function inferWebsiteClonerLocaleFromUrl(address: string | null | undefined): string | null {
  const url = URL.parse(address ?? "");
  if (!url) return null;
  const [, segment = ""] = url.pathname.toLowerCase().split("/");
  // "/zh-tw/x" gives "zh-Hant" from the table and "/fr" stays "fr"; "/pricing" and the bare root
  // give "default".
  return localeBySegment.get(segment) ?? (/^[a-z]{2}(?:-[a-z]{2,4})?$/.test(segment) ? segment : "default");
}

export function extractHtmlTagTexts(
  html: string,
  tagPattern: string,
  rules: Pick<EvidenceRules, "visibleText">,
): string[] {
  // `tagPattern` is regex source and goes in unescaped, so "h[12]" covers two tags. The back
  // reference makes the closing tag match the one that opened.
  const element = new RegExp(String.raw`<(?<tag>${tagPattern})(?:\s[^>]*)?>(?<inner>.*?)</\k<tag>\s*>`, "gis");
  const texts = [...html.matchAll(element)].map(({ groups }) => rules.visibleText(groups?.inner ?? ""));
  return firstDistinct(texts, 24);
}

export function extractHtmlAnchorCtaTexts(html: string, rules: EvidenceRules): string[] {
  // A link that is no call to action becomes an empty text, which `firstDistinct` then drops.
  const texts = [...html.matchAll(/<a(\s[^>]*)?>(.*?)<\/a\s*>/gis)].map(([, attributes = "", inner = ""]) => {
    const text = rules.visibleText(inner);
    return rules.isCtaLabel(text) || rules.ctaAttributePattern.test(attributes) ? text : "";
  });
  return firstDistinct(texts, 24);
}

export function extractHtmlAttributeValues(html: string, attributeName: string): string[] {
  // The lookbehind keeps "alt" from matching within "data-alt". Only quoted values are found.
  const attribute = new RegExp(String.raw`(?<![\w-])${RegExp.escape(attributeName)}\s*=\s*(["'])(.*?)\1`, "gis");
  const values = [...html.matchAll(attribute)].map(([, , value = ""]) => value.trim());
  return firstDistinct(values, 40);
}

/** The first `most` different texts that are not empty. */
export function firstDistinct(texts: readonly string[], most: number): string[] {
  // Empty texts go before the cut, so they don't use up places.
  return [...new Set(texts.filter(Boolean))].slice(0, most);
}
