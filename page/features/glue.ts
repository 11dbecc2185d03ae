import type { ApprovalRequest } from "../../shared/approvals/approval-request.ts";
import { openApprovalView } from "../approvals/glue.ts";
import { useCapabilityHubSkill } from "../capabilities/catalog/hand-off.ts";
import { feishuAccountPreflight, preflightServices } from "../capabilities/preflights/glue.ts";
import { setComposerText } from "../composer/editing/composer-text.ts";
import { handleFeedInteraction } from "../conversation/frame/feed-clicks.ts";
import { hidePluginPanels, offerPanels } from "../shell/chrome/panels/plugin-panels.ts";
import { setSecondarySurface } from "../shell/chrome/surfaces.ts";
import { setActiveView } from "../shell/chrome/views.ts";
import { el } from "../shell/elements.ts";
import { clearRuntimeError, errorReason, setRuntimeError, showToast } from "../shell/notices.ts";
import { joinRender, render, renderPlace } from "../shell/render.ts";
import { activeWorkspacePath, isViewedSession } from "../shell/selectors.ts";
import { approvalDecided, placeLeft, pluginPanelsHidden } from "../shell/signals.ts";
import { state } from "../shell/state.ts";
import { sessionRuntimeProjectionStore } from "../shell/stores.ts";
import { revealFolder } from "../shell/system.ts";
import { refreshBootstrap } from "../shell/threads/bootstrap-refresh.ts";
import { applyResponse } from "../shell/threads/responses.ts";
import { applySessionView } from "../shell/threads/session-view.ts";
import { translated } from "../texts/fixed-texts.ts";
import type { Panel, PanelServices } from "./panel.ts";
import { panels } from "./panels.ts";

interface MountedPanel {
  root: HTMLElement;
  panel: Panel;
}

const openFailure = "Failed to open the panel";

const mounted = new Map<string, Promise<MountedPanel>>();
let shown: MountedPanel | null = null;
/** The panel that was asked for last, until the person goes elsewhere. */
let wanted: string | null = null;

export function startPanels(list = panels): void {
  offerPanels(Object.keys(list), (pluginId) => open(pluginId, list));
  joinRender("featurePanel", () => shown?.panel.render());
  placeLeft.on(() => hidePluginPanels());
  pluginPanelsHidden.on((keptOpen) => {
    wanted = null;
    if (shown?.root === keptOpen) return;
    shown?.panel.hide?.();
    shown = null;
  });
}

async function open(pluginId: string, list: typeof panels): Promise<void> {
  // A panel steps aside for its approvals, which stand in this view.
  setActiveView("workbench");
  setSecondarySurface("skills");
  wanted = pluginId;
  if (!mounted.has(pluginId)) mounted.set(pluginId, mount(pluginId, list));
  try {
    const opened = await mounted.get(pluginId)!;
    if (wanted !== pluginId) return;
    hidePluginPanels(opened.root);
    opened.root.classList.remove("hidden");
    opened.root.ariaHidden = "false";
    el.skillsSurface.classList.add(`${nameOf(pluginId)}-workbench-open`);
    shown = opened;
    opened.panel.show?.();
  } catch (error) {
    // The next opening tries again.
    mounted.delete(pluginId);
    setRuntimeError(openFailure, error);
    // The notice lies under the surface.
    showToast(`${translated(openFailure)}: ${errorReason(error)}`, "danger");
  }
  render();
}

async function mount(pluginId: string, list: typeof panels): Promise<MountedPanel> {
  const module = await list[pluginId]!();
  const root = document.createElement("section");
  root.id = `${nameOf(pluginId)}-plugin-panel`;
  root.className = "plugin-panel hidden";
  el.skillsSurface.append(root);
  try {
    return { root, panel: module.mount(root, panelServices()) };
  } catch (error) {
    root.remove();
    throw error;
  }
}

const nameOf = (pluginId: string) => pluginId.replace(/^plugin-/, "");

const panelServices = (): PanelServices => ({
  api: corvantaApi,
  viewedSessionId: () => state.activeSessionId,
  ensureThread,
  applyResponse(response) {
    applyResponse(response);
    render();
  },
  approvals: { isPending, show: openApprovalView, decided: approvalDecided },
  preflights: preflightServices,
  requestFeishuAccount: (...request) => feishuAccountPreflight.request(...request),
  reportError(lead, error) {
    setRuntimeError(lead, error);
    renderPlace("errorNotice");
    return errorReason(error);
  },
  clearError() {
    clearRuntimeError();
    renderPlace("errorNotice");
  },
  reveal: revealFolder,
  followMarkdownClick(event) {
    if (handleFeedInteraction(event.target as Element)) event.preventDefault();
  },
  startWithSkill(skillId) {
    setComposerText("");
    useCapabilityHubSkill(skillId);
  },
  back() {
    hidePluginPanels();
    render();
  },
  close() {
    setSecondarySurface("none");
    render();
  },
});

async function ensureThread(): Promise<void> {
  if (state.activeSessionId !== null) return;
  const { session: welcome, composerAttachments, activeComposerExpert, bootstrap } = state;
  const draft = await corvantaApi.createSessionDraft(activeWorkspacePath() || bootstrap?.defaultWorkspacePath);
  if (state.session !== welcome) return;
  applySessionView(draft);
  // What the person had put together on the welcome surface stays with them.
  Object.assign(state, { composerAttachments, activeComposerExpert });
  await refreshBootstrap(true);
  render();
}

function isPending({ id, sessionId }: ApprovalRequest): boolean {
  const thread = isViewedSession(sessionId) ? state : sessionRuntimeProjectionStore.get(sessionId);
  return thread?.pendingApproval?.id === id || state.approvalResolution?.approvalId === id;
}
