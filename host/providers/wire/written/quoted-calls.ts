// An answer that repeats a file, a page or a message must not run the calls that somebody has written there.
import { isText } from "../../../../shared/rules.ts";
import { type ProviderItem, partsText } from "../provider-items.ts";
import type { WrittenCall } from "./written-calls.ts";

/** True when the markup itself stands in something that the model was told. */
export function isQuoted(markup: string, told: readonly string[]): boolean {
  // Quotes differ in their blanks, escapes and quotation marks, and in how they end.
  const plain = (text: string) => text.replace(/[\s\\"'“”‘’>]+/g, "");
  const quote = plain(withoutClosing(markup));
  return quote !== "" && told.some((text) => plain(text).includes(quote));
}

/** Without the tags and marks at its end. */
function withoutClosing(markup: string): string {
  // The split puts those at the odd places.
  const parts = markup.split(/(<[^<>]*>|[`\s]+)/);
  const last = parts.findLastIndex((part, place) => place % 2 === 0 && part !== "");
  return parts.slice(0, last + 1).join("");
}

/** How much of a call's words must stand beside its name in another call for it to be that call, retold. */
const leastShare = 0.8;
const wordsOf = (text: string): string[] =>
  text.toLowerCase().match(/\p{Script=Han}|(?:(?!\p{Script=Han})[\p{L}\p{N}_])+/gu) ?? [];
const callMarkup = /tool_calls?\b|\b(?:arguments|parameters)\b["']?\s*:|<(?:function=|parameter[= ]|invoke |arg_key>)/i;

/** Of signs and line ends, as pages and JSON texts hold them. */
const escapes = /\\\\|&#?\w+;|\\u00\w\w|\\[nrt]/g;

/** True also when the answer has put the call in other markup, or changed a little of it. */
export function isRetold({ name, input }: WrittenCall, told: readonly string[]): boolean {
  const values = Object.entries(input).map(([key, value]) => `${key} ${isText(value) ? value : JSON.stringify(value)}`);
  const words = wordsOf(values.join(" "));
  // Code that speaks of tools, and names files, has the same words. In a call a value stands right behind its name.
  const beginnings = values.map((value) => ` ${wordsOf(value).slice(0, 2).join(" ")} `);
  // Markup and escapes make a call longer than its words.
  const reach = 300 + 2 * values.join(" ").length;
  return told.some((text) => {
    for (let start = 0; start < text.length; start += reach) {
      const written = text.slice(start, start + 2 * reach);
      const part = written.includes(name) ? written.replace(escapes, " ") : "";
      if (!callMarkup.test(part)) continue;
      const known = wordsOf(part).filter((word) => !word.startsWith("arg_"));
      const line = ` ${known.join(" ")} `;
      if (!beginnings.some((beginning) => line.includes(beginning))) continue;
      const all = new Set(known);
      if (words.filter((word) => all.has(word)).length >= leastShare * words.length) return true;
    }
    return false;
  });
}

/** What others have written: the results of tools, and the user's messages with all that was pasted into them. */
export const toldTexts = (items: readonly ProviderItem[]): string[] =>
  items.flatMap((item) =>
    item.type === "function_call_output" || (item.type === "message" && item.role === "user")
      ? partsText(item.content)
      : [],
  );
