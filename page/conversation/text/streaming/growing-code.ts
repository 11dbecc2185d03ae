// A long code block that is still being written keeps its finished lines: only its last ones are built anew.
import { highlightCode } from "../markdown/code-highlight.ts";
import type { Block } from "../markdown/markdown-blocks.ts";
import { appendAll, readFence } from "../markdown/render-markdown.ts";

/** A shorter block costs little to build whole. */
const leastLength = 2_000;

interface GrowingCode {
  opening: string;
  /** The finished lines that the element shows, and in how many nodes. */
  finished: string;
  nodeCount: number;
}

const growing = new WeakMap<Element, GrowingCode>();

/** To be called when someone else has built what the container shows, in nodes that are not counted here. */
export function forgetGrowingCode(container: Element): void {
  growing.delete(container);
}

/**
 * Brings the container's last block up to date if it is such a block; returns false if the caller has to build it. A
 * string that spans lines is highlighted once the fence closes and the block is built whole.
 */
export function growCodeBlock(container: Element, kept: number, blocks: readonly Block[], grows: boolean): boolean {
  const [block] = blocks;
  const card = container.children.length === kept + 1 ? container.lastElementChild : null;
  const code = card?.matches(".md-code-block") ? card.querySelector("code") : null;
  const shown = growing.get(container);
  if (blocks.length === 0 && container.children.length === kept) return false;
  growing.delete(container);
  if (!grows || blocks.length !== 1 || block?.kind !== "code") return false;
  const { source, isClosed } = readFence(block.lines);
  if (isClosed || source.length < leastLength) return false;
  const opening = `${kept} ${block.lines[0]}`;
  if (!code || shown?.opening !== opening || !source.startsWith(shown.finished)) {
    growing.set(container, { opening, finished: "", nodeCount: 0 });
    return false;
  }

  while (code.childNodes.length > shown.nodeCount) code.lastChild!.remove();
  const finished = source.slice(0, source.lastIndexOf("\n") + 1);
  // In elements of their own, so that nothing joins them with the text that follows.
  if (finished.length > shown.finished.length) code.append(highlighted(finished.slice(shown.finished.length)));
  growing.set(container, { opening, finished, nodeCount: code.childNodes.length });
  code.append(highlighted(source.slice(finished.length)));
  return true;
}

function highlighted(source: string): HTMLElement {
  const span = document.createElement("span");
  appendAll(span, highlightCode(source));
  return span;
}
