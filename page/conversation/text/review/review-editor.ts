import { readBlocks } from "../markdown/markdown-blocks.ts";
import { showItemNumbers } from "../markdown/markdown-list.ts";
import { markdownLines, renderMarkdownInto } from "../markdown/render-markdown.ts";
import { type BlockSource, blocks } from "./markdown-serializer.ts";

/** Lets a user correct a rendered document in place; each change gives the whole document as Markdown. */
export function mountMarkdownReviewEditor(
  editor: HTMLElement,
  markdown: string,
  onChange: (markdown: string) => void,
): void {
  renderMarkdownInto(editor, markdown);
  for (const card of editor.querySelectorAll(".md-code-block")) card.replaceWith(card.querySelector("pre")!);
  for (const wrap of editor.querySelectorAll<HTMLElement>(".md-local-file-link-wrap"))
    wrap.replaceWith(createFileLink(wrap));
  const sources = sourcesOfBlocks(editor, markdown);
  editor.contentEditable = "true";
  editor.role = "textbox";
  editor.ariaMultiLine = "true";

  editor.addEventListener("input", () => {
    for (const list of editor.querySelectorAll("ol")) showItemNumbers(list);
    onChange(blocks(editor, sources));
  });
  editor.addEventListener("click", (event) => {
    if (event.target instanceof Element && event.target.closest("a")) event.preventDefault();
  });
  editor.addEventListener("paste", (event) => {
    event.preventDefault();
    // The one way to insert text that the user can undo.
    document.execCommand("insertText", false, event.clipboardData?.getData("text/plain") ?? "");
  });
}

/** The renderer makes one element of each block, in order. */
function sourcesOfBlocks(editor: HTMLElement, markdown: string): Map<Element, BlockSource> {
  const lines = markdownLines(markdown);
  const sources = new Map<Element, BlockSource>();
  let end = 0;
  for (const [index, block] of readBlocks(lines).entries()) {
    const element = editor.children[index]!;
    const gap = ["", ...lines.slice(end, block.start), ""].join("\n");
    sources.set(element, {
      text: block.lines.join("\n"),
      gap,
      before: element.previousSibling,
      mounted: element.cloneNode(true),
    });
    end = block.start + block.lines.length;
  }
  return sources;
}

/** A link without an address can't leave the page. */
function createFileLink(wrap: HTMLElement): HTMLElement {
  const button = wrap.querySelector("button")!;
  const link = document.createElement("a");
  Object.assign(link.dataset, wrap.dataset, { markdownHref: button.dataset.messagePath });
  link.textContent = button.dataset.markdownLabel ?? "";
  return link;
}
