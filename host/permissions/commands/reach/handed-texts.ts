// The texts of a script that it may hand to another shell.
import { words } from "../../../../shared/text/words.ts";
import { anything } from "./paths-of-word.ts";
import { quotedTexts, replaceScripts } from "./quoted-text.ts";
import { type Command, type Part, scriptParts } from "./script-parts.ts";
import { withoutMessages } from "./written-words.ts";

export interface HandedText {
  text: string;
  /** Otherwise it may be a message, a source file or anything else that is written. */
  isScript: boolean;
}

const runners = words(`
  sh bash zsh dash ksh fish source eval trap env su script flock watch parallel tmux screen osascript make chmod
`);
/** A text that is only quoted, printed or written to a file can turn into commands by one of these. */
const startsShell = [
  new RegExp(String.raw`(?<![\w.-])(?:${runners.join("|")})(?![\w.-])|\$SHELL\b|\balias\b|\binstall\s+-\w*m\b`),
  /^[\w./~-]{1,300}\.(?:ba|z)?sh(?!\w)/m,
  // As in ". ./script".
  /(?:^|[;&|({!]\s*|\b(?:then|do|else|if|while|until|command|builtin)\s+|(?<!\S)\w+=\S{0,200}\s+)\.\s/m,
];
/** In another language, so it stands in quotes. */
const callsShell = /\b(?:system|popen|spawn|exec|chmod)(?:Sync)?\b\W/;
/** An escaped sign outside of quotes opens none. */
const quoted = /\\.|"(?:\\.|[^"\\])*(?:"|$)|'[^']*(?:'|$)/gs;
const withoutTexts = (command: string): string =>
  command.replace(quoted, (text) => (/^["'].*\s/s.test(text) ? '""' : text));
const namesShell = /^\s*#!.*sh\b/;
const namedLikeScript = /\.(?:ba|z)?sh$|^(?:GNU)?makefile$/i;
const givenVariable = /^(?:export\s+)?(\w+)=/;
const writtenPath = /(?:>\s?|\btee\s(?:-a\s)?)["']?([\w./~-]{1,300})/;

export function runsTexts(command: string): boolean {
  const plain = withoutTexts(command);
  return startsShell.some((sign) => sign.test(plain)) || callsShell.test(withoutMessages(command));
}

const commandsIn = (parts: readonly Part[]): Command[] =>
  parts.flatMap((part) => ("parts" in part ? commandsIn(part.parts) : part));

/** Without what it is given as a document. */
const textsOfScript = (script: string): string[] =>
  script.includes("<<") ? commandsIn(scriptParts(script)).map(({ text }) => text) : [script];

const runningTexts = (parts: readonly Part[]): string[] =>
  commandsIn(parts).flatMap(({ text, inner }) => [text, ...inner.flatMap(textsOfScript)].filter(runsTexts));

export class HandedTexts {
  /** The names that stand in the commands that may run a text. */
  readonly #running: ReadonlySet<string>;

  constructor(parts: readonly Part[]) {
    this.#running = new Set(runningTexts(parts).flatMap((text) => text.split(/[^\w.-]+/)));
  }

  /** What the command writes, prints or has in quotes, if it can turn into commands. */
  of(command: string, documents: readonly string[], feedsShell: boolean): HandedText[] {
    const [, printed] = /^(?:echo|printf)\s+(.*)$/s.exec(command) ?? [];
    const texts = [...(printed ? [printed.replace(/["']/g, "")] : []), ...quotedTexts(command)]
      .filter((text) => /\s/.test(text))
      // With the line ends that are written as "\n", and anything for each "%s".
      .map((text) => text.replace(/%[sbq]/g, anything).replace(/\\[nt]/g, "\n"));
    const isRun = feedsShell || this.runs(command);
    return [...texts, ...documents].flatMap((text) => {
      const isScript = namesShell.test(text) || (isRun && !text.startsWith("#!"));
      if (!isScript && this.#running.size === 0) return [];
      // As in the recipes of a Makefile, or in a patch.
      const plain = text.replace(/^[ \t]*[-+@!]+(?=\w)/gm, "");
      return { text: isScript ? plain : withoutComments(plain), isScript };
    });
  }

  /** Whether a shell gets what the command prints or quotes, if need be by way of a file or a variable. */
  runs(command: string): boolean {
    if (this.#running.size === 0) return false;
    const name = scriptPathOf(command)?.replace(/^.*\//, "") ?? givenVariable.exec(command)?.[1];
    const isNamed = name !== undefined && (this.#running.has(name) || namedLikeScript.test(name));
    return isNamed || runsTexts(command);
  }
}

/** The file to which a command writes, as far as it can be a script. */
export const scriptPathOf = (command: string): string | undefined =>
  writtenPath.exec(withoutTexts(replaceScripts(command, () => "")))?.[1];

/** Of other languages, in which "/**" begins a comment: a shell finds all folders with it. */
export const withoutComments = (text: string): string => text.replace(/\/\*(?:\*(?=\s)|(?=[ \t]))/g, "");

/** No shell looks for a pattern that stands in quotes. */
export const withoutQuotedComments = (command: string): string => command.replace(quoted, withoutComments);

/** How a program in another language hands one of its texts to a shell. */
const handsToShell = /\b(?:system|popen|Popen|subprocess\.\w+|exec(?:Sync)?|spawn(?:Sync)?)\(\s*["'`]([^"'`\n]*)/g;

export const textsForShell = (program: string): string[] =>
  [...program.matchAll(handsToShell)].map(([, text]) => text!);
