import type { MessageBlock } from "../../../shared/session/message-block.ts";
import { failureSentence, whatHappened } from "../../../shared/session/turn-failure.ts";
import { currentLanguage, defineTexts } from "../../texts/texts.ts";
import { element, icon } from "../element.ts";
import type { Turn } from "../turn/turn.ts";
import type { FailureSummary } from "./failure-summary.ts";
import { storedPauseFailure } from "./stored-failures.ts";

const t = defineTexts({
  resumable: {
    "zh-CN": "提示和已完成的步骤都已保留：点击“继续执行”接着做，或换一个模型再发送消息。",
    "en-US": "Your prompt and all steps so far are kept: resume the task, or choose another model and send a message.",
  },
  left: {
    "zh-CN": "任务没有继续。已完成的步骤都已保留。",
    "en-US": "The task went no further. Its steps are kept.",
  },
  stopped: { "zh-CN": "回答在这里被你停止", "en-US": "You stopped the answer here" },
});

const isFailure = (block: MessageBlock) => block.kind === "failure";

/** For a turn that is paused, or was left so: says so when it was the provider or the disk that stopped it. */
export function interruptedAnswerSummary(turn: Turn, artifactCount: number): FailureSummary | null {
  const note = turn.replies.at(-1);
  if (turn.isPausedByUser || note?.role !== "system") return null;
  const failure = note.blocks?.find(isFailure) ?? storedPauseFailure(note, turn.runtimeSteps);
  if (!failure) return null;
  const isOver = turn.end === "failed";
  return {
    turnMessageId: turn.id,
    title: (isOver ? whatHappened : failureSentence)(failure, currentLanguage()),
    detail: t(isOver ? "left" : "resumable"),
    status: "failed",
    artifactCount,
    reason: failure.reason,
  };
}

/** What the paused turn has found, which stands in the answer's place until it is resumed. */
export const findingsOf = ({ replies }: Turn): MessageBlock[] =>
  replies.at(-1)?.blocks?.filter(({ kind }) => kind === "markdown") ?? [];

export const stoppedLine = (): HTMLElement =>
  element("p", "turn-stopped-line", icon("ri-stop-circle-line"), t("stopped"));
