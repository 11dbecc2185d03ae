// Reads the viewed thread again when the host reports that work on it has ended.
import type { RuntimeEvent } from "../../../shared/session/runtime-event.ts";
import { setRuntimeError } from "../notices.ts";
import { render } from "../render.ts";
import { state } from "../state.ts";
import { pendingSubmissions } from "../stores.ts";
import { refreshBootstrap } from "./bootstrap-refresh.ts";

/** Submissions whose refresh is under way. */
const settledSubmissionRefreshes = new Set<string>();

const isViewed = (sessionId: string): boolean => state.session?.id === sessionId;
const hasPendingSubmissions = (sessionId: string): boolean => pendingSubmissions.forSession(sessionId).length > 0;

export async function refreshCompletedCompaction({ sessionId, compaction }: RuntimeEvent): Promise<void> {
  if (compaction?.state !== "completed" || !isViewed(sessionId)) return;
  state.contextBudget = null;
  try {
    await refreshBootstrap(true);
  } catch (error) {
    if (isViewed(sessionId)) setRuntimeError("Failed to refresh compacted context", error);
  }
  if (isViewed(sessionId)) render();
}

export async function refreshSettledSubmission({ sessionId, submissionId, queue }: RuntimeEvent): Promise<void> {
  if (!submissionId || queue?.sessionId !== sessionId || !isViewed(sessionId)) return;
  const submission = queue.items.find((item) => item.submissionId === submissionId);
  if (!submission || !["completed", "failed", "cancelled"].includes(submission.status)) return;
  const key = `${sessionId}:${submissionId}`;
  if (settledSubmissionRefreshes.has(key)) return;

  settledSubmissionRefreshes.add(key);
  state.welcomeProjectPickerPendingResponse = false;
  state.submitting = hasPendingSubmissions(sessionId);
  try {
    if (!(await refreshBootstrap(true)) || !isViewed(sessionId)) return;
    pendingSubmissions.delete(submissionId);
    state.submitting = hasPendingSubmissions(sessionId);
    render();
  } catch (error) {
    if (!isViewed(sessionId)) return;
    state.submitting = false;
    setRuntimeError("Failed to refresh completed task", error);
    render();
  } finally {
    settledSubmissionRefreshes.delete(key);
  }
}
