import { reportedFailure } from "../../../shared/providers/reported-failure.ts";
import { defineTexts } from "../../texts/texts.ts";
import { element, icon } from "../element.ts";
import { isProviderPauseNote, isStoragePauseNote } from "../messages/feed-filter.ts";
import type { Turn } from "../turn/turn.ts";
import type { FailureSummary } from "./failure-summary.ts";

const t = defineTexts({
  interruptedTitle: { "zh-CN": "模型服务中断了", "en-US": "The model service was interrupted" },
  interruptedDetail: {
    "zh-CN": "已完成的步骤都已保留。服务恢复后，点击“继续执行”即可接着做。",
    "en-US": "The steps so far are kept. Resume the task once the service is back.",
  },
  refusedTitle: { "zh-CN": "模型服务拒绝了请求", "en-US": "The model service refused the request" },
  refusedDetail: {
    "zh-CN": "已完成的步骤都已保留。排除原因后点击“继续执行”，或换一个模型再发送消息。原因：{reason}",
    "en-US":
      "The steps so far are kept. Resume once the cause is fixed, or choose another model and send a message. Its reason: {reason}",
  },
  limitedTitle: { "zh-CN": "模型服务暂时限制了请求", "en-US": "The model service is limiting requests" },
  limitedDetail: {
    "zh-CN": "已完成的步骤都已保留。请稍等片刻，再点击“继续执行”。原因：{reason}",
    "en-US": "The steps so far are kept. Wait a moment, then resume the task. Its reason: {reason}",
  },
  leftDetail: {
    "zh-CN": "任务没有继续。已完成的步骤都已保留。",
    "en-US": "The task went no further. Its steps are kept.",
  },
  stopped: { "zh-CN": "回答在这里被你停止", "en-US": "You stopped the answer here" },
  unsavedTitle: { "zh-CN": "任务无法保存", "en-US": "The task could not be saved" },
  unsavedDetail: {
    "zh-CN": "磁盘已满或无法写入。腾出空间后，点击“继续执行”即可接着做。",
    "en-US": "The disk is full or can't be written. Make some room, then resume the task.",
  },
});

/** For a turn that is paused, or was left so: says so when it was the provider or the disk that stopped it. */
export function interruptedAnswerSummary(turn: Turn, artifactCount: number): FailureSummary | null {
  const note = turn.replies.at(-1);
  if (turn.isPausedByUser || !note) return null;
  const isUnsaved = isStoragePauseNote(note);
  if (!isUnsaved && !isProviderPauseNote(note)) return null;
  const failure =
    (!isUnsaved && turn.runtimeSteps.find(({ title }) => title === "Provider request failed")?.detail) || "";
  const { kind, reason = "" } = reportedFailure(failure) ?? {};
  const providerCause = kind === "refused" || kind === "limited" ? kind : "interrupted";
  const cause = isUnsaved ? "unsaved" : providerCause;
  const detail = turn.nextPrompt ? "leftDetail" : (`${cause}Detail` as const);
  // A refusal's reason is in the detail already.
  const hasReason = detail === "refusedDetail" || detail === "limitedDetail";
  return {
    turnMessageId: turn.id,
    title: t(`${cause}Title`),
    detail: t(detail, { reason }),
    status: "failed",
    artifactCount,
    diagnostics: hasReason ? "" : failure || note.content,
  };
}

export const stoppedLine = (): HTMLElement =>
  element("p", "turn-stopped-line", icon("ri-stop-circle-line"), t("stopped"));
