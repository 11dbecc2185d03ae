import { defineTexts } from "../../../texts/texts.ts";

export const t = defineTexts({
  balance: { "zh-CN": "Velmora 可用余额 {amount}", "en-US": "Velmora balance {amount}" },
  balanceUnavailable: {
    "zh-CN": "Velmora 可用余额暂不可用，请重试",
    "en-US": "Velmora balance unavailable, please try again",
  },
  unpublished: { "zh-CN": "暂未公布", "en-US": "Not published" },
  realBill: { "zh-CN": "实际费用以 Velmora 账单为准。", "en-US": "Your Velmora bill shows the actual cost." },

  noTasks: { "zh-CN": "请先选择需要生成的任务。", "en-US": "Choose the tasks to generate first." },
  catalogMissing: {
    "zh-CN": "模型与余额暂不可用，请刷新后重试。",
    "en-US": "Models and balance are unavailable. Refresh and try again.",
  },
  paused: { "zh-CN": "媒体生成已暂停，请稍后重试。", "en-US": "Media generation is paused. Please try again later." },
  noImageModel: {
    "zh-CN": "当前 Key 未授权图片模型，仍可查看历史作品。",
    "en-US": "This key has no image model. You can still view past works.",
  },
  noVideoModel: {
    "zh-CN": "当前 Key 未授权视频模型，仍可查看历史作品。",
    "en-US": "This key has no video model. You can still view past works.",
  },
  balanceMissing: {
    "zh-CN": "Velmora 余额暂不可用，请稍后重试。",
    "en-US": "The Velmora balance is unavailable. Please try again later.",
  },
  balanceEmpty: {
    "zh-CN": "Velmora 余额不足，请充值后重试。",
    "en-US": "The Velmora balance is used up. Top up and try again.",
  },
  modelNotAllowed: {
    "zh-CN": "请选择当前账户授权的明确模型。",
    "en-US": "Choose a specific model that this account may use.",
  },
  balanceTooLow: {
    "zh-CN": "Velmora 余额不足以覆盖基础预计费用。",
    "en-US": "The Velmora balance doesn't cover the base estimate.",
  },

  confirmImages: { "zh-CN": "确认生成图片", "en-US": "Generate images" },
  confirmVideo: { "zh-CN": "确认生成视频", "en-US": "Generate video" },
  cancel: { "zh-CN": "取消", "en-US": "Cancel" },
  gatewayCost: {
    "zh-CN": "本次将使用 Velmora 余额。基础预计费用 {amount}；实际费用以 Velmora 账单为准。",
    "en-US": "This uses your Velmora balance. Base estimate: {amount}. Your Velmora bill shows the actual cost.",
  },
  creditsCost: { "zh-CN": "本次将消耗 {credits}", "en-US": "This uses {credits}" },
  tasks: { "zh-CN": "任务", "en-US": "Tasks" },
  imageTasks: { "zh-CN": "{count} 项图片", "en-US": "Images: {count}" },
  videoTasks: { "zh-CN": "{count} 项视频", "en-US": "Videos: {count}" },
  ratio: { "zh-CN": "比例", "en-US": "Aspect ratio" },
  noRatio: { "zh-CN": "未设置", "en-US": "Not set" },
  duration: { "zh-CN": "时长", "en-US": "Duration" },
  seconds: { "zh-CN": "{count} 秒", "en-US": "{count} s" },
  references: { "zh-CN": "参考素材", "en-US": "References" },
  referenceCount: { "zh-CN": "{count} 个", "en-US": "{count}" },
  model: { "zh-CN": "模型", "en-US": "Model" },
  resolution: { "zh-CN": "分辨率", "en-US": "Resolution" },
  estimate: { "zh-CN": "基础预计费用", "en-US": "Base estimate" },
  creditCost: { "zh-CN": "预计扣除", "en-US": "Credits" },
  imageCredits: { "zh-CN": "{count} 次图片次数", "en-US": "{count} image credits" },
  videoCredits: { "zh-CN": "{count} 次视频次数", "en-US": "{count} video credits" },
  submittedPrompt: {
    "zh-CN": "实际提交 Prompt {position} · {ratio}",
    "en-US": "Submitted prompt {position} · {ratio}",
  },
});
