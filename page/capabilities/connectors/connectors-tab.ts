/*
 * Mounts the connectors tab: a list and one modal dialog, both drawn from a single state object.
 * The list and the dialogs get the tab object and call its methods; each change is merged into the
 * state and drawn at once. A shared guard numbers the asynchronous work, so that an answer counts
 * only while nothing newer has begun and no dialog has been closed. WeCom runs on its own
 * connection and merely asks for a redraw.
 */
import { render as draw, nothing } from "lit-html";
import { createModal, showModalWhile } from "../../controls/floating/modal.ts";
import { createLatestOnlyGuard } from "../../controls/latest-only.ts";
import { closeButton } from "../../controls/panels/panel-head.ts";
import { readCloudflareState, refreshCloudflareModal } from "./cloudflare/cloudflare-connection.ts";
import { renderCloudflareDisconnect, renderCloudflareModal } from "./cloudflare/cloudflare-dialog.ts";
import { connectorCards } from "./connector-cards.ts";
import { DIALOG_TITLE_ID } from "./dialog-parts.ts";
import { renderDisconnectModal, renderFeishuModal } from "./feishu/feishu-dialog.ts";
import { mcpServerForm } from "./mcp/mcp-server-form.ts";
import {
  type ConnectorsOptions,
  type ConnectorsTab,
  createTabState,
  type OpenDialog,
  type TabState,
} from "./tab-state.ts";
import { t } from "./texts.ts";
import { createWecomConnection } from "./wecom/wecom-connection.ts";
import { renderWecomDisconnectModal, renderWecomModal } from "./wecom/wecom-dialog.ts";

export interface CapabilityConnectors {
  setVisible(visible: boolean): void;
  openModal(dialog: OpenDialog): void;
  /** Reads every connector's state anew. Never rejects. */
  refresh(): Promise<void>;
  destroy(): void;
}

/**
 * Resetting busy belongs to leaving a dialog: the work that set it has been outdated and will no
 * longer reset it.
 */
const noDialog = { modal: null, busy: false, feishuAttempt: "idle" } as const;

/** The outside services and the MCP servers. It keeps view state only, and draws what the host returns. */
export function mountCapabilityConnectors(root: HTMLElement, options: ConnectorsOptions): CapabilityConnectors {
  const { api } = options;
  const list = Object.assign(document.createElement("div"), { className: "panel-body" });
  const dialog = createModal("dialog connector-dialog", () => tab.closeModal());
  dialog.setAttribute("aria-labelledby", DIALOG_TITLE_ID);
  root.replaceChildren(list, dialog);

  const state = createTabState();
  const generation = createLatestOnlyGuard();
  // render reads variables declared further down, so the connection may call it only after
  // mounting has got past them.
  const wecom = createWecomConnection(api, render);
  let visible = false;
  let destroyed = false;

  const tab: ConnectorsTab = {
    state,
    options,
    begin: generation.begin,
    change(changes) {
      Object.assign(state, changes);
      render();
    },
    // Runs one operation at a time. A rejection becomes a general message, and the rest of the
    // state stays as it was.
    async run(operation) {
      if (state.busy) return;
      const isCurrent = generation.begin();
      tab.change({ busy: true, message: "" });
      const changes = await operation(isCurrent).catch(() => ({ message: t("actionFailed") }));
      // busy comes last, so no operation can leave the tab locked through its own changes.
      if (isCurrent()) tab.change({ ...changes, busy: false });
    },
    openModal(modal) {
      wecom.clearNotice();
      tab.change({ modal, message: "", feishuAttempt: "idle" });
      if (modal === "cloudflare") void refreshCloudflareModal(tab);
      if (modal === "wecom") void wecom.refresh();
    },
    closeModal() {
      // The host's work isn't stopped, only its answer ignored. For WeCom just the read is
      // dropped; a connect goes on behind the closed dialog.
      generation.invalidate();
      wecom.dropRead();
      tab.change({ ...noDialog, message: "" });
    },
    async refresh() {
      // Beginning a read while an operation is busy would outdate that operation, and busy would
      // then never be reset.
      if (!visible || state.busy) return;
      const isCurrent = generation.begin();
      // Failed reads are caught one by one in readAll. This catch is left for an API method that
      // throws instead of returning a promise.
      const changes = await readAll().catch(() => ({ message: t("notRefreshed") }));
      if (isCurrent()) tab.change(changes);
    },
  };

  /** What can't be read stays as it was. */
  async function readAll(): Promise<Partial<TabState>> {
    const read = (work: Promise<Partial<TabState>>) => work.catch(() => ({ message: t("someNotRefreshed") }));
    const parts = await Promise.all([
      read(readCloudflareState(api)),
      read(api.agendaGetConnections().then((connections) => ({ connections }))),
      read(api.hasFeishuClient().then((hasFeishuClient) => ({ hasFeishuClient }))),
      read(api.getMcpRegistry().then((registry) => ({ registry }))),
    ]);
    // The empty message comes first, so a good refresh clears an old notice, while any failed part
    // puts its own in place.
    return Object.assign({ message: "" }, ...parts);
  }

  // Functions, so that only the open dialog's template is built, from the state at that moment.
  const dialogs: Record<OpenDialog, () => unknown> = {
    cloudflare: () => renderCloudflareModal(tab),
    "disconnect:cloudflare": () => renderCloudflareDisconnect(tab),
    feishu: () => renderFeishuModal(tab),
    "disconnect:feishu_calendar": () => renderDisconnectModal(tab, "feishu_calendar"),
    "disconnect:feishu_task": () => renderDisconnectModal(tab, "feishu_task"),
    wecom: () => renderWecomModal(tab, wecom),
    "disconnect:wecom": () => renderWecomDisconnectModal(tab, wecom),
    "mcp-new": () => mcpServerForm(tab),
  };

  function render(): void {
    if (destroyed) return;
    // The list isn't drawn while an input method composes in the search box. The dialog below is
    // drawn even if the tab is hidden.
    if (visible && !state.composingSearch) draw(connectorCards(tab, wecom), list);
    draw(state.modal ? [dialogs[state.modal](), closeButton(t("close"))] : nothing, dialog);
    showModalWhile(dialog, state.modal !== null);
  }

  function setVisible(isVisible: boolean): void {
    // The hub repeats the value at every render of its own, such as after a change of language.
    render();
    if (destroyed || isVisible === visible) return;
    visible = isVisible;
    generation.invalidate();
    wecom.setActive(visible);
    // Clearing busy here also lets the refresh below through. On hiding, that refresh returns at
    // once because visible is already false.
    tab.change({ ...noDialog, composingSearch: false });
    void tab.refresh();
  }

  return {
    setVisible,
    openModal: tab.openModal,
    refresh: tab.refresh,
    destroy() {
      // Must come before destroyed is set, since setVisible does nothing afterwards and the open
      // dialog would not be closed.
      setVisible(false);
      destroyed = true;
      root.replaceChildren();
    },
  };
}
