import { textBlocks } from "../../../controls/content/text-blocks.ts";
import { appendAll, createBlock, markdownLines } from "./render-markdown.ts";

const fence = /^[ \t]*(?<ticks>`{3,})(?<beside>[^`\n]*)$/gm;

/** Shows a prompt as it was typed, since `__init__` or `# note` in it is rarely Markdown. Only fences become blocks. */
export function renderPromptInto(container: Element, prompt: string): void {
  const text = markdownLines(prompt).join("\n");
  const blocks: HTMLElement[] = [];
  let written = 0;
  for (const { start, end } of fencedCode(text)) {
    blocks.push(...typedText(text.slice(written, start)));
    blocks.push(createBlock({ kind: "code", lines: text.slice(start, end).split("\n"), start: 0 }));
    written = end;
  }
  container.replaceChildren();
  appendAll(container, [...blocks, ...typedText(text.slice(written))]);
}

/** A fence that is never closed, or has other text beside it, is text like the rest. */
function fencedCode(text: string): { start: number; end: number }[] {
  const fences = Array.from(text.matchAll(fence), ({ 0: line, index, groups }) => {
    const { ticks = "", beside = "" } = groups ?? {};
    return { start: index, end: index + line.length, ticks: ticks.length, closes: beside.trim() ? 0 : ticks.length };
  });
  // Looking for the end of each one that has none would take minutes in a long text.
  let most = 0;
  const longestBehind = fences.map(() => 0);
  for (let index = fences.length - 1; index >= 0; index--) {
    longestBehind[index] = most;
    most = Math.max(most, fences[index]!.closes);
  }
  const code: { start: number; end: number }[] = [];
  for (let index = 0; index < fences.length; index++) {
    const { start, ticks } = fences[index]!;
    if (longestBehind[index]! < ticks) continue;
    do index++;
    while (fences[index]!.closes < ticks);
    code.push({ start, end: fences[index]!.end });
  }
  return code;
}

/** The margins of the blocks replace the line breaks around the text. */
function typedText(text: string): HTMLElement[] {
  if (text.trim() === "") return [];
  const paragraph = document.createElement("p");
  paragraph.className = "typed-text";
  paragraph.append(...textBlocks(text.replace(/^\n+/, "").trimEnd()));
  return [paragraph];
}
