// The options by which a program that reads writes a file, or starts another program. A rule for the program alone
// isn't meant for them.
import { words } from "../../../shared/text/words.ts";
import type { Platform } from "../../core/platform.ts";
import { actionIndex } from "./git-words.ts";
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
  // The last two start a program in folders that nobody has looked at.
  ["find", /^-(?:delete|fprint[0f]?|fls|execdir|okdir)$/],
  ["sort", /^-[^-]*o|^--(?:o|com)/],
  ["rg", /^--(?:pre|hostname-bin)(?:=|$)/],
  ["fd", /^-[^-]*[xX]|^--exec/],
  ["tree", /^-[^-]*o/],
  ["tar", /^-[^-]*[IF]|^--(?:to-c|checkpoint-a|use-c|rsh|rmt|info-s|new-v)/],
]);

/** They run a command that they are given, or a tool of the repository's choice. */
const startingActions = [
  /^submodule(?:--helper| (?:.* )?foreach)(?: |$)/,
  /^rebase (?:.* )?-[a-z]*x/,
  /^(?:bisect run|filter-branch|difftool|mergetool|merge-index|instaweb|web--browse|help|imap-send|send-email)(?: |$)/,
  /^remote-/,
];

/** A new repository takes settings and hooks from these, and a program to reach the old one. */
const equippingOptions = /^(?:clone|init) (?:.* )?-(?:[a-z]*[cu]|-(?:te|conf|sep))/;

const filesInGitFolder = /--work-tree[= ](?:\S*\/)?\.git(?:[\\/ ]|$)/i;

/** The names of git's settings whose value is a program, or leads to further settings. */
export const programSettings = words(`
  hookspath editor sshcommand gitproxy askpass alternaterefscommand textconv command cmd driver clean smudge process
  program defaultkeycommand helper uploadpack receivepack vcs browser difffilter packobjectshook templatedir worktree
  allow external path recentobjectshook
`);
const programSettingName = new RegExp(String.raw`\.(?:fsmonitor|pager|${programSettings.join("|")})$`, "i");

/** Whether `git config` gives such a setting a value. */
const storesProgram = (words: readonly string[]) =>
  words.some((word, index) => word.startsWith("!") || (programSettingName.test(word) && index < words.length - 1));

/** Settings on git's command line outrank those by which we switch off a repository's programs. */
const plainGitSetting =
  /^(?:color\.\w+|core\.(?:quotepath|autocrlf|pager)|i18n\.\w+|user\.(?:name|email)|advice\.\w+)=[\w.@ -]*$/i;

/** Looks only at the words from `start` on: those before are the rule's own. */
export function hasActiveOption(command: readonly string[], start: number, platform: Platform): boolean {
  const name = executableName(command[0] ?? "", platform);
  const given = command.slice(start);
  if (name !== "git") return given.some((word) => activeOptions.get(name)?.test(word));
  const action = actionIndex(command);
  const setsProgram = command
    .slice(start, Math.max(action, start))
    .some((word, index) => /^-c./.test(word) || (word === "-c" && !plainGitSetting.test(given[index + 1] ?? "")));
  const setsHooks = filesInGitFolder.test(command.slice(0, action).join(" "));
  const told = command.slice(action);
  const startsOthers =
    start <= action + 1 &&
    ([...startingActions, equippingOptions].some((pattern) => pattern.test(told.join(" "))) ||
      (told[0] === "config" && storesProgram(told)));
  const opensPager = command[action] === "grep" && given.some((word) => /^-[^-ef]*O/.test(word));
  return setsProgram || setsHooks || startsOthers || opensPager || given.some(isActiveGitOption);
}
