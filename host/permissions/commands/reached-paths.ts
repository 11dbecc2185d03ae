// Where the words of a command text can lead, from each folder that it may change to.
import { existsSync, readdirSync } from "node:fs";
import { basename, dirname, join, parse, sep } from "node:path";
import { words } from "../../../shared/text/words.ts";
import { canonicalPath, isInside, pathRulesOf } from "../../core/path-identity.ts";
import { hostPlatform, type Platform } from "../../core/platform.ts";
import type { FileTarget } from "../security/file-targets.ts";
import { isDirectory } from "../security/is-directory.ts";
import { executableName } from "./syntax/executable-name.ts";
import { extractCommands } from "./syntax/extract-commands.ts";
import { indirectCommands } from "./syntax/indirect-commands.ts";
import { parseShell } from "./syntax/parse-shell.ts";

export interface Place {
  folder: string;
  homePath: string;
  platform: Platform;
}

/** Each is a look at the disk, which holds the host. */
const mostPaths = 1_500;
export const mostFolders = 24;
const mostSteps = 1_000;
/** To read so many names in a folder takes as long as another step. */
const namesPerStep = 100;

type GuardTest = (folder: string) => boolean;

/** What one look at a command has taken on the disk so far. */
interface Search {
  isGuarded: GuardTest;
  /** Below zero, patterns match nothing any more, so that what was found isn't all. */
  stepsLeft: number;
  /** Most words are read in several ways, and many stand in a command more than once. */
  found: Map<string, string[]>;
}

const newSearch = (isGuarded: GuardTest): Search => ({ isGuarded, stepsLeft: mostSteps, found: new Map() });

/** Stands for what only the shell knows: unlike "*", it also matches a name that begins with a dot. */
const anything = "\u0001";
const wildcard = new RegExp(String.raw`[*?[\]${anything}]`);
const unknownStart = new RegExp(`^(${anything}[^/]*)/([^${anything}/.].*|\\.[^/].*)$`);
const homeSign = /^~(?=[\\/]|$)|\$HOME\b|\$\{HOME\}|\$env:USERPROFILE\b|%USERPROFILE%/gi;
const ownFolderSign = /^~\+(?=\/|$)|\$PWD\b|\$\{PWD\}/g;

const changesFolder = new Set(words("cd pushd chdir sl set-location push-location"));
const folderOption = /^(?:-C|--(?:directory|chdir|cwd|prefix|git-dir))(?:=?(.+))?$/;

const always = /(?:)/;
const recursively = /^-[^-]*[rRS]|^--(?:rec|deref|directories=rec)/;

/** Programs that enter folders, with the options that make them do it. These begin where they are, if told of no folder. */
const searchers = new Map<string, RegExp>([
  ...words("rg ag ack fd find tree").map((name) => [name, always] as const),
  ...words("grep egrep fgrep zgrep").map((name) => [name, recursively] as const),
  ["git", /^--no-index$/],
  ...words("ls dir gci get-childitem").map((name) => [name, /^-[^-]*R|^-r(?:ec|$)|^--rec|^-s$/] as const),
]);
/** They print names alone, which harms nobody until a file of that name is opened. */
const listers = new Set(words("find fd tree ls dir gci get-childitem"));
const opensListed =
  /\b(?:xargs|parallel|while|for|foreach|read|gc|get-content|select-string)\b|-exec|-ok|-[xX]\b|\$\(|[`%]|[<>]\(/i;
const collectors = new Map<string, RegExp>([
  ...words("tar bsdtar zip 7z 7zz cpio pax rsync ditto scp").map((name) => [name, always] as const),
  ["cp", /^-[^-]*[rRa]|^--(?:rec|arch)/],
  ["diff", /^-[^-]*r|^--rec/],
]);
/** Of any other program it is unknown, and counts only for folders outside the one in which the command starts. */
const staysOutside = new Set(
  words(`
    cd pushd popd chdir echo printf export pwd test [ file stat touch mkdir rmdir ln mv cat head tail wc df du mdfind
    realpath readlink basename dirname open
  `),
);
const followsLinks = /^-[^-]*L|^-follow$|^--(?:deref|follow|copy-links)/;
const followingPrograms = new Map([
  ["zip", always],
  ["scp", always],
  ["grep", /^-[^-]*[RS]/],
  ["egrep", /^-[^-]*[RS]/],
  ["tar", /^-?[a-zA-Z]*h/],
]);

export interface ReachedPaths {
  targets: FileTarget[];
  /** A link in one of the trees can lead the command anywhere. */
  followsLinks: boolean;
}

/** Null when there are too many to look at. `isGuarded` tells whether a folder has a guarded place in it. */
export function reachedPaths(command: string, place: Place, isGuarded: GuardTest): ReachedPaths | null {
  const { folder: start, platform } = place;
  const readings = platform === "win32" ? command : withPathsOfBraces(withKnownValues(command));
  if (readings === null) return null;
  const text = platform === "win32" ? command : withoutExpansions(readings);
  const script = withoutDocuments(text);
  const scripts = [...new Set([script, withoutSubstitutions(script)])];
  const commands = scripts.flatMap((one) => startedCommands(one, platform));
  const search = newSearch(isGuarded);
  const entering = scripts.flatMap((one) => startedCommands(inKnownFolders(one), platform));
  const folders = enteredFolders(entering, place, search);
  if (folders.length > mostFolders || search.stepsLeft < 0) return null;
  const written = [
    ...new Set([text, withoutSubstitutions(text)].flatMap((one) => looseWords(inKnownFolders(one), platform))),
  ];
  // Behind a link that the command makes itself, a path goes on from the link's target.
  const makesLinks = commands.some(([program = ""]) => executableName(program, platform) === "ln");
  const loose = [
    ...written,
    ...(makesLinks ? written.map((word) => word.replace(/^[^/]*\//, "")) : []),
    ...written.flatMap((word) => partOfHome(word, folders, place)),
    ...(entersUnknown(commands, platform) ? written.filter(saysSomething).map((word) => `~/${word}`) : []),
  ];
  const names = loose.reduce((sum, word) => sum + word.split(/[\\/]/).length, 0);
  if (names > mostPaths) return null;

  const targets = new Map<string, FileTarget>();
  const reach = (word: string, isEntered: (path: string) => boolean) => {
    if (targets.size > mostPaths || search.stepsLeft < 0) return;
    const found = folders.flatMap((folder) =>
      spellingsOf(word, platform).flatMap((spelling) => pathsOfWord(spelling, { ...place, folder }, search)),
    );
    for (const path of found) {
      const recursive = isEntered(path);
      if (recursive || !targets.has(path)) targets.set(path, recursive ? { path, recursive } : { path });
    }
  };
  for (const word of loose) {
    reach(word, () => false);
    // This pattern enters all folders below.
    if (word.includes("**")) reach(word.slice(0, word.indexOf("**")) || ".", () => true);
  }
  let follows = false;
  for (const [program = "", ...args] of commands) {
    const name = executableName(program, platform);
    const has = (option: RegExp | undefined) =>
      option !== undefined && (option === always || args.some((word) => option.test(word)));
    if (listers.has(name) && !opensListed.test(command)) continue;
    const option = searchers.get(name) ?? collectors.get(name);
    if (option ? !has(option) : staysOutside.has(name)) continue;
    follows ||= has(followsLinks) || has(followingPrograms.get(name));
    if (searchers.has(name)) reach(".", () => true);
    for (const word of args) reach(word, (path) => option !== undefined || !isInside(path, start, platform));
  }
  const isAll = targets.size <= mostPaths && search.stepsLeft >= 0;
  return isAll ? { targets: [...targets.values()], followsLinks: follows } : null;
}

const hereDocument = /^(.*)<<-?\s*["'\\]?([\w.-]+)(?![\w.-])["']?(.*)\n([\s\S]*?)^[ \t]*\2[ \t\r]*$/gm;

const startsShell = /(?<![\w.-])(?:sh|bash|zsh|dash|ksh|fish|ssh|source|eval)\s/;

/** The text that a command is given to read holds no commands, unless a shell reads it or the text has some put in. */
const withoutDocuments = (command: string): string =>
  command.replace(hereDocument, (whole, before: string, _end, after: string, text: string) =>
    startsShell.test(before + after) ? whole : [before + after, ...(text.match(substitution) ?? [])].join("\n"),
  );

const letsPatternsFindHidden = /dot_?glob|glob_?dots|\*\(\w*D/i;

const knownPath = String.raw`(?:[\w~./:@%+,-]|\$HOME\b|\$\{HOME\}|\$PWD\b)+`;
const assignment = new RegExp(String.raw`(?<![\w$])(\w+)=("[^"\`$()]*"|'[^']*'|"?${knownPath})`, "g");
const printedPath = new RegExp(
  String.raw`(?:\$\(|\`)\s*(?:(pwd)|(dirname|realpath|readlink|echo))(?:\s+-\w+)*\s*(?:(["']?)(${knownPath})\3\s*)?[)\`]`,
  "g",
);
const shortenedPath = /\$\{(\w+)%%?([^{}]*)\}/g;

/** Each may name the one before: a variable the path that a program prints, and the other way round. */
const deepestValues = 4;

/** Followed by the same command with the values that it gives its variables, which may have others by then. */
function withKnownValues(command: string): string {
  let read = command;
  for (let depth = 0; depth < deepestValues; depth += 1) read = withValues(read);
  return read === command ? command : `${command}\n${read}`;
}

function withValues(command: string): string {
  const values = new Map([["PWD", "$PWD"]]);
  for (const [, name, value] of command.matchAll(assignment)) values.set(name!, value!.replace(/^["']|["']$/g, ""));
  const above = (path: string, names = "/") => path + "/..".repeat(names.split("/").length - 1);
  return command
    .replace(shortenedPath, (whole, name, end) => (values.has(name) ? above(values.get(name)!, end) : whole))
    .replace(/\$(?:\{(\w+)\}|(\w+))/g, (whole, braced, plain) => values.get(braced ?? plain) ?? whole)
    .replace(printedPath, (whole, ownFolder, program, _quote, path) => {
      if (ownFolder) return "$PWD";
      if (!path) return whole;
      return program === "dirname" ? above(path) : path;
    });
}

const pathsInBraces = /(?<!\$)\{([^\s{}]*\/[^\s{}]*)\}/g;

const longestReadings = 200_000;

/** Followed by the same command with each of the paths that its braces hold. Null where that would be too long. */
function withPathsOfBraces(command: string): string | null {
  const lists = [...command.matchAll(pathsInBraces)].map(([, list]) => list!.split(","));
  const count = lists.reduce((most, list) => Math.max(most, list.length), 0);
  if (count * command.length > longestReadings) return null;
  const readings = Array.from({ length: count }, (_, index) =>
    command.replace(pathsInBraces, (_whole, list: string) => list.split(",")[index] ?? ""),
  );
  return [command, ...readings].join("\n");
}

/** What braces, variables and coded characters stand for can be any name. */
function withoutExpansions(command: string): string {
  return (
    (letsPatternsFindHidden.test(command) ? command.replaceAll("*", anything) : command)
      .replace(/\$('(?:[^'\\]|\\.)*')/g, (_, text: string) => (/\\[xuU\d]/.test(text) ? anything : text))
      // The parser takes braces for a block.
      .replace(/\$\{(HOME|PWD)\}(?!\w)/g, "$$$1")
      .replace(/\$(?!(?:HOME|PWD)\b|\{(?:HOME|PWD)\})(?:\w+|\{[^{}]*\}|[@*!])/g, anything)
      .replace(/(?<!\$)\{(?=[^\s{}]*\})[^\s{}]*(?:,|\.\.)[^\s{}]*\}/g, anything)
  );
}

const substitution = /\$\([^()]*\)|`[^`]*`/g;
const withoutSubstitutions = (text: string) => text.replace(substitution, anything);

const toUnknownFolder = new RegExp(`\\b(cd|pushd|chdir)\\s+(["']?)${anything}\\2(?=[\\s;&|)]|$)`, "g");

/** Where "cd $folder" leads, no name tells; what is read there counts by `entersUnknown`. */
const inKnownFolders = (text: string): string => text.replace(toUnknownFolder, "$1 .");

/** A program that finds the home folder by itself is told only the rest of a path, such as "/.ssh/id_rsa". */
function partOfHome(word: string, folders: readonly string[], { homePath }: Place): string[] {
  const [, first] = /^\/?(\.\w[^/]*)/.exec(word) ?? [];
  if (!first || !isDirectory(join(homePath, first)) || folders.some((path) => existsSync(join(path, first)))) return [];
  return [`~/${word.replace(/^\//, "")}`];
}

/** False for the name of such a folder, and for what lies in another one. */
const saysSomething = (word: string) => !word.startsWith(anything) || /^.[^/]/.test(word);

/** Whether the command changes to a folder that only the shell knows. */
const entersUnknown = (commands: readonly string[][], platform: Platform) =>
  commands.some(
    ([program = "", ...args]) =>
      changesFolder.has(executableName(program, platform)) &&
      args.some((word) => withoutSubstitutions(word).startsWith(anything)),
  );

/** The folder in which a command starts, and those to which it may change: not all where that takes too long to tell. */
export function foldersOfCommand(command: string, place: Place): { folders: string[]; isAll: boolean } {
  const search = newSearch(() => true);
  const folders = enteredFolders(startedCommands(command, place.platform), place, search);
  return { folders, isAll: search.stepsLeft >= 0 };
}

/** Every command of the text, also those that another one starts. */
export function startedCommands(text: string, platform: Platform): string[][] {
  const shell = platform === "win32" ? "powershell" : "sh";
  const { commands, wrappers } = extractCommands([shell, "-c", text], platform);
  return [...commands, ...commands.flatMap((command) => indirectCommands(command, platform)), ...wrappers.slice(1)];
}

function enteredFolders(commands: readonly string[][], place: Place, search: Search): string[] {
  const folders = new Set([place.folder]);
  const enter = (word: string) => {
    for (const folder of [...folders]) {
      for (const path of pathsOfWord(word, { ...place, folder }, search)) {
        if (folders.size > mostFolders) return;
        folders.add(path);
      }
    }
  };
  for (const [program = "", ...args] of commands) {
    const name = executableName(program, place.platform);
    if (changesFolder.has(name) || name === "ln") {
      const named = args.filter((word) => !word.startsWith("-"));
      for (const word of named.length > 0 ? named : ["~"]) enter(word);
    }
    for (const [index, word] of args.entries()) {
      const [option, attached] = folderOption.exec(word) ?? [];
      if (option) enter(attached ?? args[index + 1] ?? "~");
    }
  }
  return [...folders];
}

/** Quotes and operators are read in several ways, so that no reading of the shell's is missed. */
function looseWords(command: string, platform: Platform): string[] {
  const quoted = [...command.matchAll(/"([^"]*)"|'([^']*)'/g)].map(([, double, single]) => double ?? single!);
  const between = /[\s;&|<>()`=,@]+/;
  const bare = [
    ...command.replace(/["']/g, "").split(between),
    ...command.split(/["'+]/).flatMap((one) => one.split(between)),
  ];
  // Only the shell's own reading joins "my\ notes" or ".s\sh".
  const parsed = parseShell(command, platform === "win32" ? "powershell" : "posix").commands.flat();
  return [...new Set([...bare, ...quoted, ...parsed])].filter((word) => word !== "");
}

/** The word, and the paths that it can carry: "file:///x", "-C/x", "--from=/x", "/x:/y". */
function spellingsOf(word: string, platform: Platform): string[] {
  if (platform === "win32") return [word];
  const address = word.replace(/^file:(?:\/\/(?:localhost)?)?(?=[/$])/i, "");
  const attached = /^-\w(?=[/~$.])(.+)/.exec(word)?.[1];
  return [...new Set([word, address, attached ?? word, ...word.split(/[:=]/)])].filter((spelling) => spelling !== "");
}

/** In quotes the home folder's sign is a name like any other, so it is taken for both. */
function pathsOfWord(word: string, place: Place, search: Search): string[] {
  const { folder, homePath, platform } = place;
  const paths = pathRulesOf(platform);
  const isNamedHome =
    platform !== "win32" && (word === `~${basename(homePath)}` || word.startsWith(`~${basename(homePath)}/`));
  const atHome = isNamedHome
    ? homePath + word.slice(basename(homePath).length + 1)
    : word.replace(homeSign, () => homePath);
  // A path that begins with something unknown is most worth guarding where the keys are.
  const [, first, rest] = unknownStart.exec(word) ?? [];
  const below = rest?.replace(/^(?:.*\/)?\.\.\//, "");
  const guessed = rest === undefined ? [] : [join(homePath, first!.length > 1 ? word : below!)];
  const meanings = [...new Set([word, atHome, word.replace(ownFolderSign, () => folder), ...guessed])];
  return meanings.flatMap((spelling) => {
    const written = paths.resolve(folder, spelling);
    const isPlain = platform !== hostPlatform() || !(wildcard.test(spelling) || spelling.split(/[\\/]/).includes(".."));
    return isPlain ? [written] : [written, ...existingPaths(folder, spelling, search)];
  });
}

/** Walks as the system does, which follows a link before it goes up, and tries each name that a pattern may match. */
function existingPaths(folder: string, word: string, search: Search): string[] {
  const { root } = parse(word);
  const start = root || folder;
  const key = `${start}\0${word}`;
  const found = search.found.get(key) ?? walk(start, word.slice(root.length).split(sep), search);
  search.found.set(key, found);
  return found;
}

function walk(start: string, segments: readonly string[], search: Search): string[] {
  let found = [start];
  for (const [index, segment] of segments.entries()) {
    const isLast = index === segments.length - 1;
    if (segment === "" || segment === ".") continue;
    if (segment !== ".." && !wildcard.test(segment)) {
      found = found.map((path) => join(path, segment));
      continue;
    }
    search.stepsLeft -= found.length;
    if (search.stepsLeft < 0) return [];
    const above = () => found.map((path) => dirname(canonicalPath(path)));
    // What only the shell knows can also be nothing, or a dot.
    const known = segment.replaceAll(anything, "");
    const unmoved = (segment.startsWith(anything) || known === ".") && !isLast ? found : [];
    const matches = segment === ".." ? [] : found.flatMap((path) => matchesIn(path, segment, isLast, search));
    found = [...new Set([...(known === ".." ? above() : unmoved), ...matches])].slice(0, mostPaths + 1);
  }
  return found;
}

function matchesIn(folder: string, pattern: string, isLast: boolean, search: Search): string[] {
  // The shell passes over hidden files unless the pattern begins with their dot.
  const findsHidden = pattern.startsWith(".") || pattern.startsWith(anything) || pattern.startsWith("[");
  // In a folder without a guarded place only a link can lead to one.
  const onlyLinks = isLast && !search.isGuarded(folder);
  try {
    const entries = readdirSync(folder, { withFileTypes: true });
    search.stepsLeft -= Math.floor(entries.length / namesPerStep);
    return entries
      .filter((entry) => (onlyLinks ? entry.isSymbolicLink() : isLast || !entry.isFile()))
      .filter(({ name }) => (findsHidden || !name.startsWith(".")) && mayMatch(pattern, name))
      .map(({ name }) => join(folder, name));
  } catch {
    // Nothing can be reached in a folder that is missing or closed.
    return [];
  }
}

/** Compares only the fixed start and end of a pattern, so it errs on the side of a match. */
export function mayMatch(pattern: string, name: string): boolean {
  // Outside ASCII, the shell, the disk and we each have our own idea of which letters are the same.
  if (/[^\0-\x7f]/.test(pattern)) return true;
  const pieces = pattern.toLowerCase().split(wildcard);
  return name.toLowerCase().startsWith(pieces[0]!) && name.toLowerCase().endsWith(pieces.at(-1)!);
}
