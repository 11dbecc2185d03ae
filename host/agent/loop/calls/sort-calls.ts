/*
 * Splits the calls of a reply into those that can run at once, those that go to staging, and those
 * that are answered with an error. The deck stage gate and the check for unknown tools come first,
 * so a refused call reaches neither of the other lists. What remains is divided by whether it can
 * run without the user's leave.
 */
import { toolErrorResult } from "../../../../shared/agent/tool-input.ts";
import type { ToolCallResult, ToolCallUse } from "../../../../shared/agent/tool-records.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import type { ProviderCompletion } from "../../../providers/service/provider-completion.ts";
import { availableSession } from "../../../sessions/state/live-session.ts";
import { isInformationalToolCall, isSideEffectToolCall } from "../../tools/classification.ts";
import type { Turn } from "../../turn/turn-record.ts";
import { budgetExhausted } from "../limits.ts";
import { isBudgetSpent, type LoopingTurn } from "../loop-state.ts";

/**
 * A call lands in exactly one list, and each list keeps the order of the reply.
 */
export interface SortedCalls {
  /** They only inform the model and need nobody's leave. */
  looks: ToolCallUse[];
  /** They change something, or need the user's leave. */
  acts: ToolCallUse[];
  /** The answers to calls that can neither run nor be staged. */
  refusals: ToolCallResult[];
}

export function sortCalls(
  host: CorvantaBackendHost,
  turn: LoopingTurn,
  { toolCalls = [] }: ProviderCompletion,
): SortedCalls {
  const sorted: SortedCalls = { looks: [], acts: [], refusals: [] };
  for (const call of toolCalls) {
    // A spent budget refuses only the looks. An act is still sorted as one, because objectToReply
    // is where a spent budget is weighed against a change.
    const refusal = enforcePptStageGate(host, turn, call) ?? missingTool(call);
    if (refusal) sorted.refusals.push(toolErrorResult(call, refusal));
    else if (!isRunnableInformationalToolCall(host, turn, call)) sorted.acts.push(call);
    else if (isBudgetSpent(turn.loop)) sorted.refusals.push(toolErrorResult(call, budgetExhausted));
    else sorted.looks.push(call);
  }
  return sorted;
}

/**
 * edit_file is named apart, so it counts as a change whatever the classification says of it.
 */
export const changesSomething = (call: ToolCallUse): boolean => call.name === "edit_file" || isSideEffectToolCall(call);

/**
 * Returns the text of the refusal, or null if the call may go on. A render is held back too,
 * though it needn't count as a change.
 */
function enforcePptStageGate(host: CorvantaBackendHost, turn: Turn, call: ToolCallUse): string | null {
  if (!changesSomething(call) && call.name !== "video_corvanta_render") return null;
  const fact = host.pptCorvantaStageGateFact(turn.sessionId, turn.turnMessageId);
  if (!fact || host.leaveDeckForPowerPoint(turn.sessionId)) return null;
  return `PPT Corvanta stage gate: this action was not executed or staged.\n${fact}`;
}

function missingTool(call: ToolCallUse): string | null {
  const { name } = call;
  if (changesSomething(call) || isInformationalToolCall(call)) return null;
  return `Unknown tool: ${name}. Call only the tools that this request offers.`;
}

/**
 * False doesn't mean refused: sortCalls puts such a call among the acts. So a command that is
 * denied or needs approval gets there, where staging deals with it.
 */
function isRunnableInformationalToolCall(host: CorvantaBackendHost, turn: Turn, call: ToolCallUse): boolean {
  if (!isInformationalToolCall(call)) return false;
  if (call.name === "wecom_read") return !host.wecomReadNeedsGrant(call, turn.sessionId, turn.turnMessageId);
  if (call.name !== "run_command") return true;
  const session = availableSession(host, turn.sessionId);
  return (
    host.providerCommandPermission(session, call)?.decision !== "deny" &&
    !host.providerCommandNeedsApproval(session, call)
  );
}
