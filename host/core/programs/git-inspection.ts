// A repository's own files can name programs that even `git status` starts, and paths that `git diff` prints. Looking
// at a downloaded project must do neither.
import { existsSync, lstatSync } from "node:fs";
import { readdir } from "node:fs/promises";
import { devNull } from "node:os";
import { isAbsolute, join, resolve } from "node:path";
import { canonicalPath, isInside } from "../path-identity.ts";
import { isFreeOfLinks } from "../storage/link-free.ts";
import { gitEnvironment, repositoryRootOf, runGit } from "./git.ts";
import { type GitSetting, isWholeListing, listGitSettings, readGitSettings, withGitSettings } from "./git-settings.ts";

/** They go right behind the action. Only an option outranks what `.gitmodules` says about a submodule. */
export const inspectionOptions = {
  status: ["--ignore-submodules=dirty"],
  diff: ["--ignore-submodules=dirty", "--no-ext-diff", "--no-textconv"],
};

/** The options of a diff that `plainDiff` keeps. */
export const diffOptionsVariable = "CORVANTA_DIFF_OPTIONS";

/**
 * Nothing unsets such a program, and git fails of an empty one, so this writes what git itself would. Git gives it two
 * files, which it compares as git has stored them or would store them. Whoever reads along may stop early.
 */
const plainDiff = `f() (
  case $4,$7 in
    .,*|*,.|10*,10*|12*,12*|16*,16*) ;;
    *) f "$1" "$2" "$3" "$4" /dev/null . . && f "$1" /dev/null . . "$5" "$6" "$7"; exit; esac
  trap "" PIPE; from=a/$1; to=b/\${8:-$1}; mode=
  objects=$(git rev-parse --git-path objects) && objects=$(cd "$objects" && pwd) && store=$(mktemp -d) || exit
  export GIT_ALTERNATE_OBJECT_DIRECTORIES="$objects" GIT_OBJECT_DIRECTORY="$store"
  blob() { case $3:$2 in
    100*:*[!0]*) echo "$2";;
    100*) git -c core.safecrlf=false hash-object -w --path "$4" --stdin <"$1";;
    *) git hash-object -w --stdin <"$1"; esac; }
  old=$(blob "$2" "$3" "$4" "$1") && new=$(blob "$5" "$6" "$7" "\${8:-$1}") || { rm -rf "$store"; exit 1; }
  { echo "diff --git $from $to"
  if [ "$4" = . ]; then echo "new file mode $7"; from=/dev/null
  elif [ "$7" = . ]; then echo "deleted file mode $4"; to=/dev/null
  elif [ "$4" != "$7" ]; then echo "old mode $4"; echo "new mode $7"
  else mode=" $4"; fi
  printf %s "$9" | grep -v "^index "
  git diff --no-ext-diff --no-textconv --no-color $${diffOptionsVariable} "$old" "$new" |
    LC_ALL=C from=$from to=$to mode=$mode awk '
      function name(path) { return ENVIRON[path] (ENVIRON[path] ~ / / ? "\\t" : "") }
      body { print; next }
      /^index / { print $1, $2 ENVIRON["mode"] }
      /^--- / { print "---", name("from") }
      /^\\+\\+\\+ / { print "+++", name("to") }
      /^Binary files / { print "Binary files", ENVIRON["from"], "and", ENVIRON["to"], "differ" }
      /^(@@|GIT binary)/ { print; body = 1 }'; } 2>/dev/null; rm -rf "$store"; true); f`;

/** Merges as git does by itself. */
const plainMerge = "git merge-file -q --marker-size=%L -L ours -L base -L theirs %A %O %B";

/** The program that every look at the files starts. */
export const noMonitor = ["core.fsmonitor", "false"];

const switchedOff = {
  "core.hooksPath": devNull,
  "log.showSignature": "false",
  // A submodule's settings are not read below, so git must start nothing in it.
  "diff.ignoreSubmodules": "dirty",
  "diff.submodule": "short",
  "status.submoduleSummary": "false",
};

const diffProgram = /^diff\.(?:external|.*\.(?:textconv|cachetextconv|command))$/is;
const otherProgram = /^(?:filter\..*\.(?:clean|smudge|process|required)|merge\..*\.driver)$/is;

/** Git tries to run an empty program. */
function valueWhenOff(name: string): string {
  if (name.endsWith(".textconv")) return "cat";
  if (name.endsWith(".driver")) return plainMerge;
  return name === "diff.external" || (name.startsWith("diff.") && name.endsWith(".command")) ? plainDiff : "";
}

/** The user's own programs for signatures and for what is borrowed from elsewhere stay, and a project gets the usual ones. */
const usualPrograms = new Map([
  ["gpg.program", "gpg"],
  ["gpg.openpgp.program", "gpg"],
  ["gpg.x509.program", "gpgsm"],
  ["gpg.ssh.program", "ssh-keygen"],
  ["gpg.ssh.defaultkeycommand", "ssh-add -L"],
  ["core.alternaterefscommand", 'f() { git --git-dir="$1" for-each-ref --format="%(objectname)"; }; f'],
]);

/** What Git LFS notes in an ordinary clone. Its other settings name programs and folders, and it obeys them. */
const plainLfsSetting = /^lfs\.(?:repositoryformatversion|fetch\w+|(?:.*\.)?(?:url|pushurl|access|locksverify))$/is;

const isUsersLfs = ({ name, isProjects }: GitSetting) =>
  !isProjects && /^filter\.lfs\.(?:clean|process|required)$/.test(name);

const isUnusualLfs = ({ name, isProjects }: GitSetting) =>
  isProjects && name.startsWith("lfs.") && !plainLfsSetting.test(name);

/**
 * The user's own filters are off too: they start in the project, where a formatter loads its settings as code and Python
 * finds its modules. Only Git LFS stays, without which its files would all look changed, while the project tells it
 * nothing unusual.
 */
async function programOverrides(folder: string, settings: readonly GitSetting[]): Promise<string[][]> {
  const lfsStore = settings.some(isUsersLfs) && !settings.some(isUnusualLfs) ? await safeLfsStore(folder) : null;
  const programs = settings.filter(
    (one) => (diffProgram.test(one.name) || otherProgram.test(one.name)) && !(lfsStore && isUsersLfs(one)),
  );
  const replaced = settings.filter(({ name, isProjects }) => isProjects && usualPrograms.has(name));
  const overrides = [
    ...programs.map(({ name }) => [name, valueWhenOff(name)]),
    ...replaced.map(({ name }) => [name, usualPrograms.get(name)!]),
  ];
  // Git LFS has its own way to find the store, which a project can lead to another than the one that was checked.
  return lfsStore ? [...overrides, ["lfs.storage", lfsStore]] : overrides;
}

/** Even on a mere look, Git LFS writes to its store and empties the "tmp" in it, wherever a link leads. */
async function safeLfsStore(folder: string): Promise<string | null> {
  const { exitCode, stdout } = await runGit(folder, ["rev-parse", "--git-common-dir"]);
  if (exitCode !== 0 || stdout.includes("\ufffd")) return null;
  const store = resolve(canonicalPath(folder), stdout.replace(/\n$/, ""), "lfs");
  try {
    return isFreeOfLinks(store, { unopened: /^objects\/[^/]+\/[^/]+$/ }) ? store : null;
  } catch {
    // What can't be read can hide a link.
    return null;
  }
}

/** Only for looking at a repository: a commit needs its filters. Returns null when the settings can't be read or outranked. */
export async function harmlessGitEnvironment(folder: string, timeoutMs?: number): Promise<NodeJS.ProcessEnv | null> {
  try {
    const overrides = await harmlessSettings(folder, timeoutMs);
    return (
      overrides && { ...withGitSettings(gitEnvironment(), overrides.settings), ...harmlessVariables, ...overrides.env }
    );
  } catch {
    return null;
  }
}

interface Look {
  /** Further repositories, in some of which git may not work at all. */
  others: readonly string[];
  /** Git would tell that it has no hooks. */
  tellsHooks: boolean;
  /** The text tells all folders in which the command works. */
  isTold: boolean;
}

/** The same for a command that may look at several repositories. Throws where one has its files in another folder. */
export async function harmlessForAll(
  folders: readonly string[],
  environment: NodeJS.ProcessEnv,
  { others, tellsHooks, isTold }: Look,
): Promise<NodeJS.ProcessEnv | null> {
  const unnamed = isTold ? [] : await Promise.all(folders.map(repositoriesAround));
  const everywhere = [...new Set([...folders, ...others, ...unnamed.flat()])];
  const all = await Promise.all(everywhere.map((folder) => harmlessSettings(folder)));
  if (all.slice(0, folders.length).includes(null)) return null;
  const ofSubmodules = await Promise.all(everywhere.map(submoduleSettings));
  const settings = [...all.flatMap((one) => one?.settings ?? []), ...ofSubmodules.flat()];
  const env = {
    ...withGitSettings(
      environment,
      settings.filter(([name]) => !(tellsHooks && name === "core.hooksPath")),
    ),
    ...harmlessVariables,
  };
  // A work tree can be named only once.
  if (everywhere.length === 1) return { ...env, ...all[0]!.env };
  const haveOwnFiles = await Promise.all(
    everywhere.map((folder, index) => hasOwnFiles(folder, all[index]?.env.GIT_WORK_TREE)),
  );
  if (!haveOwnFiles.every(Boolean)) throw new Error("Git was not run: a repository has its files in another folder.");
  return env;
}

async function hasOwnFiles(folder: string, workTree: string | undefined): Promise<boolean> {
  if (workTree === undefined) return true;
  const { stdout } = await runGit(folder, ["rev-parse", "--show-toplevel"]);
  return canonicalPath(stdout.replace(/\n$/, "")) === canonicalPath(workTree);
}

/** Keeps git from refreshing the index in passing, which would start a hook, also in a repository below. */
export const noRefresh = { GIT_OPTIONAL_LOCKS: "0" };

const harmlessVariables = {
  ...noRefresh,
  GIT_NO_LAZY_FETCH: "1",
  GIT_LFS_SKIP_SMUDGE: "1",
};

async function harmlessSettings(
  folder: string,
  timeoutMs?: number,
): Promise<{ settings: string[][]; env: NodeJS.ProcessEnv } | null> {
  const listed = await readGitSettings(folder, timeoutMs);
  if (!listed) return null;
  const projectSets = (name: string) => listed.some((one) => one.isProjects && one.name === name);
  const settings = [noMonitor, ...Object.entries(switchedOff), ...(await programOverrides(folder, listed))];
  // Git quotes what it can't understand of these files.
  if (projectSets("core.attributesfile")) settings.push(["core.attributesFile", devNull]);
  if (projectSets("blame.ignorerevsfile")) settings.push(["blame.ignoreRevsFile", ""]);
  const workTree = projectSets("core.worktree") && { GIT_WORK_TREE: repositoryRootOf(folder) ?? folder };
  return { settings, env: { ...workTree } };
}

/** A patch that a command writes before it changes the files must be git's own, or the changes are lost. */
export async function plainDiffsForAll(folders: readonly string[]): Promise<string[][]> {
  const listings = await Promise.all(folders.map((folder) => readGitSettings(folder)));
  const programs = listings.flatMap((settings) => settings ?? []).filter(({ name }) => diffProgram.test(name));
  return programs.map(({ name }) => [name, valueWhenOff(name)]);
}

/** Keeps git from starting the filters of a submodule to see what has changed in it, whatever the project asks for. */
export async function submoduleSettings(folder: string): Promise<string[][]> {
  const root = repositoryRootOf(folder);
  if (root === null) return [];
  const inFolder = lstatSync(join(root, ".gitmodules"), { throwIfNoEntry: false });
  const source = inFolder?.isFile() ? ["--file", ".gitmodules"] : ["--blob", ":.gitmodules"];
  // Reading the index starts the monitor too.
  const env = withGitSettings(gitEnvironment(), [noMonitor]);
  const listing = (await listGitSettings(root, [...source, "--name-only"], { env })) ?? "";
  const names = new Set([...listing.matchAll(/submodule\.([^\0]+)\.[^.\0]+\0/g)].map(([, name]) => name!));
  return [...names].map((name) => [`submodule.${name}.ignore`, "dirty"]);
}

/**
 * For a git that changes files in these folders. It looks into every repository below, also into one that `.gitmodules`
 * doesn't name, and starts its filters. So those get the values that hold where git works: in the folders, and in the
 * submodules, whose programs are known. A setting holds for every git of a command, so this throws where they disagree.
 */
export async function filtersForAll(
  folders: readonly string[],
  submodules: readonly string[] = [],
): Promise<string[][]> {
  const entered = [...new Set(folders.map(repositoryRootOf))].filter((root) => root !== null);
  const roots = [...entered, ...submodules];
  const found = await Promise.all(entered.flatMap((root) => [repositoriesBelow(root), repositoriesToAdd(root)]));
  const below = [...new Set(found.flat())].filter((path) => !roots.includes(path));
  if (below.length === 0) return [];
  const [own, foreign] = await Promise.all([filterSettings(roots), filterSettings(below)]);
  const valuesOf = (name: string) => own.filter(([one]) => one === name).map(([, value]) => value);
  const unknown = foreign.filter(([name, value]) => !valuesOf(name).includes(value));
  return [...new Set(unknown.map(([name]) => name))].map((name) => {
    const [value = name.endsWith(".required") ? "false" : "", ...others] = new Set(valuesOf(name));
    if (others.length > 0) throw new Error(`Git was not run: its repositories don't agree on ${name}.`);
    return [name, value];
  });
}

type FindRepositories = (root: string) => Promise<string[]>;

async function withThoseBelow(root: string, find: FindRepositories): Promise<string[]> {
  const found = await find(root);
  return [...found, ...(await Promise.all(found.map((one) => withThoseBelow(one, find)))).flat()];
}

const repositoriesBelow: FindRepositories = (root) => withThoseBelow(root, repositoriesInIndex);

/** Also those that git ignores. */
const everyRepositoryBelow: FindRepositories = (root) =>
  withThoseBelow(root, async (one) => {
    const found = await Promise.all([repositoriesInIndex(one), untrackedRepositories(one)]);
    return [...new Set(found.flat())];
  });

/** Enough for projects that lie in groups, while a folder of the user's can hold millions. */
const mostFoldersAround = 1_000;

/** Outside a repository nothing lists those below, so the nearest are searched for. */
async function repositoriesAround(folder: string): Promise<string[]> {
  const root = repositoryRootOf(folder);
  if (root !== null) return everyRepositoryBelow(root);
  const folders = [folder];
  const found: string[] = [];
  for (const one of folders) {
    const entries = await readdir(one, { withFileTypes: true }).catch(() => []);
    const names = new Set(entries.map(({ name }) => name));
    if (names.has(".git") || (names.has("HEAD") && names.has("objects"))) found.push(one);
    else folders.push(...entries.filter((entry) => entry.isDirectory()).map(({ name }) => join(one, name)));
    folders.length = Math.min(folders.length, mostFoldersAround);
  }
  return [...found, ...(await Promise.all(found.map(everyRepositoryBelow))).flat()];
}

async function repositoriesInIndex(root: string): Promise<string[]> {
  const { submoduleFolders } = await summarizeIndex(root, withGitSettings(gitEnvironment(), [noMonitor]));
  return existingRepositories(root, submoduleFolders);
}

const repositoriesToAdd: FindRepositories = (root) => untrackedRepositories(root, ["--exclude-standard"]);

/** Git lists each as a path that ends in a slash. */
async function untrackedRepositories(root: string, options: readonly string[] = []): Promise<string[]> {
  const { stdout } = await runGit(root, ["ls-files", "--others", ...options, "-z"], {
    env: withGitSettings(gitEnvironment(), [noMonitor]),
    outputLimit: indexOutputLimit,
  });
  const paths = stdout.split("\0").filter((path) => path.endsWith("/"));
  return existingRepositories(
    root,
    paths.map((path) => join(root, path)),
  );
}

function existingRepositories(root: string, folders: readonly string[]): string[] {
  // One whose name is no valid text can't be found again.
  if (folders.some((path) => path.includes("\ufffd", root.length)))
    throw new Error("Git was not run: not all repositories in this folder can be found.");
  return folders
    .filter((path) => existsSync(join(path, ".git")))
    .map((path) => canonicalPath(path))
    .filter((path) => path !== root && isInside(path, root));
}

/** Each by its last value, which counts. */
async function filterSettings(folders: readonly string[]): Promise<[name: string, value: string][]> {
  const listings = await Promise.all(folders.map((folder) => readGitSettings(folder)));
  return listings.flatMap((settings) => [
    ...new Map(settings?.filter(({ name }) => name.startsWith("filter.")).map(({ name, value }) => [name, value])),
  ]);
}

interface IndexSummary {
  /** Git never writes such an entry, but it follows one that it finds. */
  leadsOutside: boolean;
  submoduleFolders: string[];
}

/** Room for the listing of a million files. */
const indexOutputLimit = 128 * 1024 * 1024;

export async function summarizeIndex(folder: string, env: NodeJS.ProcessEnv): Promise<IndexSummary> {
  const root = repositoryRootOf(folder) ?? folder;
  const { stdout, exitCode } = await runGit(root, ["ls-files", "--stage", "-z"], {
    env,
    outputLimit: indexOutputLimit,
  });
  const entries = stdout.split("\0");
  const pathOf = (entry: string) => entry.slice(entry.indexOf("\t") + 1);
  const isOutside = (path: string) => isAbsolute(path) || path.split(/[\\/]/).includes("..");
  const submodules = entries.filter((entry) => entry.startsWith("160000 ")).map(pathOf);
  // A folder whose name is no valid text can't be found again to be checked.
  const isUnknown = exitCode === null || !isWholeListing(stdout) || submodules.some((path) => path.includes("\ufffd"));
  return {
    leadsOutside: isUnknown || entries.map(pathOf).some(isOutside),
    submoduleFolders: submodules.map((path) => join(root, path)),
  };
}

/** Git passes over a ".git" that isn't valid, and would show the repository of a folder above, such as the user's home. */
export async function findsOtherRepository(folder: string, env: NodeJS.ProcessEnv): Promise<boolean> {
  const root = repositoryRootOf(folder);
  if (root === null) return false;
  const [own, found] = await Promise.all([
    runGit(root, ["rev-parse", "--resolve-git-dir", join(root, ".git")], { env }),
    runGit(folder, ["rev-parse", "--absolute-git-dir"], { env }),
  ]);
  // Where it finds none, the command itself says so best.
  if (found.exitCode !== 0) return found.exitCode === null;
  const pathIn = (output: string) => canonicalPath(output.replace(/\n$/, ""));
  return own.exitCode !== 0 || pathIn(own.stdout) !== pathIn(found.stdout);
}
