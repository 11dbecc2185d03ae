import type { Language } from "../../shared/preferences/desktop-preferences.ts";
import { type ReportedFailure, reportedFailure } from "../../shared/providers/reported-failure.ts";
import { errorMessage } from "../../shared/text/error-message.ts";
import { textReader } from "../../shared/text/texts.ts";

export type StructuredProviderErrorCode =
  | "invalid_options"
  | "provider_not_configured"
  | "provider_incomplete"
  | "request_too_large"
  | "provider_aborted"
  | "provider_timeout"
  | "provider_request_failed"
  | "response_too_large"
  | "unexpected_tool_use"
  | "usage_reporting_failed"
  | "response_invalid"
  | "invalid_attachments";

/** How the raw answer looked, for diagnostics. */
export interface StructuredResponseDiagnostics {
  responseShape?: "json" | "fenced_json" | "wrapped_json" | "invalid" | "empty" | "multiple_json";
  responseBytes?: number;
  repairCount?: number;
}

/** Why a request for one JSON document failed; callers tell by `code` and `status` what they can do about it. */
export class StructuredProviderError extends Error {
  override readonly name = "StructuredProviderError";
  readonly code: StructuredProviderErrorCode;
  /** Of an answer that reports a failure. */
  declare readonly status?: number;
  declare readonly responseShape?: StructuredResponseDiagnostics["responseShape"];
  declare readonly responseBytes?: number;
  declare readonly repairCount?: number;

  constructor(
    code: StructuredProviderErrorCode,
    message: string,
    status?: number,
    diagnostics: StructuredResponseDiagnostics = {},
  ) {
    super(message);
    this.code = code;
    if (status !== undefined) this.status = status;
    Object.assign(this, diagnostics);
  }
}

/** The most output tokens that a call may ask for. */
const providerOutputTokenLimit = 131_072;

export function validateProviderRequestOptions({ maxOutputTokens }: { maxOutputTokens?: number }): void {
  if (maxOutputTokens === undefined) return;
  if (Number.isSafeInteger(maxOutputTokens) && maxOutputTokens > 0 && maxOutputTokens <= providerOutputTokenLimit)
    return;
  throw new Error(`maxOutputTokens must be a positive safe integer no greater than ${providerOutputTokenLimit}.`);
}

const imageSubject = /image_url|input_image|image[ _-]?(?:input|images?)\b|vision|multimodal|多模态|图片|图像/i;
const refusal =
  /not support|unsupported|only supported|unknown variant|invalid content type|does not accept|not allowed|不支持|no endpoints found|at most 0 |not enabled|not an? (?:multimodal|vision)|missing data required/i;

/** The model takes no images, by the words of its provider. */
export function isImageUnsupportedError(failure: unknown): boolean {
  const message = errorMessage(failure);
  return imageSubject.test(message) && refusal.test(message);
}

const texts = {
  noImages: {
    "zh-CN": "当前模型不支持图片。这个会话里已经有图片，请在输入框的模型菜单里切换到支持图片的模型后重试。",
    "en-US":
      "This model takes no images, and this chat already has one. Choose a model that does in the model menu, then try again.",
  },
  limited: {
    "zh-CN": "模型服务暂时限制了请求：`{reason}`\n\n请稍等片刻再试，或在输入框的模型菜单里换一个模型。",
    "en-US": "The model service is limiting requests: `{reason}`\n\nWait a moment and try again, or try another model.",
  },
  refused: {
    "zh-CN": "模型服务拒绝了请求：`{reason}`\n\n可以修改提示，或在输入框的模型菜单里换一个模型后重试。",
    "en-US": "The model service refused the request: `{reason}`\n\nChange the prompt, or try another model.",
  },
  keyRefused: {
    "zh-CN": "模型服务不接受当前的 API Key：`{reason}`\n\n请在设置中更换 Key 后重试。",
    "en-US":
      "The model service doesn't accept the API key: `{reason}`\n\nReplace the key in the settings, then try again.",
  },
  unpaid: {
    "zh-CN": "模型服务的额度已用完：`{reason}`\n\n请充值后重试。",
    "en-US": "The credit with the model service is used up: `{reason}`\n\nTop it up, then try again.",
  },
  broken: {
    "zh-CN": "模型服务出错：`{reason}`\n\n可以稍后再试，或在输入框的模型菜单里换一个模型后重试。",
    "en-US": "The model service had an error: `{reason}`\n\nTry again later, or try another model.",
  },
  unanswered: {
    "zh-CN": "模型服务未能给出回答：`{reason}`\n\n可以稍后再试，或在输入框的模型菜单里换一个模型后重试。",
    "en-US": "The model service gave no answer: `{reason}`\n\nTry again later, or try another model.",
  },
  timedOut: {
    "zh-CN": "大模型接口连接超时，请重试",
    "en-US": "The connection to the model timed out. Please try again.",
  },
};

/** What the user reads in place of an answer. */
export function buildFallbackContent(failure: unknown, language: Language = "zh-CN"): string {
  const t = textReader(texts, () => language);
  if (isImageUnsupportedError(failure)) return t("noImages");
  const reported = reportedFailure(failure instanceof Error ? failure.message : "");
  if (!reported) return t("timedOut");
  // As code, since the words are the server's: no link of its own may look like ours.
  return t(causeOf(reported), { reason: reported.reason.replaceAll("`", "'") });
}

/** Another prompt or model helps only where neither the key nor the credit is at fault. */
function causeOf({ kind, reason }: ReportedFailure): ReportedFailure["kind"] | "keyRefused" | "unpaid" {
  if (/^402\b|\binsufficient_(?:\w+_)?quota\b/.test(reason)) return "unpaid";
  return /^401\b/.test(reason) ? "keyRefused" : kind;
}
