// The answer of a turn whose model went on calling tools when it was told to answer.
import { basename } from "node:path";
import { isNonBlank } from "../../../shared/rules.ts";
import { oneLine } from "../../../shared/text/one-line.ts";
import { textReader } from "../../../shared/text/texts.ts";
import { textStart } from "../../core/cut-text.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import type { ProviderCompletion } from "../../providers/service/provider-completion.ts";
import { availableSession } from "../../sessions/state/live-session.ts";
import { writtenTurnFiles } from "../html-delivery/written-files.ts";
import type { LoopingTurn } from "./loop-state.ts";
import type { LoopStep } from "./loop-step.ts";

const texts = {
  title: { "zh-CN": "任务还没有做完", "en-US": "The task isn't finished" },
  left: {
    "zh-CN": "模型一直在重复操作，没有给出回答，所以先停在这里。发送“继续”可以接着做剩下的部分。",
    "en-US":
      "The model kept repeating itself instead of answering, so it was stopped here. Send “continue” for the rest.",
  },
  refused: {
    "zh-CN": "模型的工具调用一直没有成功，所以先停在这里。可以换一个模型，或换个说法重试。原因：{reason}",
    "en-US":
      "None of the model's last tool calls worked, so it was stopped here. Try another model, or ask in other words. The reason: {reason}",
  },
  files: { "zh-CN": "到目前为止写好的文件：{names}。", "en-US": "Files written so far: {names}." },
  moreFiles: {
    "zh-CN": "到目前为止写好的文件：{names} 等 {count} 个。",
    "en-US": "{count} files written so far, among them {names}.",
  },
  noFiles: { "zh-CN": "到目前为止没有改动文件。", "en-US": "No files have been changed so far." },
};

const mostNamed = 12;

export function settleUnfinished(
  host: CorvantaBackendHost,
  { sessionId, turnMessageId, loop }: LoopingTurn,
  reply: ProviderCompletion,
): LoopStep {
  const t = textReader(texts, () => host.preferences.language);
  const files = writtenTurnFiles(availableSession(host, sessionId), turnMessageId, null);
  const names = files.slice(0, mostNamed).map((path) => basename(path));
  const kind = files.length > mostNamed ? "moreFiles" : files.length > 0 ? "files" : "noFiles";
  const done = t(kind, { names: names.join(host.preferences.language === "zh-CN" ? "、" : ", "), count: files.length });
  const results = loop.progress.noProgressExecutedToolResults;
  // The later ones may only say that the call was repeated.
  const failure = results.every((result) => result.is_error) && results[0];
  const shortfall = failure ? t("refused", { reason: textStart(oneLine(failure.content), 200) }) : t("left");
  const { toolCalls: _, ...rest } = reply;
  const content = [reply.content, done].filter(isNonBlank).join("\n\n");
  return {
    next: "settle",
    answer: { reply: { ...rest, mode: "provider", content }, shortfall, shortfallTitle: t("title") },
  };
}
