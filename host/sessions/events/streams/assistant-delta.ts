import type { AssistantDelta } from "../../../../shared/session/progress/runtime-event.ts";
import type { AgentRole } from "../../../../shared/session/progress/step-rules.ts";
import type { TaskTimelineEntry } from "../../../../shared/session/progress/task-timeline.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import {
  appendAssistantTimelineDelta,
  stableEntryId,
  type TaskTimelineStore,
  upsertTaskTimelineEntry,
} from "../../timeline/timeline-store.ts";
import { runtimeSummaryForSession } from "../session-summary.ts";
import { streamStep } from "../steps/runtime-step.ts";
import { holdStreamDelta } from "./pause-buffer.ts";

/**
 * Sends a piece of the model's text to the page; answer text also enters the session's timeline. While an answer grows, its
 * entry goes without the text, which the page puts together from the pieces: sent whole each time, a long one would cost
 * its length squared.
 */
export function emitAssistantDelta(
  host: CorvantaBackendHost,
  sessionId: string,
  delta: AssistantDelta,
  agentRole?: AgentRole,
): void {
  if (holdStreamDelta(host.userPausedSessions.get(sessionId), { kind: "assistant", delta, agentRole })) return;
  const runtimeSummary = runtimeSummaryForSession(host, sessionId);
  if (!runtimeSummary) return;

  const timelineEntry = delta.phase === "answer" ? applyToTimeline(host, sessionId, delta) : undefined;
  if (!host.sessionRuntimeRegistry.get(sessionId)) return;
  const step = delta.done
    ? streamStep(delta, "Assistant stream completed", "The provider answer stream finished.", "done", agentRole)
    : streamStep(delta, "Assistant stream delta", "The provider returned answer text.", "active", agentRole);
  host.pushRuntimeEvent({
    type: "assistant_delta",
    sessionId,
    operationId: host.operationIdBySession.get(sessionId),
    submissionId: host.submissionIdBySession.get(sessionId) ?? null,
    turnMessageId: delta.turnMessageId,
    runtimeSummary,
    step,
    assistantDelta: delta,
    timelineEntry: timelineEntry && !delta.done ? withoutText(timelineEntry) : timelineEntry,
  });
}

const withoutText = ({ text: _, ...entry }: TaskTimelineEntry): TaskTimelineEntry => entry;

function applyToTimeline(
  host: CorvantaBackendHost,
  sessionId: string,
  delta: AssistantDelta,
): TaskTimelineEntry | undefined {
  const store = host.taskTimelineStoreForSession(sessionId);
  const id = stableEntryId({ id: `assistant:${delta.streamId}` });
  const segmentOf = ({ entries }: TaskTimelineStore) => entries.find((entry) => entry.id === id);
  let next = appendAssistantTimelineDelta(store, delta);
  const segment = segmentOf(next);
  // An end without new text doesn't count as a change of the text, but it ends the segment.
  if (segment && delta.done && !delta.discarded && segment.status !== "completed") {
    next = upsertTaskTimelineEntry(next, { ...segment, revision: undefined, status: "completed" });
  }
  if (next !== store) {
    host.saveTaskTimelineStore(sessionId, next);
    if (delta.done) host.schedulePersist();
  }
  return segmentOf(next);
}
