// The rules of a session's queue that host and page both apply. The page loads them at its start, so no schema is here.
import type { SessionSubmissionSnapshot } from "./submission.ts";

export const submissionStatuses = [
  "queued",
  "steering",
  "claimed",
  "running",
  "paused",
  "completed",
  "failed",
  "cancelled",
  /** How snapshots show a cancellation that can't be undone any more. */
  "hidden",
] as const;
export type SubmissionStatus = (typeof submissionStatuses)[number];

/** The statuses of a prompt that still has work before it. */
export const activeStatuses: readonly SubmissionStatus[] = ["queued", "steering", "claimed", "running", "paused"];

/** True while the user may still change the prompt: no work has begun on it. */
export function isSubmissionMutable({
  status,
  operationId,
  turnMessageId,
}: Pick<SessionSubmissionSnapshot, "status" | "operationId" | "turnMessageId">): boolean {
  const waits = status === "queued" || status === "steering" || status === "paused";
  return waits && operationId === null && turnMessageId === null;
}

/** The order in which prompts are worked on: the user's own order, then steering, then as they came. */
export function compareSubmissionPriority(
  left: Pick<SessionSubmissionSnapshot, PriorityMember>,
  right: Pick<SessionSubmissionSnapshot, PriorityMember>,
): number {
  return (
    compareRanks(left.queueOrder, right.queueOrder) ||
    Number(right.deliveryMode === "steer") - Number(left.deliveryMode === "steer") ||
    (left.deliveryMode === "steer" ? compareRanks(left.steerSequence, right.steerSequence) : 0) ||
    left.enqueueSequence - right.enqueueSequence
  );
}
type PriorityMember = "queueOrder" | "deliveryMode" | "steerSequence" | "enqueueSequence";

/** Whoever has no rank comes last. */
function compareRanks(left: number | null | undefined, right: number | null | undefined): number {
  const [leftRank, rightRank] = [left ?? Number.MAX_VALUE, right ?? Number.MAX_VALUE];
  return leftRank - rightRank;
}

/** A prompt needs a text or an attachment. */
export function hasPromptContent({
  prompt,
  attachments,
}: {
  prompt: string;
  attachments: readonly unknown[];
}): boolean {
  return prompt.trim() !== "" || attachments.length > 0;
}
