/*
 * Finds the part of an output that explains a failure and sorts the failure into an error kind
 * with a retry hint. Both work by pattern on the text, and the error's message is the excerpt of
 * the same text that decided its kind.
 */
import type { ExecutionRecord } from "../../../shared/agent/execution-record.ts";
import type { ToolActionErrorKind, ToolActionResult } from "../../../shared/agent/tool-action-result.ts";
import { trimOutput } from "../../core/cut-text.ts";

const MARKER =
  /traceback|unicode(en|de)codeerror|module(notfound)?error|no module named|cannot find module|pdf-reader-not-installed|no-readable-text|parsererror|\berror:|enoent/i;

/**
 * The first matching row wins. A traceback that ends in "No module named x" is a missing
 * dependency and retryable, although the parser row would match it too.
 */
const errorKinds: [kind: ToolActionErrorKind, sign: RegExp, retryable: boolean][] = [
  ["dependency_missing", /no module named|cannot find module|pdf-reader-not-installed|enoent/i, true],
  ["permission_denied", /access is denied|permission denied|unauthorized|forbidden/i, false],
  ["timeout", /timeout|timed out|aborted/i, true],
  ["python_runtime_error", /importerror|dll load failed/i, false],
  ["parser_error", /parsererror|traceback|syntaxerror|unicode(en|de)codeerror/i, false],
];

/** The part of an output that explains a failure. */
export function extractFailureExcerpt(output: string): string {
  const lines = output.split(/\r?\n/);
  const marker = lines.findIndex((line) => MARKER.test(line));
  const excerpt = marker === -1 ? output : lines.slice(Math.max(0, marker - 2), marker + 8).join("\n");
  return trimOutput(excerpt.trim(), 1_200);
}

export function toolActionErrorFromCommandRecord(record: ExecutionRecord): ToolActionResult["error"] {
  // A timed-out record is not "failed" at this level, so it carries no error.
  if (record.status !== "failed") return null;
  const text = [record.summary, record.stderr, record.stdout].join("\n").trim();
  const [kind = "tool_error", , retryable = false] = errorKinds.find(([, sign]) => sign.test(text)) ?? [];
  return { kind, message: extractFailureExcerpt(text), retryable };
}
