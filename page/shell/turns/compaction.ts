// What the buttons of the compaction and memory panels do, and how a compaction's end is told.
import type { RuntimeEvent } from "../../../shared/session/progress/runtime-event.ts";
import { showToast } from "../notices.ts";
import { render } from "../render.ts";
import { isViewedSession } from "../selectors.ts";
import { state } from "../state.ts";
import { sessionRuntimeProjectionStore } from "../stores.ts";
import { refreshAfterChange } from "../threads/bootstrap-refresh.ts";
import { t } from "./requests/texts.ts";
import { attemptFor } from "./requests/viewed-request.ts";

/** The conversation looks the same afterwards, so whoever asked for the compaction is told. */
export function announceManualCompaction({ compaction }: RuntimeEvent): void {
  if (compaction?.state === "completed" && compaction.reason === "manual") showToast(t("compacted"));
}

export async function retrySessionCompaction(sessionId: string): Promise<void> {
  await attemptFor(sessionId, t("notRetried"), async () => {
    const mutationId = crypto.randomUUID();
    const acceptance = await corvantaApi.retryContextCompaction({ sessionId, mutationId, reason: "manual" });
    sessionRuntimeProjectionStore.applyAcceptance(acceptance);
    if (!isViewedSession(sessionId)) return;
    state.submissionQueue = acceptance.queue;
    await refreshAfterChange();
  });
  if (isViewedSession(sessionId)) render();
}

export async function declineSessionMemoryCandidate(sessionId: string, receiptId: string): Promise<void> {
  await attemptFor(sessionId, t("notDeclined"), async () => {
    await corvantaApi.declineSemanticMemoryCandidate({ sessionId, receiptId });
    if (isViewedSession(sessionId)) await refreshAfterChange();
  });
  if (isViewedSession(sessionId)) render();
}

export async function confirmSessionMemoryCandidate(sessionId: string, receiptId: string): Promise<void> {
  await attemptFor(sessionId, t("notRemembered"), async () => {
    const { status } = await corvantaApi.confirmSemanticMemoryCandidate({ sessionId, receiptId });
    // What is no candidate any more has been confirmed already, for example by the first of two clicks.
    if (status === "not_found") throw new Error(t("candidateGone"));
    if (isViewedSession(sessionId)) await refreshAfterChange();
  });
  if (isViewedSession(sessionId)) render();
}
