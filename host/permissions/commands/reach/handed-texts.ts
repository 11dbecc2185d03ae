// The texts of a script that it may hand to another shell.
import { anything } from "./paths-of-word.ts";
import { quotedTexts } from "./quoted-text.ts";
import type { Part } from "./script-parts.ts";
import { withoutMessages } from "./written-words.ts";

export interface HandedText {
  text: string;
  /** Otherwise it may be a message, a source file or anything else that is written. */
  isScript: boolean;
}

const startsShell =
  /(?<![\w.-])(?:(?:ba|z|da|k|fi|s)?sh|source|eval|trap|env|su|script|flock|watch|parallel|tmux|screen|osascript|make)(?![\w.-])|\b(?:alias|chmod(?:Sync)?|install\s+-\w*m)\b|\$SHELL\b|(?:^|[;&|({!]\s*|\b(?:then|do|else|if|while|until|command|builtin)\s+|(?<!\S)\w+=\S{0,200}\s+)\.\s|\b(?:system|popen|spawn|exec)(?:Sync)?\b\W/m;
const writesScript = /\.(?:ba|z)?sh(?!\w)/;
const namesShell = /^\s*#!.*sh\b/;

const runsTexts = (command: string): boolean => startsShell.test(withoutMessages(command));

/** Whether a text that one of the commands quotes, prints or writes to a file can turn into commands. */
export const mayRunTexts = (parts: readonly Part[]): boolean =>
  parts.some((part) => ("text" in part ? runsTexts(part.text) : mayRunTexts(part.parts)));

/** What the command writes, prints or has in quotes; without `mayRunTexts` only what is a script by itself. */
export function handedTexts(command: string, documents: readonly string[], mayRunTexts: boolean): HandedText[] {
  const [, printed] = /^(?:echo|printf)\s+(.*)$/s.exec(command) ?? [];
  const quoted = [...(printed ? [printed.replace(/["']/g, "")] : []), ...quotedTexts(command)]
    .filter((text) => /\s/.test(text))
    // With the line ends that are written as "\n", and anything for each "%s".
    .map((text) => text.replace(/%[sbq]/g, anything).replace(/\\[nt]/g, "\n"));
  const isRun = runsTexts(command) || (mayRunTexts && writesScript.test(command));
  return [...quoted, ...documents]
    .map((text) => text.replace(/^[ \t]*[-@!]+(?=\w)/gm, ""))
    .map((text) =>
      isRun || namesShell.test(text) ? { text, isScript: true } : { text: withoutComments(text), isScript: false },
    )
    .filter(({ isScript }) => isScript || mayRunTexts);
}

/** Of other languages, in which "/**" begins a comment: a shell finds all folders with it. */
export const withoutComments = (text: string): string => text.replace(/\/\*(?:\*(?=\s)|(?=[ \t]))/g, "");

/** How a program in another language hands one of its texts to a shell. */
const handsToShell = /\b(?:system|popen|Popen|subprocess\.\w+|exec(?:Sync)?|spawn(?:Sync)?)\(\s*["'`]([^"'`\n]*)/g;

export const textsForShell = (program: string): string[] =>
  [...program.matchAll(handsToShell)].map(([, text]) => text!);
