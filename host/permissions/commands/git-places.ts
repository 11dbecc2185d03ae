// In which folders the gits of a command work. `find` and `xargs` name some of them only while the command runs.
import { readdirSync } from "node:fs";
import { join, resolve } from "node:path";
import { words } from "../../../shared/text/words.ts";
import type { Platform } from "../../core/platform.ts";
import { isDirectory } from "../security/is-directory.ts";
import { actionIndex, isGit } from "./git-words.ts";
import { foldersOfCommand, mostFolders, type Place, startedCommands } from "./reached-paths.ts";
import { looksLikeRepository } from "./repository-files.ts";
import { executableName } from "./syntax/executable-name.ts";
import { extractCommands } from "./syntax/extract-commands.ts";
import { indirectCommands } from "./syntax/indirect-commands.ts";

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
    if (name === "find") return takesFoundFolder(one, platform) ? treesNamed(one, name) : [];
    if (name === "xargs") return treesOfInput(one, extractCommands(["sh", "-c", command], platform).commands, platform);
    return name === "parallel" ? null : [];
  });
  const starts = trees.flatMap((one) => one ?? []);
  const found = repositoriesIn(
    folders.flatMap((folder) => starts.map(({ start, depth }) => ({ start: resolve(folder, start), depth }))),
  );
  const isTold = isAll && found !== null && trees.every((one) => one !== null) && folders.length <= mostFolders;
  return { folders, found: found ?? [], isAll, isTold };
}

function takesFoundFolder(find: readonly string[], platform: Platform): boolean {
  const exec = find.findIndex((word) => /^-(?:exec|ok)(?:dir)?$/.test(word));
  const started = find.slice(exec + 1);
  return find[exec]!.endsWith("dir") || !isGit(started, platform) || isToldWhere(started, "{}");
}

/** Whether such a word stands where git is told in which folder to work, or what to do. */
const isToldWhere = (git: readonly string[], placeholder: string) =>
  git.slice(0, actionIndex(git) + 1).some((word) => word.includes(placeholder));

/** Whatever paths and options these are given besides, git goes nowhere else and starts nothing. */
const takesPaths = new Set(words("add rm mv restore checkout reset"));
const passOn = new Set(words("git xargs cd grep head tail sort uniq"));
const valueOption = /^-[InPLsEdaJR]$/;

function treesOfInput(xargs: readonly string[], commands: readonly string[][], platform: Platform): Tree[] | null {
  const program = xargs.findIndex((word, at) => at > 0 && !word.startsWith("-") && !valueOption.test(xargs[at - 1]!));
  const started = xargs.slice(program);
  if (!isGit(started, platform)) return null;
  const [, placeholder = "{}"] = / -[IJ] ?(\S+)/.exec(xargs.slice(0, program).join(" ")) ?? [];
  if (!isToldWhere(started, placeholder)) return takesPaths.has(started[actionIndex(started)] ?? "") ? [] : null;
  const listed = commands.map((one) => {
    const name = executableName(one[0] ?? "", platform);
    if (passOn.has(name)) return [];
    return ["find", "ls", "echo", "printf"].includes(name) ? treesNamed(one, name) : null;
  });
  return listed.every((one) => one !== null) ? listed.flat() : null;
}

function treesNamed([, ...args]: readonly string[], name: string): Tree[] {
  const firstTest = args.findIndex((word) => /^[-(!]/.test(word));
  const named = name === "find" && firstTest >= 0 ? args.slice(0, firstTest) : args;
  const limit = args.includes("-maxdepth") ? Number(args[args.indexOf("-maxdepth") + 1]) : Number.POSITIVE_INFINITY;
  const starts = named.filter((word) => !word.startsWith("-"));
  return (starts.length > 0 ? starts : ["."]).map((word) => {
    const [fixed = ""] = /^(?:[^*?[\]]*\/)?/.exec(word) ?? [];
    return name === "find"
      ? { start: word, depth: limit }
      : { start: fixed || ".", depth: word.slice(fixed.length).split("/").length + 1 };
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
    if (looksLikeRepository(start)) found.add(start);
    for (const entry of entriesOf(start)) {
      const path = join(start, entry.name);
      if (entry.name === ".git") found.add(start);
      else if (depth > 0 && entry.isDirectory()) trees.push({ start: path, depth: depth - 1 });
      else if (depth > 0 && entry.isSymbolicLink() && isDirectory(path)) found.add(path);
    }
  }
  return [...found];
}

function entriesOf(folder: string) {
  try {
    return readdirSync(folder, { withFileTypes: true });
  } catch {
    // Nothing can be found in a folder that is missing or closed.
    return [];
  }
}
