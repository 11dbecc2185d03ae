import { defineTexts } from "../../texts/texts.ts";
import { isProviderPauseNote } from "../messages/feed-filter.ts";
import type { Turn } from "../turn/turn.ts";
import type { FailureSummary } from "./failure-summary.ts";

const t = defineTexts({
  title: { "zh-CN": "模型服务中断了", "en-US": "The model service was interrupted" },
  detail: {
    "zh-CN": "已完成的步骤都已保留。服务恢复后，点击“继续执行”即可接着做。",
    "en-US": "The steps so far are kept. Resume the task once the service is back.",
  },
});

/** For a paused turn: says so when it was the provider that stopped it. */
export function interruptedAnswerSummary(turn: Turn, artifactCount: number): FailureSummary | null {
  const note = turn.replies.at(-1);
  if (turn.isPausedByUser || !note || !isProviderPauseNote(note)) return null;
  return {
    turnMessageId: turn.id,
    title: t("title"),
    detail: t("detail"),
    status: "failed",
    artifactCount,
    diagnostics: turn.runtimeSteps.find(({ title }) => title === "Provider request failed")?.detail ?? note.content,
  };
}
