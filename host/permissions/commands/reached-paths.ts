// Where a command can lead, as far as its text plainly tells. The rules, most of them in a file of `reach/`:
// - A script isn't followed: what it names counts for every folder that it may enter (`read-script.ts`).
// - A variable stands for what the script gives it at first, and a pattern for every guarded place and every link
//   that it matches (`paths-of-word.ts`).
// - A program that enters folders reaches all that lies in those that it is told of (`opened-words.ts`).
// - A program that learns from a pipe, a listing or an unknown value what to open may be told of every path that stands
//   anywhere in the script, and of every link in the project.
import { resolve } from "node:path";
import { isInside } from "../../core/path-identity.ts";
import type { FileTarget } from "../security/file-targets.ts";
import { isDirectory } from "../security/is-directory.ts";
import { enteredFolders, mostFolders } from "./reach/entered-folders.ts";
import { type LinksBelow, linksBelow, mostEntries } from "./reach/links-below.ts";
import { isPrinter, type Opening, openingOf } from "./reach/opened-words.ts";
import {
  anything,
  isUnknown,
  mostPaths,
  newSearch,
  type Place,
  pathsOfWord,
  type Search,
  toldByPipe,
} from "./reach/paths-of-word.ts";
import { type ReadCommand, readScript } from "./reach/read-script.ts";
import { behindLink, spellingsOf, type Written, writtenWords } from "./reach/written-words.ts";
import { startedCommands } from "./syntax/started-commands.ts";

export { mostFolders, type Place };

export interface ReachedPaths {
  targets: FileTarget[];
  /** False where a tree was too large to find all links that the command would follow. */
  isAll: boolean;
}

/**
 * Null when there are too many to look at. `isGuarded` tells whether a folder has a guarded place in it. Where a program
 * follows links, they are looked for among so many entries.
 */
export function reachedPaths(
  command: string,
  place: Place,
  isGuarded: Search["isGuarded"],
  entriesWithLinks = mostEntries,
): ReachedPaths | null {
  const search = newSearch(isGuarded);
  const reach = new Reach(command, place, search, entriesWithLinks);
  const followed =
    place.platform === "win32" ? [inAnyFolder(command, place, search)] : readScript(command, place, search);
  for (const one of followed) {
    if (one.folders.length > mostFolders) return null;
    reach.read(one);
    if (!reach.isAffordable) return null;
  }
  reach.readListed();
  return reach.isAffordable ? reach.found() : null;
}

/** The folder in which a command starts, and those to which it may change: not all where that takes too long to tell. */
export function foldersOfCommand(command: string, place: Place): { folders: string[]; isAll: boolean } {
  const search = newSearch(() => true);
  const folders = enteredFolders(startedCommands(command, place.platform), place, search);
  return { folders, isAll: search.stepsLeft >= 0 };
}

/** PowerShell's syntax isn't followed. */
function inAnyFolder(text: string, place: Place, search: Search): ReadCommand {
  const started = startedCommands(text, place.platform);
  const folders = enteredFolders(started, place, search);
  return { text, started, documents: "", folders, ownFolders: folders, linked: [] };
}

/** Without these, an unknown value comes from the environment, and no listing has put it there. */
const listsNames = /[`(<|*]|\bread\b|-exec/;
/** They read from a pipe what to open, or what to run. */
const readsNames =
  /\|\s*(?:perl|python\d?|ruby|node|ed|ex|awk.*getline|(?:ba|z)?sh|tar|cpio|rsync|zip|%|foreach\S*|gc|get-content|select-string)(?![\w.-])/i;
const namesHome = /\bHOME\b|homedir|expanduser/;
const namesAbove = /\bdirname ["']?\$\{?PWD|\bpwd *\|.*\bdirname\b/;
const redirection = /(?<!>)>[>&|]*\s*((?:"[^"]*"|'[^']*'|[^\s;&|<>])+)/g;

/** Such a pattern enters all folders below, and the hidden ones where patterns find those. */
const entersBelow = new RegExp(`^(.*?)(\\*\\*|${anything}{2})`);
/** Nothing but what the shell finds there tells what such a word means. */
const saysNothing = (word: string) => word.startsWith(anything) && !/[\w.~$-]/.test(word);
const isListed = (word: string) => {
  const pattern = word.search(/[*?[]/);
  return saysNothing(word) || word.includes("**") || (pattern >= 0 && word.includes("/", pattern));
};

interface Entered {
  path: string;
  followsLinks: boolean;
}

class Reach {
  readonly #script: string;
  readonly #place: Place;
  readonly #search: Search;
  readonly #entriesWithLinks: number;
  readonly #listsNames: boolean;
  readonly #links = new Map<string, LinksBelow>();
  readonly #targets = new Map<string, FileTarget>();
  readonly #written: Written[] = [];
  readonly #listed: Entered[] = [];
  readonly #counted = new Set<string>();
  readonly #added = new Set<string>();
  #names = 0;
  /** Something opens what is listed. */
  #opensListed: boolean;
  /** Something enters a folder that it is told of by a pipe, a listing or an unknown value. */
  #entersListed = false;
  /** The same of a program that only lists what is there, which matters if another one opens that. */
  #listsUnknown = false;
  #isAll = true;

  constructor(script: string, place: Place, search: Search, entriesWithLinks: number) {
    this.#entriesWithLinks = entriesWithLinks;
    this.#script = script;
    this.#place = place;
    this.#search = search;
    this.#listsNames = listsNames.test(script);
    this.#opensListed = readsNames.test(script);
  }

  get isAffordable(): boolean {
    return this.#names <= mostPaths && this.#targets.size <= mostPaths && this.#search.stepsLeft >= 0;
  }

  found = (): ReachedPaths => ({ targets: [...this.#targets.values()], isAll: this.#isAll });

  read(command: ReadCommand): void {
    const { platform } = this.#place;
    const { started } = command;
    const written = writtenWords(command, this.#place);
    for (const { word, folders } of written) {
      const key = [word, ...folders].join("\0");
      if (!this.#counted.has(key)) this.#names += word.split(/[\\/]/).length;
      this.#counted.add(key);
    }
    if (this.#names > mostPaths) return;
    this.#written.push(...written);

    const openings = started.flatMap((one) => openingOf(one, platform) ?? []);
    const printsOnly = started.length > 0 && started.every((one) => isPrinter(one, platform));
    const files = [...command.text.matchAll(redirection)].map(([, word = ""]) => ({
      word: word.replace(platform === "win32" ? /["']/g : /["'\\]/g, ""),
      folders: command.folders,
    }));
    const sought = openings.flatMap((opening) => (opening.words.includes(opening.sought) ? [] : opening.sought));
    const opened = written.filter(({ word, isOfHome }) => !sought.includes(word) && (openings.length > 0 || !isOfHome));
    for (const one of printsOnly ? files : opened) {
      this.#add(one);
      const [, above, pattern] = entersBelow.exec(one.word) ?? [];
      if (above !== undefined) this.#add({ ...one, word: `${above}${pattern === "**" ? "*" : "."}` }, true);
    }
    const isToldByPipe = toldByPipe.test(command.text);
    for (const opening of openings) this.#open(opening, command, isToldByPipe);
  }

  /** What is listed can be every path that was written, and every link in the project. */
  readListed(): void {
    if (!this.#opensListed && !this.#entersListed) return;
    this.#entersListed ||= this.#listsUnknown;
    const folders = [this.#place.folder];
    for (const one of this.#listed) this.#enter(one);
    for (const one of this.#written) this.#add(one, this.#entersListed);
    if (this.#entersListed && namesHome.test(this.#script)) this.#add({ word: "~", folders }, true);
    if (this.#entersListed && namesAbove.test(this.#script)) this.#add({ word: "..", folders }, true);
    for (const path of linksBelow(this.#place.folder).links) {
      this.#targets.set(path, { path, recursive: this.#entersListed });
    }
  }

  #open(opening: Opening, { ownFolders: folders, linked }: ReadCommand, isToldByPipe: boolean): void {
    const { words, entersFolders, onlyLists } = opening;
    const known = [...new Set(words)].filter((word) => !isUnknown(word));
    const isTold = isToldByPipe || (words.some(isListed) && this.#listsNames);
    const namesFolder = known.some(
      (word) => /^[/~$.]/.test(word) || folders.some((folder) => isDirectory(resolve(folder, word))),
    );
    const isHere = (opening.startsHere && !namesFolder) || words.includes(".");
    const isToldFolder = isToldByPipe || words.some(saysNothing);
    this.#opensListed ||= isTold && !onlyLists;
    this.#entersListed ||= entersFolders === true && isToldFolder && !onlyLists;
    this.#listsUnknown ||= entersFolders === true && isToldFolder && onlyLists;
    // As in "cd ~; cat $(ls -A)".
    const outside = folders.filter((folder) => !isInside(folder, this.#place.folder, this.#place.platform));
    if (entersFolders !== "unknown" && outside.length > 0 && (words.some(isUnknown) || isToldByPipe)) {
      this.#add({ word: `./${anything}`, folders: outside });
    }
    if (!entersFolders) return;

    const inside = (word: string) => (opening.passesOverHidden ? `${word}/*` : word);
    const paths = [
      ...(isHere ? [...known, "."] : known).flatMap((word) => this.#pathsOf({ word: inside(word), folders })),
      ...(linked.length > 0 ? known.flatMap(behindLink) : []).flatMap((word) =>
        this.#pathsOf({ word, folders: linked }),
      ),
    ];
    if (opening.followsLinks) paths.push(...linked);
    const isOutside = (path: string) => !isInside(path, this.#place.folder, this.#place.platform);
    for (const path of entersFolders === true ? paths : paths.filter(isOutside)) {
      const entered = { path, followsLinks: opening.followsLinks };
      if (onlyLists) this.#listed.push(entered);
      else this.#enter(entered);
    }
  }

  #enter({ path, followsLinks }: Entered): void {
    this.#targets.set(path, { path, recursive: true });
    if (!followsLinks || !isDirectory(path)) return;
    const { links, isAll } = this.#links.get(path) ?? linksBelow(path, this.#entriesWithLinks);
    this.#links.set(path, { links, isAll });
    this.#isAll &&= isAll;
    for (const link of links) this.#targets.set(link, { path: link, recursive: true });
  }

  #add(written: Written, recursive = false): void {
    const key = [recursive, written.word, ...written.folders].join("\0");
    if (!this.isAffordable || this.#added.has(key)) return;
    this.#added.add(key);
    for (const path of this.#pathsOf(written)) {
      if (recursive || !this.#targets.has(path)) this.#targets.set(path, { path, recursive });
    }
  }

  #pathsOf({ word, folders }: Written): string[] {
    const spellings = spellingsOf(word, this.#place.platform);
    return folders.flatMap((folder) =>
      spellings.flatMap((spelling) => pathsOfWord(spelling, { ...this.#place, folder }, this.#search)),
    );
  }
}
