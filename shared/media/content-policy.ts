const released = "内容未通过供应商的审核，本次生成次数已退回。请调整提示词或参考素材后重试。";
const unsettled = "内容未通过供应商的审核，生成次数是否退回仍在核实。请调整提示词或参考素材后重试。";

export function mediaContentPolicyMessage(creditSettlementStatus?: "released" | "unknown"): string {
  return creditSettlementStatus === "released" ? released : unsettled;
}

/** Returns the text only if it is one of ours, so that no provider's own words reach a notification. */
export function safeMediaContentPolicyMessage(text: string | null | undefined): string | undefined {
  return text === released || text === unsettled ? text : undefined;
}
