/*
 * Turns a failed step of a web lookup into words for its record. A failure passes through
 * classifyNativeWebFailure, which reads its message and picks a row of the table by stage and
 * kind. sanitizeWebStageErrorMessage works on error text separately and uses no table.
 */
import { errorMessage } from "../../../shared/text/error-message.ts";

export type WebStage = "fetch" | "search" | "summary" | "write";

export interface WebStageFailure {
  summary: string;
  stderrPrefix: string;
}

type Row = [summary: string, stderrPrefix: string];

const failures: Record<WebStage, { timedOut?: Row; rateLimited?: Row; other: Row }> = {
  fetch: {
    timedOut: ["Fetch URL timed out before grounded content was collected.", "Fetch stage timed out"],
    rateLimited: ["Fetch URL hit rate limits after retries.", "Fetch stage hit rate limits"],
    other: ["Fetch URL failed before grounded content was collected.", "Fetch stage failed"],
  },
  search: {
    timedOut: ["Web search timed out before supplemental grounded sources were collected.", "Search stage timed out"],
    rateLimited: ["Web search hit rate limits after retries.", "Search stage hit rate limits"],
    other: ["Web search failed before grounded content was collected.", "Search stage failed"],
  },
  summary: { other: ["Grounded content was collected, but the summary stage failed.", "Summary stage failed"] },
  write: { other: ["Grounded content was collected, but the write stage failed.", "Write stage failed"] },
};

export function classifyNativeWebFailure(stage: WebStage, failure: unknown): WebStageFailure {
  const message = errorMessage(failure);
  const { timedOut, rateLimited, other } = failures[stage];
  // A time limit is tested first, so a message with both "timeout" and "429" counts as timed out.
  // A missing row falls through: "429" gives the rate limit row for search, but the other row for
  // summary, which has no such row.
  const [summary, stderrPrefix] =
    (/timeout|aborted/i.test(message) && timedOut) ||
    (/429|too many requests|rate limit/i.test(message) && rateLimited) ||
    other;
  return { summary, stderrPrefix };
}

/** An error of an early stage must not blame a later one. */
export function sanitizeWebStageErrorMessage(stage: WebStage, errorText: string): string {
  const text = errorText.trim();
  // "Summary stage failed: x" is replaced for search and fetch, but kept for summary and write.
  // Blank text never matches the pattern and gets the fixed sentence.
  if (!/^(summary|write) stage failed:/i.test(text)) return text || "Unknown provider error.";
  if (stage === "search") return "Provider failed during supplemental search processing.";
  return stage === "fetch" ? "Provider failed while collecting the explicit page." : text;
}
