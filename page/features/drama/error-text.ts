import { mediaProviderFailureMessage } from "../../../shared/media/failure-category.ts";
import { FAILURE_ADVICE } from "../../../shared/media/failure-words.ts";
import { errorMessage } from "../../../shared/text/error-message.ts";
import { failureInLanguage } from "../../texts/media-failures.ts";
import { defineTexts } from "../../texts/texts.ts";
import { hostSentence } from "./host-sentences.ts";

const t = defineTexts({
  failed: { "zh-CN": "未能完成，请重试。", "en-US": "That didn't work. Try again." },
  unreadable: {
    "zh-CN": "返回内容格式有误，请重试。",
    "en-US": "The answer couldn't be read. Try again.",
  },
  noLanguageModel: {
    "zh-CN": "没有可用的语言模型，请在设置中连接模型后重试。",
    "en-US": "No language model is available. Connect one in the settings, then try again.",
  },
  restarted: {
    "zh-CN": "应用重新启动，任务已从原进度恢复。",
    "en-US": "The application was restarted, and the task goes on where it was.",
  },
  cancelled: { "zh-CN": "已取消生成。", "en-US": "The generation was cancelled." },
});

/** Messages of the host that aren't sentences for the user. */
const codes: Readonly<Record<string, () => string>> = {
  velmora_llm_unavailable: () => t("noLanguageModel"),
  "Recovered after host restart": () => t("restarted"),
  "Generation cancelled": () => t("cancelled"),
};

/** What the checks of records say, mostly of an answer in which the AI forgot something. */
const recordFault =
  /^[\w. ]+ (is missing \w+|must be .*|is invalid|is not a valid identifier|has unknown field .*|has duplicate id .*|references missing .*)$/;

/** The sentence that the drama screens show for a failure: whatever was thrown, or a stored message. */
export function dramaAuthoringErrorMessage(value: unknown): string {
  if (value === undefined || value === null) return t("failed");
  if (value instanceof SyntaxError) return t("unreadable");
  const text = errorMessage(value)
    .trim()
    .replace(/^Error invoking remote method (['"]).*?\1: */i, "")
    .replace(/^Error: */i, "");
  if (text === "") return t("failed");
  if (Object.hasOwn(codes, text)) return codes[text]!();
  if (recordFault.test(text)) return t("unreadable");
  return failureInLanguage(Object.hasOwn(FAILURE_ADVICE, text) ? FAILURE_ADVICE[text as Advice] : hostSentence(text));
}

/** For the action of a dialog, which shows the reason and stays open: undefined once the work has succeeded. */
export const dramaFailureOf = (work: Promise<unknown>): Promise<string | undefined> =>
  work.then(() => undefined, dramaAuthoringErrorMessage);

type Advice = keyof typeof FAILURE_ADVICE;

/** Whether a paid step failed for want of money, so that a look at models and balance helps. */
export function isDramaCreditInsufficient(error: unknown): boolean {
  const text = errorMessage(error);
  return (
    /HTTP 402|余额不足|velmora_balance_required/.test(text) || text.includes(mediaProviderFailureMessage("billing"))
  );
}
