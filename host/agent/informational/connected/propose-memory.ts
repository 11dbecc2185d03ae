/*
 * Turns a proposal of the model into a memory receipt tied to the current user turn, and records
 * it as a session event before adding it to the workspace memory. The event is keyed by the
 * receipt's id, so a repeated call meets its earlier record instead of making a second one.
 */
import { toolErrorResult } from "../../../../shared/agent/tool-input.ts";
import type { ToolCallResult } from "../../../../shared/agent/tool-records.ts";
import { canonicalJson } from "../../../../shared/canonical-json.ts";
import type { StructuredMemoryReceipt } from "../../../../shared/context/memory-receipt.ts";
import { buildSemanticMemoryCandidate } from "../../../context/memory/proposal.ts";
import { nowIso } from "../../../core/clock.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import type { InformationalCall } from "../informational-call.ts";
import { ownedTurn } from "./owned-turn.ts";

/** Records a memory that counts once the user has confirmed it. Throws for an invalid proposal. */
export async function proposeMemory(host: CorvantaBackendHost, call: InformationalCall): Promise<ToolCallResult> {
  const { toolCall, step } = call;
  const turn = ownedTurn(host, call);
  if (!turn) return toolErrorResult(toolCall, "Memory proposal requires a live owned Session operation and user turn.");

  const receipt = buildSemanticMemoryCandidate(toolCall.input, {
    ...turn,
    toolUseId: toolCall.id,
    createdAt: nowIso(),
  });
  const { receiptId } = receipt;
  // A call that is handled again gets the event that was recorded first.
  const event = host.appendSessionEvent(turn.sessionId, "receipt.upsert", `memory-proposal:${receiptId}`, { receipt });
  const recorded = event.payload.receipt as StructuredMemoryReceipt;
  // Only title, summary and facts are compared, because createdAt is taken anew each time a call
  // is handled. The same id with other content is refused before it reaches the memory.
  if (contentOf(recorded) !== contentOf(receipt)) {
    return toolErrorResult(toolCall, "Memory proposal identity already belongs to different content.");
  }
  // The recorded receipt is appended, not the one just built, so the memory and the session event
  // hold the same data.
  host.workspaceMemory.append(recorded);
  step.push("记忆候选待确认", recorded.title, "done");
  await host.saved();
  return {
    tool_use_id: toolCall.id,
    content: JSON.stringify({ status: "pending_confirmation", receiptId }),
    is_error: false,
  };
}

const contentOf = ({ title, summary, facts }: StructuredMemoryReceipt) => canonicalJson({ title, summary, facts });
