// Turns pages into text. Each step passes a page once from start to end, however broken its markup is: a model can name
// any address.

import { decodeHTML, decodeHTMLAttribute } from "entities";
import { oneLine } from "../../../../shared/text/one-line.ts";
import { words } from "../../../../shared/text/words.ts";
import { textStart } from "../../../core/cut-text.ts";

export interface ReadableText {
  title: string;
  text: string;
  truncated: boolean;
}

export function extractReadableTextFromHtml(html: string, maxCharacters = 20_000): ReadableText {
  const title = htmlToLine(elementContent(html, /<title(?:\s[^<>]*)?>/i, "</title"));
  const text = htmlToPlainText(html);
  if (text.length <= maxCharacters) return { title, text, truncated: false };
  return { title, text: textStart(text, maxCharacters).trim(), truncated: true };
}

const inlineTags = new Set(
  words("a abbr b bdi bdo cite code em font i kbd mark q s small span strong sub sup time u wbr"),
);

/** The lines of a fragment: each block of the page begins a new one. Preformatted text keeps its lines and indentation. */
export function htmlToPlainText(html: string): string {
  // The split puts its group at the odd places: "" for a start tag, "/" for an end tag.
  const parts = withoutUnseenParts(html).split(/<(\/?)pre(?=[\s>])[^<>]*>/i);
  const lists: ItemCount[] = [];
  return parts
    .flatMap((part, place) => (place % 2 === 1 ? [] : linesOfFragment(part, parts[place - 1] === "", lists)))
    .filter((line) => line !== "")
    .join("\n");
}

/** How many items an open list has shown; null for one without numbers. */
type ItemCount = number | null;

/** Stands behind an item's number, whose text may begin in a block of its own. */
const itemBegins = "\uE000";

function linesOfFragment(html: string, isPreformatted: boolean, lists: ItemCount[]): string[] {
  const tag = /<(?=[a-z/!?])(\/?)([a-z0-9]*)([^>]*)(?:>|$)/gi;
  // Elsewhere the source's line ends are spaces.
  const source = isPreformatted ? html : html.replace(/\s+/g, " ");
  const text = source.replace(tag, (_, end: string, name: string, attributes: string) => {
    const tagName = name.toLowerCase();
    if (inlineTags.has(tagName)) return "";
    if (tagName === "td" || tagName === "th") return " ";
    return tagName === "li" && !end ? `\n${itemNumber(lists, attributes)}` : noteList(lists, tagName, end, attributes);
  });
  return decodeHTML(text.replace(new RegExp(`${itemBegins}\\s*`, "g"), " "))
    .split("\n")
    .map((line) => (isPreformatted ? line.trimEnd() : oneLine(line)));
}

function noteList(lists: ItemCount[], tagName: string, end: string, attributes: string): string {
  if (tagName === "ol" || tagName === "ul") {
    if (end) lists.pop();
    else lists.push(tagName === "ol" ? (numberIn(attributes, "start") ?? 1) - 1 : null);
  }
  return "\n";
}

function itemNumber(lists: ItemCount[], attributes: string): string {
  const count = lists.at(-1) ?? null;
  if (count === null) return "";
  const number = numberIn(attributes, "value") ?? count + 1;
  lists[lists.length - 1] = number;
  return `${number}.${itemBegins}`;
}

function numberIn(attributes: string, name: string): number | undefined {
  const value = new RegExp(`\\s${name}\\s*=\\s*["']?(-?\\d{1,6})\\b`, "i").exec(attributes)?.[1];
  return value === undefined ? undefined : Number(value);
}

/** The text of a title or a snippet, in one line: the texts that hold it are read back line by line. */
export function htmlToLine(html: string): string {
  return oneLine(htmlToPlainText(html));
}

/** The value of an attribute, in which an ampersand needs no escape. */
export function decodeHtmlEntities(value: string): string {
  return decodeHTMLAttribute(value);
}

/** What stands between the first such start tag and the end tag after it; empty when one is missing. */
export function elementContent(html: string, startTag: RegExp, endTag: string): string {
  const start = startTag.exec(html);
  if (!start) return "";
  const content = html.slice(start.index + start[0].length);
  const end = content.search(new RegExp(endTag, "i"));
  return end < 0 ? "" : content.slice(0, end);
}

/** Leaves out comments and the elements that no reader sees. */
function withoutUnseenParts(html: string): string {
  const edges = [...html.matchAll(/<\/?(?:script|style|noscript|svg|template)(?=[\s/>])|<!--|-->/gi)].map(
    ({ 0: edge, index }) => ({ edge: edge.toLowerCase(), index }),
  );
  const lastPlaces = new Map(edges.map(({ edge, index }) => [edge, index]));
  // A page that was cut can end inside a script; the other elements are often left open.
  const runsToTheEnd = /^<(?:script|style|!--)$/;
  let text = "";
  let seenFrom = 0;
  let awaited = "";
  for (const { edge, index } of edges) {
    if (awaited) {
      if (edge !== awaited) continue;
      seenFrom = html.indexOf(">", index) + 1 || html.length;
      awaited = "";
    } else if (index >= seenFrom && edge !== "-->" && !edge.startsWith("</")) {
      const end = edge === "<!--" ? "-->" : edge.replace("<", "</");
      if (!runsToTheEnd.test(edge) && (lastPlaces.get(end) ?? 0) < index) continue;
      text += html.slice(seenFrom, index) + (edge === "<!--" ? "" : " ");
      awaited = end;
    }
  }
  return awaited ? text : text + html.slice(seenFrom);
}
