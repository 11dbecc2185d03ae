// Replies that the model didn't get to finish, and calls whose arguments can't be read.
import { toolErrorResult } from "../../../shared/agent/tool-input.ts";
import type { ToolCallUse } from "../../../shared/agent/tool-records.ts";
import { textReader } from "../../../shared/text/texts.ts";
import { canRecord } from "../../context/recording/history-loading.ts";
import { textPart, userItem } from "../../context/recording/items.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import type { ProviderCompletion } from "../../providers/service/provider-completion.ts";
import type { EarlyEnd } from "../../providers/transport/usable-answer.ts";
import { failedCompletion } from "../model-call/model-call.ts";
import { closeCalls } from "./answer-calls.ts";
import { isBudgetSpent, type LoopingTurn } from "./loop-state.ts";
import { type LoopStep, nextRound } from "./loop-step.ts";

const forUser = {
  incomplete: { "zh-CN": "回答不完整", "en-US": "The answer is incomplete" },
  output_limit: {
    "zh-CN": "回答达到了模型的输出上限。发送“继续”可以接着写。",
    "en-US": "The model reached its output limit. Send “continue” for the rest.",
  },
  content_filter: {
    "zh-CN": "模型服务的内容过滤中止了回答。",
    "en-US": "The model service's content filter ended the answer.",
  },
  noAnswer: {
    "zh-CN": "模型还没开始回答就达到了输出上限。可以降低推理强度，或把任务拆小后重试。",
    "en-US":
      "The model reached its output limit before it began to answer. Lower the reasoning effort, or ask for less at once.",
  },
  callsTooLong: {
    "zh-CN": "模型的工具调用接连达到输出上限，因此没有执行。可以让它分几次完成，或换一个模型。",
    "en-US":
      "The model's tool call reached its output limit twice, so it was not run. Ask for the work in smaller parts, or try another model.",
  },
  callsInvalid: {
    "zh-CN": "模型的工具调用参数始终不是有效的 JSON，因此没有执行。可以重试，或换一个模型。",
    "en-US":
      "The model kept sending tool calls that aren't valid JSON, so they were not run. Try again, or try another model.",
  },
  callsUntranslated: {
    "zh-CN":
      "模型把工具调用写成了文字，它的服务器没有把它转换成真正的调用，因此没有执行。请在模型服务器上启用工具调用，或换一个模型。",
    "en-US":
      "The model wrote its tool call as text, and its server didn't translate it, so nothing was run. Turn on tool calling in the model server, or try another model.",
  },
};

const answerNotes: Record<EarlyEnd, string> = {
  output_limit:
    "Your last answer was cut off by the output limit. If the user asks you to continue, go on from where it ends.",
  content_filter: "Your last answer was cut off by the service's content filter.",
};

const callResults: Record<NonNullable<ToolCallUse["unreadable"]>, string> = {
  output_limit:
    "This call was not executed: your reply reached the output limit inside its arguments. Send less in one reply. For a long file, write its first part with write_file and add the rest with edit_file, one part in each reply.",
  invalid_json:
    "This call was not executed: its arguments were not a valid JSON object, and are shown here as {}. Send the call again with valid JSON; escape quotes, backslashes and line breaks in strings.",
};

/** Keeps the part that was written, and tells user and model that it is only a part. */
export function settleCutAnswer(
  host: CorvantaBackendHost,
  { sessionId, turnMessageId }: LoopingTurn,
  reply: ProviderCompletion,
  earlyEnd: EarlyEnd,
): LoopStep {
  const t = textReader(forUser, () => host.preferences.language);
  if (!reply.content.trim()) return { next: "settle", answer: { reply: failedCompletion(reply, t("noAnswer")) } };
  if (canRecord(host, sessionId)) {
    const note = textPart(`<host_notice>\n${answerNotes[earlyEnd]}\n</host_notice>`);
    host.contextManager.append(sessionId, [userItem(turnMessageId, "host_action", note)]);
  }
  return { next: "settle", answer: { reply, shortfall: t(earlyEnd), shortfallTitle: t("incomplete") } };
}

export function settleUntranslatedCall(host: CorvantaBackendHost, reply: ProviderCompletion): LoopStep {
  const t = textReader(forUser, () => host.preferences.language);
  return { next: "settle", answer: { reply: failedCompletion(reply, t("callsUntranslated")) } };
}

/** None of the reply's calls runs, since the later ones may depend on the broken one. The model may try again. */
export function unreadableCalls(
  host: CorvantaBackendHost,
  turn: LoopingTurn,
  reply: ProviderCompletion,
): LoopStep | null {
  const { toolCalls = [] } = reply;
  const results = toolCalls.flatMap((call) =>
    call.unreadable ? toolErrorResult(call, callResults[call.unreadable]) : [],
  );
  if (results.length === 0) return null;

  // Each cut reply costs the user the whole output limit, so there is only one more try.
  const isCut = ({ unreadable }: ToolCallUse) => unreadable === "output_limit";
  const wasCut = toolCalls.some(isCut);
  const givesUp = isBudgetSpent(turn.loop) || (wasCut && turn.loop.progress.lastExecutedToolCalls.some(isCut));
  if (!givesUp) return nextRound(turn, reply, results);
  closeCalls(host, turn, reply, results);
  const t = textReader(forUser, () => host.preferences.language);
  return { next: "settle", answer: { reply: failedCompletion(reply, t(wasCut ? "callsTooLong" : "callsInvalid")) } };
}
