/*
 * Sorts whatever a failed call threw into one failure category, by its code first and then by the
 * wording of its message.
 */
import type { KnowledgeFailureCategory } from "../../../../shared/knowledge/questions.ts";
import { isRecord } from "../../../../shared/rules.ts";
import { errorMessage } from "../../../../shared/text/error-message.ts";

/** The first that matches holds. */
const signs: [KnowledgeFailureCategory, RegExp][] = [
  ["invalid_response", /unexpected token|invalid json|doctype|html/i],
  ["authorization", /\b40[13]\b|unauthori[sz]ed|forbidden|api[- ]?key/i],
  ["rate_limited", /\b429\b|rate.?limit|too many requests/i],
  ["request_limit", /\b413\b|context|token.{0,16}(?:limit|exceed)|payload.{0,16}(?:large|too)/i],
  ["network", /fetch failed|network|econn|enotfound|etimedout|socket|connect/i],
];

export function classifyKnowledgeBaseFailure(failure: unknown): KnowledgeFailureCategory {
  if (isRecord(failure) && failure.code === "embedding_not_configured") return "configuration";
  const message = errorMessage(failure);
  // "429: token limit exceeded" is rate_limited and not request_limit, so EmbeddingRun gives up
  // instead of halving the group. A message without a sign ends the run too.
  return signs.find(([, sign]) => sign.test(message))?.[0] ?? "request_failed";
}
