// The window as the features see it.

import type { ModelPreference } from "../../../shared/account/model-preference.ts";
import type { ApprovalRequest } from "../../../shared/approvals/approval-request.ts";
import { createSignal } from "../../../shared/signal.ts";
import { openApprovalView } from "../../approvals/glue.ts";
import { handToComposer, useCapabilityHubSkill } from "../../capabilities/catalog/hand-off.ts";
import { feishuAccountPreflight, preflightServices } from "../../capabilities/preflights/glue.ts";
import { setComposerText } from "../../composer/editing/composer-text.ts";
import { neighbours } from "../../composer/neighbours.ts";
import { handleFeedInteraction } from "../../conversation/frame/feed-clicks.ts";
import { filmAddress, pictureAddress, thumbnailAddress } from "../../conversation/media/local-image.ts";
import { openSecondarySurface } from "../../shell/chrome/navigation.ts";
import { afterLeavingPanel, hidePluginPanels } from "../../shell/chrome/panels/plugin-panels.ts";
import { setSecondarySurface } from "../../shell/chrome/surfaces.ts";
import { el } from "../../shell/elements.ts";
import { clearRuntimeError, errorReason, setRuntimeError } from "../../shell/notices.ts";
import { render, renderPlace } from "../../shell/render.ts";
import { draftWorkspacePath, isViewedSession, projectedRecentSessions } from "../../shell/selectors.ts";
import { handleRenameThread } from "../../shell/sidebar/menus/thread-changes.ts";
import { approvalDecided, runtimeEventAccepted } from "../../shell/signals.ts";
import { state } from "../../shell/state.ts";
import { sessionRuntimeProjectionStore } from "../../shell/stores.ts";
import { revealFolder } from "../../shell/system.ts";
import { refreshBootstrap } from "../../shell/threads/bootstrap-refresh.ts";
import { handleOpenSession } from "../../shell/threads/open-thread.ts";
import { applyResponse } from "../../shell/threads/responses.ts";
import { applySessionView, leaveWelcomeSurface } from "../../shell/threads/session-view.ts";
import type { PageServices } from "../panel.ts";

const viewedSessionId = () => state.activeSessionId;
/**
 * || rather than ?? lets an empty draft path fall back to the default too. Before the bootstrap
 * has arrived the result is "".
 */
const workspacePath = () => draftWorkspacePath() || (state.bootstrap?.defaultWorkspacePath ?? "");
const account = () => state.account;

/**
 * Joined into one text so that it compares by value: a new account object with the same connection
 * is no change. Without an account the parts are empty, so losing the connection does count as
 * one.
 */
function accountIdentity(): string {
  const connection = state.account?.connection;
  return [connection?.siteId, connection?.keyHint, connection?.connectedAt].join("\n");
}

/**
 * Each watch notes the value found while this module loads, so listeners hear of later changes
 * only.
 */
const thread = watch(viewedSessionId);
const workspace = watch(workspacePath);
const connection = watch(account, accountIdentity);

/** Called by every render, so that no writer of the state can forget to tell the features. */
export function announceChanges(): void {
  // The order matters when several change in one render: account listeners are told first, then
  // workspace, then thread.
  for (const { check } of [connection, workspace, thread]) check();
}

/**
 * identify gives what is compared, read gives what listeners receive. They are compared with ===,
 * so an identify that builds a new object on each call would announce a change at every render.
 * The value is read when the signal fires, so it can be newer than the one that set it off.
 */
function watch<Value>(read: () => Value, identify: () => unknown = read) {
  const changed = createSignal<Value>();
  let last = identify();
  function check(): void {
    const current = identify();
    if (current === last) return;
    // Noted before anyone is told, so a render started by a listener doesn't announce the same
    // change again.
    last = current;
    // Listeners may change the state and render, which they can't do inside a render.
    queueMicrotask(() => changed.emit(read()));
  }
  return { changed, check };
}

/**
 * What a feature may do with the window; open and load are left for the caller to add. Methods
 * that change the state also render, because writing to the state draws nothing by itself.
 */
export const windowServices = (): Omit<PageServices, "open" | "load"> => ({
  api: corvantaApi,
  openSettings(section) {
    // Set before the surface opens, so that the first render already shows the wanted section.
    state.settingsSection = section;
    openSecondarySurface("settings");
    render();
  },
  viewedSessionId,
  workspacePath,
  account,
  recentThreads: () => projectedRecentSessions(),
  threadChanged: thread.changed,
  workspaceChanged: workspace.changed,
  accountChanged: connection.changed,
  runtimeEvent: runtimeEventAccepted,
  openThread: handleOpenSession,
  fillComposer: (text, skillId) => afterLeavingPanel(() => handToComposer(text, skillId)),
  pictureAddress,
  thumbnailAddress,
  filmAddress,
  ensureThread,
  renameThread: handleRenameThread,
  applyResponse(response) {
    // Calls the imported function, not this method: a method's name isn't in scope inside its own
    // body.
    applyResponse(response);
    render();
  },
  // Unlike applyResponse, this lets the response change which thread is viewed, so the welcome
  // surface is left first.
  applyResponseInItsThread(response) {
    leaveWelcomeSurface();
    applyResponse(response, { allowSessionChange: true });
    render();
  },
  approvals: { isPending, show: openApprovalView, decided: approvalDecided },
  preflights: preflightServices,
  // Called on the object at the time of use, which keeps its this; passing the bare method would
  // lose it.
  requestFeishuAccount: (...request) => feishuAccountPreflight.request(...request),
  // Redraws only the notice, not the whole window, and returns the reason so that the feature can
  // show it in its own place as well.
  reportError(lead, error) {
    setRuntimeError(lead, error);
    renderPlace("errorNotice");
    return errorReason(error);
  },
  clearError() {
    clearRuntimeError();
    renderPlace("errorNotice");
  },
  addWindowBarPlace: () =>
    el.windowBar.appendChild(Object.assign(document.createElement("div"), { className: "window-bar-place" })),
  reveal: revealFolder,
  followMarkdownClick(event) {
    // A click that the feed doesn't handle keeps the browser's default action.
    if (handleFeedInteraction(event.target as Element)) event.preventDefault();
  },
  startWithSkill: (skillId) =>
    afterLeavingPanel(() => {
      // Whatever the composer held is dropped, so the skill starts from an empty text.
      setComposerText("");
      useCapabilityHubSkill(skillId);
    }),
  back: () =>
    afterLeavingPanel(() => {
      hidePluginPanels();
      render();
    }),
  close: () =>
    afterLeavingPanel(() => {
      setSecondarySurface("none");
      render();
    }),
});

/**
 * Gives a feature a thread to work in when none is viewed: it creates a draft, stores the chosen
 * model with it and only then shows it. If a thread is already viewed, nothing happens.
 */
async function ensureThread(): Promise<void> {
  if (state.activeSessionId !== null) return;
  // Kept to recognise, after the waits below, whether the same session is still shown.
  const welcome = state.session;
  // The chosen model may have been withdrawn since; the composer then shows another.
  const preference = welcome?.modelPreference && neighbours.currentAccountModelPreference();
  const draft = await corvantaApi.createSessionDraft(workspacePath() || undefined);
  if (preference) await keepModel(draft.id, preference);
  // The user may have opened something else during the waits. The draft then isn't forced on them,
  // and the promise still resolves, so a caller that needs the thread's id has to read it afresh.
  if (state.session !== welcome) return;
  // Read before applySessionView changes the state. A value that is set moves to the draft's id;
  // an empty one stays as it is.
  const { threadStarterPosterSessionId } = state;
  applySessionView(draft);
  // What the user had put together on the welcome surface stays with them.
  state.threadStarterPosterSessionId = threadStarterPosterSessionId && draft.id;
  await refreshBootstrap(true);
  render();
}

/** The thread works without it, on the account's default. */
async function keepModel(sessionId: string, preference: ModelPreference): Promise<void> {
  try {
    await corvantaApi.setSessionModelPreference({ sessionId, preference });
  } catch (error) {
    // Logged rather than thrown, or a refused preference would keep ensureThread from showing the
    // draft.
    console.error("The new thread doesn't keep the chosen model:", error);
  }
}

/**
 * The viewed thread keeps its pending approval in the state itself, other threads in the
 * projection store. A thread found in neither gives undefined and so no match. An approval named
 * by approvalResolution counts as pending too, whichever thread it belongs to.
 */
function isPending({ id, sessionId }: ApprovalRequest): boolean {
  const thread = isViewedSession(sessionId) ? state : sessionRuntimeProjectionStore.get(sessionId);
  return thread?.pendingApproval?.id === id || state.approvalResolution?.approvalId === id;
}
