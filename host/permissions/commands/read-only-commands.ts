// Recognises the few commands that only read. Whatever is in doubt is not read-only.

import { words } from "../../../shared/text/words.ts";
import type { Platform } from "../../core/platform.ts";
import { isActiveGitOption } from "./active-options.ts";
import { normalizePowerShellCommand } from "./powershell-script.ts";
import { simpleCommandWords } from "./syntax/simple-command.ts";

export function isReadOnlyShellCommand(platform: Platform, command: string): boolean {
  return platform === "win32" ? isReadOnlyPowerShellCommand(command) : isReadOnlyZshCommand(command);
}

/**
 * Compared with the lowercased first word of each segment, so aliases such as "gci" need their own
 * entry beside the full name.
 */
const powerShellReaders = new Set(
  words(`
    get-childitem gci dir ls get-content gc cat type get-item gi
    test-path resolve-path get-location pwd select-string
    where-object select-object sort-object measure-object format-table format-list
  `),
);

/**
 * Tested anywhere in the line and without a leading word boundary, so an argument such as
 * "confirm", which ends in "rm", is refused too. That errs towards refusing.
 */
const powerShellWriters =
  /(?:set|add)-content|out-file|tee-object|(?:new|remove|move|copy|rename)-item|(?:del|erase|rm|mv|cp|ni|sc|ac)\b/;

export function isReadOnlyPowerShellCommand(command: string): boolean {
  const text = normalizePowerShellCommand(command).trim().toLowerCase();
  // A line break is no separator in the split below, so it has to be refused here. Braces,
  // parentheses, "$" and backticks can bring in code that the first words don't show, and ">"
  // writes a file.
  if (/[\r\n(){}$`>]/.test(text) || powerShellWriters.test(text)) return false;
  // "&&" and "||" leave an empty segment, which is dropped. Quotes are not honoured: select-string
  // "a|b" yields a second segment, b", which is no reader, so the line is refused.
  const segments = text.split(/[;&|]/).filter((segment) => segment.trim() !== "");
  // The whole first word counts: "ls.exe" and "dir\..\x" are programs of their own.
  return segments.length > 0 && segments.every((segment) => powerShellReaders.has(segment.trim().split(/\s/)[0]!));
}

/** Spelled plainly, so that the runner can put its own options behind it. */
export const gitInspectionStart = /^git +(status|diff)(?= |$)/;

const zshReaders = new Map<string, (argv: string[], text: string) => boolean>([
  ["pwd", ([, ...args]) => args.every((word) => word === "-L" || word === "-P")],
  ["ls", () => true],
  ["find", isBoundedReadOnlyFind],
  ["git", (argv, text) => gitInspectionStart.test(text) && !argv.some(isActiveGitOption)],
  ["node", ([, ...args]) => args.length === 1 && (args[0] === "--version" || args[0] === "-v")],
]);

export function isReadOnlyZshCommand(command: string): boolean {
  const text = command.trim();
  const argv = simpleCommandWords(text)?.map((word) => word.text);
  if (!argv?.length) return false;
  // The lookup ignores letter case, but the checks for git and find do not: "LS" passes, "GIT
  // status" fails.
  return zshReaders.get(argv[0]!.toLowerCase())?.(argv, text) ?? false;
}

export function isBoundedReadOnlyFind(argv: string[]): boolean {
  if (argv[0] !== "find" || argv[1] !== ".") return false;
  const depths = argv.flatMap((word, index) => (word === "-maxdepth" ? [argv[index + 1] ?? ""] : []));
  // "-maxdepth 3" gives ["3"] and passes. Without the option the list is empty, and without its
  // value it holds "", so both fail.
  const isBounded = depths.length > 0 && depths.every((depth) => /^\d+$/.test(depth) && Number(depth) <= 10);
  return isBounded && !argv.some((word) => /^-(?:delete|(?:exec|ok)(?:dir)?|fprint[0f]?|fls)$/i.test(word));
}
