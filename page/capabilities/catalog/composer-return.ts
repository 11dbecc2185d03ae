// Whoever leaves the composer for the catalog comes back to the same place in the conversation.
import { el } from "../../shell/elements.ts";
import { state } from "../../shell/state.ts";

/**
 * Null when there is no place to go back to. The session's id is kept because a scroll position
 * means nothing in another conversation.
 */
let composerCapabilityReturn: { sessionId: string; scrollTop: number } | null = null;

export function rememberComposerPlace(): void {
  composerCapabilityReturn = state.session && { sessionId: state.session.id, scrollTop: el.conversationBody.scrollTop };
}

export function restoreComposerCapabilityReturn(): void {
  const point = composerCapabilityReturn;
  // The place serves once. Clearing it before the frame also lets the callback tell whether a
  // newer place has been remembered in the meantime.
  composerCapabilityReturn = null;
  if (!point) return;
  // Waits for the next frame, since an element that isn't laid out can't take a scroll position.
  // The session or the surface may change until then, so both are checked inside the callback.
  requestAnimationFrame(() => {
    const isStillThere = state.session?.id === point.sessionId && state.activeSecondarySurface === "none";
    if (!isStillThere || composerCapabilityReturn) return;
    el.conversationBody.scrollTop = point.scrollTop;
    // Without preventScroll the browser could scroll the composer into view and undo the position
    // just restored.
    el.composer.focus({ preventScroll: true });
  });
}
