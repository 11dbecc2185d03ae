import { isOneOf } from "../rules.ts";
import { mediaContentPolicyMessage } from "./content-policy.ts";

/** Why a provider made no image or video. The page finds these texts again in what the host stored. */
const messages = {
  content_policy: mediaContentPolicyMessage(),
  transport: "与生成供应商通信中断，结果状态待核实，请勿立即重复提交。",
  authentication: "生成渠道鉴权失败，请联系支持检查供应商配置。",
  billing: "生成供应商计费或额度受限，请联系支持处理。这不等于你的生成次数不足。",
  permission: "生成供应商拒绝访问，可能涉及账号、模型权限或策略限制。请联系支持核查。",
  rate_limit: "生成供应商请求过于频繁，请稍后重试。",
  unavailable: "生成供应商服务暂时不可用，请稍后重试。",
  invalid_request: "生成参数或参考素材未被供应商接受，请检查后重试。",
  provider_rejected: "生成供应商报告任务失败，请联系支持并提供任务日志。",
  invalid_response: "生成供应商返回的结果无法解析，请联系支持并提供任务日志。",
};
export type MediaFailureCategory = keyof typeof messages;

export const FAILURE_CATEGORIES = Object.keys(messages) as MediaFailureCategory[];
export const isMediaFailureCategory = isOneOf(FAILURE_CATEGORIES);

/** An unknown category reads like "unavailable". */
export function mediaProviderFailureMessage(category: string): string {
  return messages[isMediaFailureCategory(category) ? category : "unavailable"];
}
