/*
 * Carries out renaming, deleting and removing at the host and then brings the page in line. Each
 * change waits for the host before it touches local state, then clears the target of its dialog,
 * refreshes the list and renders. If the host fails, a runtime error is set and the target stays,
 * which keeps the dialog open for another try. `forgetThread` is shared by both kinds of deletion.
 */
import { sameWorkspacePath } from "../../../../shared/paths.ts";
import { forgetEditsIn } from "../../../controls/kept-edits.ts";
import { setActiveView } from "../../chrome/views.ts";
import { el } from "../../elements.ts";
import { sessionDetailCache } from "../../guards.ts";
import { clearRuntimeError, setRuntimeError } from "../../notices.ts";
import { render } from "../../render.ts";
import { state } from "../../state.ts";
import { sessionProcessVizStore, sessionRuntimeProjectionStore } from "../../stores.ts";
import { refreshAfterChange, takeWorkbench } from "../../threads/bootstrap-refresh.ts";
import { forgetDraft } from "../../threads/drafts.ts";
import { enterWelcomeSurface } from "../../threads/new-thread.ts";
import { applySessionView } from "../../threads/session-view.ts";
import { hydrateTaskTimeline, sanitizeWorkbenchSession } from "../../threads/turn-state.ts";
import { forgetQueueEdits } from "../../turns/queue/queue-edit.ts";
import { removeThreadMeta, updateProjectMeta } from "../marks-store.ts";
import { t } from "../texts.ts";

/** The dialog stays open when the thread is gone or the host fails. */
export async function handleRenameThread(sessionId: string, title: string): Promise<void> {
  try {
    const session = await corvantaApi.renameSession({ sessionId, title });
    // No session means that the host doesn't know the thread. The `finally` block still renders,
    // and the target is kept.
    if (!session) return;
    // Only the viewed thread is held in full. For others the refreshed list is enough.
    if (session.id === state.session?.id) {
      state.session = sanitizeWorkbenchSession(session);
      hydrateTaskTimeline(session);
    }
    state.threadRenameTargetId = null;
    clearRuntimeError();
    await refreshAfterChange();
  } catch (error) {
    setRuntimeError("Failed to rename the selected thread", error);
  } finally {
    render();
  }
}

/** The view changes only when it showed the deleted thread. */
export async function handleDeleteThread(sessionId: string): Promise<void> {
  try {
    const { bootstrap, starterSession } = await corvantaApi.deleteSession({ sessionId });
    forgetThread(sessionId);
    takeWorkbench(bootstrap);
    // The host's answer may bring a starter session although another thread was deleted, so it is
    // shown only in place of the viewed one.
    if (state.session?.id === sessionId) {
      if (starterSession) applySessionView(starterSession);
      else {
        enterWelcomeSurface();
        setActiveView("workbench");
      }
    }
    // Cleared before the refresh: the thread is gone, whether or not the list can be read again.
    state.threadDeleteTargetId = null;
    clearRuntimeError();
    await refreshAfterChange();
  } catch (error) {
    setRuntimeError("Failed to delete the selected thread", error);
  }
  render();
  // The row from which the dialog was opened is gone, and the focus with it.
  if (document.activeElement !== document.body && document.activeElement?.checkVisibility()) return;
  // Without an active row, the focus goes to the button for a new thread.
  (el.sidebar.querySelector<HTMLElement>(".thread-row.active .row-main") ?? el.sidebarNewThreadButton).focus();
}

/**
 * Deletes the threads and the memories of a project and hides it, until the user opens its folder again. While it still
 * has threads, it stays in the list with them, and the dialog stays open.
 */
export async function handleRemoveProject(path: string): Promise<void> {
  try {
    const threadIds = projectThreads(path).map(({ id }) => id);
    // The host answers with the ids that it really deleted. If it deletes two of three, those two
    // are forgotten, the error is set and the third stays for the next press.
    const deleted = await corvantaApi.deleteSessions(threadIds);
    for (const id of deleted) forgetThread(id);
    // A project without threads passes as well, 0 being equal to 0. Its memory goes before the
    // mark is set, so if that fails the project isn't hidden.
    if (deleted.length === threadIds.length) {
      await corvantaApi.forgetWorkspaceMemory(path);
      updateProjectMeta(path, { removed: true, pinned: false });
      state.projectRemoveTargetPath = null;
      clearRuntimeError();
    } else {
      setRuntimeError("Failed to remove the project", t("project.threadsKept"));
    }
    // False when the viewed thread is among the deleted ones.
    await refreshAfterChange(!deleted.includes(state.session?.id ?? ""));
  } catch (error) {
    setRuntimeError("Failed to remove the project", error);
  }
  render();
}

/**
 * Paths are compared as folders, so `/projects/project/` counts for `/projects/project`. Before
 * the first bootstrap the list is empty.
 */
export const projectThreads = (path: string) =>
  state.bootstrap?.recentSessions.filter(({ workspacePath }) => sameWorkspacePath(workspacePath, path)) ?? [];

/**
 * Clears what the page keeps under the id of a thread: caches, stores, marks, edits and the draft.
 * Whatever else is stored by thread id has to be dropped here too, or it outlives the thread.
 */
function forgetThread(sessionId: string): void {
  sessionDetailCache.delete(sessionId);
  sessionRuntimeProjectionStore.delete(sessionId);
  sessionProcessVizStore.clearSession(sessionId);
  removeThreadMeta(sessionId);
  forgetEditsIn(sessionId);
  forgetQueueEdits(sessionId);
  forgetDraft(sessionId);
}
