// Where a word leads that the shell or a program takes for a path.
import type { Dirent } from "node:fs";
import { basename, dirname, join, parse, sep } from "node:path";
import { canonicalPath, LONGEST_PATH, pathRulesOf } from "../../../core/path-identity.ts";
import { hostPlatform, type Platform } from "../../../core/platform.ts";
import { folderEntries } from "../../security/folder-entries.ts";

export interface Place {
  folder: string;
  homePath: string;
  platform: Platform;
}

/** Each is a look at the disk, which holds the host. */
export const mostPaths = 1_500;
const mostSteps = 1_000;
/** To read so many names in a folder takes as long as another step. */
const namesPerStep = 100;
/** So many characters are read in some 50 ms. */
const mostText = 400_000;
/** To begin a text takes as long as to read some more of it. */
const textPerReading = 100;
const textPerWord = 20;

/** What one look at a command has taken on the disk so far. */
export interface Search {
  /** Whether a folder has a guarded place in it. */
  isGuarded: (folder: string) => boolean;
  /** Below zero, patterns match nothing any more, so that what was found isn't all. */
  stepsLeft: number;
  /** Each text that a command may say once its values are filled in counts against it. */
  textLeft: number;
  /** Most words are read in several ways, and many stand in a command more than once. */
  found: Map<string, string[]>;
}

/** False once the script says too much in all its readings: then nothing more is looked for. */
export function readText(text: string | readonly string[], search: Search): boolean {
  search.textLeft -= typeof text === "string" ? text.length + textPerReading : text.length * textPerWord;
  if (search.textLeft < 0) search.stepsLeft = -1;
  return search.stepsLeft >= 0;
}

export const newSearch = (isGuarded: Search["isGuarded"]): Search => ({
  isGuarded,
  stepsLeft: mostSteps,
  textLeft: mostText,
  found: new Map(),
});

/** Stands for what only the shell knows: unlike "*", it also matches a name that begins with a dot. */
export const anything = "\u0001";
/** How a program learns where the home folder is. */
export const asksForHome = /homedir|expanduser|environ|getenv|env\.HOME|Path\.home/i;
/** These open what comes through a pipe. */
export const toldByPipe = /(?<![\w.-])(?:xargs|parallel)(?![\w.-])/;
/** Whether nothing at all is known of a word. */
export const isUnknown = (word: string): boolean => unknownWord.test(word);

const wildcard = new RegExp(String.raw`[*?[\]${anything}]`);
const unknownWord = new RegExp(`^${anything}+/?$`);
const unknownStart = new RegExp(`^(${anything}[^/]*)/([^${anything}/.].*|\\.[^/].*)$`);
const homeSign = /^~(?=[\\/]|$)|\$HOME\b|\$\{HOME\}|\$env:USERPROFILE\b|%USERPROFILE%/gi;
export const ownFolderSign = /^~\+(?=\/|$)|\$PWD\b|\$\{PWD\}/g;

/** In quotes the home folder's sign is a name like any other, so it is taken for both. */
export function pathsOfWord(word: string, place: Place, search: Search): string[] {
  const { folder, homePath, platform } = place;
  const paths = pathRulesOf(platform);
  const isNamedHome =
    platform !== "win32" && (word === `~${basename(homePath)}` || word.startsWith(`~${basename(homePath)}/`));
  const atHome = isNamedHome
    ? homePath + word.slice(basename(homePath).length + 1)
    : word.replace(homeSign, () => homePath);
  // A path that begins with something unknown is most worth guarding where the keys are.
  const [, first, rest] = unknownStart.exec(word) ?? [];
  const below = rest?.replace(/^(?:.*\/)?\.\.(?:\/|$)/, "");
  const guessed = below ? [join(homePath, first!.length > 1 ? word : below)] : [];
  const meanings = [...new Set([word, atHome, word.replace(ownFolderSign, () => folder), ...guessed])];
  return meanings.flatMap((spelling) => {
    if (spelling.length > LONGEST_PATH) return [];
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
  const findsHidden = pattern.startsWith(".") || pattern.startsWith(anything);
  // Only links lead out of a folder in which nothing is guarded. All such folders are alike, so one stands for them.
  const hasGuarded = search.isGuarded(folder);
  const isSpecial = (entry: Dirent) =>
    entry.isSymbolicLink() || (hasGuarded && search.isGuarded(join(folder, entry.name)));
  const entries = folderEntries(folder);
  search.stepsLeft -= Math.floor(entries.length / namesPerStep);
  const matches = entries
    .filter((entry) => isLast || !entry.isFile())
    .filter(({ name }) => (findsHidden || !name.startsWith(".")) && mayMatch(pattern, name));
  const ordinary = matches.find((entry) => entry.isDirectory() && !isSpecial(entry));
  return matches.filter((entry) => entry === ordinary || isSpecial(entry)).map(({ name }) => join(folder, name));
}

/** Compares only the fixed start and end of a pattern, so it errs on the side of a match. */
export function mayMatch(pattern: string, name: string): boolean {
  // Outside ASCII, the shell, the disk and we each have our own idea of which letters are the same.
  if (/[^\0-\x7f]/.test(pattern)) return true;
  const pieces = pattern.toLowerCase().split(wildcard);
  return name.toLowerCase().startsWith(pieces[0]!) && name.toLowerCase().endsWith(pieces.at(-1)!);
}
