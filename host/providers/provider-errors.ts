import { errorMessage } from "../../shared/error-message.ts";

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
  /not support|unsupported|only supported|unknown variant|invalid content type|does not accept|not allowed|不支持/i;

/** The model takes no images, by the words of its provider. */
export function isImageUnsupportedError(failure: unknown): boolean {
  const message = errorMessage(failure);
  return imageSubject.test(message) && refusal.test(message);
}

/** Failures for which the server gave a reason. Called a time-out, they would have the person check their network. */
const reportedFailures = [
  { pattern: /\bfailed: (4(?!08)\d\d\b.*)/, lead: "模型服务拒绝了请求", advice: "可以修改提示" },
  { pattern: /\bfailed: (5(?!04)\d\d\b.*)/, lead: "模型服务出错", advice: "可以稍后再试" },
  { pattern: /^Provider response failed: (.+)/, lead: "模型服务未能给出回答", advice: "可以稍后再试" },
];

/** What the person reads in place of an answer. */
export function buildFallbackContent(failure: unknown): string {
  if (isImageUnsupportedError(failure)) {
    return "当前模型不支持图片。这个会话里已经有图片，请在输入框的模型菜单里切换到支持图片的模型后重试。";
  }
  const message = failure instanceof Error ? failure.message : "";
  for (const { pattern, lead, advice } of reportedFailures) {
    const reason = pattern.exec(message)?.[1];
    // As code, since the words are the server's: no link of its own may look like ours.
    if (reason)
      return `${lead}：\`${reason.replaceAll("`", "'")}\`\n\n${advice}，或在输入框的模型菜单里换一个模型后重试。`;
  }
  return "大模型接口连接超时，请重试";
}
