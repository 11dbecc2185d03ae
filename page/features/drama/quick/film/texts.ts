/*
 * Holds the wording of the film screens in Chinese and English, from planning over review, editing
 * and price to progress and the finished film. Callers pass a key to the one exported function,
 * with values for the names in braces: the shot card asks for "shot" with number 1 and gets "Shot
 * 1". Some keys are put together at run time, so a search for the full key doesn't find each use.
 * The page tests look up controls by their Chinese wording and fail when it changes.
 */
import { defineTexts } from "../../../../texts/texts.ts";

/**
 * The keys "shot.succeeded", "shot.failed", "shot.queued" and "shot.running" must match the states
 * of the shot card, which builds them from the state's name. Both languages of an entry need the
 * same names in braces, since a caller passes one set of values. The number of shots in a film is
 * written out as three, while {count} in "review.count" is how many are still to be generated:
 * with one left it reads "3 shots · 1 to generate". Counts stand apart from the noun in English,
 * as in "Shots: 1", so no entry needs a plural form.
 */
export const t = defineTexts({
  facts: { "zh-CN": "{seconds} 秒 · {ratio} · 3 个镜头", "en-US": "{seconds} s · {ratio} · 3 shots" },
  newFilm: { "zh-CN": "再做一条", "en-US": "Make another" },
  deleteFilm: { "zh-CN": "删除项目", "en-US": "Delete film" },
  rename: { "zh-CN": "修改短剧名称", "en-US": "Rename film" },
  name: { "zh-CN": "短剧名称", "en-US": "Film name" },
  save: { "zh-CN": "保存", "en-US": "Save" },

  "planning.title": { "zh-CN": "AI 正在整理三个镜头", "en-US": "AI is writing three shots" },
  "planning.failed": { "zh-CN": "故事整理未完成", "en-US": "The shots weren't finished" },
  "planning.retry": { "zh-CN": "重试整理", "en-US": "Try again" },
  "planning.back": { "zh-CN": "返回修改", "en-US": "Change the idea" },

  shot: { "zh-CN": "镜头 {number}", "en-US": "Shot {number}" },
  seconds: { "zh-CN": "{count} 秒", "en-US": "{count} s" },
  "references.used": { "zh-CN": "已采用参考", "en-US": "Uses references" },
  "references.none": { "zh-CN": "根据故事生成", "en-US": "From the story alone" },
  "shot.succeeded": { "zh-CN": "已完成", "en-US": "Done" },
  "shot.failed": { "zh-CN": "待重试", "en-US": "To be retried" },
  "shot.queued": { "zh-CN": "排队中", "en-US": "Queued" },
  "shot.running": { "zh-CN": "正在生成", "en-US": "Generating" },

  "review.title": { "zh-CN": "生成完整短剧", "en-US": "Generate the whole film" },
  "review.count": { "zh-CN": "3 个镜头 · {count} 个待生成镜头", "en-US": "3 shots · {count} to generate" },
  "review.confirm": { "zh-CN": "确认生成 · {count} 个镜头", "en-US": "Generate shots · {count}" },
  "review.idea": { "zh-CN": "修改想法或素材", "en-US": "Change the idea or references" },

  edit: { "zh-CN": "修改", "en-US": "Edit" },
  "edit.title": { "zh-CN": "修改镜头", "en-US": "Edit shot" },
  "edit.prompt": { "zh-CN": "这一镜发生什么", "en-US": "What happens in this shot" },
  "edit.subtitle": { "zh-CN": "对白或字幕", "en-US": "Dialogue or subtitle" },
  "edit.subtitle.hint": { "zh-CN": "对白或字幕（可留空）", "en-US": "Dialogue or subtitle (optional)" },
  "edit.references": { "zh-CN": "参考素材", "en-US": "References" },
  "edit.save": { "zh-CN": "保存修改", "en-US": "Save changes" },
  cancel: { "zh-CN": "取消", "en-US": "Cancel" },

  "confirm.title": { "zh-CN": "确认生成", "en-US": "Confirm generation" },
  "confirm.retry": { "zh-CN": "确认重试", "en-US": "Confirm retry" },
  "confirm.count": { "zh-CN": "{count} 个镜头", "en-US": "Shots: {count}" },
  "confirm.film": { "zh-CN": "{seconds} 秒成片", "en-US": "a film of {seconds} s" },
  "confirm.kept": { "zh-CN": "保留其他成功片段", "en-US": "the finished clips are kept" },
  "confirm.free": {
    "zh-CN": "镜头都已完成，只需合成成片，不会扣费。",
    "en-US": "All shots are done. They only need to be joined, which costs nothing.",
  },
  "confirm.price": { "zh-CN": "预计费用", "en-US": "Estimated price" },
  "confirm.reading": {
    "zh-CN": "正在读取模型与余额…",
    "en-US": "Reading models and balance…",
  },
  "confirm.unavailable": {
    "zh-CN": "模型与余额暂不可用，请重试。",
    "en-US": "Models and balance are unavailable. Try again.",
  },
  "confirm.refresh": { "zh-CN": "刷新模型与余额", "en-US": "Refresh models and balance" },

  "progress.generating": { "zh-CN": "正在生成你的短剧", "en-US": "Generating your film" },
  "progress.assembling": { "zh-CN": "正在合成你的短剧", "en-US": "Joining your film" },
  "progress.awaiting_retry": { "zh-CN": "部分镜头需要重试", "en-US": "Some shots need another try" },
  "progress.delivery_failed": {
    "zh-CN": "片段已完成，成片待合成",
    "en-US": "The clips are ready, the film isn't joined yet",
  },
  "progress.bar": { "zh-CN": "成片制作进度", "en-US": "Progress of the film" },
  "progress.note": {
    "zh-CN": "完成后会通知你，可以先制作下一条。",
    "en-US": "You will be told when it is ready, and can make another film meanwhile.",
  },
  "progress.retry": { "zh-CN": "重试失败镜头", "en-US": "Retry failed shots" },
  "progress.retry.note": {
    "zh-CN": "已完成的镜头会保留，只为重试的镜头付费。",
    "en-US": "Finished shots are kept. Only the retried ones are paid for.",
  },
  "progress.joinFirst": { "zh-CN": "合成成片", "en-US": "Join the film" },
  "progress.join": { "zh-CN": "重新合成", "en-US": "Join again" },
  "progress.remake": { "zh-CN": "重新生成镜头 {number}", "en-US": "Generate shot {number} again" },
  "progress.join.note": {
    "zh-CN": "仅重新合成，不创建新的视频生成任务。",
    "en-US": "This only joins the clips again. No new video is ordered.",
  },

  "delivered.mark": { "zh-CN": "成片已保存", "en-US": "Film saved" },
  "delivered.edited": {
    "zh-CN": "镜头或字幕在合成后有修改。",
    "en-US": "Shots or subtitles were changed since it was joined.",
  },
  professional: { "zh-CN": "继续专业制作", "en-US": "Continue in professional mode" },
  extend: { "zh-CN": "扩写本集", "en-US": "Extend this episode" },
  "extend.note": { "zh-CN": "在已有镜头后继续剧情", "en-US": "Continue the story after these shots" },
  refine: { "zh-CN": "精修镜头", "en-US": "Refine shots" },
  "refine.note": { "zh-CN": "带着现有结果进入画布", "en-US": "Take these results to the canvas" },
  next: { "zh-CN": "制作下一集", "en-US": "Make the next episode" },
  "next.note": {
    "zh-CN": "沿用角色 · 进入专业制作",
    "en-US": "With these characters, on the canvas",
  },
  "film.facts": { "zh-CN": "{ratio} · {model} · 三个镜头", "en-US": "{ratio} · {model} · three shots" },
  "film.files": { "zh-CN": "MP4 成片 / SRT 字幕 / 项目清单", "en-US": "MP4 film / SRT subtitles / project file" },
  "film.unplayable": {
    "zh-CN": "此视频暂时无法播放。文件若已丢失，可在专业制作中重新导出成片，不会扣费。",
    "en-US":
      "This film can't be played. If its file is gone, export the film again in professional mode, which costs nothing.",
  },
  "film.enlarge": { "zh-CN": "放大成片", "en-US": "Enlarge film" },
  "film.save": { "zh-CN": "保存成片", "en-US": "Save film" },
  "film.subtitles": { "zh-CN": "查看字幕", "en-US": "Subtitles" },
  "film.folder": { "zh-CN": "交付文件夹", "en-US": "Folder" },
  back: { "zh-CN": "返回", "en-US": "Back" },
});
