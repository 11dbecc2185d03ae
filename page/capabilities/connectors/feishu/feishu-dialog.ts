/*
 * Draws Feishu's card status, its connection dialog and the question asked before a source is
 * disconnected. The drawing functions keep no state of their own: they read the tab's state, get
 * the phase and the confirmed account from feishu-connection.ts, and turn these into texts and
 * buttons. Presses go back through connectFeishu, disconnectFeishuSource or the tab's own methods,
 * and the state they leave is what the next drawing shows.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import {
  connectionFor,
  type FeishuSource,
  isReadOnly,
  lacksPermission,
} from "../../../../shared/agenda/source-connection.ts";
import {
  actionButton,
  connectionRow,
  dialogHead,
  disconnectConfirmation,
  exampleList,
  noticeLine,
  permissionsSection,
} from "../dialog-parts.ts";
import type { ConnectorsTab, TabState } from "../tab-state.ts";
import { t as common } from "../texts.ts";
import {
  confirmedFeishuConnection,
  connectFeishu,
  disconnectFeishuSource,
  type FeishuPhase,
  feishuPhase,
} from "./feishu-connection.ts";
import { t } from "./texts.ts";

const feishuExamples = () => [t("example.summarize"), t("example.find"), t("example.create")];

/** For the connector's card. */
export function feishuStatus(state: TabState): [string, "positive" | "warning" | "neutral"] {
  if (!state.hasFeishuClient) return [t("needsClient"), "neutral"];
  if (feishuPhase(state) === "offline") return [t("source.offline"), "warning"];
  // Asks for the connection and not the phase, since a failed or withheld attempt hides
  // "connected" in the phase while the existing connection still holds.
  const isConnected = confirmedFeishuConnection(state.connections) !== undefined;
  return isConnected ? [common("connected"), "positive"] : [common("notConnected"), "neutral"];
}

export function renderFeishuModal(tab: ConnectorsTab): TemplateResult {
  const { state, options, closeModal } = tab;
  if (!state.hasFeishuClient)
    return html`${dialogHead("feishu", common("feishu"), t("purpose"))}${noticeLine(t("noClient"))}`;
  const account = confirmedFeishuConnection(state.connections);
  const phase = feishuPhase(state);
  const useDocuments = (prompt?: string) => {
    // The dialog closes first, and where the tab was given no onUseFeishuDocs that is all that
    // happens.
    closeModal();
    options.onUseFeishuDocs?.(prompt);
  };
  const openAgenda = () => {
    closeModal();
    options.onOpenAgenda();
  };
  const documentsButton = actionButton("use-feishu-docs", common("useInConversation"), useDocuments, {
    kind: "small",
    disabled: state.busy,
  });
  // With a confirmed account the main button is disabled, and a refusal of one further permission
  // leaves its label at "Connected" instead of "Reconnect". The status line still tells of the
  // refusal. An empty account label falls back to the general word for a Feishu account.
  return html`${dialogHead("feishu", account ? common("feishu") : t("connectTitle"), t("purpose"))}
    <div class="actions centered" data-feishu-phase=${phase}>
      ${actionButton(
        "connect-feishu",
        t(`button.${account && phase === "withheld" ? "connected" : phase}`),
        () => connectFeishu(tab),
        {
          kind: "primary",
          glyph: phase === "connected" ? "check" : "link",
          busy: phase === "connecting",
          disabled: state.busy || account !== undefined,
        },
      )}
    </div>
    ${statusLine(phase, account?.accountLabel || t("account"))}
    ${exampleList(
      feishuExamples().map((label) => ({ label, choose: () => useDocuments(label) })),
      state.busy,
    )}
    ${permissionsSection(t("permissions"), [
      sourceRow(tab, "feishu_calendar"),
      sourceRow(tab, "feishu_task"),
      connectionRow(t("documents"), t("whenNeeded"), documentsButton),
    ])}
    ${account ? html`<div class="actions">${actionButton("open-agenda", t("openAgenda"), openAgenda)}</div>` : nothing}`;
}

function statusLine(phase: FeishuPhase, account: string): TemplateResult {
  // There is no "status.idle" text, so the idle phase must not reach the lookup. Only
  // "status.connected" has a place for the account.
  const text = phase === "idle" ? "" : t(`status.${phase}`, { account });
  return noticeLine(text, phase === "failed" ? "alert" : phase === "connected" ? "done" : "info");
}

function sourceRow(tab: ConnectorsTab, source: FeishuSource): TemplateResult {
  const { state, change } = tab;
  const connection = connectionFor(state.connections, source);
  // Tested before the state, so a source that lacks a permission offers "Allow" even when it is
  // connected, and no disconnect button.
  if (connection && lacksPermission(connection)) {
    const authorize = () => connectFeishu(tab, source);
    return connectionRow(
      t(source),
      t(isReadOnly(connection) ? "source.readOnly" : "source.notPermitted"),
      actionButton("authorize-feishu", t("authorize"), authorize, { kind: "small", disabled: state.busy }),
    );
  }
  const askFirst = () => change({ modal: `disconnect:${source}` });
  // The state is part of the text key: "refreshing" looks up "source.refreshing" and gets no
  // button, while a missing record reads as not connected.
  return connectionRow(
    t(source),
    connection ? t(`source.${connection.state}`, { source: t(source) }) : common("notConnected"),
    connection?.state === "connected" || connection?.state === "offline"
      ? actionButton("disconnect-feishu", common("disconnect"), askFirst, { kind: "small", disabled: state.busy })
      : nothing,
  );
}

export function renderDisconnectModal(tab: ConnectorsTab, source: FeishuSource): TemplateResult {
  return disconnectConfirmation({
    service: "feishu",
    title: common("confirmTitle"),
    question: t("disconnectQuestion"),
    consequence: t("disconnectConsequence"),
    failure: tab.state.message,
    busy: tab.state.busy,
    cancel: tab.closeModal,
    // On success the operation sets modal back to "feishu", so confirming leads to the main
    // dialog, whereas cancel just closes.
    confirm: () => disconnectFeishuSource(tab, source),
  });
}
