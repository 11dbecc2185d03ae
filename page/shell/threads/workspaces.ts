import type { WorkspaceChoice } from "../../../bridge/channels/workspace.ts";
import { sameWorkspacePath } from "../../../shared/paths.ts";
import { t } from "../../texts/shell-texts.ts";
import { afterLeavingPanel } from "../chrome/panels/plugin-panels.ts";
import { setSecondarySurface } from "../chrome/surfaces.ts";
import { el } from "../elements.ts";
import { generations, sessionOpenGuard } from "../guards.ts";
import { isWorkbenchCovered } from "../modals.ts";
import { clearRuntimeError, setRuntimeError } from "../notices.ts";
import { render } from "../render.ts";
import { draftWorkspacePath } from "../selectors.ts";
import { updateProjectMeta } from "../sidebar/marks-store.ts";
import { state } from "../state.ts";
import { refreshAfterChange } from "./bootstrap-refresh.ts";
import { isNewChatShown } from "./drafts.ts";
import { openNewThreadModal } from "./new-thread.ts";
import { handleOpenSession } from "./open-thread.ts";

/** What is typed before the dialog stands is meant for it, and is pressed there again. */
async function pickFolder(): Promise<WorkspaceChoice> {
  const typed: string[] = [];
  function hold(event: KeyboardEvent): void {
    const { key, ctrlKey, metaKey, altKey } = event;
    if ((key.length > 1 && key !== "Enter") || ctrlKey || metaKey || altKey) return;
    event.preventDefault();
    event.stopImmediatePropagation();
    typed.push(key);
  }
  const dialogs = new MutationObserver(() => isWorkbenchCovered() && release());
  function release(): void {
    dialogs.disconnect();
    removeEventListener("keydown", hold, true);
    if (!isWorkbenchCovered()) return;
    for (const key of typed.splice(0)) dispatchEvent(new KeyboardEvent("keydown", { key, cancelable: true }));
  }
  addEventListener("keydown", hold, true);
  dialogs.observe(document.documentElement, { childList: true });
  try {
    return await corvantaApi.openWorkspacePicker({ register: false });
  } finally {
    release();
  }
}

/** Lets the user pick a folder: on the welcome surface for the new thread, elsewhere as the active project. */
export async function handleOpenWorkspace(): Promise<void> {
  generations.mediaContinuationNavigationRevision++;
  if (state.welcomeThreadPending && state.activeView === "workbench") return handleWelcomeProjectBrowse();
  sessionOpenGuard.invalidate();
  try {
    const choice = await pickFolder();
    if (choice.cancelled) return;
    clearRuntimeError();
    const { path } = choice.project;
    if (sameWorkspacePath(path, draftWorkspacePath())) returnToComposer();
    else openNewChatIn(path);
    void selectProject(path);
  } catch (error) {
    setRuntimeError(t("failedOpenWorkspace"), error);
    render();
  }
}

/** Goes on in a project with a new chat. */
export function handleSelectRecentProject(workspacePath: string): void {
  openNewChatIn(workspacePath);
  void selectProject(workspacePath);
}

/** From here on, all that the user does is meant for the folder: the host is asked only afterwards. */
function openNewChatIn(workspacePath: string): void {
  leaveWorkspaceFor(workspacePath);
  openNewThreadModal(workspacePath);
}

/** Makes the folder the host's active project. Its answer waits for git, which takes seconds in a large project. */
async function selectProject(workspacePath: string): Promise<void> {
  updateProjectMeta(workspacePath, { removed: false });
  const selection = corvantaApi.selectRecentProject(workspacePath);
  void refreshAfterChange().then(render);
  try {
    await selection;
    await refreshAfterChange();
  } catch (error) {
    setRuntimeError("Failed to switch workspace", error);
  }
  render();
}

export async function handleWelcomeProjectBrowse(): Promise<void> {
  state.welcomeProjectPickerOpen = false;
  try {
    const choice = await pickFolder();
    if (!choice.cancelled) handleWelcomeProjectSelection(choice.project.path);
  } catch (error) {
    setRuntimeError("Failed to select a project for the new session", error);
  }
  render();
}

/** Without a path the new thread works in no project. */
export function handleWelcomeProjectSelection(path: string | null): void {
  const chosen = path?.trim() ?? "";
  leaveWorkspaceFor(chosen);
  if (chosen) updateProjectMeta(chosen, { removed: false });
  state.welcomeProjectSelectionPath = chosen;
  state.welcomeProjectPickerOpen = false;
  state.welcomeProjectPickerQuery = "";
  returnToComposer();
}

/** Whatever the user types next is meant for the folder, even if the settings lay over the composer. */
function returnToComposer(): void {
  render();
  afterLeavingPanel(() => {
    setSecondarySurface("none");
    render();
    el.composer.focus();
  });
}

/** Creates a thread in a workspace and opens it. */
export async function handleCreateTask(workspacePath: string): Promise<void> {
  const { id } = await corvantaApi.createSessionDraft(workspacePath);
  await handleOpenSession(id);
}

/** Starts a thread in the folder that the user picks next; the host's active project stays. */
export function handleBrowseWorkspaceForNewThread(): Promise<void> {
  return startThreadIn(async () => {
    const choice = await pickFolder();
    return choice.cancelled ? null : choice.project.path;
  });
}

export const handleChooseWorkspace = (workspacePath: string): Promise<void> => startThreadIn(async () => workspacePath);

async function startThreadIn(chooseFolder: () => Promise<string | null>): Promise<void> {
  generations.mediaContinuationNavigationRevision++;
  sessionOpenGuard.invalidate();
  try {
    const workspacePath = await chooseFolder();
    if (workspacePath) await handleCreateTask(workspacePath);
  } catch (error) {
    setRuntimeError("Failed to create a new session from the selected workspace", error);
  }
  render();
}

/** The new chat goes along into the folder, but its expert was chosen for the one in which it was. */
function leaveWorkspaceFor(path: string): void {
  if (isNewChatShown() && !sameWorkspacePath(path, draftWorkspacePath())) state.activeComposerExpert = null;
}
