/*
 * Finds the addresses a page refers to by reading its tags from left to right, without building a
 * document. Attributes give addresses directly or through the style sheet scanner, and the bodies
 * of scripts and styles go to their own scanners. A single offset moves through the source and
 * every step must advance it.
 */
import { cssReferences } from "./css.ts";
import { scriptReferences } from "./script.ts";

interface HtmlTag {
  name: string;
  attributes: [name: string, value: string][];
  /** The offset after the tag. */
  end: number;
}

/**
 * The sticky flag makes a pattern match exactly at `lastIndex`, which `matchAt` sets; without it,
 * a match could skip ahead over unread text.
 */
const TAG_START = /<([a-z][a-z0-9:-]*)/iy;
const TAG_END = /\s*\/?>/y;
const ATTRIBUTE = /\s*([^\s=/>]+)\s*(?:=\s*(?:"([^"]*)"?|'([^']*)'?|([^\s>]*)))?/y;
const COMMENT = /<!--.*?(?:-->|$)/sy;

const BODY_SCANNERS = new Map([
  ["script", scriptReferences],
  ["style", cssReferences],
]);

function matchAt(pattern: RegExp, source: string, offset: number) {
  pattern.lastIndex = offset;
  const match = pattern.exec(source);
  return match && { match, end: pattern.lastIndex };
}

/** As written: entities are not decoded. */
export function htmlReferences(source: string): string[] {
  const references: string[][] = [];
  for (let at = source.indexOf("<"); at >= 0; at = source.indexOf("<", at)) {
    const tag = readHtmlTag(source, at);
    // After text that is neither a tag nor a comment, such as the "<" in "1 < 2", the search goes
    // on one character later. An unclosed comment takes the rest of the page.
    at = tag?.end ?? matchAt(COMMENT, source, at)?.end ?? at + 1;
    if (!tag) continue;
    references.push(tag.attributes.flatMap(attributeReferences));

    const scanBody = BODY_SCANNERS.get(tag.name);
    if (!scanBody) continue;
    const closing = matchAt(new RegExp(String.raw`</\s*${tag.name}\s*>`, "gi"), source, at);
    // Without a closing tag the rest counts as the body, so `<script src=a><img src=b>` yields
    // only "a".
    if (!closing) break;
    references.push(scanBody(source.slice(at, closing.match.index)));
    at = closing.end;
  }
  return references.flat();
}

function attributeReferences([name, value]: [string, string]): string[] {
  if (name === "style") return cssReferences(value);
  if (name === "srcset") return value.split(",").map((candidate) => candidate.trim().split(/\s/)[0]!);
  return ["src", "href", "poster", "data"].includes(name) ? [value] : [];
}

function readHtmlTag(source: string, opening: number): HtmlTag | undefined {
  const start = matchAt(TAG_START, source, opening);
  if (!start) return undefined;
  const attributes: HtmlTag["attributes"] = [];
  for (let at = start.end; ; ) {
    // The end is tried before each attribute. A ">" inside quotes doesn't end the tag, because
    // `ATTRIBUTE` has consumed the whole value by then.
    const closing = matchAt(TAG_END, source, at);
    if (closing) return { name: start.match[1]!.toLowerCase(), attributes, end: closing.end };
    const attribute = matchAt(ATTRIBUTE, source, at);
    if (!attribute) return undefined;
    const [, name, ...values] = attribute.match;
    // At most one of the three value groups has matched, and `join` turns the others into empty
    // texts. An attribute without a value thus gets "".
    attributes.push([name!.toLowerCase(), values.join("")]);
    at = attribute.end;
  }
}
