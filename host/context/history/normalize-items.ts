/*
 * Walks the history once, keeping the ids of calls that still wait for an output. Any item that is
 * neither a call nor an output closes the wait: error outputs are added for the open calls before
 * it, and the end of the list does the same.
 */
import type { ContextItem } from "../../../shared/context/context-item.ts";

export const ABORTED_TOOL_OUTPUT = "The tool call was aborted and produced no output.";

/** The history as a model accepts it: each call is answered once, before anything else is said. */
export function normalizeContextItems(items: readonly ContextItem[]): ContextItem[] {
  const normalized: ContextItem[] = [];
  const pendingCallIds = new Set<string>();
  const abortPendingCalls = () => {
    for (const callId of pendingCallIds) normalized.push(abortedOutput(callId, normalized.length));
    pendingCallIds.clear();
  };
  for (const item of items) {
    if (item.type === "function_call") {
      if (pendingCallIds.has(item.callId)) continue;
      pendingCallIds.add(item.callId);
    } else if (item.type === "function_call_output") {
      // `delete` is false when no call waits, which drops outputs that are stray, repeated or too
      // late.
      if (!pendingCallIds.delete(item.callId)) continue;
    } else {
      abortPendingCalls();
    }
    normalized.push(item);
  }
  abortPendingCalls();
  return normalized;
}

function abortedOutput(callId: string, position: number): ContextItem {
  return {
    id: `aborted-${callId}-${position}`,
    type: "function_call_output",
    callId,
    content: [{ type: "text", text: ABORTED_TOOL_OUTPUT }],
    isError: true,
  };
}
