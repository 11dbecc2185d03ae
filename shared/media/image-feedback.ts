/** The page looks for these inside failure messages, in this order: none may occur within another. */
export const PROMPT_CORVANTA_IMAGE_FEEDBACK = {
  submissionUncertain: "无法确认这次生成是否已提交，可能已经扣费。请先查看任务状态和账单，不要重复提交。",
  timeoutUnknown: "图片生成超时，生成次数是否退回仍在核实，请稍后查看剩余次数。",
  timeoutConsumed: "图片生成超时，本次生成次数已扣除，请稍后重试。",
  timeoutReleased: "图片生成超时，本次生成次数已退回，请稍后重试。",
  timeoutReleasedWithReferences: "图片生成超时，本次生成次数已退回。请减少或压缩参考图片后重试。",
  referenceTooLarge: "参考图片过大，请使用小于 3 MiB 的图片后重试。",
  requestTooLarge: "参考图片总大小超出限制，请减少参考图片后重试。",
  previewUnavailable: "暂时无法预览这个结果，可以保存到本机后查看。",
} as const;

/** `settlement` is what became of the reserved credit; anything but "consumed" and "released" is still open. */
export function promptCorvantaImageTimeoutFeedback(settlement: unknown, hasReferences: boolean): string {
  const feedback = PROMPT_CORVANTA_IMAGE_FEEDBACK;
  if (settlement === "consumed") return feedback.timeoutConsumed;
  if (settlement !== "released") return feedback.timeoutUnknown;
  return hasReferences ? feedback.timeoutReleasedWithReferences : feedback.timeoutReleased;
}
