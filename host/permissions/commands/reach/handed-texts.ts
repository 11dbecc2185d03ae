// The texts of a script that it may hand to another shell.
import { anything } from "./paths-of-word.ts";
import { quotedTexts } from "./quoted-text.ts";
import type { Part } from "./script-parts.ts";

/** Where a command has one of these, a text that is only quoted, printed or written to a file can turn into commands. */
const runsTexts =
  /(?<![\w.-])(?:(?:ba|z|da|k|fi|s)?sh|source|eval|trap|env|su|script|flock|watch|parallel|tmux|screen|osascript|make)(?![\w.-])|\b(?:alias|chmod(?:Sync)?|install\s+-\w*m)\b|\$SHELL\b|(?:^|[;&|({!]\s*|\b(?:then|do|else|if|while|until|command|builtin)\s+|(?<!\S)\w+=\S{0,200}\s+)\.\s|\b(?:system|popen|spawn|exec)(?:Sync)?\b\W/m;

export const mayRunTexts = (parts: readonly Part[]): boolean =>
  parts.some((part) => ("text" in part ? runsTexts.test(part.text) : mayRunTexts(part.parts)));

/** What a command writes, prints or has in quotes, with the line ends that are written as "\n" and anything for each "%s". */
export function handedTexts(text: string, documents: readonly string[]): string[] {
  const [, printed] = /^(?:echo|printf)\s+(.*)$/s.exec(text) ?? [];
  const quoted = [...(printed ? [printed.replace(/["']/g, "")] : []), ...quotedTexts(text)]
    .filter((one) => /\s/.test(one))
    .map((one) => one.replace(/%[sbq]/g, anything).replace(/\\[nt]/g, "\n"));
  return [...quoted, ...documents].map((one) => one.replace(/^\s*-?[!@]/gm, ""));
}

/** How a program in another language hands one of its texts to a shell. */
const handsToShell = /\b(?:system|popen|Popen|subprocess\.\w+|exec(?:Sync)?|spawn(?:Sync)?)\(\s*["'`]([^"'`\n]*)/g;

export const textsForShell = (program: string): string[] =>
  [...program.matchAll(handsToShell)].map(([, text]) => text!);
