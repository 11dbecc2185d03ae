/*
 * Holds the words of the task cards, their dialogs and the output settings in Chinese and English,
 * behind one function that is called with a key when something is drawn. Some keys are computed: a
 * card passes its task's status as the key of its label, so a new status needs an entry here under
 * the same name. Values for the braces come in a second argument, by name.
 */
import { defineTexts } from "../../../texts/texts.ts";

/**
 * Both languages of an entry need the same placeholder: with position 3, promptLabel reads "Prompt
 * task 3" in English. Some facts are written out as words and must change with the code: the 4 in
 * taskLimit repeats PROMPT_CORVANTA_PENDING_TASK_LIMIT, and clearText says that failed drafts go
 * too, as hasPromptCorvantaDraftContent counts them. The queue's test expects the Chinese wording
 * of taskLimit to the letter, so rewording it there breaks that test.
 */
export const t = defineTexts({
  queue: { "zh-CN": "Prompt 任务队列", "en-US": "Prompt tasks" },
  taskLimit: { "zh-CN": "最多保留 4 个待处理任务", "en-US": "You can keep up to 4 pending tasks" },
  addTask: { "zh-CN": "添加任务", "en-US": "Add a task" },
  clearDrafts: { "zh-CN": "清空草稿", "en-US": "Clear drafts" },

  draft: { "zh-CN": "草稿", "en-US": "Draft" },
  queued: { "zh-CN": "排队中", "en-US": "Queued" },
  generating: { "zh-CN": "生成中", "en-US": "Generating" },
  completed: { "zh-CN": "已完成", "en-US": "Completed" },
  failed: { "zh-CN": "未成功", "en-US": "Failed" },

  promptPlaceholder: { "zh-CN": "输入这张图的 Prompt", "en-US": "Describe the image" },
  promptLabel: { "zh-CN": "Prompt 任务 {position}", "en-US": "Prompt task {position}" },
  copyPrompt: { "zh-CN": "复制 Prompt", "en-US": "Copy the prompt" },
  removeTask: { "zh-CN": "移除任务", "en-US": "Remove the task" },
  minimize: { "zh-CN": "最小化 Prompt 编辑区", "en-US": "Make the prompt smaller" },

  copied: { "zh-CN": "Prompt 已复制", "en-US": "Prompt copied" },
  copyUnavailable: { "zh-CN": "复制暂不可用，请重试。", "en-US": "Copying isn't available. Please try again." },
  copyFailed: { "zh-CN": "复制失败，请重试。", "en-US": "Couldn't copy. Please try again." },

  clearTitle: { "zh-CN": "清空草稿？", "en-US": "Clear the drafts?" },
  clearText: {
    "zh-CN": "将清除待生成和失败草稿中的 Prompt、AI 修订内容及所有参考图设置。正在生成的任务和已生成结果会保留。",
    "en-US":
      "This removes the prompts, AI revisions and reference settings of all drafts, failed ones included. Running tasks and finished images stay.",
  },
  removeTitle: { "zh-CN": "移除此任务？", "en-US": "Remove this task?" },
  removeText: {
    "zh-CN": "该任务的 Prompt、比例和参考图设置将从当前队列移除。",
    "en-US": "Its prompt, aspect ratio and reference settings leave the queue.",
  },
  cancel: { "zh-CN": "取消", "en-US": "Cancel" },

  ratio: { "zh-CN": "图片比例", "en-US": "Aspect ratio" },
  moreRatios: { "zh-CN": "更多比例", "en-US": "More ratios" },
  ratioUnsupported: { "zh-CN": "此模型不支持该比例", "en-US": "This model can't draw this ratio" },
  resolution: { "zh-CN": "分辨率", "en-US": "Resolution" },
  model: { "zh-CN": "生图模型", "en-US": "Image model" },
  autoModel: { "zh-CN": "自动（推荐）", "en-US": "Automatic (recommended)" },
  ratioOutOfRange: {
    "zh-CN": "当前模型不支持此比例，请选择 1:3 至 3:1 范围内的比例。",
    "en-US": "This model can't draw this ratio. Choose one from 1:3 to 3:1.",
  },
  autoModelHint: {
    "zh-CN": "自动模式优先使用 GPT-Image2，失败时改用 Nano Banana 2.1 重试。",
    "en-US": "Uses GPT-Image2 first, and Nano Banana 2.1 if that fails.",
  },
  fixedModelHint: {
    "zh-CN": "已锁定该模型，生成失败时不会自动切换到另一个模型。",
    "en-US": "Only this model is used. If it fails, no other one takes its place.",
  },
  chooseModel: { "zh-CN": "请选择模型", "en-US": "Choose a model" },
  estimate: {
    "zh-CN": "基础预计费用 {amount} · 实际费用以 Velmora 账单为准",
    "en-US": "Estimate {amount} · your Velmora bill decides",
  },

  editPrompt: { "zh-CN": "编辑 Prompt", "en-US": "Edit the prompt" },
  source: { "zh-CN": "来源", "en-US": "Source" },
  backToCase: { "zh-CN": "返回此案例", "en-US": "Back to this example" },
});
