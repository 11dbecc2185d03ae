/*
 * Renders the side sheet for creating or editing an agenda item, and a placeholder sheet while the
 * item is being read. The editor state comes in whole on each render; input goes out through the
 * handlers as partial draft changes or a new save target, and nothing is kept here. Whether a card
 * exists separates editing from planning a new item, and the save target decides between the
 * wording for syncing and for saving. The remaining buttons work through action names, while
 * saving goes through the form's submit event.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import { keyed } from "lit-html/directives/keyed.js";
import { live } from "lit-html/directives/live.js";
import { progressBar } from "../../../controls/content/progress.ts";
import { readTimeSlotEntry, renderTimeSlotField } from "../../../controls/time-slot/time-slot-field.ts";
import { defineTexts } from "../../../texts/texts.ts";
import { type AgendaEditorFields, haveSameFields, type TimeField } from "../model/editor-fields.ts";
import { type AgendaEditorState, canChooseSaveTarget, isRemoteSave } from "../model/panel-state.ts";
import { actionButton, iconButton, type PanelStatus, sideSheet } from "./sheet.ts";

/**
 * Sync messages, save targets and the results of situation are used directly as keys, so these
 * names have to stay in step with those values.
 */
const t = defineTexts({
  edit: { "zh-CN": "编辑事项", "en-US": "Edit item" },
  plan: { "zh-CN": "安排到 {date}", "en-US": "Plan for {date}" },
  newRemote: { "zh-CN": "保存后同步到飞书 My Tasks", "en-US": "Saved to My Tasks in Feishu" },
  newLocal: { "zh-CN": "保存到这台电脑", "en-US": "Saved on this computer" },
  feishuTask: { "zh-CN": "修改后同步到飞书", "en-US": "Changes are synced to Feishu" },
  promote: { "zh-CN": "同步后升级为飞书任务", "en-US": "Syncing turns it into a Feishu task" },
  localItem: { "zh-CN": "修改后会保存为新的本地版本", "en-US": "Changes are saved as a new local version" },
  saving: { "zh-CN": "正在保存", "en-US": "Saving" },
  syncing: { "zh-CN": "正在同步", "en-US": "Syncing" },
  synced: { "zh-CN": "已同步到飞书", "en-US": "Synced to Feishu" },
  stale: { "zh-CN": "数据可能不是最新", "en-US": "May be out of date" },
  keptLocally: {
    "zh-CN": "飞书暂时未完成同步，已保留本机修改",
    "en-US": "Not synced to Feishu yet; your changes are kept on this computer",
  },
  refresh: { "zh-CN": "从飞书刷新", "en-US": "Refresh from Feishu" },
  close: { "zh-CN": "关闭编辑", "en-US": "Close the editor" },
  target: { "zh-CN": "保存位置", "en-US": "Save to" },
  feishu_task: { "zh-CN": "飞书任务", "en-US": "Feishu task" },
  local: { "zh-CN": "仅本机", "en-US": "This computer only" },
  connectHint: { "zh-CN": "连接飞书后可直接同步到 My Tasks", "en-US": "Connect Feishu to sync with My Tasks" },
  title: { "zh-CN": "标题", "en-US": "Title" },
  start: { "zh-CN": "开始时间", "en-US": "Start" },
  due: { "zh-CN": "截止时间", "en-US": "Deadline" },
  feishuDue: { "zh-CN": "飞书截止时间", "en-US": "Deadline in Feishu" },
  new: { "zh-CN": "新增", "en-US": "New" },
  next: { "zh-CN": "下一项", "en-US": "Next" },
  noNext: { "zh-CN": "没有下一项", "en-US": "No next item" },
  delete: { "zh-CN": "删除", "en-US": "Delete" },
  sync: { "zh-CN": "同步", "en-US": "Sync" },
  save: { "zh-CN": "保存", "en-US": "Save" },
  reading: { "zh-CN": "正在读取最新内容", "en-US": "Reading the latest version" },
  readingHint: { "zh-CN": "完成后可直接编辑与同步", "en-US": "You can edit and sync it in a moment" },
  stopReading: { "zh-CN": "取消读取", "en-US": "Stop reading" },
});

/**
 * Renamed on export, since t is the usual local name for a file's own texts.
 */
export { t as editorText };

/**
 * What the form reports back. The caller is expected to update the state and render again.
 */
export interface EditorHandlers {
  /**
   * Takes only the fields that changed; the others must keep their draft values.
   */
  changeDraft(changes: Partial<AgendaEditorFields>): void;
  chooseSaveTarget(target: AgendaEditorState["saveTarget"]): void;
}

/**
 * Ties the submit button to the form. The button sits in the sheet's footer, outside the form
 * element, so without this id it would submit nothing.
 */
const formId = "agenda-editor-form";

export function renderEditor(editor: AgendaEditorState, status: PanelStatus, on: EditorHandlers): TemplateResult {
  const { card, date, syncMessage, draft, original } = editor;
  // A "synced" message holds only for the version that was synced. Once the draft differs from the
  // original, the message is no longer true and must not be shown.
  const isOutdated = syncMessage === "synced" && !haveSameFields(draft, original);
  const isSyncing = syncMessage === "syncing";
  // Only a Feishu task has something to refresh from. The button is disabled during a sync.
  const refresh =
    card?.source === "feishu_task" ? iconButton("editor-refresh", "refresh", t("refresh"), isSyncing) : nothing;
  // The subtitle prefers the sync message and falls back to the situation. After a sync it reads
  // "Synced to Feishu"; typing one letter in the title makes isOutdated true, and it returns to
  // "Changes are synced to Feishu". The body is keyed by the original, so a new original object
  // rebuilds the inputs instead of reusing elements that still hold typed text.
  return sideSheet(
    {
      title: card ? t("edit") : t("plan", { date: date ?? "" }),
      subtitle: t((!isOutdated && syncMessage) || situation(editor)),
      tools: [refresh, iconButton("editor-close", "x", t("close"))],
      body: keyed(editor.original, form(editor, on)),
      footer: html`${card ? itemButtons(editor) : nothing}
        <button type="submit" form=${formId} class="button primary" ?disabled=${isSyncing}>${t(isRemoteSave(editor) ? "sync" : "save")}</button>`,
    },
    status,
  );
}

/**
 * Returns a text key for where a save will go. For a local item with Feishu as the target that is
 * "promote", because saving turns it into a Feishu task.
 */
function situation(editor: AgendaEditorState) {
  if (!editor.card) return isRemoteSave(editor) ? "newRemote" : "newLocal";
  if (editor.card.source === "feishu_task") return "feishuTask";
  return isRemoteSave(editor) ? "promote" : "localItem";
}

/**
 * Title and times report each change at once, so the draft is current before the form is
 * submitted. With novalidate the browser doesn't block the submit or show its own messages, in
 * spite of the required title.
 */
function form(editor: AgendaEditorState, on: EditorHandlers): TemplateResult {
  const { card, draft, errors } = editor;
  // Both time fields share this setup. The name selects the draft value and the error, and is also
  // the key of the reported change.
  const timeField = (name: TimeField, label: string, errorId: string) =>
    renderTimeSlotField({
      mode: "datetime",
      name,
      label,
      ariaLabel: label,
      value: draft[name],
      error: errors[name],
      errorId,
      // An empty entry becomes null, so a cleared time is stored as no time and not as an empty
      // string.
      onChange: (field) => on.changeDraft({ [name]: readTimeSlotEntry(field) || null }),
    });
  return html`<form id=${formId} class="agenda-form" data-agenda-editor novalidate>
    ${canChooseSaveTarget(card) ? saveLocation(editor, on) : nothing}
    <label class="field">
      <span class="label">${t("title")}</span>
      <input class="input" name="title" required autocomplete="off" data-first-focus value=${draft.title}
        @input=${(event: Event) => on.changeDraft({ title: (event.target as HTMLInputElement).value })} />
    </label>
    ${timeField("scheduledStart", t("start"), "agenda-editor-start-error")}
    ${timeField("dueAt", t(card?.source === "feishu_task" ? "feishuDue" : "due"), "agenda-editor-due-error")}
  </form>`;
}

/**
 * Shown only if the card allows a choice of target. Without a syncTarget the Feishu option is
 * disabled, while the local one stays available.
 */
function saveLocation({ card, saveTarget, syncTarget }: AgendaEditorState, on: EditorHandlers): TemplateResult {
  // A click changes the radio's checked state in the browser without a render. The live directive
  // compares with that actual state, so the radios follow saveTarget even if the last rendered
  // value was the same.
  const radio = (target: AgendaEditorState["saveTarget"], disabled: boolean) =>
    html`<label><input type="radio" name="saveTarget" .checked=${live(target === saveTarget)} ?disabled=${disabled}
      @change=${() => on.chooseSaveTarget(target)} />${t(target)}</label>`;
  // There are three outcomes: no syncTarget gives the hint to connect, an existing card gives the
  // promotion notice, and a new item with a syncTarget gives no hint.
  const hint = syncTarget ? card && t("promote") : t("connectHint");
  return html`<div class="field">
    <span class="label">${t("target")}</span>
    <div class="segments" role="radiogroup" aria-label=${t("target")}>${radio("feishu_task", !syncTarget)}${radio("local", false)}</div>
    ${hint ? html`<p class="hint">${hint}</p>` : nothing}
  </div>`;
}

/**
 * Used only when a card exists. Without a next item the button is disabled and its accessible name
 * explains why; otherwise the attribute is left out and the visible text serves as the name.
 */
const itemButtons = ({ nextAvailable }: AgendaEditorState) =>
  html`<div class="agenda-item-buttons">
    ${actionButton("editor-new", t("new"), { look: "quiet" })}
    <button type="button" class="button quiet" data-agenda-action="editor-next" ?disabled=${!nextAvailable}
      aria-label=${nextAvailable ? nothing : t("noNext")}>${t("next")}</button>
    ${actionButton("editor-delete", t("delete"), { look: "quiet" })}
  </div>`;

/**
 * Takes just a title, because the rest of the item isn't there yet, and shows it as the subtitle
 * so it's clear which item is being opened.
 */
export function renderEditorLoading({ title }: { title: string }, status: PanelStatus): TemplateResult {
  const body = html`<div class="empty" role="status" data-agenda-editor-loading>${progressBar(t("reading"))}${t("readingHint")}</div>`;
  // Has its own action, apart from editor-close, because closing here means stopping the read and
  // there is no draft to ask about.
  const tools = iconButton("editor-loading-close", "x", t("stopReading"));
  return sideSheet({ title: t("reading"), subtitle: title, tools, body }, status);
}
