/*
 * Renders the sheet about the Feishu connection in one of two forms: the state of the connected
 * accounts, or the steps for connecting a first one. The connection records are first merged to
 * one per account, and whether any remain decides the form. Both forms return the subtitle, body
 * and footer that are spread into the same side sheet. The badges for calendar and tasks come from
 * the snapshot's health records instead of the connections, so they can be missing while an
 * account is connected. A running connection attempt changes both forms: it disables the other
 * connection actions and offers a cancel button.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import type { AgendaSnapshot } from "../../../../shared/agenda/snapshot.ts";
import {
  type AgendaSourceConnection,
  type FeishuSource,
  isBound,
  isReadOnly,
  isSignedOut,
  lacksPermission,
} from "../../../../shared/agenda/source-connection.ts";
import type { AgendaSourceHealth } from "../../../../shared/agenda/source-state.ts";
import { noFeishuClientText } from "../../../capabilities/connectors/feishu/no-client.ts";
import { statusBadge } from "../../../controls/content/badges.ts";
import { progressBar } from "../../../controls/content/progress.ts";
import { icon } from "../../../controls/icon.ts";
import { defineTexts } from "../../../texts/texts.ts";
import { isWecomRecord } from "../model/controller.ts";
import { sourceLabel } from "../model/entries.ts";
import { t as common } from "../texts.ts";
import { listOf, timeLabel } from "../views/labels.ts";
import { actionButton, factRow, iconButton, type PanelStatus, sideSheet } from "./sheet.ts";

/**
 * The keys pending_push and conflict must match the syncState values, because healthBadge passes
 * the state straight to the lookup.
 */
const t = defineTexts({
  title: { "zh-CN": "飞书连接", "en-US": "Feishu connection" },
  close: { "zh-CN": "关闭连接状态", "en-US": "Close" },
  manage: {
    "zh-CN": "管理日历、待办与客户项目状态",
    "en-US": "The state of your calendar, tasks and customer projects",
  },
  workspace: { "zh-CN": "{account} 的飞书工作区", "en-US": "{account}'s Feishu workspace" },
  scopes: { "zh-CN": "{scopes} 已连接", "en-US": "Connected: {scopes}" },
  calendar: { "zh-CN": "工作日历", "en-US": "Work calendar" },
  calendarLine: { "zh-CN": "会议进入今日与本周", "en-US": "Meetings appear in Today and This week" },
  tasksLine: { "zh-CN": "待办可统一安排与完成", "en-US": "Plan and complete tasks here" },
  projects: { "zh-CN": "客户项目", "en-US": "Customer projects" },
  projectsLine: { "zh-CN": "由外勤助手提供", "en-US": "From the field assistant" },
  projectsState: { "zh-CN": "按客户与行程关联", "en-US": "By customer and trip" },
  refresh: { "zh-CN": "立即刷新", "en-US": "Refresh now" },
  invite: { "zh-CN": "连接后统一查看飞书日历与任务", "en-US": "See your Feishu calendar and tasks here" },
  steps: { "zh-CN": "飞书连接步骤", "en-US": "Steps to connect Feishu" },
  start: { "zh-CN": "完成连接", "en-US": "Connect" },
  startLine: { "zh-CN": "打开飞书授权页面", "en-US": "Feishu's authorization page opens" },
  startingLine: { "zh-CN": "正在打开授权流程", "en-US": "Opening the authorization" },
  authorize: { "zh-CN": "授权账号", "en-US": "Authorize your account" },
  authorizeLine: { "zh-CN": "确认日历和任务权限", "en-US": "Allow access to the calendar and tasks" },
  sync: { "zh-CN": "同步日历与待办", "en-US": "Sync" },
  syncLine: { "zh-CN": "连接成功后会自动同步日历与待办", "en-US": "Your calendar and tasks are synced once connected" },
  preparing: { "zh-CN": "正在准备飞书连接", "en-US": "Preparing the connection" },
  preparingLine: { "zh-CN": "请按浏览器提示完成配置与授权", "en-US": "Follow the steps in your browser" },
  readCalendar: { "zh-CN": "读取日历", "en-US": "Read the calendar" },
  readCalendarLine: { "zh-CN": "把会议显示在今日与本周", "en-US": "To show meetings in Today and This week" },
  syncTasks: { "zh-CN": "同步待办", "en-US": "Sync tasks" },
  syncTasksLine: { "zh-CN": "把飞书任务纳入统一日程", "en-US": "To bring Feishu tasks into your agenda" },
  localOnly: { "zh-CN": "暂时仅本地使用", "en-US": "Stay local for now" },
  connect: { "zh-CN": "连接飞书", "en-US": "Connect Feishu" },
  reconnect: { "zh-CN": "重新连接", "en-US": "Reconnect" },
  addPermission: { "zh-CN": "补充授权", "en-US": "Add permissions" },
  notPermitted: { "zh-CN": "未授权", "en-US": "Not allowed" },
  readOnly: { "zh-CN": "只读", "en-US": "Read-only" },
  cancel: { "zh-CN": "取消连接", "en-US": "Cancel" },
  noClient: noFeishuClientText,
  connecting: { "zh-CN": "连接中", "en-US": "Connecting" },
  neverSynced: { "zh-CN": "等待首次同步", "en-US": "Not synced yet" },
  failed: { "zh-CN": "同步失败", "en-US": "Sync failed" },
  offline: { "zh-CN": "当前离线", "en-US": "Offline" },
  pending_push: { "zh-CN": "有内容待同步", "en-US": "Changes to send" },
  conflict: { "zh-CN": "有冲突待处理", "en-US": "Conflicts to resolve" },
  stale: { "zh-CN": "数据需要刷新", "en-US": "Needs a refresh" },
  synced: { "zh-CN": "已同步 · {time}", "en-US": "Synced · {time}" },
  connected: { "zh-CN": "已连接", "en-US": "Connected" },
});

/**
 * The connection state the sheet needs besides the snapshot, which may still be null.
 */
export interface FeishuSources {
  /**
   * Raw records, one per source, so an account can occur several times and unbound or WeCom
   * records can be among them.
   */
  connections: readonly AgendaSourceConnection[];
  /** This installation has no Feishu client. */
  isFeishuMissing: boolean;
  /**
   * True while a connection attempt is running.
   */
  sourceConnecting: boolean;
}

/** The connected Feishu accounts, each once, with the names of its sources as `scopeLabels`. */
export function aggregateConnections(connections: readonly AgendaSourceConnection[]): AgendaSourceConnection[] {
  // Unbound and WeCom records are dropped before grouping. If nothing is left, the sheet falls
  // back to onboarding.
  const connected = connections.filter((one) => isBound(one) && !isWecomRecord(one));
  const label = ({ source }: AgendaSourceConnection) =>
    sourceLabel(source === "feishu_task" ? "feishu-task" : "feishu-calendar");
  // Groups keep the order in which accounts first appear, and a group has at least one record, so
  // the first one exists. That first record supplies all fields except scopeLabels, its state
  // included. Calendar and task records for account A plus a calendar record for B give two
  // entries: A with two labels, B with one. The Set drops a label that repeats within an account.
  return [...Map.groupBy(connected, (one) => one.accountId).values()].map((records) => ({
    ...records[0]!,
    scopeLabels: [...new Set(records.map(label))],
  }));
}

export function renderSourceSheet(
  sources: FeishuSources,
  snapshot: AgendaSnapshot | null,
  status: PanelStatus,
): TemplateResult {
  const accounts = aggregateConnections(sources.connections);
  // An empty list must not reach connectedContent, which reads the first account without a check.
  const content = accounts.length > 0 ? connectedContent(accounts, snapshot, sources) : onboardingContent(sources);
  return sideSheet({ title: t("title"), tools: iconButton("source-sheet-close", "x", t("close")), ...content }, status);
}

/**
 * Expects at least one account. The first one gives the workspace name and decides whether the
 * reconnect button appears, while the scopes and the sign-in check take in all accounts.
 */
function connectedContent(accounts: AgendaSourceConnection[], snapshot: AgendaSnapshot | null, sources: FeishuSources) {
  // Two accounts may both have a calendar, so the labels are made unique again across accounts.
  const scopes = listOf(new Set(accounts.flatMap((account) => account.scopeLabels)));
  const disabled = sources.sourceConnecting;
  const needsLogin = accounts.some(isSignedOut);
  // Looks at the raw records, because merging keeps only the first record's state and would hide a
  // permission missing from an account's second source.
  const isIncomplete = sources.connections.some(lacksPermission);
  // Without a snapshot, or without a record for this source, the badge gets undefined and reports
  // that nothing has been synced yet.
  const health = (source: FeishuSource) => healthBadge(snapshot?.sourceHealth.find((one) => one.source === source));
  // The footer depends on the state: a signed-out account loses the refresh button, and reconnect
  // then takes over the primary look if it is shown. Adding permissions reuses the same
  // source-connect action as reconnecting.
  return {
    subtitle: t("manage"),
    body: [
      factRow(
        icon(needsLogin ? "alert-circle" : "circle-check"),
        t("workspace", { account: accounts[0]!.accountLabel }),
        needsLogin ? common("signedOut") : t("scopes", { scopes }),
      ),
      factRow(icon("calendar-event"), t("calendar"), t("calendarLine"), health("feishu_calendar")),
      factRow(icon("list-check"), "My Tasks", t("tasksLine"), health("feishu_task")),
      factRow(icon("route"), t("projects"), t("projectsLine"), statusBadge(t("projectsState"))),
    ],
    footer: [
      // An expired authorization can look just like a missing network.
      accounts[0]!.state === "offline"
        ? actionButton("source-connect", t("reconnect"), { look: needsLogin ? "primary" : undefined, disabled })
        : nothing,
      isIncomplete ? actionButton("source-connect", t("addPermission"), { disabled }) : nothing,
      sources.sourceConnecting ? cancelButton() : nothing,
      needsLogin ? nothing : actionButton("source-refresh", t("refresh"), { look: "primary", disabled }),
    ],
  };
}

/**
 * Never disabled, since it is the way out while an attempt keeps the connect buttons disabled.
 */
const cancelButton = () => actionButton("source-cancel", t("cancel"));

/**
 * The first matching state wins, so the order ranks the problems: permission, error, offline,
 * unsent changes or conflicts, then staleness. A source that is offline and also has a conflict
 * shows the offline or signed-out badge; one that is connected, stale and has changes to send
 * shows "Changes to send".
 */
function healthBadge(health: AgendaSourceHealth | undefined): TemplateResult {
  if (!health) return statusBadge(t("neverSynced"));
  // Checked before errors, so a missing permission is named as such and not as a failed sync.
  // Read-only access is a milder case of it with its own wording.
  if (lacksPermission(health)) return statusBadge(t(isReadOnly(health) ? "readOnly" : "notPermitted"), "warning");
  const { connectionState, syncState, stale, lastSuccessfulSyncAt: syncedAt } = health;
  // Either state can report the failure, so both are tested.
  if (connectionState === "error" || syncState === "error") return statusBadge(t("failed"), "error");
  if (connectionState === "offline")
    return statusBadge(isSignedOut(health) ? common("signedOut") : t("offline"), "warning");
  // The comparison narrows syncState to the two values that are also text keys.
  if (syncState === "pending_push" || syncState === "conflict") return statusBadge(t(syncState), "warning");
  if (stale || syncState === "stale") return statusBadge(t("stale"), "warning");
  // Everything left counts as success. Without a time of a last sync, the badge says only that the
  // source is connected.
  return statusBadge(syncedAt ? t("synced", { time: timeLabel(syncedAt) }) : t("connected"), "success");
}

/**
 * While connecting, the list of what access is for gives way to a progress row, and "Stay local"
 * gives way to cancel. A missing Feishu client disables the connect button but leaves the
 * local-only choice open.
 */
function onboardingContent({ sourceConnecting: isConnecting, isFeishuMissing }: FeishuSources) {
  // Each tuple holds a title, a line and whether the step is active. Connecting activates the
  // first two together, because no separate progress is known for them; the sync step is never
  // marked here. The const assertion keeps the tuple types for the destructuring below.
  const steps = [
    [t("start"), t(isConnecting ? "startingLine" : "startLine"), isConnecting],
    [t("authorize"), t("authorizeLine"), isConnecting],
    [t("sync"), t("syncLine"), false],
  ] as const;
  return {
    subtitle: t("invite"),
    body: html`${isFeishuMissing ? html`<p class="agenda-notice">${icon("info-circle")}${t("noClient")}</p>` : nothing}
      <ol class="agenda-steps" aria-label=${t("steps")} data-agenda-onboarding-state=${isConnecting ? "connecting" : "idle"}>
        ${steps.map(
          ([title, line, isActive], at) =>
            html`<li>${factRow(html`<span class="agenda-step" ?data-active=${isActive}>${at + 1}</span>`, title, line)}</li>`,
        )}
      </ol>
      ${
        isConnecting
          ? html`<div role="status">${factRow(icon("external-link"), t("preparing"), t("preparingLine"))}${progressBar(t("preparing"))}</div>`
          : [
              factRow(icon("calendar-event"), t("readCalendar"), t("readCalendarLine")),
              factRow(icon("list-check"), t("syncTasks"), t("syncTasksLine")),
            ]
      }`,
    footer: [
      isConnecting ? cancelButton() : actionButton("source-local-only", t("localOnly")),
      actionButton("source-connect", t(isConnecting ? "connecting" : "connect"), {
        look: "primary",
        disabled: isConnecting || isFeishuMissing,
      }),
    ],
  };
}
