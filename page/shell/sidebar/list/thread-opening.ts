import { el } from "../../elements.ts";
import { generations } from "../../guards.ts";
import { renderPlace } from "../../render.ts";
import { state } from "../../state.ts";
import { openThreadToType } from "../../threads/open-thread.ts";

const delay = 180;

let pendingSidebarThreadOpen:
  | { sessionId: string; timer: ReturnType<typeof setTimeout>; typing: AbortController }
  | undefined;

/**
 * Opens a thread a moment later, so that a double click can still rename it instead, unless the user goes elsewhere.
 * Whoever types has clicked only once, and writes to the thread that they have clicked. Whoever presses a button acts on
 * what is still shown, so a focus that the page itself moves opens nothing.
 */
export function openThreadSoon(sessionId: string): void {
  cancelThreadOpening();
  const { mediaContinuationNavigationRevision: place } = generations;
  const open = () => {
    if (generations.mediaContinuationNavigationRevision === place) return openThreadNow(sessionId);
    cancelThreadOpening();
    renderPlace("sidebar");
  };
  const openForTyping = (event: Event) => {
    const isWriting = event instanceof KeyboardEvent && event.key.length === 1 && !event.ctrlKey && !event.metaKey;
    if (isWriting || el.composer.contains(event.target as Node)) open();
  };
  const typing = new AbortController();
  const options = { capture: true, signal: typing.signal };
  for (const type of ["keydown", "pointerdown"]) document.addEventListener(type, openForTyping, options);
  pendingSidebarThreadOpen = { sessionId, timer: setTimeout(open, delay), typing };
  renderPlace("sidebar");
}

export function openThreadNow(sessionId: string): void {
  cancelThreadOpening();
  void openThreadToType(sessionId);
}

/** The caller draws. */
export function cancelThreadOpening(): void {
  clearTimeout(pendingSidebarThreadOpen?.timer);
  pendingSidebarThreadOpen?.typing.abort();
  pendingSidebarThreadOpen = undefined;
}

/** The thread whose row is marked: the one that was clicked, also before it has opened. */
export const markedThreadId = (): string | null =>
  pendingSidebarThreadOpen?.sessionId ?? state.pendingSessionNavigation?.sessionId ?? state.activeSessionId;
