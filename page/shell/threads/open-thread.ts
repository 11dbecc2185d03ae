import { sameWorkspacePath } from "../../../shared/paths.ts";
import { stepOutOfPanel } from "../chrome/panels/plugin-panels.ts";
import { setSecondarySurface } from "../chrome/surfaces.ts";
import { el } from "../elements.ts";
import { generations, sessionDetailCache, sessionOpenGuard } from "../guards.ts";
import { clearRuntimeError, setRuntimeError } from "../notices.ts";
import { render } from "../render.ts";
import { activeWorkspacePath } from "../selectors.ts";
import { threadLeft } from "../signals.ts";
import { state } from "../state.ts";
import { refreshAfterChange } from "./bootstrap-refresh.ts";
import { isWelcomeSession } from "./new-thread.ts";
import { applySessionView, leaveWelcomeSurface } from "./session-view.ts";

/**
 * Opens a thread: its title at once, then what the page remembers of it, then the host's record. Returns false when the
 * host has no such thread, when it failed, or when the user has gone elsewhere meanwhile.
 */
export async function handleOpenSession(sessionId: string): Promise<boolean> {
  const mayGo = stepOutOfPanel();
  if (mayGo !== true && !(await mayGo)) return false;
  generations.mediaContinuationNavigationRevision++;
  setSecondarySurface("none");
  state.activeComposerExpert = null;
  leaveWelcomeSurface();
  threadLeft.emit();
  const navigation = { sessionId };
  state.pendingSessionNavigation = navigation;
  const isLatest = sessionOpenGuard.begin();
  const workspacePath = activeWorkspacePath();
  const remembered = sessionDetailCache.get(sessionId);
  if (remembered) applySessionView(remembered, navigation);
  render();

  try {
    const session = await corvantaApi.getSession(sessionId);
    if (!isLatest() || !session) return false;
    applySessionView(session, navigation);
    clearRuntimeError();
    render();
    await refreshAfterChange(true, !sameWorkspacePath(session.workspacePath, workspacePath));
    return isLatest();
  } catch (error) {
    if (isLatest()) setRuntimeError("Failed to open the selected thread", error);
    return false;
  } finally {
    if (state.pendingSessionNavigation === navigation) state.pendingSessionNavigation = null;
    // A thread that could not be opened leaves the user where a new one starts.
    if (isLatest() && state.session && isWelcomeSession(state.session)) state.welcomeThreadPending = true;
    if (isLatest()) render();
  }
}

/** Opens a thread and hands the keyboard to its composer, unless the user has put the focus elsewhere meanwhile. */
export async function openThreadToType(sessionId: string): Promise<void> {
  const focused = document.activeElement;
  if (!(await handleOpenSession(sessionId))) return;
  if (document.activeElement !== focused && document.activeElement !== document.body) return;
  el.composer.focus();
  getSelection()?.modify("move", "forward", "documentboundary");
}
