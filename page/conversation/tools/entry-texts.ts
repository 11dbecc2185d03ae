// What a row of the timeline says, and its icon.
import { INTERRUPTED_NOTICE, type TaskTimelineEntry } from "../../../shared/session/progress/task-timeline.ts";
import { localizeApprovalTitle } from "../../approvals/approval-texts.ts";
import {
  type EntryResult,
  taskTimelineActionIconClass,
  toolTimelineKind,
} from "../../runtime/timeline/tools/action-kinds.ts";
import { taskTimelineEntryLabel, toolTimelineTitle } from "../../runtime/timeline/tools/tool-titles.ts";
import { currentLanguage, defineTexts } from "../../texts/texts.ts";
import { type Turn, taskTimelineActionResult } from "../turn/turn.ts";

const t = defineTexts({
  awaitingAuthorization: { "zh-CN": "等待用户授权", "en-US": "Waiting for authorization" },
  ended: { "zh-CN": "已结束", "en-US": "Ended" },
  approved: { "zh-CN": "已批准", "en-US": "Approved" },
  rejected: { "zh-CN": "已拒绝", "en-US": "Rejected" },
  failed: { "zh-CN": "失败", "en-US": "Failed" },
  cancelled: { "zh-CN": "已取消", "en-US": "Cancelled" },
  interrupted: { "zh-CN": "已中断", "en-US": "Interrupted" },
  awaitingApproval: { "zh-CN": "等待确认", "en-US": "Awaiting approval" },
  pending: { "zh-CN": "等待", "en-US": "Pending" },
  confirmToContinue: { "zh-CN": "确认后继续任务", "en-US": "Confirm to continue" },
  statusUpdated: { "zh-CN": "任务状态已更新", "en-US": "Task status updated" },
  activity: { "zh-CN": "操作记录", "en-US": "Activity" },
});

/**
 * Compared as exact strings with the kind of an approval.
 */
const sidebarReviewKinds = ["content_review", "ppt_stage", "image_gen"];

/** Empty for work that runs or has ended well. */
export function taskTimelineStatusLabel({ kind, status, approvalRef, systemNotice }: TaskTimelineEntry): string {
  // Changes the wording for two statuses only: pending reads "Waiting for authorization" and
  // rejected reads "Ended". The others read as they do for any entry.
  const isAuthorization = approvalRef?.approvalKind === "wecom_authorization";
  switch (status) {
    case "pending":
      if (isAuthorization) return t("awaitingAuthorization");
      return t(kind === "approval" ? "awaitingApproval" : "pending");
    case "rejected":
      return t(isAuthorization ? "ended" : "rejected");
    case "cancelled":
      // An interruption has no status of its own: it is a cancelled entry whose notice carries
      // this code.
      return t(systemNotice?.code === INTERRUPTED_NOTICE ? "interrupted" : "cancelled");
    case "approved":
    case "failed":
      // The status itself is the key of the text here, so these two keys must be spelled like the
      // statuses.
      return t(status);
    default:
      return "";
  }
}

/**
 * The order of the checks decides. A failed, cancelled or rejected entry shows that outcome even
 * when it has a result, and a result comes before the kind, so an approval with one gets the icon
 * of its action.
 */
export function taskTimelineIconClass(entry: TaskTimelineEntry, result: EntryResult): string {
  const { kind, status } = entry;
  if (status === "failed") return "ri-error-warning-line";
  if (status === "cancelled" || status === "rejected") return "ri-close-line";
  if (result || kind === "tool_event") return taskTimelineActionIconClass(toolTimelineKind(entry, result));
  if (kind === "approval") return "ri-shield-check-line";
  // What is left over, such as an assistant segment without a result, gets the loader icon.
  return kind === "system_notice" ? "ri-information-line" : "ri-loader-4-line";
}

/** True for an approval that the user answers in the right rail. */
export function isSidebarReviewTimelineEntry(turn: Turn, { kind, approvalRef }: TaskTimelineEntry): boolean {
  if (kind !== "approval" || !approvalRef) return false;
  const record = turn.approvalHistory.find(({ id }) => id === approvalRef.approvalId);
  // The kind in the turn's history wins; the one in the entry's reference counts only when the
  // history has no such approval.
  return sidebarReviewKinds.includes(record?.kind ?? approvalRef.approvalKind);
}

/**
 * A completed approval of the right rail is handled before the kinds, so its label is localized as
 * it stands, without the trimming in `approvalTitle` and without a fallback for an empty label.
 */
export function taskTimelineEntryTitle(turn: Turn, entry: TaskTimelineEntry): string {
  const label = taskTimelineEntryLabel(entry);
  if (entry.status === "completed" && isSidebarReviewTimelineEntry(turn, entry)) return localizeApprovalTitle(label);
  switch (entry.kind) {
    case "tool_event":
      return toolTimelineTitle(entry, taskTimelineActionResult(turn, entry), currentLanguage());
    case "approval":
      return label ? approvalTitle(label, entry) : t("confirmToContinue");
    case "system_notice":
      return label || t("statusUpdated");
    case "assistant_segment":
      return label || entry.toolRef?.name || t("activity");
  }
}

/** A denied action leaves no other row, so this one says what it was. */
function approvalTitle(label: string, { status, toolRef }: TaskTimelineEntry): string {
  // Takes the outcome off the end before localizing: "Write file Approved" becomes "Write file".
  // The case of the letters does not matter, but a space must come before the word, so a label
  // that is just "approved" stays.
  const title = localizeApprovalTitle(label.replace(/\s(?:approved|rejected)$/i, "").trimEnd());
  // Runs of white space in the target become one space, so a command of several lines stays on
  // one: "a\n  b" is added as "a b".
  return status === "rejected" && toolRef?.target ? `${title} ${toolRef.target.replace(/\s+/g, " ")}` : title;
}

/** The document that the user confirmed, or was shown, in the approval that an entry names. */
export function reviewedText(turn: Turn, { approvalRef }: TaskTimelineEntry): string | undefined {
  if (!approvalRef) return undefined;
  const confirmed = turn.approvalHistory.find(({ id }) => id === approvalRef.approvalId)?.reviewedText;
  const approvals = turn.replies.flatMap(({ blocks = [] }) => blocks.filter((block) => block.kind === "approval"));
  const shown = approvals.find(
    ({ contentReview, approvalId }) => contentReview && approvalId === approvalRef.approvalId,
  );
  // An empty confirmed text still counts as confirmed; only a missing one falls back to what was
  // shown.
  return confirmed ?? shown?.editableText;
}
