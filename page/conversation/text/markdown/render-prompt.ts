import { textBlocks } from "../../../controls/content/text-blocks.ts";
import { appendAll, createBlock, markdownLines } from "./render-markdown.ts";

/** A fence that is never closed, or has other text beside it, is text like the rest. */
const fencedCode = /^[ \t]*(`{3,})[^`\n]*\n(?:.*\n)*?[ \t]*\1`*[ \t]*$/gm;

/** Shows a prompt as it was typed, since `__init__` or `# note` in it is rarely Markdown. Only fences become blocks. */
export function renderPromptInto(container: Element, prompt: string): void {
  const text = markdownLines(prompt).join("\n");
  const blocks: HTMLElement[] = [];
  let written = 0;
  for (const { 0: code, index } of text.matchAll(fencedCode)) {
    blocks.push(...typedText(text.slice(written, index)));
    blocks.push(createBlock({ kind: "code", lines: code.split("\n"), start: 0 }));
    written = index + code.length;
  }
  container.replaceChildren();
  appendAll(container, [...blocks, ...typedText(text.slice(written))]);
}

/** The margins of the blocks replace the line breaks around the text. */
function typedText(text: string): HTMLElement[] {
  if (text.trim() === "") return [];
  const paragraph = document.createElement("p");
  paragraph.className = "typed-text";
  paragraph.append(...textBlocks(text.replace(/^\n+/, "").trimEnd()));
  return [paragraph];
}
