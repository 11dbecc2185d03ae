/*
 * Words the progress of a request for display, and turns an assistant's command into the input
 * that a collaboration takes.
 */
import { defineTexts } from "../../../texts/texts.ts";
import type { AssistantRequest } from "./assistant.ts";
import type { RevisionInput } from "./collaboration.ts";
import type { ActiveRequest } from "./request-registries.ts";

const t = defineTexts({
  preparing: { "zh-CN": "准备素材与保存上下文…", "en-US": "Saving the draft and its references…" },
  model: { "zh-CN": "AI 正在生成修订…已用 {seconds} 秒", "en-US": "The AI is revising… {seconds} s" },
  organizing: { "zh-CN": "正在整理修订结果…", "en-US": "Preparing the revision…" },
});

export function requestStatus({ phase, startedAt }: Pick<ActiveRequest, "phase" | "startedAt">): string {
  // Seconds are rounded down, so 4,900 ms show as 4. Only the text for "model" has a place for
  // them.
  return t(phase, { seconds: Math.floor((Date.now() - startedAt) / 1000) });
}

/** What the assistant's command means to the collaboration. "selected-text" is no action, only the selection's own mark. */
export function requestInput({ command, actionKey, selection }: AssistantRequest): RevisionInput {
  // Members without a value are left out, and the selection is copied, so the input doesn't share
  // that object with the request.
  return {
    instruction: command,
    ...(actionKey && actionKey !== "selected-text" && { actionKey }),
    ...(selection && { selection: { ...selection } }),
  };
}
