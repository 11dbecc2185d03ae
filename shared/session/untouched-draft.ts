import type { Session } from "./session.ts";

const isEmpty = (list: readonly unknown[] | undefined) => !list || list.length === 0;

/** A draft in which nothing happened yet: a new thread of the same workspace may take it over. */
export function isReusableWorkspaceDraft(session: Session): boolean {
  return (
    // A thread that the user has named is theirs, and would be missed.
    !session.customTitle &&
    !["paused", "awaiting_approval", "verifying", "completed", "failed"].includes(session.lifecycleState) &&
    ["draft", "planning"].includes(session.runtimeSummary.state) &&
    !session.messages.some(({ role }) => role === "user") &&
    isEmpty(session.executionHistory) &&
    isEmpty(session.attachmentMemory) &&
    isEmpty(session.checkpoints) &&
    isEmpty(session.toolActionResults) &&
    isEmpty(session.taskTimeline) &&
    isEmpty(session.timeline?.entries) &&
    isEmpty(session.evidenceSnapshots) &&
    isEmpty(session.skillInvocations) &&
    !session.pendingIntent &&
    !session.videoCorvantaContext &&
    !session.promptCorvantaRevisionContext
  );
}
