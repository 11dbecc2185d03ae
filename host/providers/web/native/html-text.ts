// Turns pages into text. Each step passes a page once from start to end, however broken its markup is: a model can name
// any address.

import { decodeHTML, decodeHTMLAttribute } from "entities";
import { oneLine } from "../../../../shared/text/one-line.ts";
import { words } from "../../../../shared/text/words.ts";
import { textStart } from "../../../core/cut-text.ts";
import { OpenLists } from "./html-lists.ts";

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

/** As in a browser, any other element stands in the middle of its line. */
const blockTags = new Set(
  words(`
    address article aside blockquote body br caption center dd details dialog dir div dl dt fieldset figcaption figure
    footer form frameset h1 h2 h3 h4 h5 h6 head header hgroup hr html iframe legend li listing main menu nav ol optgroup
    option p plaintext pre search section summary title ul xmp
  `),
);
const rowTags = new Set(words("tr table thead tbody tfoot"));

/** An attribute's value may hold the sign that ends a tag. */
const tag = /<(?=[a-z/!?])(\/?)([a-z0-9:-]*)((?:[^>=]+|=\s*(?:"[^"]*"|'[^']*')?)*)(?:>|$)/gi;

// They stand for the page's structure until its white space is settled.
const itemBegins = "\uE000";
const deeper = "\uE001";
const cellBegins = "\uE002";
const rowEdge = "\uE003";

/** Pages are laid out with tables too: a longer row holds columns of text, and keeps their lines. */
const longestDataRow = 300;

/** The lines of a fragment: each block of the page begins a new one. Preformatted text keeps its lines and indentation. */
export function htmlToPlainText(html: string): string {
  // The split puts its group at the odd places: "" for a start tag, "/" for an end tag.
  const seen = withoutUnseenParts(html);
  const parts = seen.split(/<(\/?)pre(?=[\s>])[^<>]*>/i);
  const lists = new OpenLists(seen);
  return parts
    .flatMap((part, place) => (place % 2 === 1 ? [] : linesOfFragment(part, parts[place - 1] === "", lists)))
    .filter((line) => line !== "")
    .join("\n");
}

function linesOfFragment(html: string, isPreformatted: boolean, lists: OpenLists): string[] {
  const text = (isPreformatted ? html : withoutLineEnds(withStyledLines(html))).replace(
    tag,
    (_, end: string, name: string, attributes: string) => {
      const tagName = name.toLowerCase();
      if (tagName === "td" || tagName === "th") return end ? "" : cellBegins;
      if (tagName === "li" && !end) {
        const number = lists.nextNumber(attributes);
        return `\n${deeper.repeat(lists.level)}${number}${number && itemBegins}`;
      }
      if (tagName === "ol" || tagName === "ul") {
        if (end) lists.close();
        else lists.open(tagName === "ol", attributes);
      }
      if (rowTags.has(tagName)) return rowEdge;
      return blockTags.has(tagName) ? "\n" : "";
    },
  );
  // An item's text may begin in a block of its own.
  return decodeHTML(text.replace(new RegExp(`${itemBegins}\\s*`, "g"), " "))
    .replace(/[\u00AD\u200B]/g, "")
    .split(rowEdge)
    .flatMap((row) => textOfRow(row).split("\n"))
    .map((line) => (isPreformatted ? line.trimEnd() : oneLine(line)).replaceAll(deeper, "   "))
    .map((line) => (line.trim() === "" ? "" : line));
}

function textOfRow(row: string): string {
  const isData = row.length <= longestDataRow && row.split(cellBegins).length > 2;
  const text = row.replaceAll(cellBegins, " ");
  return isData ? oneLine(text) : text;
}

/** Mail programs and notes keep the lines of a plain text by its style alone. */
function withStyledLines(html: string): string {
  let styled = "";
  return html.replace(
    /<(\/?)([a-z][a-z0-9]*)\b([^<>]*)>([^<]*)/gi,
    (all, end, name: string, attributes, text: string) => {
      if (end && name === styled) styled = "";
      else if (!end && !styled && /white-space:\s*(?:pre|break-spaces)/i.test(attributes)) styled = name;
      return styled && text.includes("\n") ? all.slice(0, -text.length) + text.replaceAll("\n", "<br>") : all;
    },
  );
}

/** The line ends of the source are spaces, except within Chinese and Japanese, which have none. */
function withoutLineEnds(html: string): string {
  const unspaced = "[\\p{Script=Han}\\p{Script=Hiragana}\\p{Script=Katakana}\u3000-\u303F\uFF00-\uFFEF]";
  return html
    .replace(/\s+/g, (space) => (space.includes("\n") ? "\n" : " "))
    .replace(new RegExp(`(?<=${unspaced})\n(?=${unspaced})`, "gu"), "")
    .replaceAll("\n", " ");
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
