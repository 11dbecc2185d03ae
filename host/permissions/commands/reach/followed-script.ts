// Follows a script through its changes of folder and its variables, without running it.
import { words } from "../../../../shared/text/words.ts";
import { isDirectory } from "../../security/is-directory.ts";
import { executableName } from "../syntax/executable-name.ts";
import { changesFolder, enteredFolders, mostFolders, startedCommands } from "./entered-folders.ts";
import { anything, isUnknown, type Place, pathsOfWord, readText, type Search } from "./paths-of-word.ts";
import { quotedTexts } from "./quoted-text.ts";
import { noteValues, readingsOf, type Values } from "./readings.ts";
import { type Command, type Group, type Part, scriptParts } from "./script-parts.ts";

/** A command with its values filled in, and where it may run. */
export interface FollowedCommand {
  text: string;
  /** What its program reads of the script itself. */
  documents: string;
  folders: string[];
  /** The targets of the links that the script has made before: a path behind such a link goes on from there. */
  linked: string[];
  /** The script has changed to a folder that only the shell knows. */
  isAnywhere: boolean;
}

/** What these are given is only printed, or written to a file. */
const writesDocument = /^(?:cat|tee|git|gh)\b/;

/** How deep texts are followed that one shell hands to another, and functions that call functions. */
const deepestScripts = 4;
/** Loops in loops would otherwise take ever longer. */
const mostCommands = 1_500;

/** Where one of these runs, a text that is only quoted, printed or written to a file can turn into commands. */
const startsShell =
  /(?<![\w.-])(?:(?:ba|z|da|k|fi|s)?sh|source|eval|script|make)(?![\w.-])|\balias\b|\$SHELL\b|(?:^|[;&|]\s*)\.\s|\b(?:system|popen|spawn|exec)(?:Sync)?\b\W/m;
/** A folder that is missing so far may be there once one of these has run. Else nobody can change to it. */
const makesFolders = /\b(?:mkdir|clone|worktree|init|new|create|cp|mv|tar|unzip|build|install|run|cmake|make)\b/;
const longestMade = 500;
/** These run a command in the shell itself, so that its change of folder lasts. */
const staysInShell = new Set(words("cd pushd chdir builtin command eval noglob nocorrect repeat"));

/** By an option of the shell, or by a "D" behind the pattern, as in "*(D)". */
const letsPatternsFindHidden =
  /dot_?glob|glob_?dots|DOT_?GLOB|GLOB_?DOTS|\*[^\s(]{0,40}\([.^/a-zA-Z]{0,4}D[.^/a-zA-Z]{0,3}\)/;

const union = (one: readonly string[], other: readonly string[]) => [...new Set([...one, ...other])];

export function followScript(script: string, place: Place, search: Search): FollowedCommand[] {
  const text = letsPatternsFindHidden.test(script) ? script.replaceAll("*", anything) : script;
  const walk = new ScriptWalk(text, place, search);
  walk.run(scriptParts(text), [place.folder]);
  return walk.commands;
}

class ScriptWalk {
  readonly #place: Place;
  readonly #search: Search;
  readonly #runsTexts: boolean;
  readonly #makesFolders: boolean;
  readonly #values: Values = new Map();
  readonly #functions = new Map<string, readonly Part[]>();
  readonly #commands = new Map<string, FollowedCommand>();
  #visited: string[];
  #linked: string[] = [];
  #isAnywhere = false;
  #depth = 0;
  #commandsLeft = mostCommands;

  constructor(script: string, place: Place, search: Search) {
    this.#place = place;
    this.#search = search;
    this.#runsTexts = startsShell.test(script);
    this.#makesFolders = makesFolders.test(script);
    this.#visited = [place.folder];
  }

  get commands(): FollowedCommand[] {
    return [...this.#commands.values()];
  }

  /** Returns the folders in which the shell may be afterwards. */
  run(parts: readonly Part[], start: string[]): string[] {
    let folders = start;
    for (const part of parts) {
      if (this.#search.stepsLeft < 0) break;
      folders = "text" in part ? this.#runCommand(part, folders) : this.#runGroup(part, folders);
    }
    return folders;
  }

  #runGroup({ kind, name = "", parts }: Group, start: string[]): string[] {
    if (kind === "block") return this.run(parts, start);
    if (kind === "choice") return union(start, this.run(parts, start));
    if (kind === "loop") return this.#runAgain(parts, start);
    if (kind === "function") this.#functions.set(name, parts);
    this.#runApart(parts, start);
    return start;
  }

  /** Each round begins where the last one has ended. */
  #runAgain(parts: readonly Part[], start: string[]): string[] {
    let folders = start;
    for (let round = 0; round < mostFolders; round += 1) {
      const known = [folders, ...this.#values.values()].flat().length;
      folders = union(folders, this.run(parts, folders));
      if ([folders, ...this.#values.values()].flat().length === known) break;
    }
    return folders;
  }

  /** In a shell of its own, whose changes of folder end with it. */
  #runApart(parts: readonly Part[], start: string[]): void {
    const isAnywhere = this.#isAnywhere;
    this.#call(parts, start);
    this.#isAnywhere = isAnywhere;
  }

  #runCommand({ text, documents, inner }: Command, start: string[]): string[] {
    if (!readText(text, this.#search)) return start;
    const isTold = toldByPipe.test(text);
    const told = isTold ? withPlaceholder(text) : text;
    const handed = this.#runsTexts ? [...textsIn(told), ...documents] : [];
    for (const script of [...inner, ...handed]) {
      if (readText(script, this.#search)) this.#runApart(scriptParts(script), start);
    }
    const [folder = this.#place.folder] = start;
    const read = writesDocument.test(text) ? "" : documents.join("\n");
    const ends = readingsOf(told, this.#values, { ...this.#place, folder }, this.#search).map((reading) => {
      noteValues(reading, this.#values, start);
      return this.#runReading(reading, read, start);
    });
    return [...new Set(ends.flat())];
  }

  #runReading(text: string, documents: string, start: string[]): string[] {
    this.#commandsLeft -= 1;
    if (this.#commandsLeft < 0) this.#search.stepsLeft = -1;
    if (!readText(text, this.#search)) return start;
    const { platform } = this.#place;
    const started = startedCommands(text, platform);
    // Programs that start each other can stand before the same words again and again.
    if (!started.every((command) => readText(command, this.#search))) return start;
    const changes = started.filter((command) => changesFolder(command, platform));
    const others = started.filter((command) => !changes.includes(command));
    const folders = start.flatMap((folder) => enteredFolders(others, { ...this.#place, folder }, this.#search));
    this.#note(text, documents, folders);

    const name = executableName(/^\S*/.exec(text)![0], platform);
    const body = this.#functions.get(name);
    if (body) return this.#call(body, start);
    if (name === "popd") return this.#visited;
    if (name === "ln") {
      const targets = folders.filter((path) => !start.includes(path));
      this.#linked = union(this.#linked, targets);
    }
    if (!staysInShell.has(name)) return start;
    const end = changes.reduce((from, [, ...args]) => this.#change(args, from), start);
    this.#visited = union(this.#visited, end);
    return end;
  }

  #call(body: readonly Part[], start: string[]): string[] {
    if (this.#depth >= deepestScripts) return start;
    this.#depth += 1;
    const end = this.run(body, start);
    this.#depth -= 1;
    return end;
  }

  #note(text: string, documents: string, folders: string[]): void {
    const key = `${text}\0${documents}`;
    const noted = this.#commands.get(key);
    this.#commands.set(key, {
      text,
      documents,
      folders: union(noted?.folders ?? [], folders),
      linked: this.#linked,
      isAnywhere: this.#isAnywhere || noted?.isAnywhere === true,
    });
  }

  /** The folders after "cd" with these words. */
  #change(args: string[], start: string[]): string[] {
    if (args.includes("-")) return this.#visited;
    const named = args.filter((word) => !word.startsWith("-"));
    if (named.some((word) => word.startsWith(anything))) this.#isAnywhere = true;
    const pathsOf = (word: string) =>
      start.flatMap((folder) => pathsOfWord(word, { ...this.#place, folder }, this.#search));
    if (named.some(isUnknown)) {
      return union(
        start,
        named.flatMap(pathsOf).filter((path) => this.#search.isGuarded(path) && isDirectory(path)),
      );
    }
    const paths = (named.length > 0 ? named : ["~"]).flatMap(pathsOf);
    const existing = paths.filter(isDirectory);
    if (existing.length > 0) return [...new Set(existing)].slice(0, mostFolders + 1);
    const [made = ""] = paths;
    return this.#makesFolders && made.length < longestMade ? [made] : start;
  }
}

export const toldByPipe = /(?<![\w.-])(?:xargs|parallel)(?![\w.-])/;

/** With "-I%" the sign stands for what comes through the pipe. */
function withPlaceholder(text: string): string {
  const [, sign] = /\s-I\s*["']?([^\s"']+)/.exec(text) ?? [];
  return sign ? text.replaceAll(sign, anything) : text;
}

/** What a command prints or has in quotes, with the line ends that are written as "\n" and anything for each "%s". */
function textsIn(text: string): string[] {
  const [, printed] = /^(?:echo|printf)\s+(.*)$/s.exec(text) ?? [];
  return [...(printed ? [printed.replace(/["']/g, "")] : []), ...quotedTexts(text)]
    .filter((one) => /\s/.test(one))
    .map((one) =>
      one
        .replace(/%[sbq]/g, anything)
        .replace(/\\[nt]/g, "\n")
        .replace(/^\s*[!@]/gm, ""),
    );
}
