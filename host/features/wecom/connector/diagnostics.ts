// Logs each run of the client. No value of a request or an answer is ever written.
import { randomUUID } from "node:crypto";
import { isRecord, isSafeInteger, isText } from "../../../../shared/rules.ts";
import { nowIso } from "../../../core/clock.ts";
import { type BoundedJsonlLog, createBoundedJsonlLog } from "../../../core/storage/bounded-jsonl-log.ts";
import { DOCUMENT_KINDS, SEARCH_ORDERS, SEARCH_SCOPES } from "../catalog/documents.ts";
import { parseJson } from "../json.ts";
import { decodeWecomCommandFailure } from "../runtime/decode-failure.ts";
import type { WecomCommandRunner } from "../runtime/runner.ts";

export const RUN_PHASES = ["schema", "identity", "dry_run", "operation", "verification"] as const;

export interface RunDiagnostic {
  requestId: string;
  phase: (typeof RUN_PHASES)[number];
  errorCode?: string | undefined;
  exitCode?: number | undefined;
  remoteCode?: number | undefined;
}

export type DiagnosticLog = (line: object) => void;

/** The file is made at the first line. After one failure the log stays off, and the work goes on. */
export function createDiagnosticLog(path: string): DiagnosticLog {
  // Undefined until the first line, then the open log, or "off" for good after a failure.
  let log: BoundedJsonlLog | "off" | undefined;
  return (line) => {
    if (log === "off") return;
    try {
      log ??= createBoundedJsonlLog(path);
      log.append(JSON.stringify({ timestamp: nowIso(), ...line }));
    } catch {
      log = "off";
    }
  };
}

/**
 * Covers signed and unsigned 32-bit codes, except -1: 4294967295 passes, 4294967296 doesn't.
 */
export const isExitCode = (code: unknown): code is number =>
  isSafeInteger(code) && code !== -1 && code >= -(2 ** 31) && code < 2 ** 32;

/**
 * Wraps a runner so that each run is reported, while results and errors reach the caller
 * unchanged.
 */
export function observeRunner(
  runner: WecomCommandRunner,
  operation: string,
  log: DiagnosticLog,
  onDiagnostic?: (diagnostic: RunDiagnostic) => void,
): WecomCommandRunner {
  // One id for all runs through this wrapper, which ties the checks of an operation to the
  // operation itself.
  const requestId = randomUUID();
  return {
    async run(args, options) {
      const phase = phaseOf(args, operation);
      const started = performance.now();
      // requestDispatched is true for a finished run of the operation itself, false for the other
      // phases, and null when the run threw and nobody can tell.
      const report = (event: Partial<RunDiagnostic>, requestDispatched: boolean | null) => {
        const exitCode = isExitCode(event.exitCode) ? event.exitCode : undefined;
        // The observer gets no exit code outside the range, whereas the log line keeps it as it
        // came.
        onDiagnostic?.({ requestId, phase, ...event, exitCode });
        const search = operation === "doc.search" && phase === "operation" ? searchDiagnosticShape(args) : undefined;
        const durationMs = Math.round(performance.now() - started);
        log({ requestId, operation, phase, requestDispatched, durationMs, search, ...event });
      };
      try {
        const result = await runner.run(args, options);
        // Decoded for the report alone. A failed command still returns its result, and the caller
        // has to decode it again.
        const failure = decodeWecomCommandFailure(result);
        const event = { errorCode: failure?.code, exitCode: result.exitCode, remoteCode: failure?.remoteCode };
        report(event, phase === "operation");
        return result;
      } catch (error) {
        report({ errorCode: options?.signal?.aborted ? "WECOM_CANCELLED" : "WECOM_COMMAND_FAILED" }, null);
        throw error;
      }
    },
  };
}

/**
 * The order matters: a dry run starts with the same words as its operation and must be recognized
 * first. For "doc.search", the arguments "doc", "search" give "operation"; another command run on
 * its behalf gives "verification".
 */
function phaseOf(args: readonly string[], operation: string): RunDiagnostic["phase"] {
  if (args[0] === "schema" || args[0] === "identity") return args[0];
  if (args.includes("--dry-run")) return "dry_run";
  return operation.split(".").every((word, index) => args[index] === word) ? "operation" : "verification";
}

/**
 * Describes a search without its content: types, counts, flags and words from fixed lists.
 */
function searchDiagnosticShape(args: readonly string[]): object {
  const search = args.includes("--json") ? parseJson(args[args.indexOf("--json") + 1] ?? "") : {};
  // Also taken when "--json" has no value after it.
  if (!isRecord(search)) return { invalidJson: true };
  const { keywords, limit, cursor, doc_types: types } = search;
  // Returns a value only if it is in the list, so unexpected text from a request becomes a fixed
  // word. A missing choice is "default", an unlisted one "invalid".
  const known = (value: unknown, values: string[], other: string) => values.find((one) => one === value) ?? other;
  const choice = (value: unknown, values: string[]) =>
    known(value, values, value === undefined ? "default" : "invalid");
  // Two keywords in an array count as 2, a single text as 1 and a missing one as 0. At most ten
  // document types are listed.
  return {
    keywordType: Array.isArray(keywords) ? "array" : typeof keywords,
    keywordCount: Array.isArray(keywords) ? keywords.length : Number(isText(keywords)),
    scope: choice(search.search_scope, SEARCH_SCOPES),
    sort: choice(search.sort_by, SEARCH_ORDERS),
    documentTypes: (Array.isArray(types) ? types : []).slice(0, 10).map((type) => known(type, DOCUMENT_KINDS, "other")),
    limit: typeof limit === "number" ? limit : null,
    hasCursor: isText(cursor) && cursor !== "",
    hasCreatorFilter: "creator_userids" in search,
    hasVisitorFilter: "visitor_userids" in search,
    hasDateFilter: ["created_after", "created_before", "opened_after", "opened_before"].some((key) => key in search),
  };
}
