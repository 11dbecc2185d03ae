import type { ExecutionRecord } from "../../../shared/agent/execution-record.ts";
import type { ToolCallResult, ToolCallUse } from "../../../shared/agent/tool-records.ts";
import { estimateTokenCount } from "../../context/history/token-estimates.ts";
import { TOOL_OUTPUT_TOKEN_LIMIT } from "../../context/history/truncate-output.ts";
import { trimOutput } from "../../core/cut-text.ts";
import { trimCommandOutput } from "./trim-command-output.ts";

export const MAX_OUTPUT_LENGTH = 24_000;

/** The text of a command-backed result that succeeded. */
export function buildToolCallResultContent(label: string, stdout: string, stderr = "", terminalOutput = false): string {
  return withOutput(`${label} completed.`, stdout, stderr, terminalOutput ? trimTerminalOutput : trimOutput);
}

/** A failure is told in words: two of the three protocols have no place for `is_error`. */
export function buildRunResultContent({ label, stdout, stderr, status, summary, exitCode }: ExecutionRecord): string {
  if (status === "completed") return buildToolCallResultContent(label, stdout, stderr, true);
  const code = exitCode && !summary.includes(`exit code ${exitCode}`) ? ` Exit code ${exitCode}.` : "";
  const failed = `${label} failed: `;
  return withOutput(`${summary.startsWith(failed) ? "" : failed}${summary}${code}`, stdout, stderr, trimTerminalOutput);
}

/** What the call gave, without the words around it. */
export const outputOf = ({ content }: ToolCallResult): string => content.replace(/^[^\n]*\n\nOutput:\n/, "");

function withOutput(verdict: string, stdout: string, stderr: string, trim: typeof trimOutput): string {
  const lines = [verdict];
  if (stdout.trim()) lines.push("", "Output:", trim(stdout, MAX_OUTPUT_LENGTH));
  if (stderr.trim()) lines.push("", "Stderr:", trim(stderr, 4_000));
  return lines.join("\n");
}

/** The history cuts by tokens, of which a Chinese text has four times as many: it would cut such an output again. */
function trimTerminalOutput(text: string, limit = MAX_OUTPUT_LENGTH): string {
  const tokens = ((TOOL_OUTPUT_TOKEN_LIMIT - 500) * limit) / (MAX_OUTPUT_LENGTH + 4_000);
  return trimCommandOutput(text, Math.min(limit, Math.floor((text.length * tokens) / estimateTokenCount(text))));
}

const webSummaryBudgetExhausted =
  "Tool calls cannot be executed further because the web summary tool loop budget is exhausted. Do NOT call any more " +
  "tools. Produce the final structured answer NOW using the search/fetch evidence already gathered. " +
  'No "I will / next / I am going to" narration.';

/** One closing answer for each call, or null when two calls share an id and can't be answered apart. */
export function buildWebSummaryBudgetExhaustedToolResults(toolCalls: readonly ToolCallUse[]): ToolCallResult[] | null {
  if (findDuplicateToolCallId(toolCalls) !== null) return null;
  return toolCalls.map(({ id }) => ({ tool_use_id: id, content: webSummaryBudgetExhausted, is_error: false }));
}

export function findDuplicateToolCallId(toolCalls: readonly ToolCallUse[]): string | null {
  const seen = new Set<string>();
  for (const { id } of toolCalls) {
    if (seen.has(id)) return id;
    seen.add(id);
  }
  return null;
}

/** Fails with the message once the time is over; the operation itself goes on. */
export async function withBackendTimeout<Value>(
  operation: Promise<Value>,
  milliseconds: number,
  message: string,
): Promise<Value> {
  const { promise: timeout, reject } = Promise.withResolvers<never>();
  const timer = setTimeout(() => reject(new Error(message)), milliseconds);
  try {
    return await Promise.race([operation, timeout]);
  } finally {
    clearTimeout(timer);
  }
}
