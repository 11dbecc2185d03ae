// How the outside sources are doing: their buttons in the head, and the notices under the view.
import { html, nothing, type TemplateResult } from "lit-html";
import type { AgendaSnapshot } from "../../../../shared/agenda/snapshot.ts";
import type { AgendaSourceConnection } from "../../../../shared/agenda/source-connection.ts";
import { type AgendaSourceHealth, UNSETTLED_STATES } from "../../../../shared/agenda/source-state.ts";
import { wecomUserMessage } from "../../../../shared/wecom/user-messages.ts";
import { icon } from "../../../controls/icon.ts";
import { defineTexts } from "../../../texts/texts.ts";
import { isWecomRecord } from "../model/controller.ts";
import { sourceLabel } from "../model/entries.ts";
import { aggregateConnections } from "../sheets/connections.ts";
import { iconButton } from "../sheets/sheet.ts";
import { listOf } from "../views/labels.ts";
import type { AgendaAction } from "./action-names.ts";

const t = defineTexts({
  connected: { "zh-CN": "已连接", "en-US": "Connected" },
  disconnected: { "zh-CN": "未连接", "en-US": "Not connected" },
  connectFeishu: { "zh-CN": "连接飞书", "en-US": "Feishu" },
  feishuConnected: { "zh-CN": "飞书已连接", "en-US": "Feishu is connected" },
  feishuDisconnected: { "zh-CN": "飞书未连接", "en-US": "Feishu isn't connected" },
  wecom: { "zh-CN": "企业微信", "en-US": "WeCom" },
  wecomConnected: { "zh-CN": "企业微信已连接", "en-US": "WeCom is connected" },
  manageWecom: { "zh-CN": "管理企业微信连接", "en-US": "Manage the WeCom connection" },
  refreshWecom: { "zh-CN": "刷新企业微信", "en-US": "Refresh WeCom" },
  staleSource: { "zh-CN": "{source}数据可能不是最新", "en-US": "{source}: may be out of date" },
  failedSource: { "zh-CN": "{source}同步失败", "en-US": "{source}: sync failed" },
  pending_push: { "zh-CN": "待推送", "en-US": "Changes to send" },
  conflict: { "zh-CN": "存在冲突", "en-US": "Conflicts" },
  remote_deleted: { "zh-CN": "远端已删除", "en-US": "Deleted in Feishu" },
  stale: { "zh-CN": "数据已过期", "en-US": "Out of date" },
  error: { "zh-CN": "同步出错", "en-US": "Sync error" },
  offline: { "zh-CN": "离线", "en-US": "Offline" },
  healthy: { "zh-CN": "本地事项可直接使用", "en-US": "Local items are ready to use" },
});

interface Status {
  label: string;
  name: string;
  detail: string;
  isConnected: boolean;
}

const statusButton = (action: AgendaAction, { label, name, detail, isConnected }: Status, disabled: boolean) =>
  html`<button type="button" class="button quiet small agenda-status" data-agenda-action=${action} aria-label=${label}
    ?data-connected=${isConnected} ?disabled=${disabled}><span class="agenda-dot"></span>${name}<small>${detail}</small></button>`;

export function renderFeishuStatus(connections: readonly AgendaSourceConnection[], disabled: boolean): TemplateResult {
  const accounts = listOf(aggregateConnections(connections).map((account) => account.accountLabel));
  const status = connections.some((one) => one.state === "connected" && !isWecomRecord(one))
    ? { label: t("feishuConnected"), name: t("connected"), detail: accounts, isConnected: true }
    : { label: t("feishuDisconnected"), name: t("connectFeishu"), detail: t("disconnected"), isConnected: false };
  return statusButton("source-status", status, disabled);
}

export function renderWecomConnectionStatus(
  connections: readonly AgendaSourceConnection[],
  disabled: boolean,
): unknown {
  const records = connections.filter(isWecomRecord);
  const isConnected = records.some(({ state }) => state === "connected");
  const label = t(isConnected ? "wecomConnected" : "manageWecom");
  const detail = records[0]?.accountLabel || t("disconnected");
  return [
    statusButton("wecom-manage", { label, name: t("wecom"), detail, isConnected }, disabled),
    records.length > 0 ? iconButton("wecom-refresh", "cloud-download", t("refreshWecom"), disabled) : nothing,
  ];
}

const isStale = ({ stale, syncState }: AgendaSourceHealth) => stale || syncState === "stale";

export function renderWecomHealth({ sourceHealth }: AgendaSnapshot): unknown {
  return sourceHealth
    .filter((health) => isWecomRecord(health) && (health.stale || health.error))
    .map(
      (health) => html`<p class="agenda-notice" role="status">${icon("alert-circle")}${wecomHealthLabel(health)}</p>`,
    );
}

function wecomHealthLabel(health: AgendaSourceHealth): string {
  const code = [health.error?.code, health.error?.messageKey].find((text) => text?.startsWith("WECOM_"));
  if (code) return wecomUserMessage(code);
  const source = sourceLabel(health.source === "wecom_todo" ? "wecom-todo" : "wecom-calendar");
  return t(health.connectionState === "offline" || isStale(health) ? "staleSource" : "failedSource", { source });
}

export function sourceHealthSummary(snapshot: AgendaSnapshot | null): string {
  const problems = snapshot?.sourceHealth.flatMap((health) => [
    ...UNSETTLED_STATES.filter((state) => state === health.syncState).map((state) => t(state)),
    ...(isStale(health) ? [t("stale")] : []),
    ...(health.syncState === "error" || health.connectionState === "error" ? [t("error")] : []),
    ...(health.connectionState === "offline" ? [t("offline")] : []),
  ]);
  return listOf(new Set(problems)) || t("healthy");
}
