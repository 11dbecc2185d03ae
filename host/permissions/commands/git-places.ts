// In which folders the gits of a command work. `find` and `xargs` name some of them only while the command runs.
import { join, resolve } from "node:path";
import { words } from "../../../shared/text/words.ts";
import { folderEntries } from "../security/folder-entries.ts";
import { isDirectory } from "../security/is-directory.ts";
import { actionIndex, isGit } from "./git-words.ts";
import { foldersOfCommand, mostFolders, type Place } from "./reached-paths.ts";
import { looksLikeRepository } from "./repository-files.ts";
import { executableName } from "./syntax/executable-name.ts";
import { indirectCommands } from "./syntax/indirect-commands.ts";
import { startedCommands, writtenCommands } from "./syntax/started-commands.ts";

export interface GitPlaces {
  folders: string[];
  /** Further repositories to which the names can lead that the command finds. */
  found: string[];
  /** False where it takes too long to find all folders. */
  isAll: boolean;
  /** False where even then the text doesn't tell, or leads to too many. */
  isTold: boolean;
}

/** What `find` or a list of names leads to. */
interface Tree {
  start: string;
  depth: number;
}

/** Each is a look at the disk, which holds the host. */
const mostLooks = 2_000;

export function placesOfGit(command: string, place: Place): GitPlaces {
  const { platform } = place;
  const commands = startedCommands(command, platform);
  const { folders, isAll } = foldersOfCommand(command, place);
  const trees = commands.map((one) => {
    const name = executableName(one[0] ?? "", platform);
    if (name === "ln") return linksPlainFile(one, folders) ? [] : null;
    if (!indirectCommands(one, platform).some((started) => isGit(started, platform))) return [];
    if (name === "find") return treesOfFind(one, place);
    if (name === "xargs") return treesOfInput(one, writtenCommands(command, platform), place);
    return name === "parallel" ? null : [];
  });
  const starts = trees.flatMap((one) => one ?? []);
  const found = repositoriesIn(
    folders.flatMap((folder) => starts.map(({ start, depth }) => ({ start: resolve(folder, start), depth }))),
  );
  const isTold = isAll && found !== null && trees.every((one) => one !== null) && folders.length <= mostFolders;
  return { folders, found: found ?? [], isAll, isTold };
}

/** The words that tell git in which folder to work, or what to do, as far as they hold a name that is found. */
const foundNames = (git: readonly string[], placeholder: string): string[] =>
  git.slice(0, actionIndex(git) + 1).filter((word) => word.includes(placeholder));

const isWholePath = (word: string, placeholder: string) =>
  ["", "/", "/.git"].includes(word.replace(/^--(?:git-dir|work-tree)=/, "").replace(placeholder, ""));

function treesOfFind(find: readonly string[], place: Place): Tree[] | null {
  const names = find.flatMap((option, index) => {
    if (!/^-(?:exec|ok)(?:dir)?$/.test(option)) return [];
    const started = find.slice(index + 1);
    return option.endsWith("dir") || !isGit(started, place.platform) ? ["{}"] : foundNames(started, "{}");
  });
  if (names.length === 0) return [];
  const isAbove = (word: string) => find.includes(".git") && word === "{}/..";
  return names.every((word) => isWholePath(word, "{}") || isAbove(word)) ? treesNamed(find, place) : null;
}

/** Whatever paths and options these are given besides, git goes nowhere else and starts nothing. */
const takesPaths = new Set(words("add rm mv restore checkout reset"));
const passOn = new Set(words("git xargs cd grep head tail sort uniq"));
const valueOption = /^-[0rtpx]*[InPLsEdaJR]$/;
const replacing = / -(?:[0rtpx]*[IJ] ?|-replace=)(\S+)/;

function treesOfInput(xargs: readonly string[], commands: readonly string[][], place: Place): Tree[] | null {
  const program = xargs.findIndex((word, at) => at > 0 && !word.startsWith("-") && !valueOption.test(xargs[at - 1]!));
  const started = xargs.slice(program);
  if (!isGit(started, place.platform)) return null;
  const [, placeholder = "{}"] = replacing.exec(xargs.slice(0, program).join(" ")) ?? [];
  const names = foundNames(started, placeholder);
  if (names.length === 0) return takesPaths.has(started[actionIndex(started)] ?? "") ? [] : null;
  if (!names.every((word) => isWholePath(word, placeholder))) return null;
  const listed = commands.map((one) => {
    const name = executableName(one[0] ?? "", place.platform);
    if (passOn.has(name)) return [];
    return ["find", "ls", "echo"].includes(name) ? treesNamed(one, place) : null;
  });
  return listed.every((one) => one !== null) ? listed.flat() : null;
}

/** Below which folders the names lie that such a command prints. Null where the shell or the program changes them. */
function treesNamed([program = "", ...args]: readonly string[], { platform, homePath }: Place): Tree[] | null {
  const name = executableName(program, platform);
  const isFind = name === "find";
  const firstTest = args.findIndex((word) => /^[-(!]/.test(word));
  const limit = args.includes("-maxdepth") ? Number(args[args.indexOf("-maxdepth") + 1]) : Number.POSITIVE_INFINITY;
  const printsContent = name === "ls" && !args.some((word) => /^-[^-]*d/.test(word));
  const named = (isFind && firstTest >= 0 ? args.slice(0, firstTest) : args).filter((word) => !word.startsWith("-"));
  if (named.some((word) => /[\\\s]|^~[^/]/.test(word))) return null;
  return (named.length > 0 ? named : ["."]).map((word) => {
    const path = word.replace(/^~/, () => homePath);
    const [fixed = ""] = /^(?:[^*?]*\/)?(?=[^/]*[*?])/.exec(path) ?? [path];
    const matched = path.slice(fixed.length);
    const levels = matched.includes("**") ? Number.POSITIVE_INFINITY : matched.split("/").filter(Boolean).length;
    return { start: fixed || ".", depth: levels + (isFind ? limit : Number(printsContent)) };
  });
}

/** A link to a file leads git nowhere, as long as it isn't one of the repository's own. */
function linksPlainFile([, ...args]: readonly string[], folders: readonly string[]): boolean {
  const names = args.filter((word) => !word.startsWith("-"));
  const isPlain = (name: string) =>
    /^[\w-][\w.-]*$/.test(name) && !folders.some((one) => isDirectory(resolve(one, name)));
  return names.every(isPlain) && !folders.some((folder) => /[\\/]\.git(?:[\\/]|$)/.test(folder));
}

/** Null when there is too much to look at. */
function repositoriesIn(trees: Tree[]): string[] | null {
  const found = new Set<string>();
  let looks = 0;
  for (const { start, depth } of trees) {
    if (++looks > mostLooks) return null;
    const entries = folderEntries(start);
    if (entries.some(({ name }) => name.toUpperCase() === "HEAD") && looksLikeRepository(start)) found.add(start);
    for (const entry of entries) {
      const path = join(start, entry.name);
      if (entry.name === ".git") found.add(start);
      else if (depth > 0 && entry.isDirectory()) trees.push({ start: path, depth: depth - 1 });
      else if (depth > 0 && entry.isSymbolicLink() && isDirectory(path)) found.add(path);
    }
  }
  return [...found];
}
