/*
 * Switches the page to a given session record: it drops the old thread's turn state, fills the
 * state from the record and from the runtime projection store, and remembers the record for the
 * next opening. An opening may pass through here twice, first with a remembered record and then
 * with the host's, so a repeated call for the same thread has to leave the draft alone.
 */
import type { Session } from "../../../shared/session/session.ts";
import { followPendingApproval } from "../../approvals/modal/modal-opening.ts";
import { setActiveView } from "../chrome/views.ts";
import { sessionDetailCache } from "../guards.ts";
import { threadMeta, updateThreadMeta } from "../sidebar/marks-store.ts";
import { threadLeft } from "../signals.ts";
import type { SessionNavigation } from "../state/session-view.ts";
import { state } from "../state.ts";
import { pendingSubmissions, sessionRuntimeProjectionStore } from "../stores.ts";
import { showDraftOf } from "./drafts.ts";
import {
  hydrateTaskTimeline,
  resetTurnRuntimeProjection,
  sanitizeWorkbenchSession,
  syncViewingSessionOperation,
} from "./turn-state.ts";
import { rememberViewedThread } from "./viewed-thread-memory.ts";

/** Makes a session of the host the viewed thread. The caller renders. */
export function applySessionView(session: Session, navigation?: SessionNavigation): void {
  if (state.session?.id !== session.id) {
    threadLeft.emit();
    showDraftOf(session);
    rememberViewedThread(session.id);
  }
  // Read before the resets below, so that followPendingApproval can compare the old approval with
  // the new.
  const previousApproval = state.pendingApproval;
  state.videoReelmarkPendingContinuation = null;
  resetTurnRuntimeProjection();
  leaveWelcomeSurface();
  // Only the navigation that brought this session is ended; a newer one, or one that the caller
  // didn't pass, stays pending.
  if (navigation && state.pendingSessionNavigation === navigation) state.pendingSessionNavigation = null;

  const projection = sessionRuntimeProjectionStore.get(session.id);
  state.pendingUserMessage = null;
  state.session = sanitizeWorkbenchSession(session);
  state.activeSessionId = session.id;
  hydrateTaskTimeline(session);
  state.runtimeSummary = session.runtimeSummary;
  state.runtimeSteps = session.runtimeSteps ?? [];
  state.executionHistory = session.executionHistory;
  state.toolActionResults = session.toolActionResults ?? [];
  // Queue and approval come from the store alone, as null when it has heard nothing of the thread.
  state.submissionQueue = projection?.queue ?? null;
  state.pendingApproval = projection?.pendingApproval ?? null;
  followPendingApproval(previousApproval);
  // Work that was cut off while the user was elsewhere would look like work under way.
  pendingSubmissions.deleteByMessageIds(new Set(session.messages.map(({ id }) => id)));
  syncViewingSessionOperation();
  if (threadMeta(session.id).unread) updateThreadMeta(session.id, { unread: false });
  setActiveView("workbench");
  sessionDetailCache.set(session.id, session);
}

/**
 * Clears the flags and the picker's query but leaves state.session, so the caller has to put the
 * next session in view.
 */
export function leaveWelcomeSurface(): void {
  state.welcomeThreadPending = false;
  state.welcomeProjectPickerPendingResponse = false;
  state.welcomeProjectPickerOpen = false;
  state.welcomeProjectPickerQuery = "";
}
