// ripgrep finds nothing in a PDF or an Office file, so their texts are brought to it.
import { isPackedDocument } from "../../actions/local/read-file.ts";
import { matchOf } from "../../actions/local/search-commands.ts";
import { informationalToolCommandTimeoutMs } from "../../actions/run/limits.ts";
import type { SearchOutput } from "../../context/evidence/search-output.ts";
import { executionAbortContext } from "../../core/call-contexts.ts";
import { realPathOf } from "../../core/path-identity.ts";
import { runProgram } from "../../core/programs/run-program.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { buildGlobSearchSuggestionFromToolCall } from "../plans/read-suggestions.ts";
import type { InformationalCall } from "./informational-call.ts";
import { runToolCommand } from "./tool-command.ts";

/** After this time no further document is opened: whoever asks shouldn't wait for a whole archive. */
const TIME_MS = 8_000;
/**
 * Caps the names only: of 45 unsearched files 30 are named, and the count still says 45.
 */
const MAX_NAMED = 30;

/**
 * Files with these suffixes are reported as unsearched without an attempt to open them.
 */
const unreadable = /\.(doc|xls|ppt|od[tsp])$/i;
/**
 * Documents inside installed packages are neither searched nor reported. Both kinds of slash are
 * accepted.
 */
const installed = /[\\/](node_modules|site-packages)[\\/]/;

type Match = ReturnType<typeof matchOf>;

/** The output of a search for words, completed by what the documents hold. */
export async function withDocuments(
  host: CorvantaBackendHost,
  call: InformationalCall,
  stdout: string,
  guard: () => void,
): Promise<string> {
  const { input } = call.toolCall;
  // The listing reuses the glob search: the file pattern takes the place of the words, and "*"
  // stands in when there is none.
  const listing = { ...call.toolCall, input: { ...input, pattern: input.file_pattern || "*" } };
  const search = buildGlobSearchSuggestionFromToolCall(listing, call.policy.workspacePath);
  const listed = search ? (await runToolCommand(host, call, search, { guard })).stdout.split(/\r?\n/) : [];
  // Sorting settles which documents are read first, and so which ones are left over when the time
  // runs out.
  const paths = listed.filter((path) => isPackedDocument(path) && !installed.test(path)).sort();
  const unsearched = listed.filter((path) => unreadable.test(path) && !installed.test(path));
  const texts = new Map<string, string>();
  const end = performance.now() + TIME_MS;
  for (const path of paths) {
    const isTooLate = performance.now() > end;
    // The time is checked between documents, so one already begun may run past the limit. A text
    // whose path leads through a link is dropped silently.
    const text = isTooLate ? null : await host.readDocument(path, executionAbortContext.getStore()).catch(() => null);
    // A scan, a locked file, or one for which there was no time.
    if (text === null) unsearched.push(path);
    else if (realPathOf(path) === path) texts.set(path, text);
  }
  const matches = await findIn(texts, `${input.pattern}`);
  if (matches.length === 0 && unsearched.length === 0) return stdout;

  // Output that isn't JSON counts as a search without hits, so the document matches have something
  // to be added to.
  const found: SearchOutput<Match> = stdout.startsWith("{")
    ? JSON.parse(stdout)
    : { items: [], truncated: false, limit: 100, error: null };
  // With a limit of 100, 98 hits and 5 matches give 100 items; 100 is less than 103, so the result
  // is marked as truncated.
  const items = [...found.items, ...matches].slice(0, found.limit);
  const truncated = found.truncated || unsearched.length > 0 || items.length < found.items.length + matches.length;
  const named = unsearched.length > 0 && {
    notSearched: unsearched.slice(0, MAX_NAMED),
    notSearchedCount: unsearched.length,
  };
  return JSON.stringify({ ...found, items, truncated, ...named });
}

/** The first line of each text that matches, counted as `read_file` does. */
async function findIn(texts: ReadonlyMap<string, string>, pattern: string): Promise<Match[]> {
  if (texts.size === 0) return [];
  const places = [...texts].flatMap(([path, text]) => text.split("\n").map((_, index) => ({ path, line: index + 1 })));
  // `--no-config` keeps the user's ripgrep settings out, and `--regexp` lets a pattern begin with
  // a dash.
  const { stdout } = await runProgram(
    "rg",
    ["--no-config", "--line-number", "--color", "never", "--regexp", pattern, "-"],
    {
      input: [...texts.values()].join("\n"),
      timeoutMs: informationalToolCommandTimeoutMs,
    },
  );
  const first = new Map<string, Match>();
  for (const output of stdout.split("\n")) {
    // The empty end of the output has no number, so it finds no place and is skipped.
    const [, number, text = ""] = /^(\d+):(.*)$/.exec(output) ?? [];
    const place = places[Number(number) - 1];
    if (place && !first.has(place.path)) first.set(place.path, matchOf(`${place.path}:${place.line}:${text}`));
  }
  return [...first.values()];
}
