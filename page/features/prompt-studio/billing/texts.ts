/*
 * Holds the wording for billing in Chinese and English behind one lookup function, `t`. A caller
 * passes a key and, where the text has names in braces, an object with a value for each. The
 * redeem dialog, for example, calls `t` with `waitSeconds` and a count of 2 and shows 请在 2 秒后再试 in
 * Chinese. The caller doesn't pass a language, so the same call serves both.
 */
import { defineTexts } from "../../../texts/texts.ts";

/**
 * The names in braces are a contract with the callers: both languages of an entry use the same
 * ones, though their order and surroundings may differ. `creditsAdded` needs `added`, `before` and
 * `after`, so renaming one means changing the dialog as well. The tests compare Chinese texts
 * exactly, among them `codeInvalid`, `waitSeconds` and `creditsAdded`, and find buttons by
 * `redeem` and `done`. `codeForm` and its six characters have to agree with `CODE_LENGTH` in the
 * dialog. Sums of money come in as a finished `amount`, while credits are counted with `count`.
 */
export const t = defineTexts({
  balance: { "zh-CN": "Velmora 可用余额 {amount}", "en-US": "Velmora balance {amount}" },
  balanceUnavailable: {
    "zh-CN": "Velmora 可用余额暂不可用，请重试",
    "en-US": "Velmora balance unavailable, please try again",
  },
  providerBills: { "zh-CN": "由你的模型服务商计费", "en-US": "Billed by your model's provider" },
  free: { "zh-CN": "练习作品，不收费", "en-US": "Practice, free of charge" },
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
  changed: {
    "zh-CN": "价格或内容刚刚有变化，请再次确认。",
    "en-US": "The price or the order has just changed. Please confirm again.",
  },
  gatewayCost: {
    "zh-CN": "本次将使用 Velmora 余额。基础预计费用 {amount}；实际费用以 Velmora 账单为准。",
    "en-US": "This uses your Velmora balance. Base estimate: {amount}. Your Velmora bill shows the actual cost.",
  },
  creditsCost: { "zh-CN": "本次将消耗 {credits}", "en-US": "This uses {credits}" },
  tasks: { "zh-CN": "任务", "en-US": "Tasks" },
  imageTasks: { "zh-CN": "{count} 项图片", "en-US": "Images: {count}" },
  videoTasks: { "zh-CN": "{count} 项视频", "en-US": "Videos: {count}" },
  ratio: { "zh-CN": "比例", "en-US": "Aspect ratio" },
  adaptive: { "zh-CN": "跟随素材", "en-US": "As the material" },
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

  creditsUnknown: { "zh-CN": "余额 --", "en-US": "Credits --" },
  creditsUnavailable: { "zh-CN": "余额暂不可用", "en-US": "Credits unavailable" },
  credits: { "zh-CN": "余额 {count} 次", "en-US": "Credits {count}" },
  unavailableNow: { "zh-CN": "暂不可用", "en-US": "unavailable now" },
  reserved: { "zh-CN": "{count} 次生成中", "en-US": "{count} in use" },

  redeem: { "zh-CN": "兑换", "en-US": "Redeem" },
  creditsOf4K: { "zh-CN": "4K 次数", "en-US": "4K credits" },
  redeemTitle: { "zh-CN": "兑换 4K 次数", "en-US": "Redeem 4K credits" },
  closeRedeem: { "zh-CN": "关闭兑换窗口", "en-US": "Close the voucher dialog" },
  code: { "zh-CN": "兑换码", "en-US": "Voucher code" },
  codeForm: { "zh-CN": "6 位字母或数字", "en-US": "6 letters or digits" },
  done: { "zh-CN": "完成", "en-US": "Done" },
  redeeming: { "zh-CN": "正在兑换...", "en-US": "Redeeming..." },
  redeemed: { "zh-CN": "兑换成功", "en-US": "Redeemed" },
  creditsAdded: {
    "zh-CN": "+{added} 次 · 余额 {before} -> {after} 次",
    "en-US": "+{added} credits · {before} -> {after}",
  },
  tooManyAttempts: { "zh-CN": "Too Many Attempts", "en-US": "Too Many Attempts" },
  waitSeconds: { "zh-CN": "请在 {count} 秒后再试", "en-US": "Please try again in {count} s" },
  cannotRedeem: { "zh-CN": "暂时无法兑换", "en-US": "Can't redeem now" },
  codeInvalid: { "zh-CN": "兑换码无效或已使用", "en-US": "The code is invalid or has been used" },
  noSecureStorage: {
    "zh-CN": "当前设备无法安全保存兑换凭据",
    "en-US": "This device can't keep the voucher's credential safely",
  },
  credentialInvalid: {
    "zh-CN": "当前设备的次数凭据不可用，请联系支持。",
    "en-US": "This device's credit credential is unusable. Please contact support.",
  },
  redeemUnavailable: {
    "zh-CN": "兑换服务暂不可用，请稍后重试。",
    "en-US": "The voucher service is unavailable. Please try again later.",
  },
});
