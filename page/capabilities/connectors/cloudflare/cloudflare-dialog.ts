/*
 * Draws the Cloudflare dialog and its disconnect confirmation from the tab's state. With a
 * connector snapshot the phase picks the body from a table; without one the body is built from the
 * configuration. The templates keep no state: a click calls an operation on the connection or
 * changes the tab, and the tab then draws the dialog again. While an operation runs, the busy flag
 * disables the buttons that would start another.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import { type CloudflareConnectorSnapshot, REVOKE_UNCONFIRMED } from "../../../../shared/publishing/cloudflare.ts";
import { icon } from "../../../controls/icon.ts";
import { actionButton, connectionRow, dialogHead, disconnectConfirmation, noticeLine } from "../dialog-parts.ts";
import type { ConnectorsTab } from "../tab-state.ts";
import { t as common } from "../texts.ts";
import {
  cancelCloudflare,
  checkCloudflare,
  connectCloudflare,
  disconnectCloudflare,
  selectCloudflareAccount,
} from "./cloudflare-connection.ts";
import { t } from "./texts.ts";

export function renderCloudflareModal(tab: ConnectorsTab): TemplateResult {
  const { cloudflareConnector: snapshot, message } = tab.state;
  // Without a snapshot, nothing leaves the phase attribute out altogether.
  return html`${dialogHead("cloudflare", "Cloudflare")}
    <section data-cloudflare-phase=${snapshot?.phase ?? nothing}>${snapshot ? bodies[snapshot.phase](tab, snapshot) : configurationBody(tab)}</section>
    ${noticeLine(message, "alert")}`;
}

export function renderCloudflareDisconnect(tab: ConnectorsTab): TemplateResult {
  return disconnectConfirmation({
    service: "cloudflare",
    title: common("confirmTitle"),
    question: t("disconnectQuestion"),
    consequence: t("disconnectConsequence"),
    failure: tab.state.message,
    busy: tab.state.busy,
    cancel: tab.closeModal,
    // The dialog isn't closed here: the operation names the next modal itself once it has
    // succeeded.
    confirm: () => disconnectCloudflare(tab),
  });
}

function configurationBody(tab: ConnectorsTab): TemplateResult {
  const { cloudflare: config } = tab.state;
  // An authorized configuration labelled "Personal" gives "Connected: Personal", one without a
  // label just "Connected". No configuration at all gives "Status unavailable".
  const status = [t(`status.${config?.authStatus ?? "none"}`), config?.accountLabel].filter(Boolean).join(": ");
  return html`${noticeLine(status, config?.authStatus === "authorized" ? "done" : "info")}
    <p>${t("configText")}</p>
    <div class="actions">
      ${checkButton(tab, t("check"))} ${openButton(tab, "pages", t("openWorkbench"))} ${connectButton(tab, t("connect"))}
    </div>`;
}

type Body = (tab: ConnectorsTab, snapshot: CloudflareConnectorSnapshot) => TemplateResult;

/**
 * The Record type demands a body for each phase, so a new phase doesn't compile until it is drawn
 * here.
 */
const bodies: Record<CloudflareConnectorSnapshot["phase"], Body> = {
  // The snapshot's message is a code, not a text for the user. The one known code is translated;
  // for others the notice stays empty.
  disconnected: (tab, { message }) =>
    html`<p class="centered">${t("purpose")}</p>
      ${noticeLine(message === REVOKE_UNCONFIRMED ? t("revokeUnconfirmed") : "")}
      <div class="actions centered">${connectButton(tab, t("connectCloudflare"))}</div>
      <small class="centered">${t("clientNote")}</small>`,

  // Cancel stays enabled although the tab is busy. That works because cancelling doesn't go
  // through run, which would refuse it.
  authorizing: (tab) =>
    html`${noticeLine(t("authorizeInBrowser"))}
      <div class="actions centered">
        ${actionButton("connect-cloudflare", t("authorizing"), () => {}, { kind: "primary", disabled: true, busy: true })}
        ${actionButton("cancel-cloudflare", common("cancel"), () => cancelCloudflare(tab))}
      </div>
      <small class="centered">${t("clientNoteWhile")}</small>`,

  "select-account": (tab, { accounts }) =>
    html`<p class="centered">${t("chooseAccount")}</p>
      <div class="prompt-list">
        ${accounts.map(
          ({ id, name }) =>
            html`<button
              type="button"
              class="prompt-button"
              data-cloudflare-account-option=${id}
              ?disabled=${tab.state.busy}
              @click=${() => selectCloudflareAccount(tab, id)}
            >
              <span>${name}</span>${icon("chevron-right")}
            </button>`,
        )}
      </div>`,

  error: (tab) =>
    html`${noticeLine(t("failed"), "alert")}<div class="actions centered">${connectButton(tab, t("retry"))}</div>`,

  connected(tab, { account, capabilities }) {
    // One capability without permission is enough to offer a new authorization, which runs the
    // same connect operation as the first one.
    const lacksPermission = Object.values(capabilities).some(({ state }) => state === "needs-permission");
    const askFirst = () => tab.change({ modal: "disconnect:cloudflare" });
    // The capability's name and its state both serve as text keys, so a new value of either needs
    // an entry in the texts.
    const row = (name: keyof typeof capabilities) => {
      const { state } = capabilities[name];
      return connectionRow(t(name), t(state), state === "available" ? openButton(tab, name, t("open")) : nothing);
    };
    return html`${noticeLine(`${common("connected")}: ${account?.name ?? ""}`, "done")}
      <div>${row("pages")}${row("r2")}${row("workersAi")}</div>
      <small>${t("checkedApart")} ${t("costs")}</small>
      <div class="actions">
        ${actionButton("disconnect-cloudflare", t("disconnect"), askFirst, { disabled: tab.state.busy })}
        ${checkButton(tab, t("refresh"))} ${lacksPermission ? connectButton(tab, t("reauthorize")) : nothing}
      </div>`;
  },
};

const connectButton = (tab: ConnectorsTab, label: string) =>
  actionButton("connect-cloudflare", label, () => connectCloudflare(tab), {
    kind: "primary",
    disabled: tab.state.busy,
  });

const checkButton = (tab: ConnectorsTab, label: string) =>
  actionButton("check-cloudflare", label, () => checkCloudflare(tab), { disabled: tab.state.busy });

/**
 * Workers AI leads to the meeting, while "pages" and "r2" share one callback that isn't told which
 * of them was pressed.
 */
function openButton(
  { options, closeModal }: ConnectorsTab,
  capability: "pages" | "r2" | "workersAi",
  label: string,
): TemplateResult {
  const isMeeting = capability === "workersAi";
  return actionButton(isMeeting ? "open-meeting" : "open-cloudflare", label, () => {
    // Closing comes first, so the dialog is gone and pending answers are outdated before the host
    // moves elsewhere.
    closeModal();
    // A host may leave out the meeting callback; the press then just closes the dialog.
    if (isMeeting) options.onOpenMeeting?.();
    else options.onOpenCloudflare();
  });
}
