// What the galleries say, and the ways from a thread into the studios.
import { defineTexts } from "../../texts/texts.ts";

/**
 * Several modules share these texts, and some keys are picked indirectly: `create` is handed over
 * as a string when video-action.ts builds its button, and the two `NotAdjustable` texts are chosen
 * by the kind of result. A plan file's name is appended to `create` after a colon, so that text
 * must read well without closing punctuation. `studioDisabled` is the tooltip of the disabled
 * button. `threadGone` and `revisionThreadGone` stay separate because an adjustment can be started
 * again in the present chat, while a revision can't be opened without its own thread.
 */
export const t = defineTexts({
  adjust: { "zh-CN": "用 Corvanta-Vidora 调整", "en-US": "Adjust in Corvanta-Vidora" },
  create: { "zh-CN": "用 Corvanta-Vidora 制作", "en-US": "Make with Corvanta-Vidora" },
  openRevision: { "zh-CN": "在 Prompt Corvanta 中查看修订", "en-US": "See the revision in Prompt Corvanta" },
  studioDisabled: {
    "zh-CN": "Corvanta-Vidora 未启用，请先在插件中启用。",
    "en-US": "Corvanta-Vidora is disabled. Enable it among the plugins first.",
  },

  generating: { "zh-CN": "生成中", "en-US": "Generating" },
  queued: { "zh-CN": "排队中", "en-US": "Queued" },
  otherAccount: {
    "zh-CN": "这个视频属于另一个 Velmora 账号，重新连接该账号后会自动继续。",
    "en-US": "This video belongs to another Velmora account. It goes on once you connect that one again.",
  },
  failed: { "zh-CN": "生成失败", "en-US": "Failed" },
  earlier: { "zh-CN": "前几张", "en-US": "Earlier images" },
  later: { "zh-CN": "后几张", "en-US": "Later images" },
  filmFailed: { "zh-CN": "生成失败，请重试", "en-US": "The video couldn't be made. Try again" },
  save: { "zh-CN": "保存", "en-US": "Save" },
  folder: { "zh-CN": "文件夹", "en-US": "Show in folder" },

  threadGone: {
    "zh-CN": "原会话已删除或不可用，请在当前会话中重新开始调整。",
    "en-US": "The original chat is gone or unavailable. Start the adjustment again in this one.",
  },
  imageNotAdjustable: {
    "zh-CN": "该图片缺少可调整信息",
    "en-US": "This picture doesn't say how it was made",
  },
  filmNotAdjustable: { "zh-CN": "该视频缺少可调整信息", "en-US": "This video doesn't say how it was made" },
  revisionThreadGone: {
    "zh-CN": "原线程已删除或不可用，无法打开这份修订。",
    "en-US": "The original chat is gone or unavailable, so this revision can't be opened.",
  },
  revisionNotOpened: {
    "zh-CN": "修订暂时无法打开，请稍后重试。",
    "en-US": "The revision can't be opened right now. Try again later.",
  },

  replyGone: {
    "zh-CN": "原回复已删除或不可用，请返回会话后重试。",
    "en-US": "The reply is gone or unavailable. Return to the chat and try again.",
  },
  replyChanged: {
    "zh-CN": "原回复已变化，请重新选择最新回复。",
    "en-US": "The reply has changed. Choose the latest one.",
  },
  draftNotOpened: {
    "zh-CN": "暂时无法打开制作草稿，原草稿已保留，请稍后重试。",
    "en-US": "The draft can't be opened right now. Your earlier draft is kept. Try again later.",
  },
});
