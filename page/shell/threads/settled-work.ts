// Reads the viewed thread again when the host reports that work on it has ended.

import type { RuntimeEvent } from "../../../shared/session/progress/runtime-event.ts";
import { setRuntimeError } from "../notices.ts";
import { render } from "../render.ts";
import { isViewedSession } from "../selectors.ts";
import { state } from "../state.ts";
import { pendingSubmissions } from "../stores.ts";
import { refreshBootstrap } from "./bootstrap-refresh.ts";
import { syncViewingSessionOperation } from "./turn-state.ts";

/** Submissions whose refresh is under way. */
const settledSubmissionRefreshes = new Set<string>();

const hasPendingSubmissions = (sessionId: string): boolean => pendingSubmissions.forSession(sessionId).length > 0;

/**
 * The viewed thread is checked again after the wait, since the user may have left: neither the
 * error nor the rendering is meant for another thread.
 */
export async function refreshCompletedCompaction({ sessionId, compaction }: RuntimeEvent): Promise<void> {
  if (compaction?.state !== "completed" || !isViewedSession(sessionId)) return;
  // The figures from before the compaction no longer hold, so they go before the refresh and stay
  // away if it fails.
  state.contextBudget = null;
  try {
    await refreshBootstrap(true);
  } catch (error) {
    if (isViewedSession(sessionId)) setRuntimeError("Failed to refresh compacted context", error);
  }
  if (isViewedSession(sessionId)) render();
}

/** For work that has come to rest without its prompt being settled, such as at an approval or a pause. */
export async function refreshHaltedWork(sessionId: string): Promise<void> {
  try {
    // False means that the refresh didn't take effect, so there is nothing new to work out or
    // render.
    if (!(await refreshBootstrap(true))) return;
    syncViewingSessionOperation();
  } catch (error) {
    if (isViewedSession(sessionId)) setRuntimeError("Failed to refresh completed task", error);
  }
  if (isViewedSession(sessionId)) render();
}

/**
 * Acts only when the queue belongs to the event's thread and the named item has ended. An item
 * that is "paused", for example, returns before anything changes.
 */
export async function refreshSettledSubmission({ sessionId, submissionId, queue }: RuntimeEvent): Promise<void> {
  if (!submissionId || queue?.sessionId !== sessionId || !isViewedSession(sessionId)) return;
  const submission = queue.items.find((item) => item.submissionId === submissionId);
  if (!submission || !["completed", "failed", "cancelled"].includes(submission.status)) return;
  const key = `${sessionId}:${submissionId}`;
  // Further events can report the same ended item while its refresh runs; they must not start
  // another.
  if (settledSubmissionRefreshes.has(key)) return;

  settledSubmissionRefreshes.add(key);
  state.welcomeProjectPickerPendingResponse = false;
  // The ended submission leaves the list only after the refresh, so if it is still there this
  // stays true until then.
  state.submitting = hasPendingSubmissions(sessionId);
  try {
    if (!(await refreshBootstrap(true)) || !isViewedSession(sessionId)) return;
    // Waits for the host's record, or the prompt would be missing in between. It also comes before
    // the sync, which should no longer find it.
    pendingSubmissions.delete(submissionId);
    syncViewingSessionOperation();
    render();
  } catch (error) {
    if (!isViewedSession(sessionId)) return;
    // Set by hand because the sync was skipped and the submission may still be listed; the page
    // must not look busy after a failure.
    state.submitting = false;
    setRuntimeError("Failed to refresh completed task", error);
    render();
  } finally {
    // Runs on the early returns as well, so a later event for the same submission can try again.
    settledSubmissionRefreshes.delete(key);
  }
}
