// A command that only reads can still print a guarded file, so the paths that it names face the file rules.
import { existsSync, readdirSync } from "node:fs";
import { homedir } from "node:os";
import { join } from "node:path";
import { pathRulesOf } from "../../core/path-identity.ts";
import type { Platform } from "../../core/platform.ts";
import { foldersUpTo, repositoryRootOf } from "../../core/programs/git.ts";
import { assessFileTargets } from "../security/assess-file-targets.ts";
import { pathWithinWorkspace } from "../security/canonical-path.ts";
import type { FileRulesInForce } from "../security/file-rules.ts";
import type { FileTarget } from "../security/file-targets.ts";
import { keepsOwnHistory } from "./own-history.ts";
import { mayMatch } from "./reach/paths-of-word.ts";
import { parseShell } from "./syntax/parse-shell.ts";
import { simpleCommandWords } from "./syntax/simple-command.ts";
import { choosesOwnNode } from "./version-files.ts";

interface Reading {
  /** Every word that could be a path; most are patterns or revisions, which name no file and do no harm. */
  words: string[];
  /** The command descends into folders. */
  recursive: boolean;
  followsLinks: boolean;
  /** Git reports on its whole repository, whatever folder it starts in. */
  wholeRepository?: boolean;
  startsNode?: boolean;
}

interface Place {
  platform: Platform;
  homePath: string;
  workspacePath: string;
}

/** True when all that a read-only command can read is open to `read_file` without a question. */
export function readsOnlyOpenPaths(
  command: string,
  workspacePath: string,
  rules: FileRulesInForce,
  { platform, homePath = homedir() }: { platform: Platform; homePath?: string },
): boolean {
  const reading = platform === "win32" ? powerShellReading(command) : zshReading(command);
  if (!reading) return false;
  const place = { platform, homePath, workspacePath };
  const assess = (targets: FileTarget[]) =>
    assessFileTargets(targets, rules, { platform, homePath, ...(!reading.followsLinks && { maxEntries: 0 }) });
  // Git also takes a folder for a repository that has the files of one lying loose, here or above.
  const isOpenRepository = (root: string | null) =>
    !foldersUpTo(root, workspacePath).some((folder) => existsSync(join(folder, "HEAD"))) &&
    (root === null || (keepsOwnHistory(root) && assess([{ path: root, recursive: true }]).decision === "allow"));
  try {
    const named = reading.words.map((word) => pathsOfWord(word, place));
    if (!named.every((paths) => paths !== null)) return false;
    const paths = [workspacePath, ...named.flat()];
    const { decision, allowedPaths } = assess(paths.map((path) => ({ path, recursive: reading.recursive })));
    return (
      decision === "allow" &&
      paths.every((path) => allowedPaths.includes(path) || pathWithinWorkspace(workspacePath, path, platform)) &&
      !(reading.startsNode && foldersUpTo(null, workspacePath).some(choosesOwnNode)) &&
      (!reading.wholeRepository || isOpenRepository(repositoryRootOf(workspacePath)))
    );
  } catch {
    // A word that is no safe path, such as a device or a second stream, is left to the user.
    return false;
  }
}

function zshReading(command: string): Reading | null {
  const [program, ...words] = simpleCommandWords(command.trim()) ?? [];
  if (!program) return null;
  const name = program.text.toLowerCase();
  // A file's name can be an option of git's that writes. A quoted pattern is matched by git itself.
  if (name === "git" && words.some(({ unquoted }) => /[*?[]/.test(unquoted))) return null;
  // Only a bare tilde is the home folder; any other is a name in the project, which can be a link.
  if (words.some(({ text, unquoted }) => text.startsWith("~") && !/^~(?:\/|$)/.test(unquoted))) return null;
  const args = words.map(({ text }) => text);
  const hasFlag = (flag: RegExp) => args.some((word) => flag.test(word));
  // A link can lead out of the workspace.
  if (hasFlag(name === "ls" ? /^-[^-]*L|^--der/ : /^-(?:follow|L)$/)) return null;
  return {
    words: args.flatMap(operandOf),
    recursive: name === "git" || name === "find" || hasFlag(/^-[^-]*R|^--rec/),
    followsLinks: false,
    wholeRepository: name === "git",
    startsNode: name === "node",
  };
}

/** The word itself, since behind "--" a path can look like an option, and the value attached: "--file=x", "-O/x". */
function operandOf(word: string): string[] {
  if (!word.startsWith("-")) return [word];
  const [, value] = /=(.+)/.exec(word) ?? /^-O(.+)/.exec(word) ?? [];
  // The shell expands no tilde there.
  return value ? [word, value.replace(/^~/, "./~")] : [word];
}

const powerShellPathFinders = /^(?:get-childitem|gci|dir|ls|get-item|gi|resolve-path|test-path)$/i;
const powerShellFileReaders = /^(?:get-content|gc|cat|type|select-string)$/i;

function powerShellReading(command: string): Reading | null {
  const { commands } = parseShell(command, "powershell");
  const later = command.includes("|") ? commands.slice(1).map(([name = ""]) => name) : [];
  // These take paths from the pipeline, where any text of a file can become one.
  if (later.some((name) => powerShellPathFinders.test(name))) return null;
  const args = commands.flatMap((tokens) => tokens.slice(1)).map((word) => word.replace(/^[\u2013-\u2015]/, "-"));
  const readsWhatIsListed =
    commands.some(([name = ""]) => powerShellPathFinders.test(name)) &&
    later.some((name) => powerShellFileReaders.test(name));
  const recursive = readsWhatIsListed || args.some((word) => /^-(?:r(?!aw|ea)|s$|s:|dep)/i.test(word));
  const values = args.map((word) => (word.startsWith("-") ? word.replace(/^[^:]*:?/, "") : word));
  const words = values.flatMap((value) => [value, ...value.split(",")]).filter((word) => word !== "");
  return { words, recursive, followsLinks: recursive };
}

/** The paths that a word can mean; null when that cannot be told. */
function pathsOfWord(word: string, { platform, homePath, workspacePath }: Place): string[] | null {
  const paths = pathRulesOf(platform);
  const segments = word.split(platform === "win32" ? /[\\/]/ : "/");
  const name = segments.at(-1)!;
  const isOpaque =
    // The system follows a link before it goes up, we would go up first.
    segments.includes("..") ||
    // Another user's home, a program's path, or one of PowerShell's drives such as "env:".
    /^(?:~[^\\/]|=)/.test(word) ||
    (platform === "win32" && /^(?![a-z]:[\\/])[^\\/]*:|^[\\/]{2}/i.test(word)) ||
    /\[|\*\*/.test(word) ||
    segments.slice(0, -1).some((segment) => /[*?]/.test(segment));
  if (isOpaque) return null;

  const path = paths.resolve(workspacePath, segments[0] === "~" ? homePath + word.slice(1) : word);
  if (!/[*?]/.test(name)) return [path];
  const folder = paths.dirname(path);
  const matches = existsSync(folder) ? readdirSync(folder).filter((entry) => mayMatch(name, entry)) : [];
  // One would pass for an option. The other is no valid text, so we can't find it again to see where it leads.
  if (matches.some((entry) => entry.startsWith("-") || entry.includes("\ufffd"))) return null;
  return [folder, ...matches.map((entry) => paths.join(folder, entry))];
}
