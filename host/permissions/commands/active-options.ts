// The options by which a program that reads writes a file, or starts another program. A rule for the program alone
// isn't meant for them.
import { words } from "../../../shared/text/words.ts";
import type { Platform } from "../../core/platform.ts";
import { executableName } from "./syntax/executable-name.ts";

const gitOptions = words(`
  --output --ext-diff --textconv --submodule --ignore-submodules --no-ignore-submodules
  --open-files-in-pager --upload-pack --receive-pack --exec --extcmd --help --config-env --exec-path
`);

/** Git also accepts the short forms of a long option. */
export function isActiveGitOption(word: string): boolean {
  const name = word.split("=")[0]!;
  if (name.length <= "--".length || name === "--text") return false;
  return gitOptions.some((option) => option.startsWith(name));
}

const activeOptions = new Map<string, RegExp>([
  ["find", /^-(?:delete|fprint[0f]?|fls)$/],
  ["sort", /^-[^-]*o|^--(?:o|com)/],
  ["rg", /^--(?:pre|hostname-bin)(?:=|$)/],
  ["fd", /^-[^-]*[xX]|^--exec/],
  ["tree", /^-[^-]*o/],
  ["tar", /^-[^-]*[IF]|^--(?:to-c|checkpoint-a|use-c|rsh|rmt|info-s|new-v)/],
]);

/** They run a command that they are given, or a tool of the repository's choice. */
const startingActions =
  /^(?:submodule (?:\S+ )*foreach|bisect run|filter-branch|difftool|mergetool|instaweb|web--browse|help|rebase (?:.* )?-x)(?: |$)/;

/** Settings on git's command line outrank those by which we switch off a repository's programs. */
const plainGitSetting =
  /^(?:color\.\w+|core\.(?:quotepath|autocrlf|pager)|i18n\.\w+|user\.(?:name|email)|advice\.\w+)=[\w.@ -]*$/i;

/** Looks only at the words from `start` on: those before are the rule's own. */
export function hasActiveOption(command: readonly string[], start: number, platform: Platform): boolean {
  const name = executableName(command[0] ?? "", platform);
  const given = command.slice(start);
  if (name !== "git") return given.some((word) => activeOptions.get(name)?.test(word));
  const action = command.findIndex(
    (word, index) => index > 0 && !word.startsWith("-") && !/^-[Cc]$/.test(command[index - 1]!),
  );
  const setsProgram = command
    .slice(start, Math.max(action, start))
    .some((word, index) => /^-c./.test(word) || (word === "-c" && !plainGitSetting.test(given[index + 1] ?? "")));
  const startsOthers = start <= action + 1 && startingActions.test(command.slice(action).join(" "));
  const opensPager = command[action] === "grep" && given.some((word) => /^-[^-ef]*O/.test(word));
  return setsProgram || startsOthers || opensPager || given.some(isActiveGitOption);
}
