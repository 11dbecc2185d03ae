/*
 * Turns whatever a revision threw into a small record of codes and numbers, and such a record into
 * the error code and message for the user. describeFailure makes the record and leaves the error's
 * message out of it. explainFailure reads it together with the codes of the latest refused answer
 * and the route, which decides the model that the message names.
 */
import type { RevisionErrorCode, RevisionValidationCode } from "../../../../shared/media/revision/records.ts";
import { StructuredProviderError } from "../../../providers/provider-errors.ts";
import { StaleProviderResponseError } from "./check-answer.ts";

/**
 * An optional member is absent, not undefined, when the provider error did not have it.
 */
export interface RevisionFailure {
  code: string;
  httpStatus?: number;
  responseShape?: string;
  responseBytes?: number;
  repairCount?: number;
}

/** For the log: codes and sizes, never a text of the user or the model. */
export function describeFailure(error: unknown): RevisionFailure {
  if (error instanceof StructuredProviderError) {
    const { code, status: httpStatus, responseShape, responseBytes, repairCount } = error;
    const known = Object.entries({ httpStatus, responseShape, responseBytes, repairCount });
    // Only undefined is dropped, so a `repairCount` of 0 stays in the log.
    return { code, ...Object.fromEntries(known.filter(([, value]) => value !== undefined)) };
  }
  if (error instanceof StaleProviderResponseError) return { code: "stale_context" };
  return { code: error instanceof TypeError ? "response_invalid" : "unknown_error" };
}

/** What the user is told. Without a message, the code's own applies. */
export function explainFailure(
  { code, httpStatus }: RevisionFailure,
  latestCodes: readonly RevisionValidationCode[],
  route: "vision" | "reasoning",
): [code: RevisionErrorCode, message?: string] {
  // Comes first because a stale answer may arrive under another failure code. Only the latest
  // codes count: a stale answer followed by one that is invalid in another way is not reported as
  // stale.
  if (code === "stale_context" || latestCodes.includes("context_version_stale")) return ["stale_context"];
  if (code === "response_invalid") return ["provider_invalid"];
  if (code === "provider_timeout") return ["provider_unavailable", "AI 修订请求超时，原 Prompt 未改动，请重试。"];
  // Has to stand before the test for "provider_request_failed": a failure with that code and
  // status 401 would otherwise get the advice to try again later, which does not help with a
  // refused key. The test for 429 stands before it for the same reason.
  if (
    code === "provider_not_configured" ||
    code === "provider_incomplete" ||
    httpStatus === 401 ||
    httpStatus === 403
  ) {
    const model = route === "vision" ? "视觉模型" : "推理模型";
    return ["provider_unavailable", `AI 修订模型尚未配置或授权失败，请检查设置中的${model}。`];
  }
  if (code === "invalid_attachments") {
    return ["invalid_request", "参考图片无法读取或不符合视觉模型限制，请使用 PNG、JPG 或 WebP 图片后重试。"];
  }
  if (httpStatus === 429) return ["provider_unavailable", "AI 修订服务繁忙，请稍后重试。"];
  if (code === "provider_request_failed") {
    return ["provider_unavailable", "AI 修订服务请求失败，原 Prompt 未改动，请稍后重试。"];
  }
  return ["provider_unavailable"];
}
