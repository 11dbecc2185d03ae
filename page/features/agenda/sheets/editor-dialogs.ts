/*
 * Builds the confirmation questions that stand between a button of the editor or a card and an
 * action that would lose, move or finish something. Each function only picks texts and buttons and
 * hands them to the shared question layout, which also shows the panel's error. The answers leave
 * as action names on the buttons, so a changed name here needs the same change where the action is
 * handled.
 */
import type { TemplateResult } from "lit-html";
import type { AgendaItem } from "../../../../shared/agenda/item.ts";
import type { AgendaCard } from "../../../../shared/agenda/snapshot.ts";
import { defineTexts } from "../../../texts/texts.ts";
import type { AgendaDiscardConfirm } from "../model/panel-state.ts";
import { actionButton, type PanelStatus, question } from "./sheet.ts";

/**
 * The keys close, new, next and delete are the possible discard reasons. Their texts are put into
 * the middle of discardText, which is why the English ones begin in lower case.
 */
const t = defineTexts({
  cancel: { "zh-CN": "取消", "en-US": "Cancel" },
  discardTitle: { "zh-CN": "放弃未保存的修改？", "en-US": "Discard your changes?" },
  discardText: { "zh-CN": "继续{action}会丢失当前修改。", "en-US": "If you {action}, your changes will be lost." },
  close: { "zh-CN": "关闭编辑", "en-US": "close the editor" },
  new: { "zh-CN": "新建事项", "en-US": "start a new item" },
  next: { "zh-CN": "进入下一项", "en-US": "go to the next item" },
  delete: { "zh-CN": "删除事项", "en-US": "delete the item" },
  keepEditing: { "zh-CN": "继续编辑", "en-US": "Keep editing" },
  discard: { "zh-CN": "放弃修改", "en-US": "Discard changes" },
  refreshTitle: { "zh-CN": "刷新飞书最新内容？", "en-US": "Refresh from Feishu?" },
  refreshText: { "zh-CN": "当前修改还没有同步，请选择如何继续。", "en-US": "Your changes haven't been synced yet." },
  discardAndRefresh: { "zh-CN": "放弃修改并刷新", "en-US": "Discard and refresh" },
  syncAndRefresh: { "zh-CN": "同步修改并刷新", "en-US": "Sync and refresh" },
  remoteTitle: { "zh-CN": "处理这条飞书任务", "en-US": "Remove this Feishu task" },
  remoteText: {
    "zh-CN":
      "仅移入历史会保留飞书任务；同时删除会从飞书中删除任务，本地副本仍保留在历史记录。 此操作会删除飞书中的任务。",
    "en-US":
      "Moving it to the history keeps the task in Feishu. Deleting removes it from Feishu; the local copy stays in the history.",
  },
  archiveOnly: { "zh-CN": "仅移入历史", "en-US": "Move to history" },
  deleteRemote: { "zh-CN": "同时删除飞书任务", "en-US": "Also delete in Feishu" },
  archiveTitle: { "zh-CN": "移入历史？", "en-US": "Move to the history?" },
  archiveText: {
    "zh-CN": "该事项会从活动列表移除，可在历史记录中重新打开。",
    "en-US": "It leaves your lists, and can be reopened from the history.",
  },
  archive: { "zh-CN": "移入历史", "en-US": "Move to history" },
  completeTitle: { "zh-CN": "确认完成该事项", "en-US": "Complete this item?" },
  completeText: {
    "zh-CN": "完成后会移入历史记录，仍可重新打开。",
    "en-US": "It moves to the history, where it can be reopened.",
  },
  complete: { "zh-CN": "确认完成", "en-US": "Complete" },
});

/**
 * One dialog serves several ways of leaving a changed draft; only the inserted phrase differs. The
 * action "next" gives "If you go to the next item, your changes will be lost."
 */
export function renderEditorDiscardDialog(action: AgendaDiscardConfirm, status: PanelStatus): TemplateResult {
  const buttons = [
    actionButton("editor-discard-cancel", t("keepEditing")),
    actionButton("editor-discard-confirm", t("discard"), { look: "primary" }),
  ];
  return question({ title: t("discardTitle"), text: t("discardText", { action: t(action) }), buttons }, status);
}

/**
 * Offers three ways out, because refreshing can either drop the unsynced changes or send them
 * first. Syncing is the primary choice, as it keeps the edits.
 */
export function renderEditorRefreshDialog(status: PanelStatus): TemplateResult {
  const buttons = [
    actionButton("editor-refresh-cancel", t("cancel")),
    actionButton("editor-refresh-discard", t("discardAndRefresh")),
    actionButton("editor-refresh-sync", t("syncAndRefresh"), { look: "primary" }),
  ];
  return question({ title: t("refreshTitle"), text: t("refreshText"), buttons }, status);
}

/**
 * The source of the item decides the question. Items that are not Feishu tasks can only move to
 * the history, while a Feishu task also offers deletion in Feishu.
 */
export function renderEditorDeleteDialog({ source, title: subject }: AgendaItem, status: PanelStatus): TemplateResult {
  const cancel = actionButton("editor-delete-cancel", t("cancel"));
  // Returns early, so the remote delete button can't appear for an item without a Feishu task
  // behind it.
  if (source !== "feishu_task") {
    const buttons = [cancel, actionButton("editor-delete-local", t("archive"), { look: "primary" })];
    return question({ title: t("archiveTitle"), text: t("archiveText"), subject, buttons }, status);
  }
  // The middle button uses the same editor-delete-local action as the dialog for other items; only
  // its label differs. The remote deletion has its own action and the danger look.
  const buttons = [
    cancel,
    actionButton("editor-delete-local", t("archiveOnly")),
    actionButton("editor-delete-remote", t("deleteRemote"), { look: "danger" }),
  ];
  return question({ title: t("remoteTitle"), text: t("remoteText"), subject, buttons }, status);
}

export function renderCompletionDialog({ title: subject }: AgendaCard, status: PanelStatus): TemplateResult {
  // Both buttons are disabled while loading, cancel included, so the dialog can't be answered a
  // second time while the completion is running.
  const disabled = status.loading;
  // The confirming button is marked for the first focus, although cancel comes before it in the
  // row.
  const buttons = [
    actionButton("complete-cancel", t("cancel"), { disabled }),
    actionButton("complete-confirm", t("complete"), { look: "primary", disabled, isFirst: true }),
  ];
  // Overrides the default alertdialog role with a plain dialog, as completing can be undone from
  // the history.
  return question({ role: "dialog", title: t("completeTitle"), text: t("completeText"), subject, buttons }, status);
}
