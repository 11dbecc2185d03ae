/*
 * Queries the knowledge base through the host and returns the whole answer as JSON, while the
 * steps show the query, the number of hits and the outcome. A failure can arrive as a thrown error
 * or as an answer whose outcome is "failed"; both become error results.
 */
import { toolErrorResult, toolInputString } from "../../../../shared/agent/tool-input.ts";
import type { ToolCallResult } from "../../../../shared/agent/tool-records.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import type { InformationalCall } from "../informational-call.ts";

export async function searchKnowledgeBase(
  host: CorvantaBackendHost,
  { toolCall, step }: InformationalCall,
): Promise<ToolCallResult> {
  const fail = (reason: string) => toolErrorResult(toolCall, `kb_search failed: ${reason}`);
  const query = toolInputString(toolCall, "query");
  if (!query) return fail("query is required.");
  const { limit: given } = toolCall.input;
  // The limit is rounded down and kept from 1 to 20: 7.9 gives 7, 0 gives 1 and 50 gives 20.
  // Number.isFinite converts nothing, so the string "7" falls back to 5.
  const limit = Number.isFinite(given) ? Math.min(Math.max(Math.floor(Number(given)), 1), 20) : 5;

  step.push("Searching DOZ Ariz", query, "active");
  try {
    const answer = await host.retrieveLlmWiki({ query, limit });
    const { mode, outcome, reason } = answer.retrieval;
    step.push("DOZ Ariz search completed", `${answer.hits.length} hit(s); mode=${mode}; outcome=${outcome}`, "done");
    const content = JSON.stringify(answer, null, 2);
    // A failed retrieval still carries its answer, which is sent along after the reason.
    return outcome === "failed" ? fail(`${reason}\n${content}`) : { tool_use_id: toolCall.id, content };
  } catch (error) {
    // Only the category: the message of an embedding service may quote its key or the user's notes.
    const category = host.classifyKnowledgeBaseFailure(error);
    step.push("DOZ Ariz search failed", `failure=${category}`, "failed");
    return fail(category);
  }
}
