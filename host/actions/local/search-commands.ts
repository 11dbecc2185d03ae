// The ripgrep runs behind the model's glob and grep tools.
import type { CommandSuggestion } from "../../../shared/agent/command-suggestion.ts";
import { commandForDisplay } from "../../../shared/agent/display-commands.ts";
import type { ExecutionRecord } from "../../../shared/agent/execution-record.ts";
import type { SearchOutput } from "../../context/evidence/search-output.ts";
import { timedId } from "../../core/clock.ts";
import { shorten } from "../../core/cut-text.ts";
import { isInside, pathRulesOf } from "../../core/path-identity.ts";
import { hostPlatform } from "../../core/platform.ts";

const MAX_RESULTS = 100;
/** A match in a minified file is a line of any length. */
const MAX_MATCH_LENGTH = 200;
const NO_MATCHES = "(no matches)";
const RIPGREP_MISSING =
  "rg dependency missing: the ripgrep executable was not found on PATH. Install ripgrep, then retry the search.";

/** Expands the last brace group that holds no braces itself. */
export function expandBracePattern(pattern: string): string[] {
  const [, before, body = "", after] = /^(.*)\{([^{}]*)\}(.*)$/s.exec(pattern) ?? [];
  const parts = body.split(",").flatMap((part) => part.trim() || []);
  return parts.length > 0 ? parts.map((part) => `${before}${part}${after}`) : [pattern];
}

export function buildGlobSearchSuggestion(pattern: string, root: string): CommandSuggestion {
  const args = ["--files", "--hidden", "--no-ignore", "--color", "never", ...globArguments(pattern, root), "--", root];
  return searchSuggestion("tool-glob-search", "Glob search", args, `Find files matching ${pattern}.`);
}

export function buildGrepSearchSuggestion(pattern: string, filePattern: string, root: string): CommandSuggestion {
  const args = [
    "--line-number",
    "--no-heading",
    "--with-filename",
    "--color",
    "never",
    "--hidden",
    "--no-ignore",
    "--max-count",
    "1",
    ...globArguments(filePattern, root),
    "--regexp",
    pattern,
    "--",
    root,
  ];
  return searchSuggestion("tool-grep-search", "Grep search", args, `Search files for ${pattern}.`);
}

/**
 * The runs that one search takes. ripgrep finds Chinese characters in UTF-8 and UTF-16 by itself; many older projects
 * have them in GBK.
 */
export function searchRuns(search: CommandSuggestion): CommandSuggestion[] {
  const pattern = search.args[search.args.indexOf("--regexp") + 1];
  const isInChinese = search.args.includes("--regexp") && /\p{Script=Han}/u.test(pattern ?? "");
  return isInChinese ? [search, { ...search, args: ["--encoding", "gb18030", ...search.args] }] : [search];
}

/**
 * ripgrep fails when a single file or folder can't be read, as one of a container often can't, although it has searched
 * all others. Its complaints stay in `stderr`.
 */
export function passOverUnreadable(record: ExecutionRecord): ExecutionRecord {
  const complaints = record.stderr.split("\n").filter((line) => line.trim() !== "");
  const isOfSystem = complaints.length > 0 && complaints.every((line) => /\(os error \d+\)\s*$/.test(line));
  const isPartial = record.exitCode === 2 && isOfSystem;
  return isPartial ? { ...record, status: "completed", exitCode: record.stdout.trim() ? 0 : 1 } : record;
}

/** The one run, with what the other has found besides. */
export function joinSearchRuns(one: ExecutionRecord, other: ExecutionRecord): ExecutionRecord {
  const hasRun = one.exitCode === 0 || one.exitCode === 1;
  return hasRun && other.exitCode === 0 ? { ...other, stdout: `${one.stdout}\n${other.stdout}` } : one;
}

/** The folder or file in which a glob or grep looks; null for any other command. */
export function searchRootOf({ id, args }: CommandSuggestion): string | null {
  return (/^tool-(glob|grep)-search-/.test(id) && args.at(-1)) || null;
}

export function normalizeSearchExecutionRecord(
  suggestion: CommandSuggestion,
  record: ExecutionRecord,
): ExecutionRecord {
  const notFound = /\benoent\b|not found|cannot find (the )?(file|path)/i.test(`${record.summary}\n${record.stderr}`);
  if (suggestion.executable === "rg" && record.exitCode === null && notFound) {
    return { ...record, summary: RIPGREP_MISSING, stderr: RIPGREP_MISSING };
  }
  const completed = record.status === "completed";
  if (record.exitCode === 1 || (completed && !record.stdout.trim())) {
    const summary = `${suggestion.label} completed with no matches.`;
    return { ...record, status: "completed", summary, stdout: NO_MATCHES };
  }
  if (!completed) return record;
  return { ...record, stdout: limitedSearchOutput(record.stdout, suggestion.args.includes("--line-number")) };
}

function searchSuggestion(kind: string, label: string, args: string[], reason: string): CommandSuggestion {
  const command = commandForDisplay("rg", args);
  return { id: timedId(kind), label, command, executable: "rg", args, reason, permissionLevel: "safe" };
}

/**
 * ripgrep matches a pattern with a slash against the path below its working folder, which is the root. A backslash is an
 * escape to it, so what separates folders on Windows becomes a slash.
 */
export function globArguments(pattern: string, root: string, platform: NodeJS.Platform = hostPlatform()): string[] {
  const { isAbsolute, relative, sep } = pathRulesOf(platform);
  const isBelowRoot = isAbsolute(pattern) && isInside(pattern, root, platform);
  const glob = (isBelowRoot ? relative(root, pattern) : pattern).replaceAll(sep, "/").replace(/^\.\//, "");
  // Git's own files would crowd out the project's, unless they are what is asked for.
  const exclusions = /\.git(\/|$)/.test(glob) ? [] : ["!.git"];
  return [...expandBracePattern(glob), ...exclusions].flatMap((one) => ["--glob", one]);
}

/** The first results, those outside installed packages first; ripgrep's own order changes from run to run. */
function limitedSearchOutput(output: string, hasLines: boolean): string {
  const lines = [...new Set(output.split(/\r?\n/).filter((line) => line.trim()))];
  const { own = [], installed = [] } = Object.groupBy(lines, (line) =>
    /[\\/](node_modules|site-packages)[\\/]/.test(line) ? "installed" : "own",
  );
  const items = [...own.sort(), ...(own.length < MAX_RESULTS ? installed.sort() : [])]
    .slice(0, MAX_RESULTS)
    .map((line) => (hasLines ? matchOf(line) : { path: line }));
  const result: SearchOutput = { items, truncated: items.length < lines.length, limit: MAX_RESULTS, error: null };
  return JSON.stringify(result);
}

export function matchOf(outputLine: string): { path: string; line?: number; text?: string } {
  const [, path, line, text = ""] = /^(.+?):(\d+):(.*)$/s.exec(outputLine) ?? [];
  return path ? { path, line: Number(line), text: shorten(text.trim(), MAX_MATCH_LENGTH) } : { path: outputLine };
}
