/*
 * Reads a page's title, headings, navigation links and calls to action from its rendered markup.
 * Scripts, styles, templates and comments are removed first, and the shared extractors search what
 * is left. They all get the same rules, which strip tags, decode entities and cut a text to 160
 * characters.
 */
import { decodeHTML } from "entities";
import {
  type EvidenceRules,
  extractHtmlAnchorCtaTexts,
  extractHtmlTagTexts,
  firstDistinct,
} from "../../../agent/texts/website-evidence.ts";
import { textStart } from "../../../core/cut-text.ts";
import type { TargetEvidencePack } from "./pack-records.ts";
import { sanitizeWebsiteEvidenceContent, withoutUnseenMarkup } from "./plain-text.ts";

export const WEBSITE_CLONER_CTA_ANCHOR_ATTR_PATTERN = /\brole=["']?button|\bclass=["'][^"']*(?:btn|button|cta)/i;

const ctaWords =
  /\b(?:get|start|try|buy|order|book|join|download|install|subscribe|contact|explore|discover|shop|sign up|(?:learn|read|find out) more)\b|立即|马上|馬上|免费|免費|开始|開始|下载|下載|购买|購買|注册|註冊|试用|試用|体验|體驗|预约|咨询|了解|联系/i;

export const isWebsiteClonerCtaLabel = (text: string): boolean => text.length <= 40 && ctaWords.test(text);

const rules: EvidenceRules = {
  // Tags go before entities are decoded, so an encoded "&lt;b&gt;" stays as text and isn't
  // stripped as a tag. Decoding can bring new blanks to the ends, hence the second trim.
  visibleText: (html) => textStart(decodeHTML(sanitizeWebsiteEvidenceContent(html)).trim(), 160),
  isCtaLabel: isWebsiteClonerCtaLabel,
  ctaAttributePattern: WEBSITE_CLONER_CTA_ANCHOR_ATTR_PATTERN,
};

export type PageLabels = Pick<TargetEvidencePack, "title" | "headings" | "navLabels" | "ctaLabels">;

/** For markup that a browser has written, in which every element is closed. */
export function readPageLabels(renderedDom: string): PageLabels {
  const markup = withoutUnseenMarkup(renderedDom);
  // The back reference ends a block at its own closing tag, so a nav inside a header is taken
  // once, with the header. Without a closing tag the block runs to the end of the page.
  const navigation = (markup.match(/<(nav|header)[\s>].*?(?:<\/\1>|$)/gis) ?? []).join("");
  const buttons = extractHtmlTagTexts(markup, "button", rules).filter((label) => label.length <= 40);
  // Links come before buttons, so on a page with many calls the buttons are the first to fall out
  // of the 12.
  const calls = firstDistinct([...extractHtmlAnchorCtaTexts(markup, rules), ...buttons], 12);
  // A plain page has no button. What it offers first is the link below its heading.
  const firstLink = () =>
    extractHtmlTagTexts(markup.slice(Math.max(0, markup.search(/<h[12]\b/i))), "a", rules).slice(0, 1);
  return {
    title: extractHtmlTagTexts(markup, "title", rules)[0] ?? "",
    headings: extractHtmlTagTexts(markup, "h[1-3]", rules),
    navLabels: extractHtmlTagTexts(navigation, "a", rules).slice(0, 16),
    ctaLabels: calls.length > 0 ? calls : firstLink(),
  };
}
