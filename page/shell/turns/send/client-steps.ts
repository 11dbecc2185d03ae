// The step that the page shows by itself until the host reports its first one.
import type { TaskRuntimeStep } from "../../../../shared/session/progress/runtime-step.ts";
import { MAX_RUNTIME_STEPS } from "../../../../shared/session/progress/step-rules.ts";
import { messageTimeLabel } from "../../../../shared/text/time-labels.ts";
import { defineTexts } from "../../../texts/texts.ts";
import { state } from "../../state.ts";
import { isCurrentSessionOperationActive } from "../../threads/turn-state.ts";

const t = defineTexts({
  title: { "zh-CN": "正在思考", "en-US": "Thinking" },
  withAttachments: {
    "zh-CN": "已接收 {count} 个附件，正在交给本地运行时判定读取方式。",
    "en-US": "{count} attachment(s) received; handing them to the local runtime.",
  },
  plain: {
    "zh-CN": "正在把请求交给本地运行时；真实读取、搜索、写入或审批会按事件追加。",
    "en-US": "Handing the request to the local runtime; real read, search, write, or approval events will appear here.",
  },
});

/**
 * Puts a step at the front of the list and ends the active steps of the same turn, so the new one
 * is that turn's only active step. Steps of other turns keep their status.
 */
function pushClientRuntimeStep(step: Omit<TaskRuntimeStep, "id" | "timestampLabel">): void {
  const earlier = state.runtimeSteps.map(
    (one): TaskRuntimeStep =>
      one.turnMessageId === step.turnMessageId && one.status === "active" ? { ...one, status: "done" } : one,
  );
  const pushed = { ...step, id: `client-${step.kind}-${Date.now()}`, timestampLabel: messageTimeLabel() };
  // The newest step stands first, so the cut at MAX_RUNTIME_STEPS drops the oldest ones from the
  // end.
  state.runtimeSteps = [pushed, ...earlier].slice(0, MAX_RUNTIME_STEPS);
}

/** The caller renders. */
export function startClientExecutionWaterfall(attachmentCount: number, turnMessageId: string): void {
  // The operation has to be started for this very turn beforehand, as showOpeningPrompt does.
  // Otherwise no step is added.
  if (!isCurrentSessionOperationActive() || state.operationTurnMessageId !== turnMessageId) return;
  // Two attachments give the text with the count 2, and none gives the plain one.
  const detail = attachmentCount > 0 ? t("withAttachments", { count: attachmentCount }) : t("plain");
  pushClientRuntimeStep({ kind: "runtime", title: t("title"), detail, status: "active", turnMessageId });
}
