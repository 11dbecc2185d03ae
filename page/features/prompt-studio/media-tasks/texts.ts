/*
 * Holds the Chinese and English texts of the task centre and its rows, in three tables that are
 * asked by name. One gives the short state, one the sentence that explains it, and one the labels
 * of the list itself. Code elsewhere derives its types and lookups from these names, so a name
 * can't be changed here alone. Each entry needs both languages.
 */
import { defineTexts } from "../../../texts/texts.ts";

/** The states in which a task is shown. */
export const stateTexts = defineTexts({
  succeeded: { "zh-CN": "成功", "en-US": "Succeeded" },
  refused: { "zh-CN": "内容审核不通过", "en-US": "Refused by content review" },
  busy: { "zh-CN": "繁忙", "en-US": "Provider busy" },
  invalid: { "zh-CN": "参数不符合要求", "en-US": "Parameters refused" },
  failed: { "zh-CN": "失败", "en-US": "Failed" },
  uncertain: { "zh-CN": "接口未返回", "en-US": "No answer" },
  queued: { "zh-CN": "排队中", "en-US": "Queued" },
  running: { "zh-CN": "生成中", "en-US": "Generating" },
});

/**
 * The sentence below a row's title, chosen by `reasonOf`. The names `running`, `queued`,
 * `uncertain`, `busy`, `invalid` and `failed` equal those of states and are passed on unchanged,
 * so they must stay equal. The others split a state further: a succeeded task gives `success`,
 * `notSaved` or `notSavedYet`, and an uncertain one gives `uncertainBilled` if it has billing.
 * Wording about credits belongs only to tasks without billing.
 */
export const TASK_REASONS = defineTexts({
  success: { "zh-CN": "作品已保存，可打开查看。", "en-US": "The work is saved. Open it to have a look." },
  running: { "zh-CN": "正在生成，完成后会通知你。", "en-US": "You'll be notified when it is done." },
  queued: { "zh-CN": "前面还有任务，轮到后自动开始。", "en-US": "Starts by itself when its turn comes." },
  uncertain: {
    "zh-CN": "结果待核实，请勿重复提交。",
    "en-US": "The outcome is being checked. Please don't submit it again.",
  },
  contentPolicy: {
    "zh-CN": "内容未通过审核，请调整提示词或参考素材。",
    "en-US": "The content was refused. Change the prompt or the references.",
  },
  busy: { "zh-CN": "生成服务繁忙，请稍后重试。", "en-US": "The provider is busy. Please try again later." },
  invalid: {
    "zh-CN": "生成参数或参考素材未被接受，请检查后重试。",
    "en-US": "The parameters or references were refused. Check them and try again.",
  },
  unpaid: { "zh-CN": "余额不足，请充值后重试。", "en-US": "Your balance is too low. Top it up and try again." },
  failed: { "zh-CN": "生成未成功，打开任务查看原因。", "en-US": "Nothing was made. Open the task to see why." },
  notSaved: {
    "zh-CN": "生成已完成，结果保存失败，请查看任务。",
    "en-US": "Generated, but the result could not be saved. Please open the task.",
  },
  notSavedYet: {
    "zh-CN": "生成已完成，结果尚未保存到本地。",
    "en-US": "Generated. The result isn't saved on this computer yet.",
  },
  uncertainBilled: {
    "zh-CN": "生成结果待核实。为避免重复生成，任务不会自动重新提交。",
    "en-US": "The outcome is being checked. It isn't submitted again by itself, so that nothing is made twice.",
  },
  notSubmitted: {
    "zh-CN": "视频生成服务暂不可用，任务未提交。请联系支持。",
    "en-US": "The video service is unavailable, and the task was not submitted. Please contact support.",
  },
  notSubmittedNoCredits: {
    "zh-CN": "视频生成服务暂不可用，任务未提交，未扣除次数。请联系支持。",
    "en-US":
      "The video service is unavailable. The task was not submitted and took no credits. Please contact support.",
  },
  modelUnavailable: {
    "zh-CN": "这个模型目前不可用，请换一个模型。",
    "en-US": "This model is unavailable. Please choose another.",
  },
});

/**
 * Words in braces are filled in from the values that the caller passes, so both languages must use
 * the same ones. In `count`, 12 visible tasks give 12 for `count` and 5 for `recent`; in `expand`,
 * `count` is only the rest, 3 out of 8. The names `copy`, `copied` and `copyFailed` are the values
 * of a row's copy state and are looked up by it. `notSubmitted` is the short billing label here,
 * while the reasons have a whole sentence under the same name.
 */
export const t = defineTexts({
  notSubmitted: { "zh-CN": "未提交", "en-US": "Not submitted" },
  refunded: { "zh-CN": "已退款", "en-US": "Refunded" },
  settled: { "zh-CN": "已结算 {amount}", "en-US": "Charged {amount}" },
  providerBills: { "zh-CN": "由模型服务商计费", "en-US": "Billed by its provider" },
  costOpen: { "zh-CN": "费用待核实", "en-US": "Cost not confirmed" },
  imageModel: { "zh-CN": "图片模型", "en-US": "Image model" },
  videoModel: { "zh-CN": "视频模型", "en-US": "Video model" },

  centre: { "zh-CN": "任务中心", "en-US": "Task center" },
  subtitle: { "zh-CN": "标题 · 状态 · 诊断入口", "en-US": "Title · state · diagnostics" },
  filter: { "zh-CN": "筛选任务", "en-US": "Filter tasks" },
  all: { "zh-CN": "全部", "en-US": "All" },
  clear: { "zh-CN": "一键清空", "en-US": "Clear the list" },
  close: { "zh-CN": "关闭任务中心", "en-US": "Close the task center" },
  reading: { "zh-CN": "正在读取任务…", "en-US": "Reading the tasks…" },
  unavailable: {
    "zh-CN": "任务暂不可用，请稍后重试。",
    "en-US": "The tasks are unavailable. Please try again later.",
  },
  count: {
    "zh-CN": "{count} 条生成记录 · 最近 {recent} 条",
    "en-US": "{count} generations · the latest {recent}",
  },
  note: {
    "zh-CN": "诊断编号仅在复制时携带",
    "en-US": "Diagnostic ids are only shared when you copy them",
  },
  noneOfFilter: { "zh-CN": "该筛选下暂无任务", "en-US": "No task matches this filter" },
  none: { "zh-CN": "暂无生成任务", "en-US": "Nothing generated yet" },
  collapse: { "zh-CN": "收起其余任务", "en-US": "Show fewer" },
  expand: { "zh-CN": "展开其余 {count} 条任务", "en-US": "Show {count} more" },

  copy: { "zh-CN": "复制诊断编号", "en-US": "Copy diagnostic id" },
  copied: { "zh-CN": "已复制诊断编号", "en-US": "Copied diagnostic id" },
  copyFailed: { "zh-CN": "复制失败，请重试诊断编号", "en-US": "Could not copy the diagnostic id, please try again" },
  cannotOpen: { "zh-CN": "暂时无法打开，请重试", "en-US": "Can't open it now, please try again" },
  unread: { "zh-CN": "未读", "en-US": "Unread" },
});
