// What the model answered, and what its tools answered to it.
import type { ToolContinuation } from "../../../shared/agent/tool-records.ts";
import type { ContextFunctionCallOutput, ContextItem } from "../../../shared/context/context-item.ts";
import { foreignResult } from "../../core/foreign-text.ts";
import { firstOfEachId } from "../../core/records/first-of-each-id.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import type { ProviderCompletion } from "../../providers/service/provider-completion.ts";
import { canRecord } from "./history-loading.ts";
import { splitHostNudge } from "./host-nudge.ts";
import { firstText, itemOfTurn, newCallItems, replyItems, toolOutputItem } from "./items.ts";
import type { HistoryPromptContext } from "./prompt-context.ts";

/** Records the response to a request that was built from the history. */
export function recordProviderResponse(
  host: CorvantaBackendHost,
  sessionId: string,
  { items, turnId }: Pick<HistoryPromptContext, "items" | "turnId">,
  { mode, healthy, content, toolCalls = [], reasoning }: ProviderCompletion,
): void {
  if (!items || mode === "fallback" || !healthy || !canRecord(host, sessionId)) return;
  const thoughts = reasoning?.encryptedItems.map(
    (encryptedContent): ContextItem => ({
      ...itemOfTurn(turnId),
      type: "reasoning",
      encryptedContent,
      model: reasoning.model,
    }),
  );
  host.contextManager.append(sessionId, [
    ...(thoughts ?? []),
    ...replyItems(turnId, content),
    ...newCallItems(turnId, toolCalls, host.contextManager.recordedCallIds(sessionId, turnId)),
  ]);
}

/** Records an answer that was given without the history, such as that of the vision model. */
export function recordAssistantAnswer(
  host: CorvantaBackendHost,
  sessionId: string,
  turnId: string,
  text: string,
): void {
  if (canRecord(host, sessionId)) host.contextManager.append(sessionId, replyItems(turnId, text));
}

/** The texts of the turn's answers that the history still holds. */
export function recordedAnswers(host: CorvantaBackendHost, sessionId: string, turnId: string): string[] {
  if (!canRecord(host, sessionId)) return [];
  return host.contextManager
    .items(sessionId)
    .flatMap((item) =>
      item.type === "message" && item.role === "assistant" && item.turnId === turnId ? (firstText(item) ?? []) : [],
    );
}

/** Returns the notes for this one request: the host's nudges, and the results that answer no open call. */
export function recordContinuation(
  host: CorvantaBackendHost,
  sessionId: string,
  turnId: string | undefined,
  continuation?: ToolContinuation | null,
): string[] {
  if (!continuation || !canRecord(host, sessionId)) return [];
  const { contextManager } = host;
  const recorded = contextManager.recordedCallIds(sessionId, turnId);
  const calls = newCallItems(turnId, continuation.previousToolCalls, recorded);
  const answered = contextManager.answeredCallIds(sessionId, turnId);
  const open = new Set([...recorded, ...calls.map(({ callId }) => callId)].filter((id) => !answered.has(id)));

  const tools = contextManager.toolsByCallId(sessionId);
  for (const { id, name } of firstOfEachId(continuation.previousToolCalls)) tools.set(id, name);
  const notes: (string | null)[] = [];
  const outputs: ContextFunctionCallOutput[] = [];
  for (const result of continuation.toolResults) {
    const { text: said, nudge } = splitHostNudge(result.content);
    const text = foreignResult(said, tools.get(result.tool_use_id), result.is_error);
    notes.push(nudge);
    if (open.delete(result.tool_use_id)) outputs.push(toolOutputItem(turnId, { ...result, content: text }));
    else notes.push(text);
  }

  const answersRecorded = ({ callId }: ContextFunctionCallOutput) => recorded.has(callId);
  placeBehindTheirCalls(host, sessionId, outputs.filter(answersRecorded));
  if (calls.length > 0) {
    const reply = replyItems(turnId, continuation.previousAssistantContent);
    contextManager.append(sessionId, [...reply, ...calls, ...outputs.filter((output) => !answersRecorded(output))]);
  }
  return [...new Set(notes.flatMap((note) => (note?.trim() ? note : [])))];
}

/**
 * An interrupted turn has the results of its last calls only in its checkpoint. They have to be in the history before the
 * turn ends or the history is summed up, or the model would be told that calls which ran were aborted.
 */
export function recordCheckpointResults(host: CorvantaBackendHost, sessionId: string): void {
  const checkpoint = host.toolLoopCheckpoints.get(sessionId);
  if (!checkpoint || !canRecord(host, sessionId)) return;
  const { turnMessageId, toolResults } = checkpoint;
  // Calls that wait for the user get their results from the answer.
  const waiting = [host.pendingApprovalBySession.get(sessionId), host.sessions.get(sessionId)?.contentReview];
  if (waiting.some((approval) => approval?.providerContinuation)) return;
  // No call is added: one that the history no longer holds is in its summary.
  recordContinuation(host, sessionId, turnMessageId, {
    previousAssistantContent: "",
    previousToolCalls: [],
    toolResults,
  });
}

/** A message that arrived while the tools ran, such as steering, would otherwise make their calls count as aborted. */
function placeBehindTheirCalls(
  { contextManager }: CorvantaBackendHost,
  sessionId: string,
  outputs: readonly ContextFunctionCallOutput[],
): void {
  const history = outputs.length > 0 ? contextManager.items(sessionId) : [];
  const interruptions = new Map<string, string | undefined>();
  let next: string | undefined;
  for (const item of history.toReversed()) {
    if (item.type === "message" || item.type === "reasoning") next = item.id;
    else if (item.type === "function_call" && !interruptions.has(item.callId)) interruptions.set(item.callId, next);
  }
  for (const [interruption, items] of Map.groupBy(outputs, ({ callId }) => interruptions.get(callId))) {
    if (interruption) contextManager.insertBefore(sessionId, interruption, items);
    else contextManager.append(sessionId, items);
  }
}
