// The programs that a repository makes git start. Where git only looks, they are switched off; where it changes
// something, people rely on them, so such a command isn't covered by an allow rule.
import { accessSync, constants, existsSync, readdirSync, readFileSync, statSync } from "node:fs";
import { join } from "node:path";
import { words } from "../../../shared/text/words.ts";
import type { Platform } from "../../core/platform.ts";
import { foldersUpTo, repositoryRootOf } from "../../core/programs/git.ts";
import { settingsFoldersOf } from "./own-history.ts";
import { foldersOfCommand, type Place, startedCommands } from "./reached-paths.ts";
import { executableName } from "./syntax/executable-name.ts";

export const PROJECT_PROGRAM_REASON = "The repository names programs that this git command would start.";

/** Whether an allow rule must not cover the command, which would start programs of a repository that it may reach. */
export function startsProjectPrograms(command: string, place: Place): boolean {
  const changes = startedCommands(command, place.platform).some((one) => isGit(one, place.platform) && !onlyLooks(one));
  return changes && foldersOfCommand(command, place).some(namesPrograms);
}

const largestBytes = 256 * 1024;

const lookingActions = new Set(
  words(`
    status diff log show blame annotate grep shortlog reflog describe rev-parse rev-list cat-file name-rev merge-base
    ls-files ls-tree for-each-ref show-ref show-branch diff-tree diff-index diff-files whatchanged count-objects
    check-ignore check-attr check-mailmap branch tag config var version
  `),
);

export const isGit = ([program = ""]: readonly string[], platform: Platform): boolean =>
  executableName(program, platform) === "git";

/** True for a git that changes no file, and so needs none of the repository's programs. */
export function onlyLooks([, ...args]: readonly string[]): boolean {
  let index = 0;
  while (args[index]?.startsWith("-")) index += /^-[Cc]$/.test(args[index]!) ? 2 : 1;
  const [action, first] = args.slice(index);
  if (action === "stash" || action === "remote")
    return /^(?:list|show|-v|get-url)$/.test(first ?? "") && first !== "show";
  return action === undefined || lookingActions.has(action);
}

/** The names of git's settings whose value is a program, or leads to further settings. */
const programSettings = words(`
  hookspath editor sshcommand gitproxy askpass alternaterefscommand textconv command cmd driver clean smudge process
  program defaultkeycommand helper uploadpack receivepack vcs browser difffilter packobjectshook templatedir worktree
  allow external path
`);
const startsProgram = new RegExp(
  String.raw`(?:^|\])\s*(?:${programSettings.join("|")})\s*(?:=|$)|\[\s*(?:alias|include)|=\s*"?!`,
  "im",
);

/** What Git LFS puts there itself. */
const lfsHook =
  /^#!\/bin\/sh\ncommand -v git-lfs >\/dev\/null 2>&1 \|\| \{ (?:echo|printf) >&2 "[^"`$]*"(?: "[^"`$]*")?; exit 2; \}\ngit lfs [a-z-]+ "\$@"\s*$/;

/** Whether git would start a program here because the repository says so. */
export function namesPrograms(folder: string): boolean {
  const root = repositoryRootOf(folder);
  // Git also takes a folder for a repository that has the files of one lying loose.
  if (foldersUpTo(root, folder).some((path) => existsSync(join(path, "HEAD")))) return true;
  if (root === null) return false;
  try {
    return settingsFoldersOf(root).some(
      (settings) =>
        ["config", "config.worktree"].some((name) => startsProgram.test(smallFile(join(settings, name)))) ||
        hooksIn(join(settings, "hooks")).some((hook) => !lfsHook.test(smallFile(hook))),
    );
  } catch {
    // What can't be read can name anything.
    return true;
  }
}

function hooksIn(folder: string): string[] {
  if (!existsSync(folder)) return [];
  const hooks = readdirSync(folder).filter((name) => !name.endsWith(".sample"));
  return hooks.map((name) => join(folder, name)).filter(isExecutable);
}

function isExecutable(path: string): boolean {
  try {
    accessSync(path, constants.X_OK);
    return statSync(path).isFile();
  } catch {
    // Git passes over it as well.
    return false;
  }
}

function smallFile(path: string): string {
  const stats = statSync(path, { throwIfNoEntry: false });
  if (!stats) return "";
  if (!stats.isFile() || stats.size > largestBytes) throw new Error(`${path} is no ordinary file.`);
  return readFileSync(path, "utf8");
}
