/*
 * Builds the repository view as a lit-html template from `state` and has the host read the
 * repository again on demand. The head is drawn in every case, while the figures and panels need a
 * workspace context. The refresh button in the head calls `refreshRepository`, which returns no
 * data: it reloads the bootstrap data into shared state and then renders, so new figures reach the
 * template through `state`.
 */
import { html } from "lit-html";
import { displayNameForPath } from "../../../shared/paths.ts";
import type { WorkspaceContext } from "../../../shared/workspace/workspace-context.ts";
import { translated } from "../../texts/fixed-texts.ts";
import { clearRuntimeError, setRuntimeError } from "../notices.ts";
import { render } from "../render.ts";
import { draftWorkspacePath, isViewedSession, shownWorkspaceContext } from "../selectors.ts";
import { state } from "../state.ts";
import { refreshBootstrap } from "../threads/bootstrap-refresh.ts";
import { handleOpenWorkspace } from "../threads/workspaces.ts";
import { renderExecutionAudit } from "./audit.ts";
import { renderCommitHelper } from "./commit-helper.ts";
import { renderWorkspaceFiles } from "./files/workspace-files.ts";
import { renderWorkspaceMemory } from "./memory-lists.ts";
import { renderActivity, renderPlan, renderSuggestedCommands } from "./outline.ts";
import { viewHead } from "./parts.ts";
import { t } from "./texts.ts";

export function renderRepositoryView() {
  const context = shownWorkspaceContext();
  // The host's records are still about the folder of the last thread.
  if (!context) return html`<div class="inspector">${renderWorkspaceContext(context)}</div>`;
  // `||` rather than `??`, so that an empty phase also reads as "Draft".
  const phase = translated(state.runtimeSummary?.currentPhase || "Draft");
  return html`<div class="inspector">
    ${renderWorkspaceContext(context)}
    <dl class="inspector-figures">
      ${figure(t("totalFiles"), context.fileCount, t("liveSnapshot"), t("totalFilesHint"))}
      ${figure(t("changeFocus"), context.git.changedFiles.length, t("diffAware"), t("changeFocusHint"))}
      ${figure(t("executionHealth"), phase, t("plannerLinked"), t("executionHealthHint"))}
    </dl>
    <div>${renderCommitHelper()}${renderWorkspaceFiles()}${renderExecutionAudit()}</div>
    <div>${renderSuggestedCommands()}${renderWorkspaceMemory()}${renderPlan()}${renderActivity()}</div>
  </div>`;
}

/**
 * Calls the host first and the bootstrap refresh second, so that the reloaded data can include
 * what the host has just read. A failure of either step ends in the same notice. Without an active
 * session it returns before any call or render.
 */
export async function refreshRepository(): Promise<void> {
  // Kept from before the first await: the user may move to another thread meanwhile, and the later
  // checks compare this id with the thread then viewed.
  const sessionId = state.activeSessionId;
  if (sessionId === null) return;
  try {
    await corvantaApi.refreshRepository(sessionId);
    // Removes only a notice with this same lead, which is why the catch below reports with the
    // same text. Notices of other failed attempts stay.
    clearRuntimeError(t("refreshFailed"));
    if (isViewedSession(sessionId)) await refreshBootstrap(true);
  } catch (error) {
    // A failure that arrives after the user has left the thread is not shown over the next one.
    if (isViewedSession(sessionId)) setRuntimeError(t("refreshFailed"), error);
  }
  // Runs after success and failure alike, because `setRuntimeError` and `clearRuntimeError` change
  // only the state.
  render();
}

function renderWorkspaceContext(context: WorkspaceContext | null) {
  return viewHead({
    ...describeRepository(context),
    icon: context?.git.available ? "git-branch" : "folder",
    eyebrow: t("repositories"),
    chip: t("workspaceRoute"),
    actions: html`<button
        type="button"
        class="icon-button"
        aria-label=${t("refresh")}
        data-tooltip=${t("refresh")}
        ?disabled=${state.activeSessionId === null}
        @click=${refreshRepository}
      >
        <i class="ti ti-refresh" aria-hidden="true"></i>
      </button>
      <button type="button" class="button quiet" @click=${() => handleOpenWorkspace()}>${t("switchWorkspace")}</button>`,
  });
}

/**
 * The order of the cases matters: a missing context with a known draft folder shows that folder's
 * name, and only without a folder does the text ask for one. Past both returns `context` is not
 * null.
 */
function describeRepository(context: WorkspaceContext | null): { title: string; summary: string } {
  const folder = displayNameForPath(draftWorkspacePath());
  if (!context && folder) return { title: folder, summary: t("shownWithFirstPrompt") };
  if (!context) return { title: t("noRepository"), summary: t("selectWorkspace") };
  const { fileCount: files, directoryCount: directories, git } = context;
  // Availability is tested before `dirty`, so a folder without git reads "notARepository" whatever
  // `dirty` holds.
  const standing = t(!git.available ? "notARepository" : git.dirty ? "dirty" : "clean");
  return {
    title: git.available ? git.branch : t("workspaceSnapshot"),
    summary: t("counts", { files, directories, standing }),
  };
}

const figure = (label: string, value: string | number, caption: string, hint: string) =>
  html`<div data-tooltip=${hint}>
    <dt>${label}</dt>
    <dd><strong>${value}</strong><small>${caption}</small></dd>
  </div>`;
