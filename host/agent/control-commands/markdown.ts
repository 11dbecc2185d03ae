// Titles, paths and output are shown as they are, whatever marks they contain.
import { textStart } from "../../core/cut-text.ts";

const MAX_LINE_LENGTH = 200;

const oneLine = (text: string) => textStart(text.replace(/\s+/g, " ").trim(), MAX_LINE_LENGTH);

function fenceFor(text: string, shortest: number): string {
  const runs = text.match(/`+/g) ?? [];
  return "`".repeat(Math.max(shortest, ...runs.map(({ length }) => length + 1)));
}

/** The page's Markdown knows no backslash escapes, so a text that may hold a mark is shown as code. */
export const plain = (text: string): string => (/[`*[]|(?<!\w)_/.test(text) ? code(text) : oneLine(text));

export function code(text: string): string {
  const fence = fenceFor(text, 1);
  return fence.length === 1 ? `\`${oneLine(text)}\`` : `${fence} ${oneLine(text)} ${fence}`;
}

export const codeBlock = (text: string): string => `${fenceFor(text, 3)}text\n${text}\n${fenceFor(text, 3)}`;

export function table(head: readonly string[], rows: readonly (readonly (string | number)[])[]): string {
  return [head, head.map(() => "---"), ...rows]
    .map((cells) => `| ${cells.map((cell) => String(cell).replaceAll("|", "\\|")).join(" | ")} |`)
    .join("\n");
}

export const paragraphs = (...parts: (string | false)[]): string => parts.filter(Boolean).join("\n\n");
