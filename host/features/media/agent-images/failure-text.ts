// Says what happened to a picture of the chat's provider, and whether it was charged.
import { PROMPT_CORVANTA_IMAGE_FEEDBACK } from "../../../../shared/media/image-feedback.ts";
import type { Language } from "../../../../shared/preferences/desktop-preferences.ts";
import { errorMessage } from "../../../../shared/text/error-message.ts";
import { textReader } from "../../../../shared/text/texts.ts";
import { shorten } from "../../../core/cut-text.ts";
import { failureCode } from "../gateway/failure-texts.ts";

/**
 * Caps the raw reason that failureText puts in brackets. The cap applies after shortReason has cut
 * a web page away, so "Bad gateway | <html>…" is already down to "Bad gateway" when it is
 * measured. The detail of unwrittenText doesn't pass through it.
 */
const MOST_REASON = 300;

/** How far the request got. */
export interface Exchange {
  /**
   * Turns true with the first diagnostic that deliverImage gets, whatever its phase, and never
   * back. Until then a failure may be told as not charged.
   */
  isSent: boolean;
  /**
   * Set only by a diagnostic of phase "http". It stays undefined when the exchange ends before
   * such a diagnostic, which verdict tells as a broken connection or a timeout.
   */
  status?: number;
}

/**
 * The parts are joined without a separator. So each English cause ends with a space and the
 * English detail begins with one, while the charge sentences between them end without.
 */
const texts = {
  blank: { "zh-CN": "提示词为空。", "en-US": "The prompt is empty. " },
  account: { "zh-CN": "账号已更换或断开。", "en-US": "The account was changed or disconnected. " },
  disk: {
    "zh-CN": "磁盘已满或无法写入，请腾出空间或检查文件夹权限。",
    "en-US": "The disk is full or can't be written to; free some space or check the folder's permissions. ",
  },
  link: {
    "zh-CN": "输出文件夹是指向工作区之外的链接，请移除这个链接。",
    "en-US": "The output folder is a link that leads out of the workspace; remove that link. ",
  },
  unprepared: { "zh-CN": "无法开始生成。", "en-US": "The generation could not start. " },
  cut: { "zh-CN": "与图片服务的连接中断。", "en-US": "The connection to the image service broke. " },
  timeout: { "zh-CN": "等待图片服务响应超时。", "en-US": "The image service did not answer in time. " },
  busy: { "zh-CN": "请求过于频繁，请稍后重试。", "en-US": "Too many requests; try again later. " },
  down: { "zh-CN": "图片服务出错了。", "en-US": "The image service failed. " },
  refused: { "zh-CN": "图片服务拒绝了这个请求。", "en-US": "The image service refused the request. " },
  unusable: {
    "zh-CN": "图片服务的回复里没有完整的图片。",
    "en-US": "The image service's answer held no complete image. ",
  },

  notCharged: { "zh-CN": "这张图片没有提交，未扣费。", "en-US": "This image was not submitted or charged." },
  usuallyFree: { "zh-CN": "被拒绝的请求通常不会扣费。", "en-US": "A refused request is normally not charged." },
  maybeCharged: {
    "zh-CN": "这张图片可能已经扣费，重试前请先查看账单。",
    "en-US": "It may have been charged, so check your bill before you try again.",
  },
  unwritten: {
    "zh-CN": "图片已生成并扣费，但无法写入磁盘。在退出应用前腾出空间或修好文件夹，它就会自动保存，不必重新生成。",
    "en-US":
      "The image was generated and charged, but can't be written to disk. Free some space or repair the folder before you quit, and it is saved by itself; don't generate it again.",
  },
  interruptedUnsent: {
    "zh-CN": "应用已退出，这张图片没有提交，请重试。",
    "en-US": "The application was closed before this image was submitted. Try again.",
  },
  interrupted: {
    "zh-CN": PROMPT_CORVANTA_IMAGE_FEEDBACK.submissionUncertain,
    "en-US":
      "The application was closed while this image was being generated. It may have been charged, so check your bill before you try again.",
  },
  detail: { "zh-CN": "（{detail}）", "en-US": " ({detail})" },
};
type Key = keyof typeof texts;

/**
 * Failures with a known cause that can stop an order before it is sent, by the code that
 * failureCode reads from the error.
 */
const obstacles = new Map<string, Key>([
  ["blank_prompt", "blank"],
  ["velmora_owner_unavailable", "account"],
  ["velmora_storage_failed", "disk"],
  ["velmora_output_outside_workspace", "link"],
]);

/**
 * Joins a cause, a sentence about the charge and the raw reason. With isSent true and status 429
 * that gives "busy", "usuallyFree" and the bracketed detail.
 */
export function failureText(language: Language, error: unknown, exchange: Exchange): string {
  const t = textReader(texts, () => language);
  // Looked up only for an unsent order. After sending, the same code must not lead to
  // "notCharged", so verdict decides then.
  const obstacle = !exchange.isSent && obstacles.get(failureCode(error));
  if (obstacle) return t(obstacle) + t("notCharged");
  const [cause, charge] = verdict(error, exchange);
  return t(cause) + t(charge) + t("detail", { detail: shortReason(error) });
}

/** A proxy that fails in place of the service answers with a whole web page. */
const shortReason = (error: unknown): string =>
  shorten(errorMessage(error).replace(/[\s|]*<(?:!doctype|html)\b.*/is, ""), MOST_REASON);

export function unwrittenText(language: Language, detail: string): string {
  const t = textReader(texts, () => language);
  return t("unwritten") + t("detail", { detail });
}

/** For a picture whose process ended before it arrived. */
export function interruptedText(language: Language, { isSent }: Exchange): string {
  return textReader(texts, () => language)(isSent ? "interrupted" : "interruptedUnsent");
}

/**
 * The order of the tests matters: 408 is also at least 400 and would otherwise count as a refusal
 * that is usually free. A TimeoutError wins over any status, even 200, since the wait can run out
 * after the answer has begun. What is left at the end is a status below 400 whose answer could not
 * be used, such as a 200 with a damaged image.
 */
function verdict(error: unknown, { isSent, status }: Exchange): [cause: Key, charge: Key] {
  if (!isSent) return ["unprepared", "notCharged"];
  if (status === 408 || (error instanceof Error && error.name === "TimeoutError")) return ["timeout", "maybeCharged"];
  if (status === undefined) return ["cut", "maybeCharged"];
  if (status >= 500) return ["down", "maybeCharged"];
  if (status >= 400) return [status === 429 ? "busy" : "refused", "usuallyFree"];
  return ["unusable", "maybeCharged"];
}
