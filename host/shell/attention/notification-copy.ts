/*
 * Turns the record of a finished task or a pending approval into the title, body and button label
 * of a notification. Every language but zh-CN takes its wording from the shared display copy. For
 * zh-CN the kind of the record picks the branch, and kinds without a branch of their own go to the
 * media copy, which tells videos from pictures.
 */
import { actionLabel, displayCopy } from "../../../shared/attention/display-copy.ts";
import type { TaskAttentionRecord } from "../../../shared/attention/records.ts";
import {
  APPROVAL_ENDING,
  APPROVAL_TITLE,
  safeTaskTitle,
  UNNAMED_OPERATION,
} from "../../../shared/attention/wording.ts";
import { safeMediaContentPolicyMessage } from "../../../shared/media/content-policy.ts";
import type { Language } from "../../../shared/preferences/desktop-preferences.ts";
import { oneLine } from "../../../shared/text/one-line.ts";

export interface NotificationCopy {
  title: string;
  body: string;
  /**
   * May be missing; the completion toast then puts its own label on the button.
   */
  actionLabel?: string;
}

/** A notification may be read on a locked screen, so it shows fixed words and only such names as are plainly harmless. */
export function taskAttentionNotificationCopy(record: TaskAttentionRecord, language: Language): NotificationCopy {
  if (language !== "zh-CN") {
    const { title, message: body } = displayCopy(record, language);
    return { title, body, actionLabel: actionLabel(record.target, language) };
  }
  const { kind, status, title, message, target } = record;
  if (kind === "thread-approval-required") return { title: APPROVAL_TITLE, body: safeApprovalMessage(message) };
  if (kind === "image-to-ui-terminal") return { title, body: message };
  if (kind !== "prompt-drama-terminal") return mediaCopy(record);
  // A production id means the whole film; without one, or with an empty one, the record is about a
  // single shot.
  if (target.kind === "prompt-drama-result" && target.productionId) {
    const heading = status === "failed" ? "成片导出失败" : "成片已完成";
    return { title: heading, body: safeTaskTitle(message) ?? heading, actionLabel: "查看成片" };
  }
  const [heading, fallback] =
    status === "failed" ? ["镜头生成失败", "镜头生成失败。"] : ["镜头生成完成", "镜头已成功生成。"];
  return { title: heading, body: safeTaskTitle(message) ?? fallback, actionLabel: "查看镜头" };
}

/**
 * The status is tested in the order failed, partial, rest, so any other status reads as a success.
 */
function mediaCopy({ kind, status, title, message, metadata }: TaskAttentionRecord): NotificationCopy {
  const isVideo = kind === "prompt-video-terminal";
  // The counting word must follow the medium: 3 and 1 give "3 张成功，1 张未成功" for pictures.
  const [medium, unit] = isVideo ? ["视频", "个"] : ["图片", "张"];
  const succeeded = Math.trunc(metadata?.succeededCount ?? 0);
  const failed = Math.trunc(metadata?.failedCount ?? 0);
  if (status === "failed") {
    const refusal = isVideo && safeMediaContentPolicyMessage(message);
    return refusal
      ? { title: "内容审核未通过", body: refusal }
      : { title: "生成未成功", body: `${medium}生成未成功。` };
  }
  if (status === "partially-succeeded") {
    return { title: `${medium}创作部分完成`, body: `${succeeded} ${unit}成功，${failed} ${unit}未成功` };
  }
  if (isVideo) return { title: "视频创作已完成", body: "视频已成功生成" };
  // A success whose count is missing or 0 still says 1.
  return { title: safeTaskTitle(title) ?? "图片创作已完成", body: `图片已成功生成${Math.max(1, succeeded)}张` };
}

function safeApprovalMessage(message: string): string {
  const line = oneLine(message);
  // A message with another ending yields the empty string, which the pattern below refuses, so the
  // unnamed operation takes its place.
  const operation = line.endsWith(APPROVAL_ENDING) ? line.slice(0, -APPROVAL_ENDING.length).trim() : "";
  return (/^[^<>"'\\/]{1,80}$/.test(operation) ? operation : UNNAMED_OPERATION) + APPROVAL_ENDING;
}
