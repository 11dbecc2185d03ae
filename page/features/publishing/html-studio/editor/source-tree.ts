import type { DefaultTreeAdapterTypes } from "parse5";
import type { Splice } from "./source-records.ts";

export type SourceElement = DefaultTreeAdapterTypes.Element;
export type SourceNode = DefaultTreeAdapterTypes.ChildNode;
export type SourceTree = DefaultTreeAdapterTypes.Document;

export const isElement = (node: SourceNode): node is SourceElement => "tagName" in node;

/** In document order, without those that `skips` and what they contain. */
export function* elementsOf(tree: SourceTree, skips = (_element: SourceElement) => false): Generator<SourceElement> {
  const waiting = tree.childNodes.toReversed();
  for (let node = waiting.pop(); node; node = waiting.pop()) {
    if (!isElement(node) || skips(node)) continue;
    yield node;
    for (const child of node.childNodes.toReversed()) waiting.push(child);
  }
}

export const attributeOf = (element: SourceElement, name: string): string | undefined =>
  element.attrs.find((attribute) => attribute.name === name)?.value;

/** The text directly in an element, as a script's or a title's. */
export const textOf = (element: SourceElement): string =>
  element.childNodes.map((node) => ("value" in node ? node.value : "")).join("");

/** A list, empty if the attribute isn't in the source. */
export function replaceAttribute(element: SourceElement, name: string, text = ""): Splice[] {
  const place = element.sourceCodeLocation?.attrs?.[name];
  return place ? [{ start: place.startOffset, end: place.endOffset, text }] : [];
}

/** Inserts right after the tag's name. Empty for an element that the parser has implied. */
export function addAttribute(element: SourceElement, text: string): Splice[] {
  const tag = element.sourceCodeLocation?.startTag;
  if (!tag) return [];
  const at = tag.startOffset + 1 + element.tagName.length;
  return [{ start: at, end: at, text: ` ${text}` }];
}

export function removeStartTag(element: SourceElement): Splice[] {
  const tag = element.sourceCodeLocation?.startTag;
  return tag ? [{ start: tag.startOffset, end: tag.endOffset, text: "" }] : [];
}
