import { words } from "../../../shared/text/words.ts";
import type { Platform } from "../../core/platform.ts";
import { actionIndex, isGit } from "./git-words.ts";
import { aliasesIn } from "./repository-files.ts";
import { parseShell } from "./syntax/parse-shell.ts";
import { startedCommands } from "./syntax/started-commands.ts";

/** No alias can take the name of one of git's own actions. These are so frequent that the aliases needn't be read. */
const ownActions = new Set(
  words(`
    add am apply archive bisect blame branch cat-file checkout cherry-pick clean clone commit config describe diff fetch
    format-patch gc grep init log ls-files ls-remote merge merge-base mv notes pull push rebase reflog remote reset
    restore rev-list rev-parse revert rm shortlog show show-ref stash status submodule switch tag worktree
  `),
);

/** An alias can name another one. */
const deepestAlias = 4;

/** The commands that stand behind the aliases of the user and of the project, for a git that works in the folder. */
export function aliasedCommands(commands: readonly string[][], folder: string, platform: Platform): string[][] {
  let left = commands.filter((one) => isUnknown(one, platform));
  if (left.length === 0) return [];
  const aliases = aliasesIn(folder);
  const found: string[][] = [];
  for (let depth = 0; depth < deepestAlias && left.length > 0; depth += 1) {
    const meant = left.flatMap((git) => {
      const index = actionIndex(git);
      const text = aliases.get(git[index]!.toLowerCase());
      if (text === undefined) return [];
      if (text.startsWith("!")) return startedCommands(text.slice(1), platform);
      return [["git", ...(parseShell(text, "posix").commands[0] ?? []), ...git.slice(index + 1)]];
    });
    found.push(...meant);
    left = meant.filter((one) => isUnknown(one, platform));
  }
  return found;
}

function isUnknown(command: readonly string[], platform: Platform): boolean {
  const action = command[actionIndex(command)];
  return isGit(command, platform) && action !== undefined && !ownActions.has(action);
}
