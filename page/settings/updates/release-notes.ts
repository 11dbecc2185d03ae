/*
 * Finds one version's heading in the changelog page and copies what follows it, up to the next h1
 * or h2, into a fragment. The copy consists of new text nodes and new elements without attributes.
 * A missing version or a section without text gives null.
 */
import { words } from "../../../shared/text/words.ts";

const allowedTags = new Set(words("p ul ol li h3 h4 strong em b i code pre blockquote br"));
const droppedTags = new Set(
  words("script style template iframe object embed svg math form button select textarea noscript"),
);
/**
 * Nodes nested deeper than this are left out, which bounds the recursion of copyOf().
 */
const deepest = 40;

/** A version's section of the changelog, built anew from bare tags: nothing of the page's own markup gets through. */
export function extractUpdateReleaseNotes(
  html: string,
  version: string,
): { title: string; notes: DocumentFragment } | null {
  const headings = [...new DOMParser().parseFromString(html, "text/html").querySelectorAll("h2")];
  // "v1.2.3（内部版本 2）" yields 1.2.3; "1.2.30" is compared whole and doesn't match, and "1.2.3-beta"
  // fails the lookahead.
  const heading = headings.find((one) => /^v?(\d+\.\d+\.\d+)(?=\s|版本|（|\(|$)/i.exec(titleOf(one))?.[1] === version);
  if (!heading) return null;
  const notes = document.createDocumentFragment();
  for (let node = heading.nextSibling; node && !/^H[12]$/.test(node.nodeName); node = node.nextSibling) {
    notes.append(...copyOf(node, 0));
  }
  return notes.textContent?.trim() ? { title: titleOf(heading), notes } : null;
}

function titleOf(heading: Element): string {
  const copy = heading.cloneNode(true) as Element;
  for (const link of copy.querySelectorAll("a")) link.remove();
  return copy.textContent?.trim() ?? "";
}

function copyOf(node: Node, depth: number): Node[] {
  if (depth > deepest) return [];
  if (node instanceof Text) return [document.createTextNode(node.data)];
  if (!(node instanceof Element) || droppedTags.has(node.localName)) return [];
  const children = [...node.childNodes].flatMap((child) => copyOf(child, depth + 1));
  // An unlisted tag vanishes but its content stays: a paragraph inside a div comes out as the
  // paragraph alone.
  if (!allowedTags.has(node.localName)) return children;
  const bare = document.createElement(node.localName);
  bare.append(...children);
  return [bare];
}
