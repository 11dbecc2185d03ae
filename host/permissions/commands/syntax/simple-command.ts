import { parseShell } from "./parse-shell.ts";

export interface ShellWord {
  /** As the program gets it, unless the shell expands it. */
  text: string;
  /** As written, with "_" for whatever is quoted or escaped: the shell expands only what is left. */
  unquoted: string;
}

/** Braces can spell a forbidden option in pieces. To the shell, unusual white space is part of a program's name. */
const notSimple = /[;&|<>`$(){}!]|[^\S \t]/;
const quotedOrEscaped = /\\.|'[^']*'|"(?:\\.|[^"\\])*"/g;

/** The words of one zsh command that has no operator, substitution or comment; null for any other text. */
export function simpleCommandWords(command: string): ShellWord[] | null {
  if (notSimple.test(command)) return null;
  const unquoted = command
    .replace(quotedOrEscaped, "_")
    .trim()
    .split(/[ \t]+/);
  // A quote or an escape that is left here was never closed.
  if (unquoted.some((word) => /["'\\]|^#/.test(word))) return null;
  const [texts] = parseShell(command, "posix").commands;
  return texts?.map((text, index) => ({ text, unquoted: unquoted[index]! })) ?? null;
}
