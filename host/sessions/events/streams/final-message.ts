// Ties the final message of a turn to the answer that the page saw arriving.

import { MAX_TEXT_LENGTH, ordinaryAnswerSegments } from "../../../../shared/session/progress/task-timeline.ts";
import type { SessionMessage } from "../../../../shared/session/session.ts";
import { nowIso } from "../../../core/clock.ts";
import { getLatestUserTurnMessageId } from "../../../core/records/session-message.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { type TaskTimelineStore, upsertTaskTimelineEntry } from "../../timeline/timeline-store.ts";
import { emitAssistantDelta } from "./assistant-delta.ts";
import { forgetToolArgsProgress } from "./tool-args-delta.ts";

export interface AnswerOrigin {
  providerMode?: string | null;
  providerLabel?: string | null;
  /** Whose answer it is, when the user may have sent another prompt since; otherwise the latest turn's. */
  turnMessageId?: string | null;
}

/** To be called with the messages that were just added to a session, at the end of a turn or of an approval. */
export function logAssistantMessages(
  host: CorvantaBackendHost,
  sessionId: string,
  messages: readonly SessionMessage[],
  { providerMode = null, providerLabel = null, turnMessageId: ownTurn }: AnswerOrigin = {},
): void {
  forgetToolArgsProgress(host, sessionId);
  for (const { id, role, content } of messages) {
    if (role !== "assistant") continue;
    const session = host.sessions.get(sessionId);
    const turnMessageId = session && (ownTurn ?? getLatestUserTurnMessageId(session));
    if (turnMessageId) {
      const { entries } = host.taskTimelineStoreForSession(sessionId);
      const isLinked = entries.some(({ kind, messageId }) => kind === "assistant_segment" && messageId === id);
      const link = isLinked ? replaceOrdinaryAssistantTimelineFinal : associateAssistantStreamMessage;
      link(host, sessionId, turnMessageId, id, content);
    }
    host.logDebugEvent("final_message", sessionId, { messageId: id, content, mode: providerMode, providerLabel });
  }
}

/** Closes the turn's live stream with the message that it became, or records a segment where nothing was streamed. */
export function associateAssistantStreamMessage(
  host: CorvantaBackendHost,
  sessionId: string,
  turnMessageId: string | null,
  messageId: string,
  finalText: string,
): void {
  if (!turnMessageId) return;
  const hasText = finalText.trim() !== "";
  const stream = host.lastAssistantStreamBySession.get(sessionId);
  if (stream?.turnMessageId === turnMessageId && (stream.sawText || hasText)) {
    const { streamId, phase, sawText } = stream;
    const textDelta = sawText ? "" : finalText;
    emitAssistantDelta(host, sessionId, { streamId, turnMessageId, textDelta, phase, done: true, messageId });
    host.lastAssistantStreamBySession.delete(sessionId);
    if (hasText) replaceOrdinaryAssistantTimelineFinal(host, sessionId, turnMessageId, messageId, finalText);
    return;
  }
  if (!hasText) return;

  const store = host.taskTimelineStoreForSession(sessionId);
  const next = upsertTaskTimelineEntry(store, {
    id: `assistant:${messageId}`,
    messageId,
    turnMessageId,
    kind: "assistant_segment",
    status: "completed",
    text: finalText,
  });
  if (next === store) return;
  host.saveTaskTimelineStore(sessionId, next);
  replaceOrdinaryAssistantTimelineFinal(host, sessionId, turnMessageId, messageId, finalText);
  host.schedulePersist();
}

/**
 * Leaves an ordinary answer one segment, with the text of its message. The page gets it with the next response: the
 * event that closed the stream went out before.
 */
export function replaceOrdinaryAssistantTimelineFinal(
  host: CorvantaBackendHost,
  sessionId: string,
  turnMessageId: string,
  messageId: string,
  finalText: string,
): void {
  const store = host.taskTimelineStoreForSession(sessionId);
  const segments = ordinaryAnswerSegments(store.entries.filter((entry) => entry.turnMessageId === turnMessageId));
  const final =
    segments.find((segment) => segment.messageId === messageId) ?? segments.findLast((segment) => segment.messageId);
  if (!final) return;

  const text = finalText.slice(0, MAX_TEXT_LENGTH);
  const isFinal = final.messageId === messageId && final.text === text && final.status === "completed";
  if (isFinal && segments.length === 1) return;
  const { revision } = final;
  const changed = {
    ...final,
    messageId,
    text,
    status: "completed",
    revision: revision + 1,
    updatedAt: nowIso(),
  } as const;
  const next: TaskTimelineStore = {
    ...store,
    entries: store.entries
      .filter((entry) => entry === final || !segments.includes(entry))
      .map((entry) => (entry === final ? changed : entry)),
  };
  host.saveTaskTimelineStore(sessionId, next);
  host.schedulePersist();
}
