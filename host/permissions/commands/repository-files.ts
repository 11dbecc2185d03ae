// What the files of a repository say about it, read without starting anything of the project.
import { spawnSync } from "node:child_process";
import { accessSync, constants, existsSync, lstatSync, readFileSync, statSync } from "node:fs";
import { homedir } from "node:os";
import { join, parse, resolve } from "node:path";
import { canonicalPath, isInside } from "../../core/path-identity.ts";
import { installedProgram } from "../../core/programs/find-program.ts";
import { resolveGitExecutable } from "../../core/programs/git.ts";

const largestBytes = 256 * 1024;

/** Throws for what nobody would write by hand. */
export function smallFile(path: string): string {
  const stats = statSync(path, { throwIfNoEntry: false });
  if (!stats) return "";
  if (!stats.isFile() || stats.size > largestBytes) throw new Error(`${path} is no ordinary file.`);
  return readFileSync(path, "utf8");
}

/** Git also takes a folder for a repository that has the files of one lying loose. */
export function looksLikeRepository(folder: string): boolean {
  const holds = (name: string) => existsSync(join(folder, name));
  const hasContent = holds("commondir") || (holds("objects") && holds("refs"));
  // Its head can be a link to a branch that isn't there yet.
  return hasContent && lstatSync(join(folder, "HEAD"), { throwIfNoEntry: false }) !== undefined;
}

/** False where git may pass over a ".git" folder and take the one of a folder above. */
export function isSurelyRepository(gitFolder: string): boolean {
  try {
    for (const name of ["objects", "refs"]) accessSync(join(gitFolder, name), constants.X_OK);
    const head = join(gitFolder, "HEAD");
    return lstatSync(head).isFile() && /^(?:ref:\s*refs\/|[0-9a-f]{40})/i.test(smallFile(head));
  } catch {
    // What we can't read, git may not be able to read either.
    return false;
  }
}

/** The folders of its submodules and of theirs. Throws for a list that can't be followed. */
export function submoduleFoldersOf(root: string): string[] {
  const folders = pathsListedIn(smallFile(join(root, ".gitmodules")))
    .map((path) => canonicalPath(resolve(root, path)))
    .filter((folder) => existsSync(join(folder, ".git")));
  if (!folders.every((folder) => folder !== root && isInside(folder, root))) {
    throw new Error(`A submodule of ${root} lies elsewhere.`);
  }
  return folders.flatMap((folder) => [folder, ...submoduleFoldersOf(folder)]);
}

const mostLists = 32;
const knownLists = new Map<string, string[]>();

/** Git itself reads the list. That holds the host, and a command is judged several times, so the last ones are kept. */
function pathsListedIn(list: string): string[] {
  if (list.trim() === "") return [];
  const known = knownLists.get(list);
  if (known) return known;
  const settings = userGit(["config", "--file", "-", "--list", "-z"], list);
  if (settings === null || settings.includes("\ufffd")) throw new Error("The list of submodules can't be read.");
  const paths = [...settings.matchAll(/(?<![^\0])submodule\.[^\0]*\.path\n([^\0]*)/g)].map(([, path]) => path!);
  if (knownLists.size >= mostLists) knownLists.clear();
  knownLists.set(list, paths);
  return paths;
}

/** The folder in which the user keeps the hooks of all repositories. A relative one lies in each of them. */
export function userHooksPath(): string | null {
  const { GIT_CONFIG_GLOBAL, XDG_CONFIG_HOME = join(homedir(), ".config") } = process.env;
  const files = GIT_CONFIG_GLOBAL
    ? [GIT_CONFIG_GLOBAL]
    : [join(homedir(), ".gitconfig"), join(XDG_CONFIG_HOME, "git/config")];
  // Few have one, and to start git takes longer than all the rest of a judgement.
  if (!files.some((path) => /hookspath|\[include/i.test(smallFile(path)))) return null;
  return userGit(["config", "--type=path", "--get", "core.hooksPath"])?.replace(/\n$/, "") || null;
}

/** The aliases that hold for a git in the folder, each by its name. */
export function aliasesIn(folder: string): Map<string, string> {
  const listing = userGit(["-C", folder, "config", "-z", "--get-regexp", "^alias\\."]) ?? "";
  return new Map([...listing.matchAll(/alias\.([^\0\n]*)\n([^\0]*)/g)].map(([, name = "", text = ""]) => [name, text]));
}

/** What git prints where no project is, unless it is told of one. Null when it fails. */
function userGit(args: readonly string[], input = ""): string | null {
  const { status, stdout } = spawnSync(installedProgram(resolveGitExecutable()), args, {
    cwd: parse(process.cwd()).root,
    encoding: "utf8",
    input,
    timeout: 5_000,
    windowsHide: true,
  });
  return status === 0 ? stdout : null;
}
