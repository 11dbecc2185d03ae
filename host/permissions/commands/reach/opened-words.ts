// Which of its words a program opens, and whether it enters the folders among them.
import { words } from "../../../../shared/text/words.ts";
import type { Platform } from "../../../core/platform.ts";
import { executableName } from "../syntax/executable-name.ts";
import { foldersOfOptions } from "./entered-folders.ts";

export interface Opening {
  /** Those that can be paths. */
  words: string[];
  /** What it looks for in them, which is no path. */
  sought: string;
  /** Of most programs nobody knows. Those, and what may do as it likes in the project, count only for folders outside it. */
  entersFolders: boolean | "outside" | "unknown";
  /** Begins in its own folder if it is told of no other. */
  startsHere: boolean;
  /** Prints names alone, which harms nobody until a file of that name is opened. */
  onlyLists: boolean;
  /** A link in one of the folders can lead it anywhere. */
  followsLinks: boolean;
  passesOverHidden: boolean;
}

interface Program {
  /** The options with which it enters folders. Without this it never does. */
  enters?: RegExp;
  /** It may do as it likes there. */
  isFreeInProject?: boolean;
  startsHere?: boolean;
  onlyLists?: boolean;
  /** With these it has another program open what it lists. */
  opensListed?: RegExp;
  /** Its paths stand behind a first word that says what to look for or to do, or before its options. */
  paths?: "behind the first" | "before options";
  /** Follows links with one of these options, in place of those that mean it for most programs. */
  follows?: RegExp;
  /** Passes over hidden files without one of these options. */
  findsHidden?: RegExp;
}

const always = /(?:)/;
const search = { startsHere: true, paths: "behind the first" } as const;
const list = { startsHere: true, onlyLists: true } as const;

const table: [names: string, program: Program][] = [
  ["rg ag", { ...search, enters: always, findsHidden: /^-[^-]*[u.]|^--(?:hid|unr)/ }],
  ["ack rgrep", { ...search, enters: always }],
  [
    "grep egrep fgrep zgrep",
    { ...search, enters: /^-[^-]*[rRSd]|^--(?:rec|deref|dir)/, follows: /^-[^-]*[RS]|^--deref/ },
  ],
  ["git", { startsHere: true, enters: /^--(?:no-i|work-tree)/ }],
  [
    "fd",
    { ...search, ...list, enters: always, findsHidden: /^-[^-]*[uH]|^--(?:hid|unr)/, opensListed: /^-[xX]$|^--exec/ },
  ],
  ["find", { ...list, enters: always, paths: "before options" }],
  ["tree", { ...list, enters: always, follows: /^-[^-]*l/ }],
  ["ls dir gci get-childitem", { ...list, enters: /^-[^-]*R|^-r(?:ec|$)|^--rec|^-s$/ }],
  ["tar bsdtar", { enters: always, follows: /^-?[a-zA-Z]*h|^--deref/ }],
  ["zip scp", { enters: always, follows: always }],
  ["7z 7zz cpio pax rsync ditto", { enters: always }],
  ["cp", { enters: /^-[^-]*[rRa]|^--(?:rec|arch)/ }],
  ["rm chmod chown", { enters: /^-[^-]*[rR]|^--rec/, isFreeInProject: true }],
  ["diff", { enters: /^-[^-]*r|^--rec/ }],
  ["sed awk jq", { paths: "behind the first" }],
  ["cat head tail less more nl tac cut sort uniq od xxd strings base64 . source", {}],
];
const programs = new Map(table.flatMap(([names, program]) => words(names).map((name) => [name, program] as const)));

const printers = new Set(words("echo printf print export [ [[ test basename dirname"));
const openNothing = new Set(
  words(`
    cd pushd popd chdir pwd file stat touch mkdir rmdir ln mv wc df du mdfind realpath readlink open for select case
    xargs parallel env nohup time timeout tr expr
  `),
);
const followsLinks = /^-[^-]*L|^-follow$|^--(?:deref|follow|copy-links)/;

/** Only prints the words that it is given. */
export const isPrinter = ([program = ""]: readonly string[], platform: Platform): boolean =>
  printers.has(executableName(program, platform));

/** Null for a program that opens nothing. */
export function openingOf([program = "", ...args]: readonly string[], platform: Platform): Opening | null {
  const name = executableName(program, platform);
  const known = programs.get(name);
  // Behind a program that starts others, an option can look like one.
  if ((!known && /^[-\d]/.test(name)) || printers.has(name) || openNothing.has(name)) return null;
  const has = (option?: RegExp) =>
    option === always || (option !== undefined && args.some((word) => option.test(word)));
  const enters = has(known?.enters);
  const entersFolders = known ? (enters && known.isFreeInProject ? "outside" : enters) : "unknown";
  return {
    words: known ? pathsAmong(args, known) : pathsAmong(args, {}).filter((word) => !word.includes("=")),
    sought: known?.startsHere && known.paths === "behind the first" ? (plainWords(args)[0] ?? "") : "",
    entersFolders,
    startsHere: known?.startsHere === true && entersFolders === true,
    onlyLists: known?.onlyLists === true && !has(known.opensListed),
    followsLinks: has(known?.follows ?? followsLinks),
    passesOverHidden: known?.findsHidden !== undefined && !has(known.findsHidden),
  };
}

const takesValue = /^-[a-zA-Z]*[ABCDMTdgjmt]$/;
/** What to look for or to do is given by an option. */
const givesFirst = /^-[^-]*[ef]|^--(?:regexp|file|expression)/;

function pathsAmong(args: readonly string[], { paths }: Program): string[] {
  if (paths === "before options") {
    const end = args.findIndex((word) => /^(?:-[^HLP]|-.{2}|[(!])/.test(word));
    return args.slice(0, end < 0 ? undefined : end).filter((word) => !word.startsWith("-"));
  }
  if (paths === undefined) {
    const folders = foldersOfOptions(args);
    return args.filter((word) => !folders.includes(word));
  }
  const plain = plainWords(args);
  return args.some((word) => givesFirst.test(word)) ? plain : plain.slice(1);
}

const plainWords = (args: readonly string[]) =>
  args.filter((word, index) => !word.startsWith("-") && !takesValue.test(args[index - 1] ?? ""));
