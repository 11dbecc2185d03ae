// What a command may start through its arguments. These are guesses, so they count only against a command.

import { words } from "../../../../shared/text/words.ts";
import type { Platform } from "../../../core/platform.ts";
import { executableMatches, executableName } from "./executable-name.ts";
import { extractCommands } from "./extract-commands.ts";
import { parseShell } from "./parse-shell.ts";

/** Programs that run one of their arguments, after options that we don't read. */
const runners = new Set(
  words(`
    xargs nice timeout watch stdbuf caffeinate arch xcrun parallel doas
    env sudo exec nohup time eval noglob nocorrect builtin repeat coproc -
    start start-process saps call invoke-expression iex
  `),
);

/** The command of a runner begins within its first arguments; the bound keeps a long line cheap. */
const argumentsSearched = 24;

/** A text with blanks among the arguments can be a script of its own, as of "watch", unless `readsTexts` is false. */
export function indirectCommands(command: string[], platform: Platform, readsTexts = true): string[][] {
  const scriptKind = platform === "win32" ? "powershell" : "posix";
  return possibleStarts(command, platform)
    .slice(0, argumentsSearched)
    .flatMap((start) => {
      const token = command[start]!;
      if (!/\s/.test(token)) return [command.slice(start)];
      return readsTexts ? parseShell(token, scriptKind).commands : [];
    })
    .flatMap((candidate) => extractCommands(candidate, platform).commands);
}

function possibleStarts(command: string[], platform: Platform): number[] {
  const name = executableName(command[0] ?? "", platform);
  const argumentIndexes = [...command.keys()].slice(1);
  if (name === "find") return argumentIndexes.filter((index) => /^-(?:exec|ok)(?:dir)?$/.test(command[index - 1]!));
  // This one has no options, and begins most lines of a long commit message.
  if (name === "-") return argumentIndexes.slice(0, 1);
  return runners.has(name) ? argumentIndexes : [];
}

/** "python -m pip install x" seen as "pip install x"; null for any other command. */
export function pipView([program = "", ...args]: string[], platform: Platform): string[] | null {
  if (!executableMatches("python", program, platform, true)) return null;
  for (let index = 0; index < args.length; index += 1) {
    const argument = args[index]!;
    if (argument === "-mpip") return ["pip", ...args.slice(index + 1)];
    if (argument === "-m") return args[index + 1] === "pip" ? args.slice(index + 1) : null;
    if (argument === "-c" || argument === "--" || !argument.startsWith("-")) return null;
    if (["-W", "-X", "--check-hash-based-pycs"].includes(argument)) index += 1;
  }
  return null;
}
