/*
 * Renders the sheet on which the user settles the open items of the day. The state decides between
 * three bodies: the outcome once actions have been applied, a notice if there is nothing to
 * choose, and otherwise a form with a row for each choice. Nothing is stored here: changes to a
 * row and the stop go out through `CloseoutHandlers`, the other buttons carry an action name such
 * as "closeout-close", and the choices are sent by submitting the form.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import {
  type AgendaCloseoutActionKind,
  type AgendaCloseoutPreview,
  type AgendaCloseoutRow,
  CLOSEOUT_ACTION_KINDS,
} from "../../../../shared/agenda/closeout.ts";
import { selectControl } from "../../../controls/choice.ts";
import { growingRows } from "../../../controls/content/growing-rows.ts";
import { progressLine } from "../../../controls/content/progress.ts";
import { icon } from "../../../controls/icon.ts";
import { readTimeSlotEntry, renderTimeSlotField } from "../../../controls/time-slot/time-slot-field.ts";
import { defineTexts } from "../../../texts/texts.ts";
import { cardSourceLabel } from "../model/entries.ts";
import type { AgendaCloseoutState, CloseoutChoice } from "../model/panel-state.ts";
import { timeErrorText } from "../model/validate-times.ts";
import { detailLine, dueLabel } from "../views/labels.ts";
import { emptyView } from "../views/rows.ts";
import { actionButton, factRow, iconButton, type PanelStatus, sideSheet } from "./sheet.ts";

/**
 * Holds a text for each of `CLOSEOUT_ACTION_KINDS` under the kind's own name, because the options
 * and the outcome look it up by `t(kind)`. A new kind needs its entry here.
 */
const t = defineTexts({
  title: { "zh-CN": "今日收尾", "en-US": "Close the day" },
  close: { "zh-CN": "关闭收尾", "en-US": "Close" },
  choose: { "zh-CN": "逐项决定去向", "en-US": "Decide what happens to each item" },
  chooseHint: {
    "zh-CN": "逐项决定去向。普通事项不会自动写入 DOZ-Ariz。",
    "en-US": "Nothing is written to DOZ-Ariz unless you choose that for an item.",
  },
  actionFor: { "zh-CN": "{title}的收尾方式", "en-US": "What happens to {title}" },
  timeFor: { "zh-CN": "{title}重新安排时间", "en-US": "New start of {title}" },
  roll_forward: { "zh-CN": "明天继续", "en-US": "Continue tomorrow" },
  reschedule: { "zh-CN": "重新安排", "en-US": "Reschedule" },
  complete: { "zh-CN": "完成", "en-US": "Complete" },
  complete_with_memory: { "zh-CN": "完成并存入记忆", "en-US": "Complete and remember" },
  archive: { "zh-CN": "归档", "en-US": "Archive" },
  later: { "zh-CN": "稍后处理", "en-US": "Later" },
  apply: { "zh-CN": "应用收尾", "en-US": "Apply" },
  applying: { "zh-CN": "正在应用收尾", "en-US": "Applying" },
  stop: { "zh-CN": "停止", "en-US": "Stop" },
  done: { "zh-CN": "完成", "en-US": "Done" },
  settled: { "zh-CN": "今天的事项已结清", "en-US": "Nothing is left open" },
  settledTitle: { "zh-CN": "今天已经处理完", "en-US": "You're done for today" },
  settledText: { "zh-CN": "没有未完成或逾期事项，可以安心结束今天。", "en-US": "No item is unfinished or overdue." },
  all: { "zh-CN": "全部完成", "en-US": "All applied" },
  some: { "zh-CN": "部分完成", "en-US": "Partly applied" },
  none: { "zh-CN": "处理失败", "en-US": "Nothing applied" },
  retryablePhase: { "zh-CN": "{phase}，可重试", "en-US": "{phase}; you can try again" },
  closedTitle: { "zh-CN": "今天已处理完", "en-US": "The day is closed" },
  closedText: {
    "zh-CN": "日程已更新，只有你明确选择的内容会进入长期记忆。",
    "en-US": "Your agenda is updated. Only what you chose goes into long-term memory.",
  },
  failedText: { "zh-CN": "已保留未成功的事项，可按提示重试。", "en-US": "The items that failed are kept." },
  appliedRow: { "zh-CN": "{title}：{action}", "en-US": "{title}: {action}" },
  failedRow: { "zh-CN": "{title}：失败", "en-US": "{title}: failed" },
  retryableRow: { "zh-CN": "{title}：失败（可重试）", "en-US": "{title}: failed (can be retried)" },
  retry: { "zh-CN": "重试失败项", "en-US": "Retry failed items" },
});

export interface CloseoutHandlers {
  /** What is done by then stays done. */
  stopCloseout(): unknown;
  /**
   * Gets the choice itself and only what has changed, so picking another kind says nothing about
   * the time already entered.
   */
  changeChoice(choice: CloseoutChoice, changes: Partial<Pick<CloseoutChoice, "kind" | "time">>): void;
}

/**
 * Joins the form to its submit button, which stands in the sheet's footer and so outside the form.
 */
const formId = "agenda-closeout-form";

/**
 * The item's id keeps the rows' fields apart: item "a" has "schedule:a".
 */
export const rescheduleFieldName = ({ item }: CloseoutChoice): string => `schedule:${item.id}`;

export function renderCloseout(
  closeout: AgendaCloseoutState,
  status: PanelStatus,
  on: CloseoutHandlers,
): TemplateResult {
  const { preview, choices, applied, progress: count } = closeout;
  // Takes the place of the footer in the form and in the empty notice, so that while a run is
  // being counted the form offers a stop instead of a second submission. Without a count it is
  // undefined and the usual footer shows.
  const running =
    count && progressLine({ text: t("applying"), count, action: { label: t("stop"), run: on.stopCloseout } });
  // What the three bodies share. Each spreads it first and then adds its own parts, so the form
  // can put its own footer over this one.
  const frame = {
    title: t("title"),
    tools: iconButton("closeout-close", "x", t("close")),
    footer: running ?? actionButton("closeout-close", t("done"), { look: "primary", isFirst: true }),
    isWide: true,
  };
  // Tested before the choices, so an outcome is shown whether or not any choices are left.
  if (applied) return sideSheet({ ...frame, ...outcome(preview, applied, status) }, status);
  if (choices.length === 0) {
    const body = emptyView("circle-check", t("settledTitle"), t("settledText"));
    return sideSheet({ ...frame, subtitle: t("settled"), body }, status);
  }
  // `novalidate` turns off the browser's own check of the required time fields, so a form with an
  // empty one still fires its submit event; the row then shows the error through `isIncomplete`.
  const body = html`<p class="agenda-sheet-hint">${t("chooseHint")}</p>
    <form id=${formId} data-agenda-closeout novalidate>${growingRows(
      choices,
      ({ item }) => item.id,
      (choice) => choiceRow(choice, on),
    )}</form>`;
  const footer = html`${actionButton("closeout-close", t("later"))}
    <button type="submit" form=${formId} class="button primary" aria-busy=${status.loading}>${t("apply")}</button>`;
  return sideSheet({ ...frame, subtitle: t("choose"), body, footer: running ?? footer }, status);
}

/**
 * One item with its select, and below it a time field that exists only while the kind is
 * "reschedule".
 */
function choiceRow(choice: CloseoutChoice, on: CloseoutHandlers): TemplateResult {
  const { title, scheduledStart } = choice.item;
  const select = selectControl({
    label: t("actionFor", { title }),
    value: choice.kind,
    options: CLOSEOUT_ACTION_KINDS.map((value) => ({ value, label: t(value) })),
    // The cast holds because the options are made from `CLOSEOUT_ACTION_KINDS` alone.
    choose: (kind) => on.changeChoice(choice, { kind: kind as AgendaCloseoutActionKind }),
  });
  return html`<div class="agenda-closeout-row" data-agenda-closeout-row>
    ${factRow(nothing, title, detailLine(scheduledStart && dueLabel(scheduledStart), cardSourceLabel(choice.item)), select)}
    ${choice.kind === "reschedule" ? rescheduleField(choice, on) : nothing}
  </div>`;
}

/**
 * The error appears only once a submission has been refused for this row, not while the user is
 * still choosing. It borrows the editor's message for an invalid start.
 */
const rescheduleField = (choice: CloseoutChoice, on: CloseoutHandlers) =>
  renderTimeSlotField({
    mode: "datetime",
    name: rescheduleFieldName(choice),
    ariaLabel: t("timeFor", { title: choice.item.title }),
    value: choice.time,
    required: true,
    error: choice.isIncomplete ? timeErrorText("invalidStart") : undefined,
    onChange: (field) => on.changeChoice(choice, { time: readTimeSlotEntry(field) }),
  });

/**
 * Returns the key of the row's text, which `outcome` also uses to find out whether a retry makes
 * sense. A failure that carries no error counts as final.
 */
function rowOutcome({ status, error }: AgendaCloseoutRow) {
  if (status === "applied") return "appliedRow";
  return error?.retryable ? "retryableRow" : "failedRow";
}

/**
 * Makes the parts of the sheet that depend on the result. With 2 applied and 1 failed the phase is
 * "Partly applied", with 0 and 1 it is "Nothing applied", and without failures it is "All
 * applied", whatever the number applied.
 */
function outcome(
  preview: AgendaCloseoutPreview,
  { actions, result: { applied, failed, results } }: NonNullable<AgendaCloseoutState["applied"]>,
  { loading }: PanelStatus,
) {
  const actionOf = new Map(actions.map(({ itemId, kind }) => [itemId, t(kind)]));
  // A result row refers to its item by id, so the title comes from the preview and the action's
  // name from the submitted actions.
  const titles = new Map(preview.candidates.map(({ item }) => [item.id, item.title]));
  const failedPhase = t(applied > 0 ? "some" : "none");
  const phase = failed === 0 ? t("all") : failedPhase;
  // One retryable row is enough for the retry button and the longer subtitle, such as "Partly
  // applied; you can try again".
  const canRetry = results.some((row) => rowOutcome(row) === "retryableRow");
  const line = (row: AgendaCloseoutRow) => {
    // An item that the preview doesn't list is shown by its id.
    const named = { title: titles.get(row.itemId) ?? row.itemId, action: actionOf.get(row.itemId) ?? "" };
    return html`<li data-status=${row.status}>${icon(row.status === "applied" ? "check" : "x")}${t(rowOutcome(row), named)}</li>`;
  };
  return {
    subtitle: canRetry ? t("retryablePhase", { phase }) : phase,
    body: html`${
      failed === 0
        ? factRow(icon("circle-check"), t("closedTitle"), t("closedText"))
        : factRow(icon("alert-triangle"), phase, t("failedText"))
    }
      <ul class="agenda-outcome">${results.map(line)}</ul>
      ${canRetry ? actionButton("closeout-retry", t("retry"), { look: "primary", disabled: loading }) : nothing}`,
  };
}
