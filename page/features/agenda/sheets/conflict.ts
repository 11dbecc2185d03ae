/*
 * Renders a wide side sheet that sets the base, local and remote versions of a task beside each
 * other and offers to keep one side. The fields to compare come from the conflict itself; each
 * value is turned into display text first, and that text also decides what gets marked as changed.
 * Nothing is resolved during rendering: the buttons carry their action and resolution as data
 * attributes, and no click handler is attached here.
 */
import { html, type TemplateResult } from "lit-html";
import type { AgendaComparedField, AgendaTaskVersion } from "../../../../shared/agenda/conflicts.ts";
import { DAY_MS } from "../../../../shared/zoned-time.ts";
import { icon } from "../../../controls/icon.ts";
import { defineTexts } from "../../../texts/texts.ts";
import type { AgendaConflictView } from "../model/controller.ts";
import { deadlineLabel, dueLabel } from "../views/labels.ts";
import { actionButton, factRow, iconButton, type PanelStatus, sideSheet } from "./sheet.ts";

/**
 * Many keys are looked up by value rather than by literal: the compared field names, the three
 * sides, the task statuses and the two resolutions. Renaming one here means renaming the matching
 * value too.
 */
const t = defineTexts({
  heading: { "zh-CN": "处理冲突", "en-US": "Resolve conflict" },
  subtitle: { "zh-CN": "确认前不会覆盖任一版本", "en-US": "Neither version is overwritten until you decide" },
  close: { "zh-CN": "关闭冲突", "en-US": "Close" },
  changed: { "zh-CN": "发生变化的字段", "en-US": "What changed" },
  changedText: {
    "zh-CN": "这项工作在 Corvanta 和飞书都被修改，请先比较差异。",
    "en-US": "This task was changed both in Corvanta and in Feishu.",
  },
  deletedText: {
    "zh-CN": "这项任务在飞书里已被删除。“保留 Corvanta”把它留作本地事项，“采用飞书”把它移入历史。",
    "en-US":
      "This task was deleted in Feishu. “Keep Corvanta's” leaves it here as a local item, “Use Feishu's” moves it to the history.",
  },
  base: { "zh-CN": "原始值", "en-US": "Before" },
  local: { "zh-CN": "Corvanta", "en-US": "Corvanta" },
  remote: { "zh-CN": "飞书", "en-US": "Feishu" },
  title: { "zh-CN": "标题", "en-US": "Title" },
  body: { "zh-CN": "说明", "en-US": "Notes" },
  agendaStatus: { "zh-CN": "完成状态", "en-US": "Status" },
  scheduledStart: { "zh-CN": "开始时间", "en-US": "Start" },
  scheduledEnd: { "zh-CN": "结束时间", "en-US": "End" },
  dueAt: { "zh-CN": "截止时间", "en-US": "Deadline" },
  deleted: { "zh-CN": "删除状态", "en-US": "Deletion" },
  open: { "zh-CN": "未完成", "en-US": "Open" },
  in_progress: { "zh-CN": "进行中", "en-US": "In progress" },
  completed: { "zh-CN": "已完成", "en-US": "Completed" },
  cancelled: { "zh-CN": "已取消", "en-US": "Cancelled" },
  isDeleted: { "zh-CN": "已删除", "en-US": "Deleted" },
  isKept: { "zh-CN": "保留", "en-US": "Kept" },
  blank: { "zh-CN": "未填写", "en-US": "Empty" },
  unset: { "zh-CN": "未设置", "en-US": "Not set" },
  later: { "zh-CN": "稍后处理", "en-US": "Later" },
  keep_local: { "zh-CN": "保留 Corvanta", "en-US": "Keep Corvanta's" },
  accept_remote: { "zh-CN": "采用飞书", "en-US": "Use Feishu's" },
});

/**
 * Sets the order of the rows in each comparison, and each entry doubles as a property of the
 * conflict and a text key.
 */
const sides = ["base", "local", "remote"] as const;

/** Versions don't tell a day from a time. Feishu writes every day with the same time of day. */
const isDay = (dueAt: string, allDayDueAt?: string) =>
  !!allDayDueAt && (Date.parse(dueAt) - Date.parse(allDayDueAt)) % DAY_MS === 0;

/**
 * The order of the checks matters. A deleted version answers "Deleted" for any field, so its
 * remaining title or times are not shown as if they still applied.
 */
function valueText(version: AgendaTaskVersion, field: AgendaComparedField, allDayDueAt?: string): string {
  if (version.deleted) return t("isDeleted");
  // An empty title or body gets a visible placeholder, so the row doesn't look broken.
  if (field === "title" || field === "body") return version[field] || t("blank");
  if (field === "agendaStatus") return t(version.agendaStatus);
  // Deleted versions have already returned, so this field can only mean "Kept" here.
  if (field === "deleted") return t("isKept");
  const time = version[field];
  if (!time) return t("unset");
  // Only the deadline can be a whole day. If it lies exactly three days from allDayDueAt, the
  // remainder is 0 and it is labelled as a day; three days and an hour leaves an hour, so it is
  // labelled with its time. Without allDayDueAt it counts as a time.
  return field === "dueAt" ? deadlineLabel(time, isDay(time, allDayDueAt)) : dueLabel(time);
}

export function renderConflict({ conflict, allDayDueAt }: AgendaConflictView, status: PanelStatus): TemplateResult {
  // Changes are marked by comparing displayed texts, not raw values. With base "Open", local
  // "Completed" and remote "Open", only the local row is marked; base equals itself and is never
  // marked.
  const comparison = (field: AgendaComparedField) =>
    html`<section class="agenda-comparison">
      <h3>${t(field)}</h3>
      <dl>${sides.map((side) => {
        const text = valueText(conflict[side], field, allDayDueAt);
        return html`<div ?data-changed=${text !== valueText(conflict.base, field, allDayDueAt)}><dt>${t(side)}</dt><dd>${text}</dd></div>`;
      })}</dl>
    </section>`;
  // The kind is both the text key and the resolution written on the button. Both choices are
  // disabled while the panel is loading, but the two ways to close the sheet stay enabled.
  const resolve = (kind: "keep_local" | "accept_remote", look = "") =>
    html`<button type="button" class="button ${look}" data-agenda-action="conflict-resolve" data-agenda-resolution=${kind}
      ?disabled=${status.loading}>${t(kind)}</button>`;
  return sideSheet(
    {
      title: t("heading"),
      subtitle: t("subtitle"),
      tools: iconButton("conflict-close", "x", t("close")),
      body: [
        factRow(icon("git-compare"), t("changed"), t(conflict.remote.deleted ? "deletedText" : "changedText")),
        conflict.changedFields.map(comparison),
      ],
      footer: [
        actionButton("conflict-close", t("later"), { look: "quiet" }),
        resolve("keep_local"),
        resolve("accept_remote", "primary"),
      ],
      isWide: true,
    },
    status,
  );
}
