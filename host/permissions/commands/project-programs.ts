// The programs that a repository makes git start. Where git only looks, they are switched off; where it changes
// something, people rely on them, so such a command isn't covered by an allow rule.
import { accessSync, constants, existsSync, readdirSync, statSync } from "node:fs";
import { dirname, join, resolve } from "node:path";
import { words } from "../../../shared/text/words.ts";
import { canonicalPath, isInside } from "../../core/path-identity.ts";
import type { Platform } from "../../core/platform.ts";
import { foldersUpTo, repositoryRootOf } from "../../core/programs/git.ts";
import { isDirectory } from "../security/is-directory.ts";
import { programSettings } from "./active-options.ts";
import { placesOfGit } from "./git-places.ts";
import { actionIndex, isGit } from "./git-words.ts";
import { settingsFoldersOf } from "./own-history.ts";
import type { Place } from "./reached-paths.ts";
import {
  isSurelyRepository,
  looksLikeRepository,
  smallFile,
  submoduleFoldersOf,
  userHooksPath,
} from "./repository-files.ts";
import { executableName } from "./syntax/executable-name.ts";
import { startedCommands } from "./syntax/started-commands.ts";

export const PROJECT_PROGRAM_REASON = "Git may start programs here that a repository brings along.";

/** The repositories that would start programs of their own, so that an allow rule doesn't cover the command. */
export function repositoriesWithPrograms(
  command: string,
  place: Place,
  search: ProgramSearch = { found: new Map() },
): string[] {
  const commands = startedCommands(command, place.platform);
  const gits = commands.filter((one) => isGit(one, place.platform));
  // Out of an archive can come a repository that nobody has looked at.
  if (gits.length > 0 && commands.some((one) => unpacks(one, place.platform))) return [command];
  if (gits.every(onlyLooks)) return [];
  const { folders, found, isTold } = placesOfGit(command, place);
  return isTold ? [...new Set([...folders, ...found].flatMap((folder) => withPrograms(folder, search)))] : [command];
}

const unpackers = new Map([
  ...words("tar bsdtar").map((name) => [name, /^(?:[a-zA-Z]*x[a-zA-Z]*|-[a-zA-Z]*x.*|--(?:extract|get))$/] as const),
  ...words("unzip cpio rsync ditto").map((name) => [name, /(?:)/] as const),
  ["7z", /^x$/],
]);

function unpacks([program = "", ...args]: readonly string[], platform: Platform): boolean {
  const option = unpackers.get(executableName(program, platform));
  return option !== undefined && args.some((word, index) => (index === 0 || word.startsWith("-")) && option.test(word));
}

const lookingActions = new Set(
  words(`
    status diff log show blame annotate grep shortlog reflog describe rev-parse rev-list cat-file name-rev merge-base
    ls-files ls-tree for-each-ref show-ref show-branch diff-tree diff-index diff-files whatchanged count-objects
    check-ignore check-attr check-mailmap branch tag config var version
  `),
);

const asksGitItself = /^(?:-[vh]|--(?:version|help|(?:exec|html|man|info)-path))$/;

/** Such a tag can be signed, by the program that the repository names. */
const tagWithMessage = /^(?:-[a-z]*[asumF]|--(?:an|si|lo|mes|fi))/;

/** True for a git that changes no file, and so needs none of the repository's programs. */
export function onlyLooks(git: readonly string[]): boolean {
  const [action, first, ...others] = git.slice(actionIndex(git));
  if (action === "tag") return ![first ?? "", ...others].some((word) => tagWithMessage.test(word));
  if (action === "stash" || action === "remote")
    return /^(?:list|show|-v|get-url)$/.test(first ?? "") && first !== "show";
  // Behind `xargs` the action is still to come.
  return action === undefined ? git.some((word) => asksGitItself.test(word)) : lookingActions.has(action);
}

const startsProgram = new RegExp(
  String.raw`(?:^|\])\s*(?:${programSettings.join("|")})\s*(?:=|$)|\[\s*(?:alias|include)|=\s*"?!`,
  "im",
);

/** The steps that a rebase still has before it. They can come with a downloaded project. */
const unfinishedRebases = words("rebase-merge/git-rebase-todo rebase-apply/git-rebase-todo");
const startingStep = /^[ \t]*(?:x|exec)[ \t]/m;

/** What Git LFS puts there itself. */
const lfsHook =
  /^#!\/bin\/sh\ncommand -v git-lfs >\/dev\/null 2>&1 \|\| \{ (?:echo|printf) >&2 "[^"`$]*"(?: "[^"`$]*")?; exit 2; \}\ngit lfs [a-z-]+ "\$@"\s*$/;

/** So does `git lfs install --local`. */
const lfsFilter = /^[ \t]*(?:clean|smudge|process) = git-lfs (?:clean|smudge|filter-process)(?: --skip)?(?: -- %f)?$/gm;

/** Whether a hook or a filter's setting is what Git LFS itself puts into a repository. */
export const isOfLfs = (text: string): boolean =>
  lfsHook.test(text) || (text !== "" && text.replace(lfsFilter, "") === "");

/** What one judgement of a command has found out: each grant leads to the same repositories again. */
export interface ProgramSearch {
  found: Map<string, string[]>;
  userHooks?: string | null;
}

/** The repositories on which git would work here and that make it start a program. */
function withPrograms(folder: string, search: ProgramSearch): string[] {
  const root = repositoryRootOf(folder);
  const loose = foldersUpTo(root, folder).find(looksLikeRepository);
  if (loose) return [loose];
  if (root === null) return [];
  const found = search.found.get(root) ?? (namesPrograms(root, search) ? [root] : []);
  search.found.set(root, found);
  const goesOnAbove = isDirectory(join(root, ".git")) && !isSurelyRepository(join(root, ".git"));
  return goesOnAbove && dirname(root) !== root ? [...found, ...withPrograms(dirname(root), search)] : found;
}

function namesPrograms(root: string, search: ProgramSearch): boolean {
  try {
    if (search.userHooks === undefined) search.userHooks = userHooksPath();
    const own = settingsFoldersOf(root);
    // Fetching, checking out and updating can go on in the submodules.
    const submodules = submoduleFoldersOf(root);
    const inModules = own.flatMap((folder) => repositoriesIn(join(folder, "modules")));
    const settings = [...new Set([...own, ...submodules.flatMap(settingsFoldersOf), ...inModules])];
    const hookFolders = [
      ...settings.map((folder) => join(folder, "hooks")),
      ...[root, ...submodules].flatMap((folder) => projectFolder(folder, search.userHooks)),
    ];
    return (
      settings.some((folder) =>
        ["config", "config.worktree"].some((name) => startsProgram.test(unusualSettings(folder, name, root))),
      ) ||
      settings.some((folder) => unfinishedRebases.some((name) => startingStep.test(smallFile(join(folder, name))))) ||
      hookFolders.flatMap(hooksIn).some((hook) => !lfsHook.test(smallFile(hook)))
    );
  } catch {
    // What can't be read can name anything.
    return true;
  }
}

/** Where the user's own setting leads into the project, whose files those are. */
function projectFolder(root: string, path: string | null | undefined): string[] {
  const folder = path ? resolve(root, path) : null;
  return folder !== null && isInside(folder, root) ? [folder] : [];
}

/** A submodule's settings name the folder of its files. */
function unusualSettings(folder: string, name: string, root: string): string {
  return settingsIn(join(folder, name))
    .replace(lfsFilter, "")
    .replace(/^worktree = (.+)$/m, (line, path) => (isInside(canonicalPath(resolve(folder, path)), root) ? "" : line));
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
