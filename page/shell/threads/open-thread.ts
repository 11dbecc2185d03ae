import { sameWorkspacePath } from "../../../shared/paths.ts";
import type { RecentSessionSummary } from "../../../shared/session/recent-session.ts";
import type { Session } from "../../../shared/session/session.ts";
import { stepOutOfPanel } from "../chrome/panels/plugin-panels.ts";
import { setSecondarySurface } from "../chrome/surfaces.ts";
import { el } from "../elements.ts";
import { generations, sessionDetailCache, sessionOpenGuard } from "../guards.ts";
import { clearRuntimeError, setRuntimeError } from "../notices.ts";
import { render } from "../render.ts";
import { findSessionSummary, isViewedSession, viewedThreadArrival } from "../selectors.ts";
import { threadLeft } from "../signals.ts";
import type { SessionNavigation } from "../state/session-view.ts";
import { state } from "../state.ts";
import { refreshAfterChange } from "./bootstrap-refresh.ts";
import { noteUsedThread, takeDraftAlong } from "./drafts.ts";
import { createWelcomeSession, enterWelcomeSurface, isWelcomeSession } from "./new-thread.ts";
import { applySessionView, leaveWelcomeSurface } from "./session-view.ts";

/**
 * Opens a thread. From the call on, the thread is the viewed one and all that the user does is meant for it: first with
 * what the page knows of it, then with the host's record. Returns false when the host has no such thread, when it failed,
 * or when the user has gone elsewhere meanwhile.
 */
export async function handleOpenSession(sessionId: string): Promise<boolean> {
  const mayGo = stepOutOfPanel();
  if (mayGo !== true && !(await mayGo)) return false;
  generations.mediaContinuationNavigationRevision++;
  setSecondarySurface("none");
  const { session, pendingSessionNavigation: overtaken } = state;
  leaveWelcomeSurface();
  // Not later: what fails from now on, such as a prompt sent just before, is still to be told.
  clearRuntimeError();
  threadLeft.emit();
  const arrival = Promise.withResolvers<boolean>();
  const left = overtaken ? overtaken.left : session;
  const navigation: SessionNavigation = { sessionId, arrival: arrival.promise, left };
  state.pendingSessionNavigation = navigation;
  const isLatest = sessionOpenGuard.begin();
  // Once the thread is in view, only another navigation ends its opening.
  const isMeant = () => isLatest() || (state.pendingSessionNavigation === navigation && isViewedSession(sessionId));
  const summary = findSessionSummary(sessionId);
  // The list knows it before the thread's record is there, and better than a remembered one.
  if (summary && !summary.isUnused) noteUsedThread(sessionId);
  const remembered = sessionDetailCache.get(sessionId);
  if (remembered) applySessionView(remembered, navigation);
  else if (summary && !isViewedSession(sessionId)) showAwaitedThread(summary);
  render();

  try {
    const opened = await corvantaApi.getSession(sessionId);
    if (!isMeant() || !opened) return false;
    applySessionView(opened, navigation);
    arrival.resolve(true);
    render();
    await refreshAfterChange(true, !sameWorkspacePath(opened.workspacePath, left?.workspacePath ?? ""));
    return isLatest();
  } catch (error) {
    if (isMeant()) setRuntimeError("Failed to open the selected thread", error);
    return false;
  } finally {
    arrival.resolve(false);
    if (isMeant()) {
      if (state.pendingSessionNavigation === navigation) goBack(navigation);
      render();
    } else if (state.pendingSessionNavigation === navigation) {
      state.pendingSessionNavigation = null;
    }
  }
}

/** What the list tells of a thread stands for it until its record is there. */
function showAwaitedThread({ id, title, workspacePath, lifecycleState }: RecentSessionSummary): void {
  const awaited: Session = { ...createWelcomeSession(workspacePath), id, title, lifecycleState };
  applySessionView(awaited);
  // Remembered, it would show an empty thread at the next opening.
  sessionDetailCache.delete(id);
}

/** A thread that could not be opened leaves the user where they were, with all that they have put together. */
function goBack({ left }: SessionNavigation): void {
  const isAwaited = viewedThreadArrival() !== undefined;
  state.pendingSessionNavigation = null;
  if (!left) return;
  const showLeft = () =>
    isWelcomeSession(left) ? enterWelcomeSurface(state.welcomeProjectSelectionPath ?? "") : applySessionView(left);
  if (isAwaited) takeDraftAlong(showLeft);
  else if (isWelcomeSession(left)) showLeft();
}

/** Opens a thread and hands the keyboard to its composer, unless the user has put the focus elsewhere meanwhile. */
export async function openThreadToType(sessionId: string): Promise<void> {
  const focused = document.activeElement;
  const opening = handleOpenSession(sessionId);
  // Whoever types on right after the click writes to the thread that they have chosen.
  if (!isViewedSession(sessionId) && !(await opening)) return;
  if (document.activeElement !== focused && document.activeElement !== document.body) return;
  el.composer.focus();
  getSelection()?.modify("move", "forward", "documentboundary");
}
