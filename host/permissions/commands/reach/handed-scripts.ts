// The texts of a script that it may hand to another shell.
import { anything } from "./paths-of-word.ts";
import { quotedTexts } from "./quoted-text.ts";
import type { Part } from "./script-parts.ts";

/** Where one of these runs, a text that is only quoted, printed or written to a file can turn into commands. */
const startsShell =
  /(?<![\w.-])(?:(?:ba|z|da|k|fi|s)?sh|source|eval|script|make)(?![\w.-])|\balias\b|\$SHELL\b|(?:^|[;&|({!]\s*|\b(?:then|do|else|if|while|until|command|builtin)\s+|(?<!\S)\w+=\S{0,200}\s+)\.\s|\b(?:system|popen|spawn|exec)(?:Sync)?\b\W/m;
/** The same of a shell that can be given any file, whatever its name says, with what it is given. */
const startsAnyFile =
  /(?<isPiped>\|\s*)?(?:(?<![\w.-])(?:(?:ba|z|da|k|fi|s)?sh|source|eval)(?![\w./-])|\$SHELL\b|(?<=(?:^|[;&|({!]\s*|\b(?:then|do|else|if|while|until|command|builtin)\s+|(?<!\S)\w+=\S{0,200}\s+))\.(?=\s))(?<words>[^;&|\n]*)/gm;
const firstFile = /^\s+(?:-\w+\s+)*["']?(?:\$\w+\/)?(?<file>[\w./~-]+)["']?(?=[\s)]|$)/;
/** Prints what only the files in it can hold. */
const printedFiles = /^\s+"?\$\([\w\s./~-]+\)/;
const makesExecutable = /^\W*chmod\s+\S*[x57]/;
const writtenPath = /(?:>\s*|\btee\s+)["']?([^\s"'<>;&|]{1,300})/;
/** Run by itself, such a text is read by another program than a shell. */
const namesOther = /^#!(?!.*sh\b)/;
const renames = /^\W*(?:cp|mv|ln)\s/;
const namesShell = /^#!.*sh\s*$/m;

/** Writes a file in another language than the shell's, whose lines are no commands. */
const writesProgram =
  /^(?:cat|tee)\b.*?(?<![\w.-])([\w.-]{1,200}\.(?:[cm]?[jt]sx?|py|rb|go|rs|java|kt|swift|php|c|cc|cpp|h|cs|vue|svelte|json|css|html|mdx?))(?!\w)/;
const runsProgram = /^(?:node|deno|bun|python\d?|ruby|perl|php)\b/;
/** A comment, a tag's end or a division, where a shell would read the root folder. */
const loneSlash = /(?<!\S)\/[/*]*(?=[\s>]|$)/gm;
/** How such a program hands one of its texts to a shell. */
const handsToShell = /\b(?:system|popen|Popen|subprocess\.\w+|exec(?:Sync)?|spawn(?:Sync)?)\(\s*["'`]([^"'`\n]*)/g;

export class HandedScripts {
  readonly #startsShell: boolean;
  readonly #commands: string[];
  readonly #givenToShells: Partial<Record<string, string>>[];

  constructor(script: string, parts: readonly Part[]) {
    this.#startsShell = startsShell.test(script);
    this.#commands = commandsIn(parts);
    this.#givenToShells = [...(this.#startsShell ? this.#commands : []).join("\n").matchAll(startsAnyFile)].map(
      ({ groups }) => groups!,
    );
  }

  scriptsOf(command: string, documents: readonly string[]): string[] {
    if (!this.#startsShell) {
      const isScript = !writesProgram.test(command) && this.#isMadeExecutable(command);
      return isScript ? [...textsIn(command), ...documents].filter((text) => !namesOther.test(text)) : [];
    }
    const [isWritten, file = ""] = writesProgram.exec(command) ?? [];
    const isScript = isWritten && this.#mayReadAsCommands(file);
    const scripts = documents.flatMap((text) => {
      if (!(isWritten || runsProgram.test(command)) || isScript || namesShell.test(text)) return [text];
      const isRead = this.#givenToShells.length > 0 || !isWritten;
      const handed = [...text.matchAll(handsToShell)].map(([, script]) => script!);
      return isRead ? [text.replace(loneSlash, ""), ...handed] : handed;
    });
    return [...textsIn(command), ...scripts];
  }

  #isMadeExecutable(command: string): boolean {
    const [, path = ""] = writtenPath.exec(command) ?? [];
    const file = path.replace(/^.*\//, "");
    return file !== "" && this.#commands.some((one) => makesExecutable.test(one) && one.includes(file));
  }

  #mayReadAsCommands(file: string): boolean {
    const isRenamed = this.#commands.some((command) => renames.test(command) && command.includes(file));
    return this.#givenToShells.some(({ isPiped, words = "" }) => {
      const given = firstFile.exec(words)?.groups?.file;
      if (given !== undefined) return isRenamed || given.endsWith(file);
      return printedFiles.test(words) ? words.includes(file) : isPiped !== undefined || words.trim() !== "";
    });
  }
}

/** Without what is written to files. */
const commandsIn = (parts: readonly Part[]): string[] =>
  parts.flatMap((part) => ("text" in part ? `${part.before} ${part.text}` : commandsIn(part.parts)));

/** What a command prints or has in quotes, with the line ends that are written as "\n" and anything for each "%s". */
function textsIn(text: string): string[] {
  const [, printed] = /^(?:echo|printf)\s+(.*)$/s.exec(text) ?? [];
  return [...(printed ? [printed.replace(/["']/g, "")] : []), ...quotedTexts(text)]
    .filter((one) => /\s/.test(one))
    .map((one) =>
      one
        .replace(/%[sbq]/g, anything)
        .replace(/\\[nt]/g, "\n")
        .replace(/^\s*[!@]/gm, ""),
    );
}
