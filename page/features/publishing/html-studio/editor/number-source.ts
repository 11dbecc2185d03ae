// Finds the texts and pictures of a page's source, so that an edit can replace exactly their characters.
import { decodeHTML } from "entities";
import type { NumberedSource, SourcePicture, SourceText, Splice } from "./source-records.ts";
import {
  addAttribute,
  attributeOf,
  elementsOf,
  isElement,
  removeStartTag,
  replaceAttribute,
  type SourceElement,
  type SourceNode,
  type SourceTree,
} from "./source-tree.ts";

/** What these contain is no text on the page, or can't hold a caret. */
const uneditable = new Set(
  "head title script style noscript noembed noframes xmp plaintext textarea select datalist iframe object video audio canvas svg math".split(
    " ",
  ),
);

/** `marks` are the attributes by which the editor finds them again in the live page. */
export function numberSource(source: string, tree: SourceTree): { numbered: NumberedSource; marks: Splice[] } {
  const texts: SourceText[] = [];
  const pictures: SourcePicture[] = [];
  // By offset: the parser opens an unclosed <b> again in each paragraph, as several elements with one tag.
  const marks = new Map<number, Splice>();
  for (const element of elementsOf(tree, ({ tagName }) => uneditable.has(tagName))) {
    const isBody = element.tagName === "body";
    const offset = element.sourceCodeLocation?.startTag?.startOffset;
    if (offset === undefined && !isBody) continue;
    const mark = (attribute: string) => marks.set(offset!, addAttribute(element, attribute)[0]!);

    if (element.tagName === "img") mark(`data-html-studio-image="${pictures.push(pictureOf(element)) - 1}"`);
    const owner = isBody ? "" : String(offset);
    const own = element.childNodes.flatMap((node) => textOf(node, source, owner) ?? []);
    for (const text of own) texts.push(text);
    if (own.length > 0 && !isBody) mark(`data-html-studio-texts="${owner}"`);
  }
  return {
    numbered: { declaresUtf8: declaresUtf8(source, tree), texts, pictures },
    marks: [...marks.values()],
  };
}

const isBlank = (sign: string | undefined) => sign !== undefined && " \t\n\f\r".includes(sign);

function textOf(node: SourceNode, source: string, owner: string): SourceText | null {
  if (!("value" in node) || !node.sourceCodeLocation || !node.value.trim()) return null;
  let { startOffset: start, endOffset: end } = node.sourceCodeLocation;
  // After white space that it drops, the parser puts the start at the last character of an entity.
  start -= /&#?\w+$/.exec(source.slice(Math.max(0, start - 32), start))?.[0].length ?? 0;
  while (isBlank(source[start])) start++;
  while (isBlank(source[end - 1])) end--;
  const text = decodeHTML(source.slice(start, end).replace(/\r\n?/g, "\n"));
  // The parser joins the texts around a stray tag, which an edit must not swallow.
  return text.trim() === node.value.trim() ? { start, end, text, owner } : null;
}

function pictureOf(image: SourceElement): SourcePicture {
  const [src = addAttribute(image, "src")[0]!] = replaceAttribute(image, "src", "src");
  const siblings = image.parentNode?.nodeName === "picture" ? image.parentNode.childNodes : [];
  const sources = siblings.filter(isElement).filter(({ tagName }) => tagName === "source");
  return {
    address: attributeOf(image, "src") ?? "",
    // A script that loads pictures lazily copies "data-src" over "src".
    addresses: [src, ...replaceAttribute(image, "data-src", "data-src")],
    removals: [
      ...["srcset", "sizes", "data-srcset"].flatMap((name) => replaceAttribute(image, name)),
      ...sources.flatMap(removeStartTag),
    ],
  };
}

function declaresUtf8(source: string, tree: SourceTree): boolean {
  const namesUtf8 = (meta: SourceElement) =>
    /^utf-?8$/i.test(attributeOf(meta, "charset") ?? "") || /charset=utf-?8/i.test(attributeOf(meta, "content") ?? "");
  return (
    source.startsWith("\ufeff") ||
    [...elementsOf(tree)].some((element) => element.tagName === "meta" && namesUtf8(element))
  );
}
