// How the outside sources are doing: their buttons in the head, and the notices under the view.
import { html, nothing, type TemplateResult } from "lit-html";
import type { AgendaSnapshot } from "../../../../shared/agenda/snapshot.ts";
import {
  type AgendaSourceConnection,
  isReadOnly,
  isSignedOut,
  lacksPermission,
} from "../../../../shared/agenda/source-connection.ts";
import { type AgendaSourceHealth, UNSETTLED_STATES } from "../../../../shared/agenda/source-state.ts";
import { wecomUserMessage } from "../../../../shared/wecom/user-messages.ts";
import { icon } from "../../../controls/icon.ts";
import { defineTexts } from "../../../texts/texts.ts";
import { isWecomRecord } from "../model/controller.ts";
import { sourceLabel } from "../model/entries.ts";
import { aggregateConnections } from "../sheets/connections.ts";
import { iconButton } from "../sheets/sheet.ts";
import { t as common } from "../texts.ts";
import { listOf } from "../views/labels.ts";
import type { AgendaAction } from "./action-names.ts";

const t = defineTexts({
  connected: { "zh-CN": "已连接", "en-US": "Feishu" },
  disconnected: { "zh-CN": "未连接", "en-US": "Not connected" },
  connectFeishu: { "zh-CN": "连接飞书", "en-US": "Feishu" },
  feishuConnected: { "zh-CN": "飞书已连接", "en-US": "Feishu is connected" },
  feishuDisconnected: { "zh-CN": "飞书未连接", "en-US": "Feishu isn't connected" },
  feishu: { "zh-CN": "飞书", "en-US": "Feishu" },
  feishuOffline: { "zh-CN": "飞书当前离线", "en-US": "Feishu is offline" },
  feishuUnreachable: {
    "zh-CN": "暂时连不上飞书，这里是上次同步的内容。你的修改会留在本机，下次同步时发送。",
    "en-US":
      "Feishu can't be reached, so this is what was last synced. Your edits are kept and sent with the next sync.",
  },
  feishuExpired: { "zh-CN": "飞书登录已过期", "en-US": "Feishu needs you to sign in again" },
  feishuSignedOut: {
    "zh-CN": "飞书登录已过期，这里是上次同步的内容。请点右上角的“飞书”重新连接。你的修改会留在本机，重新连接后发送。",
    "en-US":
      "Your Feishu sign-in has expired, so this is what was last synced. Press Feishu above to reconnect. Your edits are kept and sent after that.",
  },
  wecom: { "zh-CN": "企业微信", "en-US": "WeCom" },
  wecomConnected: { "zh-CN": "企业微信已连接", "en-US": "WeCom is connected" },
  manageWecom: { "zh-CN": "管理企业微信连接", "en-US": "Manage the WeCom connection" },
  refreshWecom: { "zh-CN": "刷新企业微信", "en-US": "Refresh WeCom" },
  staleSource: { "zh-CN": "{source}数据可能不是最新", "en-US": "{source}: may be out of date" },
  partialSource: {
    "zh-CN": "{source}中有日程无法识别，这里没有显示。其余内容是最新的。",
    "en-US": "{source}: some events could not be read and are missing here. The rest is up to date.",
  },
  notPermitted: {
    "zh-CN": "没有读取{source}的权限，可在“飞书连接”中补充授权。",
    "en-US": "{source}: the permission is missing. You can add it under Feishu.",
  },
  failedSource: { "zh-CN": "{source}同步失败", "en-US": "{source}: sync failed" },
  pending_push: { "zh-CN": "待推送", "en-US": "Changes to send" },
  conflict: { "zh-CN": "存在冲突", "en-US": "Conflicts" },
  remote_deleted: { "zh-CN": "远端已删除", "en-US": "Deleted in Feishu" },
  stale: { "zh-CN": "数据已过期", "en-US": "Out of date" },
  error: { "zh-CN": "同步出错", "en-US": "Sync error" },
  offline: { "zh-CN": "离线", "en-US": "Offline" },
  healthy: { "zh-CN": "本地事项可直接使用", "en-US": "Local items are ready to use" },
});

/**
 * `label` goes into `aria-label`, which replaces the button's own text for a screen reader. So it
 * has to be a full sentence, while `name` and `detail` are only seen.
 */
interface Status {
  label: string;
  name: string;
  detail: string;
  /**
   * Sets or drops the bare `data-connected` attribute. It is false for an expired sign-in and for
   * offline too, not just for a missing account.
   */
  isConnected: boolean;
}

const statusButton = (action: AgendaAction, { label, name, detail, isConnected }: Status, disabled: boolean) =>
  html`<button type="button" class="button quiet small agenda-status" data-agenda-action=${action} aria-label=${label}
    ?data-connected=${isConnected} ?disabled=${disabled}><span class="agenda-dot"></span>${name}<small>${detail}</small></button>`;

/**
 * `feishuStatus` judges what `aggregateConnections` returns, not the raw list, so one button
 * speaks for all of Feishu.
 */
export function renderFeishuStatus(connections: readonly AgendaSourceConnection[], disabled: boolean): TemplateResult {
  return statusButton("source-status", feishuStatus(aggregateConnections(connections)), disabled);
}

/**
 * The order of the checks is the order of urgency. One account that is signed out outweighs others
 * that work, since only the user can put it right, whereas offline is reported only if no account
 * is left online.
 */
function feishuStatus(accounts: AgendaSourceConnection[]): Status {
  // Has to come first: `every` is true for an empty list, so without this a user with no account
  // would read that Feishu is offline.
  if (accounts.length === 0)
    return { label: t("feishuDisconnected"), name: t("connectFeishu"), detail: t("disconnected"), isConnected: false };
  if (accounts.some(isSignedOut))
    return { label: t("feishuExpired"), name: t("feishu"), detail: common("signedOut"), isConnected: false };
  if (accounts.every(({ state }) => state === "offline"))
    return { label: t("feishuOffline"), name: t("feishu"), detail: t("offline"), isConnected: false };
  // Reached also when some accounts are offline. With one of two offline, the button still says
  // connected and names both.
  const detail = listOf(accounts.map((account) => account.accountLabel));
  return { label: t("feishuConnected"), name: t("connected"), detail, isConnected: true };
}

export function renderWecomConnectionStatus(
  connections: readonly AgendaSourceConnection[],
  disabled: boolean,
): unknown {
  // The list mixes both vendors, so WeCom's records are picked by the prefix of their source.
  // Several can remain, and one that is connected is enough for the button to count as connected.
  const records = connections.filter(isWecomRecord);
  const isConnected = records.some(({ state }) => state === "connected");
  const label = t(isConnected ? "wecomConnected" : "manageWecom");
  const detail = records[0]?.accountLabel || t("disconnected");
  return [
    statusButton("wecom-manage", { label, name: t("wecom"), detail, isConnected }, disabled),
    records.length > 0 ? iconButton("wecom-refresh", "cloud-download", t("refreshWecom"), disabled) : nothing,
  ];
}

/**
 * Staleness is told in two places, a flag and a sync state, and either is enough. Ask here rather
 * than reading one of them.
 */
const isStale = ({ stale, syncState }: AgendaSourceHealth) => stale || syncState === "stale";

/**
 * `role="status"` has a screen reader announce the text politely, without taking the focus.
 */
const healthNotice = (text: string) => html`<p class="agenda-notice" role="status">${icon("alert-circle")}${text}</p>`;

/**
 * Gives one notice for all of Feishu if the cause is the sign-in or the network, and otherwise one
 * for each failing source. The shared causes are tested first, or the same trouble would be told
 * once for tasks and again for the calendar.
 */
export function renderFeishuHealth({ sourceHealth }: AgendaSnapshot): unknown {
  // Only sources with an error stay. One that is merely stale gets no notice here, though
  // `sourceHealthSummary` still counts it.
  const failing = sourceHealth.filter((health) => !isWecomRecord(health) && health.error && !isQuietlyReadOnly(health));
  if (failing.some(isSignedOut)) return healthNotice(t("feishuSignedOut"));
  if (failing.some(({ connectionState }) => connectionState === "offline")) return healthNotice(t("feishuUnreachable"));
  return failing.map((health) => {
    // The filter above has dropped the other read-only sources, so one that gets here has a change
    // waiting to be sent.
    if (isReadOnly(health)) return healthNotice(common("readOnlyTasks"));
    // Health records write source names with an underscore, labels are looked up with a hyphen.
    // Whatever isn't the task source is labelled as the calendar.
    const source = sourceLabel(health.source === "feishu_task" ? "feishu-task" : "feishu-calendar");
    return healthNotice(t(noticeOf(health), { source }));
  });
}

/** A missing permission to change tasks matters once a change waits for it. */
const isQuietlyReadOnly = (health: AgendaSourceHealth) => isReadOnly(health) && health.syncState !== "pending_push";

/**
 * Returns a text key, the most specific cause first. Callers pass only sources that have an error
 * or are stale, and the last case rests on that: an error without a failed sync and without
 * staleness means that the sync went through but left something out.
 */
function noticeOf(health: AgendaSourceHealth) {
  if (lacksPermission(health)) return "notPermitted";
  if (health.syncState === "error") return "failedSource";
  return isStale(health) ? "staleSource" : "partialSource";
}

/** After a start nothing of WeCom is there until its first refresh, which is under way: nothing is out of date yet. */
const isUnread = ({ lastSuccessfulSyncAt, error }: AgendaSourceHealth) => !lastSuccessfulSyncAt && !error;

export function renderWecomHealth({ sourceHealth }: AgendaSnapshot): unknown {
  // A source that is stale, has no error and has not yet been synced is left out. Once its first
  // refresh fails it has an error, and the notice appears.
  const troubled = sourceHealth.filter(
    (health) => isWecomRecord(health) && (health.stale || health.error) && !isUnread(health),
  );
  // Both sources fail in the same words when the connection does.
  return [...new Set(troubled.map(wecomHealthLabel))].map(healthNotice);
}

function wecomHealthLabel(health: AgendaSourceHealth): string {
  // Either field may hold the code, and `code` is asked before `messageKey`. A source that is
  // stale without an error yields two undefined values, finds nothing and falls through to the
  // general wording.
  const code = [health.error?.code, health.error?.messageKey].find((text) => text?.startsWith("WECOM_"));
  if (code) return wecomUserMessage(code);
  const source = sourceLabel(health.source === "wecom_todo" ? "wecom-todo" : "wecom-calendar");
  return t(noticeOf(health), { source });
}

/**
 * Sums up both vendors in one line. One source can add several words, and the same word can come
 * from several sources, so the Set keeps each once: two sources offline give a single "Offline".
 */
export function sourceHealthSummary(snapshot: AgendaSnapshot | null): string {
  const problems = snapshot?.sourceHealth.flatMap((health) => [
    ...UNSETTLED_STATES.filter((state) => state === health.syncState).map((state) => t(state)),
    ...(isStale(health) && !isUnread(health) ? [t("stale")] : []),
    ...(health.syncState === "error" || health.connectionState === "error" ? [t("error")] : []),
    ...(health.connectionState === "offline" ? [isSignedOut(health) ? common("signedOut") : t("offline")] : []),
  ]);
  // Without a snapshot `problems` is undefined, and a Set made from that is empty, so the line
  // falls back to the text for local items.
  return listOf(new Set(problems)) || t("healthy");
}
