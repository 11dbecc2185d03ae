/*
 * Maps a runtime step, together with the action result or tool reference that came with it, to a
 * single timeline entry and stores it. The step is first classed as approval or tool work, then
 * gets an id that stays the same for later reports on the same action, so that those update the
 * entry in place. Status and references are worked out from step and result together. The entry
 * then goes through the session's store, and the session is saved just when the store answers with
 * a changed value.
 */
import type { ToolActionResult } from "../../../shared/agent/tool-action-result.ts";
import type { RuntimeEventName } from "../../../shared/session/progress/runtime-event.ts";
import type { TaskRuntimeStep } from "../../../shared/session/progress/runtime-step.ts";
import {
  INTERRUPTED_NOTICE,
  type TaskTimelineEntry,
  type TaskTimelineEntryStatus,
  type TimelineToolReference,
} from "../../../shared/session/progress/task-timeline.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { saveTaskTimelineStore, taskTimelineStoreForSession } from "./session-timelines.ts";
import { stableEntryId, type TaskTimelineEntryInput, upsertTaskTimelineEntry } from "./timeline-store.ts";
import { actionResultTimelineRef } from "./tool-references.ts";

/** Tells the timeline of a step that is an approval or reports a tool's work; other steps have no entry. */
export function timelineForRuntimeStep(
  host: CorvantaBackendHost,
  sessionId: string,
  step: TaskRuntimeStep,
  eventName?: RuntimeEventName | null,
  actionResult?: ToolActionResult | null,
  toolRef?: TimelineToolReference | null,
  decision?: "approved" | "rejected",
  output?: string,
): { entry?: TaskTimelineEntry; changed: boolean } {
  const { turnMessageId } = step;
  const isApproval =
    actionResult?.actionKind === "approval" ||
    eventName === "approval_requested" ||
    eventName === "approval_resolved" ||
    step.kind === "approval";
  // This return comes before the store is looked up, so a step that has no entry leaves no trace
  // in the session.
  if (!sessionId || !turnMessageId || !(isApproval || actionResult || toolRef)) return { changed: false };

  // The approval in view is the last resort for approval steps that name no id themselves, and it
  // counts just when it was asked in the same turn.
  const awaited = isApproval && host.pendingApproval?.turnMessageId === turnMessageId ? host.pendingApproval.id : null;
  const approvalId = actionResult?.approvalId ?? actionResult?.approval?.approvalId ?? awaited;
  // The tool reference is copied, because its source may be filled in below and the caller's
  // object must not change with it.
  const reference = actionResult
    ? actionResultTimelineRef(actionResult)
    : toolRef && { ...toolRef, groupId: step.groupId ?? undefined };
  if (reference && !reference.source && isTurnOfPptChain(host, sessionId, turnMessageId)) reference.source = "ppt";
  // What a service may have carried out has neither failed nor been cancelled.
  const isOutcomeUnknown = step.detail.endsWith("_REMOTE_OUTCOME_UNKNOWN");
  // A tool without an action result reports the user's stop as its failure.
  const wasStopped = !actionResult && step.status === "failed" && host.userPausedSessions.has(sessionId);
  // An approval "a" gives "approval:a", a result of action "x" gives "tool:x", and a tool
  // reference alone gives "tool:" with the step's id. The question and the answer of one approval
  // thus meet in one entry, even when their steps differ.
  const id =
    isApproval && approvalId
      ? `approval:${approvalId}`
      : actionResult
        ? `tool:${actionResult.actionId}`
        : `${toolRef ? "tool" : "notice"}:${step.id}`;
  const store = taskTimelineStoreForSession(host, sessionId);
  const input: TaskTimelineEntryInput = {
    id,
    // A document that the user discusses first is decided on in a later turn than the one that asks about it.
    turnMessageId: (isApproval && store.entries.find((entry) => entry.id === id)?.turnMessageId) || turnMessageId,
    kind: isApproval ? "approval" : "tool_event",
    status: isApproval
      ? (decision ?? approvalStatus(step, actionResult))
      : wasStopped || isOutcomeUnknown
        ? "cancelled"
        : toolStatus(step, actionResult),
    title: step.title,
    detail: step.detail,
    text: actionResult?.summary ?? output,
    systemNotice: isOutcomeUnknown ? { code: INTERRUPTED_NOTICE } : undefined,
    toolRef: reference ?? undefined,
    approvalRef: approvalId ? { approvalId, approvalKind: approvalKind(actionResult) } : undefined,
  };

  // The input names no revision, so even a repeated report raises it and counts as changed. A
  // refused input gives back the same store, and then nothing is saved.
  const next = upsertTaskTimelineEntry(store, input);
  const changed = next !== store;
  if (changed) saveTaskTimelineStore(host, sessionId, next);
  // The store files an entry under the answer of stableEntryId, so the lookup goes through the
  // same function instead of using `id` directly.
  const entryId = stableEntryId(input);
  return { entry: next.entries.find((entry) => entry.id === entryId), changed };
}

/**
 * The order of the checks matters: a replaced approval is cancelled even if it carries a decision,
 * and a decision outranks the state of the step. A cancelled result counts as failed here, unlike
 * in toolStatus.
 */
function approvalStatus(step: TaskRuntimeStep, result?: ToolActionResult | null): TaskTimelineEntryStatus {
  if (result?.metadata.replacedBy) return "cancelled";
  const decision = result?.approval?.decision;
  if (decision === "approved" || decision === "rejected") return decision;
  if (step.status === "pending" || result?.status === "awaiting_approval") return "pending";
  if (step.status === "failed" || result?.status === "cancelled") return "failed";
  return "completed";
}

/**
 * Running wins over an end, so an active step with a failed result is still "running". Cancelled
 * is checked before failed because a cancelled tool can arrive with a failed step.
 */
function toolStatus(step: TaskRuntimeStep, result?: ToolActionResult | null): TaskTimelineEntryStatus {
  if (result?.status === "running" || step.status === "active") return "running";
  if (result?.status === "cancelled") return "cancelled";
  if (result?.status === "failed" || step.status === "failed") return "failed";
  if (result?.status === "queued" || result?.status === "awaiting_approval" || step.status === "pending") {
    return "pending";
  }
  return "completed";
}

/**
 * Prefers the kind named in the metadata, then the result's action kind; without a result it is
 * plainly "approval".
 */
function approvalKind(result?: ToolActionResult | null): string {
  const named = result?.metadata.approvalKind;
  return typeof named === "string" && named ? named : (result?.actionKind ?? "approval");
}

function isTurnOfPptChain(host: CorvantaBackendHost, sessionId: string, turnMessageId: string): boolean {
  const chain = host.taskChains.getChain(sessionId);
  if (chain?.kind !== "ppt-corvanta") return false;
  return chain.rootTurnMessageId === turnMessageId || chain.turnMessageIds.includes(turnMessageId);
}
