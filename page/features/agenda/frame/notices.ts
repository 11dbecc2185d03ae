/*
 * Turns the panel's state and the snapshot into notices: floating strips for a due reminder and
 * for an error, and a list that folds out for item files that couldn't be read. The functions keep
 * no state, so a notice goes as soon as a draw no longer finds its cause. The problem codes in the
 * snapshot are turned into sentences here.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import type { AgendaSnapshot } from "../../../../shared/agenda/snapshot.ts";
import { icon } from "../../../controls/icon.ts";
import { defineTexts } from "../../../texts/texts.ts";
import { findCard } from "../model/entries.ts";
import type { AgendaPanelState } from "../model/panel-state.ts";
import { reminderText, SNOOZE_MINUTES } from "../reminder-texts.ts";
import { actionButton, iconButton } from "../sheets/sheet.ts";

/**
 * The keys `front_matter`, `place` and `duplicate` are also problem codes, which `problemText`
 * passes on as they are. A renamed key has to be renamed there too.
 */
const t = defineTexts({
  retry: { "zh-CN": "重试", "en-US": "Try again" },
  closeReminder: { "zh-CN": "关闭提醒", "en-US": "Dismiss the reminder" },
  unreadable: {
    "zh-CN": "{count} 个事项文件无法读取，已保持原样",
    "en-US": "Item files that can't be read, and were left as they are: {count}",
  },
  unreadableHint: {
    "zh-CN": "文件在知识库文件夹里。修好或移走之后，这条提示会自动消失。",
    "en-US": "They are in the knowledge base's folder. This notice goes once they are fixed or removed.",
  },
  front_matter: { "zh-CN": "文件开头的属性格式有误", "en-US": "its front matter is malformed" },
  place: { "zh-CN": "文件名或位置与事项不符", "en-US": "its name or folder doesn't match the item" },
  duplicate: { "zh-CN": "与另一个文件的编号相同", "en-US": "another file has the same id" },
  cannotOpen: { "zh-CN": "文件无法打开", "en-US": "it can't be opened" },
  badKey: { "zh-CN": "{key} 的值无效", "en-US": "the value of {key} is invalid" },
});

/** They float over the foot of the panel, so that nothing moves when one comes or goes. */
export function floatingNotices(
  { reminder, error }: Pick<AgendaPanelState, "reminder" | "error">,
  snapshot: AgendaSnapshot | null,
): TemplateResult {
  // The strips are functions so that they are built only when needed. If the reminder's card isn't
  // in the snapshot, the title is left empty and the buttons still appear.
  const reminderStrip = () =>
    html`<div class="toast" role="status">
      ${icon("bell-ringing")}<span>${reminderText("due", { title: findCard(snapshot, reminder?.itemId)?.title ?? "" })}</span>
      ${actionButton("reminder-view", reminderText("view"))}
      ${actionButton("reminder-snooze", reminderText("snooze", { minutes: SNOOZE_MINUTES }), { look: "quiet" })}
      ${iconButton("reminder-dismiss", "x", t("closeReminder"))}
    </div>`;
  const errorStrip = () =>
    html`<div class="toast" data-tone="danger" role="alert">${icon("alert-circle")}<span>${error}</span>${actionButton("refresh", t("retry"))}</div>`;
  // The two don't exclude each other. With both set, the reminder comes first.
  return html`<div class="agenda-floating">${reminder ? reminderStrip() : nothing}${error ? errorStrip() : nothing}</div>`;
}

function problemText(problem: string): string {
  if (problem === "front_matter" || problem === "place" || problem === "duplicate") return t(problem);
  // The code `unreadable` has a text under another name, because that key holds the heading with
  // the count. Other codes are taken for the name of a property: `dueAt` gives "the value of dueAt
  // is invalid".
  return problem === "unreadable" ? t("cannotOpen") : t("badKey", { key: problem });
}

export function quarantineNotice({ quarantinedItemCount: count, quarantinedFiles }: AgendaSnapshot): unknown {
  // The count decides, not the length of the list, so a count above zero shows the heading even
  // without any files to list.
  if (count === 0) return nothing;
  return html`<details class="agenda-quarantine">
    <summary class="agenda-notice">${icon("file-alert")}<span>${t("unreadable", { count })}</span>${icon("chevron-down")}</summary>
    <ul>${quarantinedFiles.map(({ path, problem }) => html`<li><code>${path}</code> ${problemText(problem)}</li>`)}</ul>
    <p>${t("unreadableHint")}</p>
  </details>`;
}
