// Follows a script through its changes of folder and its variables, without running it.
import { words } from "../../../../shared/text/words.ts";
import { isDirectory } from "../../security/is-directory.ts";
import { executableName } from "../syntax/executable-name.ts";
import { startedCommands } from "../syntax/started-commands.ts";
import { changesFolder, enteredFolders, mostFolders } from "./entered-folders.ts";
import {
  HandedTexts,
  runsTexts,
  scriptPathOf,
  textsForShell,
  withoutComments,
  withoutQuotedComments,
} from "./handed-texts.ts";
import { MadeFolders, mayMakeFolders, targetsOfLinks } from "./made-folders.ts";
import { knownPrograms } from "./opened-words.ts";
import { anything, isUnknown, type Place, pathsOfWord, readText, type Search, toldByPipe } from "./paths-of-word.ts";
import { noteValues, readingsOf, type Values, withoutOwnValue } from "./readings.ts";
import { type Command, type Group, type Part, scriptParts } from "./script-parts.ts";
import { learnedPaths, type WrittenFile, writesForOthers, writtenFile } from "./written-files.ts";

/** A command with its values filled in, and where it may run. */
export interface FollowedCommand {
  text: string;
  /** All that it starts. */
  started: string[][];
  /** What its program reads of the script itself. */
  documents: string;
  folders: string[];
  /** The targets of the links that the script has made before: a path behind such a link goes on from there. */
  linked: string[];
  /** The script has changed to a folder that only the shell knows. */
  isAnywhere: boolean;
  /** It stands in a text that another shell may run, so it may be no command at all. */
  isDoubtful: boolean;
}

/** What these are given is only printed, or written to a file. */
const writesDocument = /^(?:cat|tee|git|gh)\b/;

/** Nothing else counts in a text that may be no script: neither what it says nor programs that nobody knows. */
const mayMatter = new RegExp(String.raw`(?<!\S)(?:\w+\+?=\S|\.\s)|(?<![\w.-])(?:${knownPrograms.join("|")})(?![\w-])`);

/** How deep texts are followed that one shell hands to another, and functions that call functions. */
const deepestScripts = 4;

/** In characters. Nobody makes folders so deep, and each takes ever longer to look at. */
const deepestMade = 150;
/** These run a command in the shell itself, so that its change of folder lasts. */
const staysInShell = new Set(words("cd pushd chdir builtin command eval noglob nocorrect repeat"));

/** Each of them can start all that stands behind it, so that many take ever longer to read. */
const launchers = /(?<![\w.-])(?:env|sudo|eval|exec|xargs|nohup|nice|time|command|(?:ba|z|da)?sh)(?![\w.-])/g;
const mostLaunchers = 200;

/** Whatever stands behind one of these with "&&" runs. */
const succeeds = /^(?:cd|pushd|popd|echo|printf|export|set|pwd|true|:|mkdir -p|\w+=\S*$)(?:\s|$)/;
/** They leave a function or a loop before its end. */
const leavesEarly = new Set(words("return break continue"));
/** Variables and redirections may stand before a command. */
const assignmentsBefore = /^(?:(?:\w+\+?=(?:"[^"]*"|'[^']*'|[^\s"'])*|\d*[<>]+[&|]?\s*[^\s<>]+)\s+)+/;

/** As "cd -" names it. */
const folderBefore = /^((?:cd|pushd)\s+)["']?(?:\$\{?OLDPWD\}?|~-)["']?/;

/** By an option of the shell, or by a "D" behind the pattern, as in "*(D)". */
const letsPatternsFindHidden =
  /dot_?glob|glob_?dots|DOT_?GLOB|GLOB_?DOTS|\*[^\s(]{0,40}\([.^/a-zA-Z]{0,4}D[.^/a-zA-Z]{0,3}\)/;

/** Behind "||" a command may not run, and in a pipe or with "&" it may run in a shell of its own. */
const staysOutside = new Set(["||", "|", "|&"]);
const leavesShell = new Set(["|", "|&", "&"]);

const union = (one: readonly string[], other: readonly string[]) => [...new Set([...one, ...other])];

export function followScript(script: string, place: Place, search: Search): FollowedCommand[] {
  const text = letsPatternsFindHidden.test(script) ? script.replaceAll("*", anything) : script;
  const parts = scriptParts(text);
  const walk = new ScriptWalk(text, parts, place, search);
  walk.run(parts, [place.folder]);
  return walk.commands;
}

class ScriptWalk {
  readonly #place: Place;
  readonly #search: Search;
  readonly #handed: HandedTexts;
  readonly #mayMakeFolders: boolean;
  readonly #searchesFolders: boolean;
  readonly #made = new MadeFolders();
  readonly #writesForOthers: boolean;
  readonly #files = new Map<string, WrittenFile>();
  readonly #values: Values = new Map();
  readonly #functions = new Map<string, readonly Part[]>();
  readonly #commands = new Map<string, FollowedCommand>();
  #visited: string[];
  /** Where the shell stays if the last command fails. */
  #failedIn: string[] = [];
  /** Where a function or a loop was left before its end. */
  #leftIn: string[] = [];
  #linked: string[] = [];
  #isAnywhere = false;
  #isDoubtful = false;
  #hasLongTexts = false;
  /** What is printed goes to a shell. */
  #feedsShell = false;
  #depth = 0;

  constructor(script: string, parts: readonly Part[], place: Place, search: Search) {
    this.#place = place;
    this.#search = search;
    this.#handed = new HandedTexts(parts);
    this.#mayMakeFolders = mayMakeFolders(script);
    this.#searchesFolders = /\bCDPATH\b/i.test(script);
    this.#writesForOthers = writesForOthers.test(script);
    this.#visited = [place.folder];
  }

  get commands(): FollowedCommand[] {
    return [...this.#commands.values()];
  }

  /** Returns the folders in which the shell may be afterwards. */
  run(parts: readonly Part[], start: string[]): string[] {
    let folders = start;
    // Where a command has failed, those behind "&&" don't run.
    let failed: string[] = [];
    const feedsShell = this.#feedsShell;
    const feeding = feedingShells(parts, this.#handed);
    for (const [index, part] of parts.entries()) {
      if (this.#search.stepsLeft < 0) break;
      this.#feedsShell = feedsShell || feeding.has(index);
      if (part.before !== "&&") {
        folders = union(folders, failed);
        failed = [];
      }
      if (part.before === ";;") folders = union(folders, start);
      this.#failedIn = [];
      const end = "text" in part ? this.#runCommand(part, folders) : this.#runGroup(part, folders);
      failed = union(failed, this.#failedIn);
      const mayStay = staysOutside.has(part.before) || leavesShell.has(parts[index + 1]?.before ?? "");
      folders = mayStay ? union(folders, end) : end;
    }
    this.#feedsShell = feedsShell;
    this.#failedIn = failed;
    return union(folders, failed);
  }

  #runGroup({ kind, name = "", parts }: Group, start: string[]): string[] {
    if (kind === "block") return this.run(parts, start);
    if (kind === "choice") return union(start, this.run(parts, start));
    if (kind === "loop") return this.#runAgain(parts, start);
    if (kind === "function") this.#functions.set(name, parts);
    this.#runApart(parts, start);
    this.#failedIn = start;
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
    const [isAnywhere, failedIn] = [this.#isAnywhere, this.#failedIn];
    this.#call(parts, start);
    this.#isAnywhere = isAnywhere;
    this.#failedIn = failedIn;
  }

  #runCommand({ text, documents, inner }: Command, start: string[]): string[] {
    if (this.#isDoubtful && !mayMatter.test(text) && !this.#functions.has(/^\S*/.exec(text)![0])) return start;
    if (!readText(text, this.#search)) return start;
    const isTold = toldByPipe.test(text);
    const told = (isTold ? withPlaceholder(text) : text).replace(folderBefore, "$1-");
    const isRunning = runsTexts(text);
    const feedsShell = this.#feedsShell;
    this.#feedsShell ||= this.#handed.runs(text);
    for (const script of inner) this.#runText(script, start);
    this.#feedsShell = feedsShell;
    this.#runHandedTexts(told, documents, start);
    const [folder = this.#place.folder] = start;
    const document = writesDocument.test(text) ? "" : documents.join("\n");
    const read = isRunning ? document : withoutComments(document);
    const ends = readingsOf(withoutOwnValue(told), this.#values, { ...this.#place, folder }, this.#search).map(
      (reading) => {
        noteValues(reading, this.#values, start);
        return this.#runReading(isRunning ? reading : withoutQuotedComments(reading), read, start);
      },
    );
    const file = writtenFile(told, documents);
    if (file && (file.names.length > 0 || this.#writesForOthers)) this.#files.set(file.paths.join("\n"), file);
    if (!succeeds.test(text)) this.#failedIn = union(this.#failedIn, start);
    return [...new Set(ends.flat())];
  }

  #runHandedTexts(command: string, documents: string[], start: string[]): void {
    const wasDoubtful = this.#isDoubtful;
    const file = scriptPathOf(command);
    const callerPath = this.#values.get("0");
    this.#nameScript(file === undefined ? callerPath : [file]);
    for (const { text, isScript } of this.#handed.of(command, documents, this.#feedsShell)) {
      if (!isScript && this.#hasLongTexts) continue;
      const left = { ...this.#search };
      this.#isDoubtful = wasDoubtful || !isScript;
      this.#runText(text, start);
      if (isScript || this.#search.stepsLeft >= 0) continue;
      // A long source file is no reason to doubt the command. All of them together get only so much time.
      this.#hasLongTexts = true;
      Object.assign(this.#search, left);
    }
    this.#isDoubtful = wasDoubtful;
    for (const script of documents.flatMap(textsForShell)) this.#runText(script, start);
    this.#nameScript(callerPath);
  }

  /** As a script finds itself. */
  #nameScript(path: string[] | undefined): void {
    for (const name of ["0", "BASH_SOURCE"]) {
      if (path) this.#values.set(name, path);
      else this.#values.delete(name);
    }
  }

  #runText(script: string, start: string[]): void {
    if (readText(script, this.#search)) this.#runApart(scriptParts(script), start);
  }

  #runReading(text: string, documents: string, start: string[]): string[] {
    if (!readText(text, this.#search)) return start;
    const { platform } = this.#place;
    if ([...text.matchAll(launchers)].length > mostLaunchers) this.#search.stepsLeft = -1;
    if (this.#search.stepsLeft < 0) return start;
    const started = startedCommands(text, platform, false);
    // Programs that start each other can stand before the same words again and again.
    if (!started.every((command) => readText(command, this.#search))) return start;
    const changes = started.filter((command) => changesFolder(command, platform));
    const others = started.filter((command) => !changes.includes(command));
    const folders = start.flatMap((folder) => enteredFolders(others, { ...this.#place, folder }, this.#search));
    const bare = text.replace(assignmentsBefore, "");
    const name = executableName(/^\S*/.exec(bare)![0].replace(/[\\'"]/g, ""), platform);
    const learned = learnedPaths(text, name, [...this.#files.values()]);
    if (!readText(learned, this.#search)) return start;
    this.#note(text, started, [documents, learned].filter((one) => one !== "").join("\n"), folders);

    const body = this.#functions.get(name);
    if (body) return this.#callFunction(body, start);
    if (leavesEarly.has(name)) this.#leftIn = union(this.#leftIn, start);
    if (name === "popd") return this.#visited;
    if (name === "ln") {
      const targets = targetsOfLinks(started[0]?.slice(1) ?? [], start, this.#place, this.#search);
      this.#linked = union(
        this.#linked,
        [...folders, ...targets].filter((path) => !start.includes(path)),
      );
    }
    this.#made.note(text, started, start);
    if (!staysInShell.has(name)) return start;
    const end = changes.reduce((from, [, ...args]) => this.#change(args, from), start);
    this.#visited = union(this.#visited, end);
    return end;
  }

  #callFunction(body: readonly Part[], start: string[]): string[] {
    const leftBefore = this.#leftIn;
    this.#leftIn = [];
    const end = union(this.#call(body, start), this.#leftIn);
    this.#leftIn = leftBefore;
    return end;
  }

  #call(body: readonly Part[], start: string[]): string[] {
    if (this.#depth >= deepestScripts) return start;
    this.#depth += 1;
    const end = this.run(body, start);
    this.#depth -= 1;
    return end;
  }

  #note(text: string, started: string[][], documents: string, folders: string[]): void {
    const key = `${text}\0${documents}`;
    const noted = this.#commands.get(key);
    this.#commands.set(key, {
      text,
      started,
      documents,
      folders: union(noted?.folders ?? [], folders),
      linked: this.#linked,
      isAnywhere: this.#isAnywhere || noted?.isAnywhere === true,
      isDoubtful: this.#isDoubtful && noted?.isDoubtful !== false,
    });
  }

  /** The folders after "cd" with these words. */
  #change(args: string[], start: string[]): string[] {
    const pathsFrom = (folders: readonly string[]) => (word: string) =>
      folders.flatMap((folder) => pathsOfWord(word, { ...this.#place, folder }, this.#search));
    const back = args.find((word) => /^-(?:\/|$)/.test(word));
    if (back) return pathsFrom(this.#visited)(`.${back.slice(1)}`);
    const named = args.filter((word) => !word.startsWith("-"));
    if (named.length > 1) this.#failedIn = union(this.#failedIn, start);
    if (named.some((word) => word.startsWith(anything))) this.#isAnywhere = true;
    const pathsOf = pathsFrom(start);
    if (named.some(isUnknown)) {
      return union(
        start,
        named.flatMap(pathsOf).filter((path) => this.#search.isGuarded(path) && isDirectory(path)),
      );
    }
    const paths = (named.length > 0 ? named : ["~"]).flatMap(pathsOf);
    if (this.#searchesFolders) paths.push(...named.flatMap((word) => [`~/${word}`, `../${word}`]).flatMap(pathsOf));
    const existing = paths.filter(isDirectory);
    const entered = [...new Set(existing)].slice(0, mostFolders + 1);
    if (existing.length > 0) return this.#searchesFolders ? union(start, entered) : entered;
    const [made = ""] = paths;
    if (made.length > this.#place.folder.length + deepestMade) this.#search.stepsLeft = -1;
    if (this.#made.has(made)) return union([made], this.#linked);
    this.#failedIn = union(this.#failedIn, start);
    if (this.#linked.length > 0) return union(start, this.#linked);
    return this.#mayMakeFolders ? [made] : start;
  }
}

/** With "-I%" the sign stands for what comes through the pipe. */
function withPlaceholder(text: string): string {
  const [, sign] = /\s-I\s*["']?([^\s"']+)/.exec(text) ?? [];
  return sign ? text.replaceAll(sign, anything) : text;
}

/** The places of those whose output goes on to a shell. */
function feedingShells(parts: readonly Part[], handed: HandedTexts): Set<number> {
  const feeding = new Set<number>();
  for (let index = parts.length - 1; index > 0; index -= 1) {
    const part = parts[index]!;
    const runs = feeding.has(index) || ("text" in part && handed.runs(part.text));
    if (runs && /^\|&?$/.test(part.before)) feeding.add(index - 1);
  }
  return feeding;
}
