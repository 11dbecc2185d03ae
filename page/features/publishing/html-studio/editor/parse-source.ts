// Most of a large page are its embedded pictures. The parser would read them letter by letter, which takes seconds, so it
// gets the page without them, and the places that it finds are moved back to where they are in the whole page.
import { parse, type Token } from "parse5";
import type { SourceNode, SourceTree } from "./source-tree.ts";

interface Cut {
  /** Where its mark ends in the shorter page. */
  end: number;
  /** By how much that is less than in the whole page. */
  missing: number;
  data: string;
}

const dataStart = ";base64,";
const longData = 10_000;

/** A byte order mark would count as text before the doctype; a blank in its place keeps all offsets. */
export const withoutByteOrderMark = (source: string) => source.replace(/^\ufeff/, " ");

export function parseSource(source: string): SourceTree {
  const mark = crypto.randomUUID();
  const { shorter, cuts } = withoutLongData(withoutByteOrderMark(source), mark);
  const tree = parse(shorter, { sourceCodeLocationInfo: true });
  if (cuts.length > 0) putBack(tree.childNodes, cuts, new RegExp(`${mark}/(\\d+)/`, "g"));
  return tree;
}

function withoutLongData(source: string, mark: string): { shorter: string; cuts: Cut[] } {
  const cuts: Cut[] = [];
  let [shorter, kept] = ["", 0];
  for (let found = source.indexOf(dataStart); found >= 0; found = source.indexOf(dataStart, found + 1)) {
    const start = found + dataStart.length;
    const behind = /[^\w+/=-]/g;
    behind.lastIndex = start;
    const end = behind.exec(source)?.index ?? source.length;
    if (end - start < longData) continue;
    shorter += `${source.slice(kept, start)}${mark}/${cuts.length}/`;
    cuts.push({ end: shorter.length, missing: end - shorter.length, data: source.slice(start, end) });
    kept = end;
  }
  return { shorter: shorter + source.slice(kept), cuts };
}

function putBack(nodes: readonly SourceNode[], cuts: readonly Cut[], marks: RegExp): void {
  const whole = (text: string) => text.replace(marks, (_, index: string) => cuts[Number(index)]!.data);
  // The parser gives some elements the same places.
  const moved = new Set<object>();
  function move(place: Partial<Token.ElementLocation> | null | undefined): void {
    if (!place || moved.has(place)) return;
    moved.add(place);
    place.startOffset = wholeOffset(place.startOffset!, cuts);
    place.endOffset = wholeOffset(place.endOffset!, cuts);
    for (const part of [place.startTag, place.endTag, ...Object.values(place.attrs ?? {})]) move(part);
  }
  const waiting = [...nodes];
  for (let node = waiting.pop(); node; node = waiting.pop()) {
    move(node.sourceCodeLocation);
    if ("value" in node) node.value = whole(node.value);
    if ("attrs" in node) for (const attribute of node.attrs) attribute.value = whole(attribute.value);
    if ("childNodes" in node) for (const child of node.childNodes) waiting.push(child);
  }
}

/** Nothing begins or ends inside a mark. */
function wholeOffset(offset: number, cuts: readonly Cut[]): number {
  let [first, last] = [0, cuts.length];
  while (first < last) {
    const middle = (first + last) >> 1;
    if (cuts[middle]!.end <= offset) first = middle + 1;
    else last = middle;
  }
  return offset + (cuts[first - 1]?.missing ?? 0);
}
