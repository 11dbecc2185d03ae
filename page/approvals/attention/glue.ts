import type { MediaTarget, TaskAttentionTarget } from "../../../shared/attention/records.ts";
import { imageToUiThreadId } from "../../../shared/image-to-ui/thread-id.ts";
import { el } from "../../shell/elements.ts";
import { joinRender, render, renderPlace } from "../../shell/render.ts";
import { findSessionSummary, isViewedSession } from "../../shell/selectors.ts";
import { threadTitle } from "../../shell/sidebar/arrange/thread-labels.ts";
import { threadMeta, updateThreadMeta } from "../../shell/sidebar/marks-store.ts";
import { pendingApprovalChanged, responseApplied, responseReceived, workbenchTaken } from "../../shell/signals.ts";
import { state } from "../../shell/state.ts";
import { sessionRuntimeProjectionStore } from "../../shell/stores.ts";
import { refreshHaltedWork } from "../../shell/threads/settled-work.ts";
import { handleNotificationDecision } from "./approval-route.ts";
import { createApprovalAttentionSync } from "./approval-sync.ts";
import { createTaskAttentionController, type TaskAttentionController } from "./attention-controller.ts";
import { isExactTaskAttentionTargetOpen, navigateTaskAttentionRoute } from "./attention-routes.ts";

/** Null until the page has started; the studios tell it which results the user has seen. */
export let taskAttention: TaskAttentionController | null = null;

/** The bell, its toast and the mirror of waiting approvals: join the page once, when it loads. */
export function startTaskAttention(): void {
  // A page that is opened outside the application has no bridge.
  if (!("corvantaApi" in globalThis)) return;
  const approvals = createApprovalAttentionSync(corvantaApi);
  taskAttention = createTaskAttentionController({
    api: corvantaApi,
    elements: { bell: el.taskAttention, toast: el.taskAttentionToast, liveRegion: el.taskAttentionLiveRegion },
    isExactTargetOpen: isExactTaskAttentionTargetOpen,
    async navigate(navigation, record) {
      const { target } = navigation;
      if (target.kind === "thread-approval" && !approvals.isCurrentApproval(target.approvalId)) return false;
      return navigateTaskAttentionRoute(navigation, record);
    },
    placeOf,
    onSnapshot: approvals.hydrate,
    onMediaViewed: markThreadsRead,
  });
  joinRender("taskAttention", taskAttention.render);

  function syncPendingApprovalAttention(viewed = state.pendingApproval): void {
    // Before the bootstrap the page knows of no approval, and would have them all resolved.
    if (!state.bootstrap) return;
    const projected = sessionRuntimeProjectionStore.values().flatMap(({ pendingApproval }) => pendingApproval ?? []);
    void approvals.syncAll(viewed ? [viewed, ...projected] : projected);
  }
  // The viewed thread's fields still hold what they held before these data.
  workbenchTaken.on(() => syncPendingApprovalAttention(null));
  responseApplied.on(({ deferApprovalAttentionSync }) => {
    if (!deferApprovalAttentionSync) syncPendingApprovalAttention();
  });
  responseReceived.on(({ session }) => {
    if (!isViewedSession(session.id)) syncPendingApprovalAttention();
  });
  pendingApprovalChanged.on(({ sessionId }) => {
    // The record comes back sooner than the next frame, and a card that isn't drawn by then would get a toast.
    if (isViewedSession(sessionId)) render();
    syncPendingApprovalAttention();
  });

  corvantaApi.onTaskAttentionApprovalAction(handleNotificationDecision);
  corvantaApi.onTaskAttentionDelivery(({ target }) => showArrivedMedia(target));
  void taskAttention.start();
}

/** What was ordered in the viewed thread can arrive when the thread has gone on, and then no event of it says so. */
function showArrivedMedia(target: TaskAttentionTarget): void {
  const viewed = threadsOf(target).find(isViewedSession);
  if (viewed) void refreshHaltedWork(viewed);
}

/** The thread of an order holds nothing that its studio hasn't shown. */
function markThreadsRead(target: MediaTarget): void {
  const unread = threadsOf(target).filter((id) => threadMeta(id).unread);
  for (const id of unread) updateThreadMeta(id, { unread: false });
  if (unread.length > 0) renderPlace("sidebar");
}

/** Of a picture or video that was ordered in the prompt studio, or of a generated page. */
function threadsOf(target: TaskAttentionTarget): string[] {
  if (target.kind === "image-to-ui-result") return [imageToUiThreadId(target.jobId)];
  if (target.kind !== "prompt-image-result" && target.kind !== "prompt-video-result") return [];
  const ids = "sessionIds" in target ? target.sessionIds : [target.sessionId];
  return ids.filter((id) => id !== null);
}

function placeOf(target: TaskAttentionTarget): string {
  const thread = target.kind === "thread-approval" && findSessionSummary(target.sessionId);
  return thread ? threadTitle(thread) : "";
}
