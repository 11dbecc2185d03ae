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

/** The lines of a fragment: each block of the page begins a new one. Preformatted text keeps its indentation. */
export function htmlToPlainText(html: string): string {
  // The split puts its group at the odd places: "" for a start tag, "/" for an end tag.
  const parts = withoutUnseenParts(html).split(/<(\/?)pre(?=[\s>])[^<>]*>/i);
  return parts
    .flatMap((part, place) => (place % 2 === 1 ? [] : linesOfFragment(part, parts[place - 1] === "")))
    .filter((line) => line !== "")
    .join("\n");
}

function linesOfFragment(html: string, isPreformatted: boolean): string[] {
  const tag = /<(?=[a-z/!?])\/?([a-z0-9]*)[^>]*(?:>|$)/gi;
  const text = html.replace(tag, (_, name: string) => {
    if (inlineTags.has(name.toLowerCase())) return "";
    return /^t[dh]$/i.test(name) ? " " : "\n";
  });
  return decodeHTML(text)
    .split("\n")
    .map((line) => (isPreformatted ? line.trimEnd() : oneLine(line)));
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
