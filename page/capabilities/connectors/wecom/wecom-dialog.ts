/*
 * Draws the WeCom connector's modal and its disconnect confirmation, and turns connection states
 * and error codes into text. Both modals read the snapshot and notice of the WecomConnection they
 * are given and hand its methods to the buttons, so no state is kept here. The disconnect button
 * of the first modal only switches the tab to the confirmation, which does the work and then leads
 * back. The text helpers and the pending buttons are exported because the connection panel uses
 * them in a layout of its own.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import type { WecomConnectionSnapshot } from "../../../../shared/wecom/connection.ts";
import { hasWecomUserMessage, wecomUserMessage } from "../../../../shared/wecom/user-messages.ts";
import { wecomText } from "../../../texts/wecom-texts.ts";
import {
  actionButton,
  connectionRow,
  dialogHead,
  disconnectConfirmation,
  exampleList,
  noticeLine,
  permissionsSection,
} from "../dialog-parts.ts";
import type { ConnectorsTab } from "../tab-state.ts";
import { t as common } from "../texts.ts";
import { t } from "./texts.ts";
import { isWecomPending, type WecomConnection } from "./wecom-connection.ts";

const wecomExamples = () =>
  (["today", "todo", "schedule", "find", "save", "send", "policy"] as const).map((name) => t(`example.${name}`));

export const wecomLabel = (state: WecomConnectionSnapshot["state"]): string => t(`state.${state}`);

export const wecomIdentity = ({ accountLabel, botLabel }: WecomConnectionSnapshot): string =>
  [accountLabel, botLabel].filter(Boolean).join(" · ");

export function wecomCodeText(code: string | null): string | null {
  if (code === "WECOM_AUTH_RUNTIME_PREP") return t("noClient");
  // A null code stays null, so that callers can put their own text after `??`. A code without a
  // message of its own gets the one for WECOM_AUTH_FAILED.
  return code && wecomText(wecomUserMessage(hasWecomUserMessage(code) ? code : "WECOM_AUTH_FAILED"));
}

export function renderWecomModal(
  { options, change, closeModal }: ConnectorsTab,
  wecom: WecomConnection,
): TemplateResult {
  const { state, accountLabel } = wecom.snapshot;
  const isConnected = state === "connected";
  const isPending = isWecomPending(wecom.snapshot);
  const use = (prompt?: string) => {
    closeModal();
    options.onUseWecomDocs?.(prompt);
  };
  const connectLabel = isConnected || isPending ? wecomLabel(state) : t(state === "failed" ? "retry" : "connect");
  const disconnectButton = actionButton(
    "disconnect-wecom",
    common("disconnect"),
    () => change({ modal: "disconnect:wecom" }),
    { kind: "small" },
  );
  return html`${dialogHead("wecom", isConnected ? common("wecom") : t("connect"), t("purpose"))}
    <div class="actions centered" data-wecom-phase=${state}>
      ${actionButton("connect-wecom", connectLabel, wecom.connect, {
        kind: "primary",
        glyph: isConnected ? "check" : "link",
        busy: isPending,
        disabled: isConnected || isPending || wecom.isDisconnecting || !options.api.connectWecom,
      })}
      ${isPending ? pendingButtons(wecom, t("openPage")) : nothing}
    </div>
    ${statusLine(wecom)} ${exampleList(wecomExamples().map((label) => ({ label, choose: () => use(label) })))}
    ${permissionsSection(t("permissions"), isConnected ? connectionRow(t("account"), accountLabel ?? "", disconnectButton) : nothing)}
    <div class="actions">${actionButton("use-wecom-docs", common("useInConversation"), use)}</div>`;
}

/**
 * Cancel is the connection's disconnect, which also ends a pending attempt. It stays usable while
 * the authorization page is opening; only a running disconnect blocks it.
 */
export function pendingButtons(wecom: WecomConnection, openLabel: string): TemplateResult {
  const { snapshot, isOpening, isDisconnecting } = wecom;
  const open = actionButton("open-wecom-authorization", openLabel, wecom.openAuthorization, {
    disabled: isOpening || isDisconnecting,
  });
  return html`${snapshot.canOpenAuthorization ? open : nothing}
  ${actionButton("cancel-wecom", t("cancel"), wecom.disconnect, { disabled: isDisconnecting })}`;
}

function statusLine({ notice, snapshot }: WecomConnection): TemplateResult {
  // The notice goes first because a failed action leaves the snapshot as it was: after a failed
  // disconnect the state can still be "connected", and the success line would hide the failure.
  if (notice) return noticeLine(t(notice), "alert");
  if (snapshot.state === "connected") return noticeLine(wecomIdentity(snapshot) || wecomLabel("connected"), "done");
  if (snapshot.state === "failed") return noticeLine(wecomCodeText(snapshot.errorCode) ?? t("failed"), "alert");
  return noticeLine(isWecomPending(snapshot) ? t("pending") : "");
}

export function renderWecomDisconnectModal({ state, change }: ConnectorsTab, wecom: WecomConnection): TemplateResult {
  const back = () => change({ modal: "wecom" });
  return disconnectConfirmation({
    service: "wecom",
    title: t("disconnectTitle"),
    consequence: t("disconnectConsequence"),
    failure: wecom.notice ? t(wecom.notice) : "",
    busy: wecom.isDisconnecting,
    cancel: back,
    async confirm() {
      // The modal is compared again after the wait, because the user may have closed it or gone
      // elsewhere; going back then would reopen the WeCom modal. After a failure it stays open and
      // shows the notice.
      if ((await wecom.disconnect()) && state.modal === "disconnect:wecom") back();
    },
  });
}
