// Whether the AI service and the video engine allow a generation, and what to tell the user.
import { defineTexts } from "../../../texts/texts.ts";

const t = defineTexts({
  providerUnknown: { "zh-CN": "AI 服务状态待确认。", "en-US": "The AI service hasn't been checked yet." },
  providerReady: { "zh-CN": "AI 服务已就绪。", "en-US": "The AI service is ready." },
  providerRetry: {
    "zh-CN": "AI 服务上次连接失败，生成时将重试。",
    "en-US": "The AI service failed last time and will be tried again.",
  },
  providerMissing: {
    "zh-CN": "请先在设置中配置并测试 AI 服务。",
    "en-US": "Set up and test an AI service in Settings first.",
  },
  engineUnknown: {
    "zh-CN": "视频引擎将在首次生成时检查。",
    "en-US": "The video engine is checked at the first render.",
  },
  engineFailed: { "zh-CN": "视频引擎准备失败，请重试。", "en-US": "The video engine couldn't be prepared. Try again." },
  engineUnsupported: {
    "zh-CN": "从源码运行时，视频引擎只支持 macOS 和 Linux。",
    "en-US": "Run from a checkout, the video engine needs macOS or Linux.",
  },
  engineLater: { "zh-CN": "首次生成时将准备视频引擎。", "en-US": "The video engine is prepared at the first render." },
  enginePreparing: {
    "zh-CN": "视频引擎将在任务中继续准备。",
    "en-US": "The video engine will finish preparing in the task.",
  },
  engineReady: { "zh-CN": "可以生成视频。", "en-US": "Ready to make the video." },
  invalidRequest: {
    "zh-CN": "内容格式不符合精简要求，请调整后重试。",
    "en-US": "This list can't be shortened as it is. Adjust it and try again.",
  },
  invalidAnswer: {
    "zh-CN": "AI 返回的精简建议不符合模板限制，请重试。",
    "en-US": "The AI's suggestion doesn't fit the template. Try again.",
  },
  noAnswer: {
    "zh-CN": "AI 服务响应超时或暂不可用，请稍后重试。",
    "en-US": "The AI service timed out or is unavailable. Try again later.",
  },
});

export interface VideoReelmarkGate {
  /**
   * The message is set whether this is true or false, so a caller can't tell from the text being
   * there that generation is blocked.
   */
  allowed: boolean;
  message: string;
}

export interface VideoReelmarkProviderStatus {
  /**
   * Only the value "provider" makes a service ready; any other mode needs the retry reason below
   * to be allowed.
   */
  mode: string;
  healthy: boolean;
  reason?: string | null;
}

/**
 * The order of the checks decides: a healthy provider is ready even if a reason from an earlier
 * failure is still set.
 */
export function videoReelmarkProviderGenerationGate(status?: VideoReelmarkProviderStatus | null): VideoReelmarkGate {
  // No status means that nothing has been checked yet, which doesn't block.
  if (!status) return { allowed: true, message: t("providerUnknown") };
  if (status.mode === "provider" && status.healthy) return { allowed: true, message: t("providerReady") };
  // A failed request may have been temporary, so { mode: "provider", healthy: false } with this
  // reason is allowed, while the same status without it is blocked below.
  if (status.reason === "provider_request_failed") return { allowed: true, message: t("providerRetry") };
  return { allowed: false, message: t("providerMissing") };
}

/**
 * Only "failed" and "unsupported" block. An engine that is unavailable or still preparing is
 * allowed, because the preparation goes on as part of the generation.
 */
export function videoReelmarkRuntimeGenerationGate(runtime?: { status: string } | null): VideoReelmarkGate {
  if (!runtime) return { allowed: true, message: t("engineUnknown") };
  if (runtime.status === "failed") return { allowed: false, message: t("engineFailed") };
  if (runtime.status === "unsupported") return { allowed: false, message: t("engineUnsupported") };
  if (runtime.status === "unavailable") return { allowed: true, message: t("engineLater") };
  if (runtime.status === "preparing") return { allowed: true, message: t("enginePreparing") };
  // Reached by every status not named above, so a new one that should block needs its own line
  // before this.
  return { allowed: true, message: t("engineReady") };
}

/**
 * Falls back to noAnswer for any reason it doesn't know, so a new reason reads as a timeout or
 * outage until it gets its own case.
 */
export function videoReelmarkCustomizationAssistError(reason: string): string {
  if (reason === "invalid_request") return t("invalidRequest");
  return t(reason === "provider_invalid" ? "invalidAnswer" : "noAnswer");
}
