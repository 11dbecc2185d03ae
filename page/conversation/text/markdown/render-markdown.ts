import { highlightCode } from "./code-highlight.ts";
import { createCopyButton } from "./copy-button.ts";
import { type Block, type BlockKind, fenceLine, headingLine, quoteLine, readBlocks } from "./markdown-blocks.ts";
import { appendInlineContent, appendInlineLines } from "./markdown-inline.ts";
import { createList } from "./markdown-list.ts";
import { createTable } from "./markdown-table.ts";

/** Shows a Markdown text in the container, which carries the class "rich" for its styles. */
export function renderMarkdownInto(container: Element, markdown: string): void {
  container.replaceChildren();
  appendAll(container, readBlocks(markdownLines(markdown)).map(createBlock));
}

export const markdownLines = (markdown: string): string[] => markdown.replaceAll("\r\n", "\n").split("\n");

export const createBlock = ({ kind, lines }: Block): HTMLElement => creators[kind](lines);

const creators: Record<BlockKind, (lines: readonly string[]) => HTMLElement> = {
  code: (lines) => createCodeCard(readFence(lines)),
  heading([line = ""]) {
    const [, marks = "", text = ""] = headingLine.exec(line)!;
    const heading = document.createElement(`h${marks.length}`);
    appendInlineContent(heading, text);
    return heading;
  },
  quote(lines) {
    const quote = document.createElement("blockquote");
    quote.append(createParagraph(lines.map((line) => line.replace(quoteLine, ""))));
    return quote;
  },
  table: createTable,
  bullets: (lines) => createList("ul", lines),
  numbers: (lines) => createList("ol", lines),
  paragraph: createParagraph,
};

function createParagraph(lines: readonly string[]): HTMLElement {
  const paragraph = document.createElement("p");
  appendInlineLines(paragraph, lines);
  return paragraph;
}

/** Appends in a loop: a long list of arguments would overflow the stack. */
export function appendAll(parent: Element, nodes: readonly (string | Node)[]): void {
  for (const node of nodes) parent.append(node);
}

/** The lines of a code block lose as much indentation as its fence has, as in a list item. */
export function readFence([opening = "", ...rest]: readonly string[]) {
  const [, fence = "", info = ""] = fenceLine.exec(opening)!;
  const isClosed = rest.at(-1)?.trimStart().startsWith(fence) === true;
  if (isClosed) rest.pop();
  const indent = new RegExp(`^[ \\t]{0,${opening.indexOf("`")}}`);
  return { language: info.trim(), source: rest.map((line) => line.replace(indent, "")).join("\n"), isClosed };
}

export function createCodeCard({ language, source }: { language: string; source: string }): HTMLElement {
  const label = document.createElement("span");
  label.className = "md-code-lang";
  label.textContent = language || "text";
  const head = document.createElement("div");
  head.className = "md-code-head";
  head.append(label, createCopyButton());

  const code = document.createElement("code");
  // A class holds no blanks; with its own kind of blank the language stays one class.
  if (language) code.className = `language-${language.replace(/\s/g, "\u00a0")}`;
  appendAll(code, highlightCode(source));
  const text = document.createElement("pre");
  text.className = "md-code-pre";
  text.tabIndex = 0;
  text.append(code);

  const card = document.createElement("article");
  card.className = "md-code-block copyable-block";
  card.append(head, text);
  return card;
}
