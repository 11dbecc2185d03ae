// Titles, paths and output are shown as they are, whatever marks they contain.

import { backtickFence } from "../../../shared/text/backtick-fence.ts";
import { oneLine } from "../../../shared/text/one-line.ts";
import { textStart } from "../../core/cut-text.ts";

const MAX_LINE_LENGTH = 200;

const shortLine = (text: string) => textStart(oneLine(text), MAX_LINE_LENGTH);

/** The page's Markdown knows no backslash escapes, so a text that may hold a mark is shown as code. */
export const plain = (text: string): string => (/[`*[]|(?<!\w)_/.test(text) ? code(text) : shortLine(text));

export function code(text: string): string {
  const fence = backtickFence(text, 1);
  return fence.length === 1 ? `\`${shortLine(text)}\`` : `${fence} ${shortLine(text)} ${fence}`;
}

export const codeBlock = (text: string): string => `${backtickFence(text)}text\n${text}\n${backtickFence(text)}`;

export function table(head: readonly string[], rows: readonly (readonly (string | number)[])[]): string {
  return [head, head.map(() => "---"), ...rows]
    .map((cells) => `| ${cells.map((cell) => String(cell).replaceAll("|", "\\|")).join(" | ")} |`)
    .join("\n");
}

export const paragraphs = (...parts: (string | false)[]): string => parts.filter(Boolean).join("\n\n");
