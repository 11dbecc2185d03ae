import { generations } from "../../guards.ts";
import { renderPlace } from "../../render.ts";
import { state } from "../../state.ts";
import { openThreadToType } from "../../threads/open-thread.ts";

const delay = 180;

let pendingSidebarThreadOpen: { sessionId: string; timer: ReturnType<typeof setTimeout> } | undefined;

/** Opens a thread a moment later, so that a double click can still rename it instead, unless the user goes elsewhere. */
export function openThreadSoon(sessionId: string): void {
  cancelThreadOpening();
  const { mediaContinuationNavigationRevision: place } = generations;
  const timer = setTimeout(() => {
    if (generations.mediaContinuationNavigationRevision === place) return openThreadNow(sessionId);
    cancelThreadOpening();
    renderPlace("sidebar");
  }, delay);
  pendingSidebarThreadOpen = { sessionId, timer };
  renderPlace("sidebar");
}

export function openThreadNow(sessionId: string): void {
  cancelThreadOpening();
  void openThreadToType(sessionId);
}

/** The caller draws. */
export function cancelThreadOpening(): void {
  clearTimeout(pendingSidebarThreadOpen?.timer);
  pendingSidebarThreadOpen = undefined;
}

/** The thread whose row is marked: the one that was clicked, also before it has opened. */
export const markedThreadId = (): string | null =>
  pendingSidebarThreadOpen?.sessionId ?? state.pendingSessionNavigation?.sessionId ?? state.activeSessionId;
