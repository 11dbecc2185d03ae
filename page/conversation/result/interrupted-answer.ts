import { defineTexts } from "../../texts/texts.ts";
import { isProviderPauseNote, isStoragePauseNote } from "../messages/feed-filter.ts";
import type { Turn } from "../turn/turn.ts";
import type { FailureSummary } from "./failure-summary.ts";

const t = defineTexts({
  title: { "zh-CN": "模型服务中断了", "en-US": "The model service was interrupted" },
  detail: {
    "zh-CN": "已完成的步骤都已保留。服务恢复后，点击“继续执行”即可接着做。",
    "en-US": "The steps so far are kept. Resume the task once the service is back.",
  },
  unsavedTitle: { "zh-CN": "任务无法保存", "en-US": "The task could not be saved" },
  unsavedDetail: {
    "zh-CN": "磁盘已满或无法写入。腾出空间后，点击“继续执行”即可接着做。",
    "en-US": "The disk is full or can't be written. Make some room, then resume the task.",
  },
});

/** For a paused turn: says so when it was the provider or the disk that stopped it. */
export function interruptedAnswerSummary(turn: Turn, artifactCount: number): FailureSummary | null {
  const note = turn.replies.at(-1);
  if (turn.isPausedByUser || !note) return null;
  const isUnsaved = isStoragePauseNote(note);
  if (!isUnsaved && !isProviderPauseNote(note)) return null;
  const providerFailure = turn.runtimeSteps.find(({ title }) => title === "Provider request failed");
  return {
    turnMessageId: turn.id,
    title: t(isUnsaved ? "unsavedTitle" : "title"),
    detail: t(isUnsaved ? "unsavedDetail" : "detail"),
    status: "failed",
    artifactCount,
    diagnostics: (!isUnsaved && providerFailure?.detail) || note.content,
  };
}
