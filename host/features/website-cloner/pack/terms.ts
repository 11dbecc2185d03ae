/*
 * Gathers the terms that a page really uses, and the stock placeholders that it doesn't.
 */
import { firstDistinct } from "../../../agent/texts/website-evidence.ts";
import { sanitizeWebsiteEvidenceContent } from "./plain-text.ts";

/**
 * Takes up to four words in capitals, the first with at least three characters, so "OPEN BETA"
 * stays one term.
 */
const upperCaseRun = /[A-Z][A-Z\d&+./-]{2,}(?:\s+[A-Z\d&+./-]{2,}){0,3}/g;
const wordRun = /[\p{sc=Han}a-zA-Z\d][\p{sc=Han}a-zA-Z\d&+./-]{1,24}(?:\s+[\p{sc=Han}a-zA-Z\d&+./-]{2,24}){0,2}/gu;
const stopTerm = /^(?:the|and|for|with|section|header|hero|footer|main|nav|button|image|download|pricing|contact)$/i;

export function extractWebsiteClonerEvidenceTerms(values: readonly string[], limit = 24): string[] {
  // Within a text, runs in capitals come before ordinary words, so they survive the limit sooner.
  // Terms with Chinese characters are split at blanks, while others stay whole phrases.
  const terms = values
    .map(sanitizeWebsiteEvidenceContent)
    .flatMap((text) => [...(text.match(upperCaseRun) ?? []), ...(text.match(wordRun) ?? [])])
    .flatMap((term) => (/\p{sc=Han}/u.test(term) ? term.split(/\s+/) : term))
    .filter((term) => term.length >= 2 && term.length <= 60 && !stopTerm.test(term));
  return firstDistinct(terms, limit);
}

/** What models put in place of a site's real content. */
const placeholders = [
  "Lorem ipsum",
  "Your Company",
  "Acme",
  "Product 1",
  "Feature 1",
  "Game 1",
  "示例产品",
  "某某公司",
];

/** The placeholders that the page doesn't contain itself, as a template's demo does. */
export function forbiddenTermsFor(pageText: string): string[] {
  const text = pageText.toLowerCase();
  // A page that mentions "ACME" itself takes "Acme" off the list, as case is ignored.
  return placeholders.filter((term) => !text.includes(term.toLowerCase()));
}
