/*
 * Holds the Chinese and English texts for an episode's results, its export, the generating of
 * shots, the film preview and the ways back between layers. `defineTexts` turns the table into
 * `t`, which takes a key and, where a text has names in braces, an object with their values. In
 * English, `takeOf` with the number "2/3" and the time "12-27 14:20" reads "Take 2/3 · 12-27
 * 14:20". Texts can be nested: `shotRow` first makes "Shot 2" from `shot` and then passes it to
 * `take`, which gives "Take of Shot 2".
 */
import { defineTexts } from "../../../texts/texts.ts";

/**
 * Both languages of an entry use the same names in braces, though their place may differ:
 * `confirmTitle` has its count in the middle in Chinese and at the end in English, where it also
 * reads well for a single shot. Renaming one means changing both texts and the callers.
 * `cinematic`, `realistic` and `anime` are looked up by the channel's value, so these keys have to
 * stay equal to the values. `exportFailed` puts a full stop right after `reason`, so a reason that
 * ends with its own would show two.
 */
export const t = defineTexts({
  // The results of an episode
  title: { "zh-CN": "{project} · 本集镜头", "en-US": "{project} · shots" },
  backToCanvas: { "zh-CN": "返回画布", "en-US": "Back to the canvas" },
  overview: { "zh-CN": "创作总览", "en-US": "Overview" },
  shot: { "zh-CN": "镜头 {number}", "en-US": "Shot {number}" },
  take: { "zh-CN": "{shot} 的版本", "en-US": "Take of {shot}" },
  takeOf: { "zh-CN": "第 {number} 条 · {time}", "en-US": "Take {number} · {time}" },
  editedSince: { "zh-CN": "修改前的片段", "en-US": "Before your edits" },
  takeTooShort: {
    "zh-CN": "这条片段只有 {take} 秒，到 {shot} 秒为止成片会停在它的最后一个画面。重新生成镜头即可补足。",
    "en-US":
      "This take lasts only {take} s of {shot}. The film holds its last picture for the rest, unless you generate the shot again.",
  },
  play: { "zh-CN": "预览", "en-US": "Play" },
  generate: { "zh-CN": "生成镜头", "en-US": "Generate" },
  generateAgain: { "zh-CN": "重新生成", "en-US": "Generate again" },
  prompt: { "zh-CN": "画面与动作", "en-US": "Picture and action" },
  subtitle: { "zh-CN": "对白或字幕（选填）", "en-US": "Dialogue or subtitle (optional)" },
  length: { "zh-CN": "时长", "en-US": "Length" },
  seconds: { "zh-CN": "{count} 秒", "en-US": "{count} s" },
  model: { "zh-CN": "模型", "en-US": "Model" },
  style: { "zh-CN": "画面风格", "en-US": "Style" },
  cinematic: { "zh-CN": "电影感", "en-US": "Cinematic" },
  realistic: { "zh-CN": "写实", "en-US": "Realistic" },
  anime: { "zh-CN": "动画", "en-US": "Anime" },
  name: { "zh-CN": "项目名称", "en-US": "Project" },
  brief: { "zh-CN": "故事", "en-US": "Story" },
  ratio: { "zh-CN": "画面比例", "en-US": "Ratio" },
  shots: { "zh-CN": "已有片段的镜头", "en-US": "Shots with a take" },
  total: { "zh-CN": "总时长", "en-US": "Length" },
  playFilm: { "zh-CN": "播放成片", "en-US": "Play the film" },
  folder: { "zh-CN": "打开文件夹", "en-US": "Files" },
  outdated: { "zh-CN": "修改前的成片", "en-US": "From before your changes" },

  // Export
  export: { "zh-CN": "导出成片与字幕", "en-US": "Export film and subtitles" },
  exporting: { "zh-CN": "正在合成…", "en-US": "Putting it together…" },
  exportAgain: { "zh-CN": "重新导出成片与字幕", "en-US": "Export film and subtitles again" },
  preparing: { "zh-CN": "正在准备合成工具并导出成片…", "en-US": "Getting ready to put the film together…" },
  assembling: {
    "zh-CN": "正在合成成片、校验镜头并打包字幕…",
    "en-US": "Putting the film together, checking the shots and adding the subtitles…",
  },
  exported: { "zh-CN": "成片已保存", "en-US": "The film is saved" },
  exportFailed: {
    "zh-CN": "{reason}。可重新导出，无需重新生成镜头。",
    "en-US": "{reason}. You can export again; no shot has to be generated again.",
  },
  exportInterrupted: {
    "zh-CN": "上次导出时 Corvanta 退出了，成片没有做完。镜头片段都还在，可重新导出。",
    "en-US":
      "Corvanta ended during the last export, before there was a film. The clips are there, so you can export again.",
  },
  exportBroken: {
    "zh-CN": "成片合成失败，详情见任务中心的日志。",
    "en-US": "The film couldn't be put together. The log in Tasks has the details.",
  },
  takeBroken: {
    "zh-CN": "镜头 {number} 的片段文件丢失、损坏或被改动。请为它选择另一条片段，或重新生成这个镜头。",
    "en-US":
      "The file of shot {number} is missing, damaged or changed. Choose another take for it, or generate it again.",
  },
  takesMissing: { "zh-CN": "每个镜头都有片段后即可导出。", "en-US": "Every shot needs a take before you can export." },
  stillGenerating: { "zh-CN": "镜头生成结束后即可导出。", "en-US": "You can export once the shots are generated." },

  // Generating
  noPrompt: { "zh-CN": "请先写下画面与动作", "en-US": "Describe it first" },
  noFirstFrame: { "zh-CN": "请先选择首帧", "en-US": "Choose a first frame" },
  editedSinceGenerated: {
    "zh-CN": "这些镜头都已有片段。改过的镜头可点画布上方的“查看结果”，单独重新生成。",
    "en-US": "These shots have their clips. To make a changed one again, press Results above the canvas.",
  },
  nothingToGenerate: {
    "zh-CN": "这些镜头已完成或正在制作，无需重复生成。",
    "en-US": "These shots are done or being made. There is nothing to generate.",
  },
  confirmTitle: { "zh-CN": "确认生成这 {count} 个镜头", "en-US": "Generate these shots: {count}" },
  confirmCost: {
    "zh-CN": "预计费用 {price}。失败片段可单独重试。",
    "en-US": "Price: {price}. A shot that fails can be tried again by itself.",
  },
  confirmShot: { "zh-CN": "镜头 {number} · {mode} · {seconds} 秒", "en-US": "Shot {number} · {mode} · {seconds} s" },
  change: { "zh-CN": "返回修改", "en-US": "Back to editing" },
  confirm: { "zh-CN": "确认生成", "en-US": "Generate" },

  // Film preview
  back: { "zh-CN": "返回", "en-US": "Back" },
  noPreview: { "zh-CN": "视频暂时无法预览", "en-US": "The video can't be shown right now" },

  // Layers
  toShot: { "zh-CN": "返回当前镜头", "en-US": "Back to the shot" },
  toCanvas: { "zh-CN": "返回专业画布", "en-US": "Back to the canvas" },
  toDrama: { "zh-CN": "返回短剧制作", "en-US": "Back to the drama" },
  shotGone: {
    "zh-CN": "目标镜头已不存在，请返回画布",
    "en-US": "The shot is no longer there. Go back to the canvas",
  },
  tutorialFileGone: { "zh-CN": "教程文件不可用", "en-US": "The tutorial's file isn't available" },
});
