// The programs that a repository makes git start. Where git only looks, they are switched off; where it changes
// something, people rely on them, so such a command isn't covered by an allow rule.
import { accessSync, constants, existsSync, readdirSync, readFileSync, statSync } from "node:fs";
import { join, resolve } from "node:path";
import { words } from "../../../shared/text/words.ts";
import { canonicalPath, isInside } from "../../core/path-identity.ts";
import type { Platform } from "../../core/platform.ts";
import { foldersUpTo, repositoryRootOf } from "../../core/programs/git.ts";
import { programSettings } from "./active-options.ts";
import { settingsFoldersOf } from "./own-history.ts";
import { foldersOfCommand, mostFolders, type Place, startedCommands } from "./reached-paths.ts";
import { executableName } from "./syntax/executable-name.ts";

export const PROJECT_PROGRAM_REASON = "The repository names programs that this git command would start.";

/** The folders whose repositories would start programs of their own, so that an allow rule doesn't cover the command. */
export function foldersWithPrograms(command: string, place: Place): string[] {
  const commands = startedCommands(command, place.platform);
  const gits = commands.filter((one) => isGit(one, place.platform));
  // Out of an archive can come a repository that nobody has looked at.
  if (gits.length > 0 && commands.some((one) => unpacks(one, place.platform))) return [command];
  if (gits.every(onlyLooks)) return [];
  // Where these lead, the text doesn't tell.
  if (commands.some(([program = ""]) => leadsElsewhere.has(executableName(program, place.platform)))) return [command];
  const { folders, isAll } = foldersOfCommand(command, place);
  return isAll && folders.length <= mostFolders
    ? folders.filter(namesPrograms).map((path) => canonicalPath(path))
    : [command];
}

const leadsElsewhere = new Set(words("ln xargs parallel"));

const unpackers = new Map([
  ...words("tar bsdtar").map((name) => [name, /^(?:[a-zA-Z]*x[a-zA-Z]*|-[a-zA-Z]*x.*|--(?:extract|get))$/] as const),
  ...words("unzip cpio rsync ditto").map((name) => [name, /(?:)/] as const),
  ["7z", /^x$/],
]);

function unpacks([program = "", ...args]: readonly string[], platform: Platform): boolean {
  const option = unpackers.get(executableName(program, platform));
  return option !== undefined && args.some((word, index) => (index === 0 || word.startsWith("-")) && option.test(word));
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
  while (args[index]?.startsWith("-")) index += /^(?:-[Cc]|--git-dir|--work-tree)$/.test(args[index]!) ? 2 : 1;
  const [action, first] = args.slice(index);
  if (action === "stash" || action === "remote")
    return /^(?:list|show|-v|get-url)$/.test(first ?? "") && first !== "show";
  return action === undefined || lookingActions.has(action);
}

const startsProgram = new RegExp(
  String.raw`(?:^|\])\s*(?:${programSettings.join("|")})\s*(?:=|$)|\[\s*(?:alias|include)|=\s*"?!`,
  "im",
);

/** What Git LFS puts there itself. */
const lfsHook =
  /^#!\/bin\/sh\ncommand -v git-lfs >\/dev\/null 2>&1 \|\| \{ (?:echo|printf) >&2 "[^"`$]*"(?: "[^"`$]*")?; exit 2; \}\ngit lfs [a-z-]+ "\$@"\s*$/;

/** So does `git lfs install --local`. */
const lfsFilter = /^[ \t]*(?:clean|smudge|process) = git-lfs (?:clean|smudge|filter-process)(?: --skip)?(?: -- %f)?$/gm;

/** Whether a hook or a filter's setting is what Git LFS itself puts into a repository. */
export const isOfLfs = (text: string): boolean =>
  lfsHook.test(text) || (text !== "" && text.replace(lfsFilter, "") === "");

/** Whether git would start a program here because the repository says so. */
function namesPrograms(folder: string): boolean {
  const root = repositoryRootOf(folder);
  // Git also takes a folder for a repository that has the files of one lying loose.
  if (foldersUpTo(root, folder).some((path) => existsSync(join(path, "HEAD")))) return true;
  if (root === null) return false;
  try {
    const own = settingsFoldersOf(root);
    // Fetching, checking out and updating can go on in the submodules.
    const ofSubmodules = [
      ...submoduleFoldersOf(root).flatMap(settingsFoldersOf),
      ...own.flatMap((settings) => repositoriesIn(join(settings, "modules"))),
    ];
    return [...new Set([...own, ...ofSubmodules])].some(
      (settings) =>
        ["config", "config.worktree"].some((name) => startsProgram.test(unusualSettings(settings, name, root))) ||
        hooksIn(join(settings, "hooks")).some((hook) => !lfsHook.test(smallFile(hook))),
    );
  } catch {
    // What can't be read can name anything.
    return true;
  }
}

/** A submodule's settings name the folder of its files. */
function unusualSettings(folder: string, name: string, root: string): string {
  return settingsIn(join(folder, name))
    .replace(lfsFilter, "")
    .replace(/^worktree = (.+)$/m, (line, path) => (isInside(canonicalPath(resolve(folder, path)), root) ? "" : line));
}

function submoduleFoldersOf(root: string): string[] {
  const paths = settingsIn(join(root, ".gitmodules")).matchAll(/^path\s*=(.*)$/gim);
  return [...paths]
    .map(([, path]) => join(root, path!.trim().replace(/^"|"$/g, "")))
    .filter((folder) => existsSync(join(folder, ".git")));
}

/** A submodule's name can be a path. */
function repositoriesIn(folder: string): string[] {
  if (!existsSync(folder)) return [];
  return readdirSync(folder, { withFileTypes: true }).flatMap((entry) => {
    const path = join(folder, entry.name);
    if (entry.isSymbolicLink()) throw new Error(`${path} leads elsewhere.`);
    if (!entry.isDirectory()) return [];
    return existsSync(join(path, "HEAD")) ? [path, ...repositoriesIn(join(path, "modules"))] : repositoriesIn(path);
  });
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

/** The lines without the blanks around them: a pattern would take those up again from each of their places. */
function settingsIn(path: string): string {
  const lines = smallFile(path).split("\n");
  return lines
    .map((line) => line.trim())
    .filter((line) => line !== "")
    .join("\n");
}

function smallFile(path: string): string {
  const stats = statSync(path, { throwIfNoEntry: false });
  if (!stats) return "";
  if (!stats.isFile() || stats.size > largestBytes) throw new Error(`${path} is no ordinary file.`);
  return readFileSync(path, "utf8");
}
