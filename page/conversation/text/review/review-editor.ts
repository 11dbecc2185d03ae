import { showItemNumbers } from "../markdown/markdown-list.ts";
import { renderMarkdownInto } from "../markdown/render-markdown.ts";
import { blocks } from "./markdown-serializer.ts";

/** Lets a person correct a rendered document in place; each change gives the whole document as Markdown. */
export function mountMarkdownReviewEditor(
  editor: HTMLElement,
  markdown: string,
  onChange: (markdown: string) => void,
): void {
  renderMarkdownInto(editor, markdown);
  for (const card of editor.querySelectorAll(".md-code-block")) card.replaceWith(card.querySelector("pre")!);
  for (const wrap of editor.querySelectorAll(".md-local-file-link-wrap")) wrap.replaceWith(createFileLink(wrap));
  editor.contentEditable = "true";
  editor.role = "textbox";
  editor.ariaMultiLine = "true";

  editor.addEventListener("input", () => {
    for (const list of editor.querySelectorAll("ol")) showItemNumbers(list);
    onChange(blocks(editor));
  });
  editor.addEventListener("click", (event) => {
    if (event.target instanceof Element && event.target.closest("a")) event.preventDefault();
  });
  editor.addEventListener("paste", (event) => {
    event.preventDefault();
    // The one way to insert text that the person can undo.
    document.execCommand("insertText", false, event.clipboardData?.getData("text/plain") ?? "");
  });
}

/** A link without an address can't leave the page. */
function createFileLink(wrap: Element): HTMLElement {
  const button = wrap.querySelector("button")!;
  const link = document.createElement("a");
  link.dataset.markdownHref = button.dataset.messagePath;
  link.textContent = button.textContent;
  return link;
}
