/*
 * Holds the words, in Chinese and English, with which the handoffs refuse. The resolvers look a
 * text up by its key at the moment they refuse and put it into a result of the kind "error", so
 * the conversation gets a finished sentence and no code to translate. The tests compare the
 * Chinese texts, some in full and some by a fragment.
 */
import { defineTexts } from "../../../texts/texts.ts";

/**
 * Each key belongs to one check. Two are easily mixed up: threadGone is for a gallery item whose
 * owning thread no longer exists, revisionThreadGone for a proposal that doesn't belong to the
 * session passed in.
 */
export const t = defineTexts({
  replyGone: {
    "zh-CN": "原回复已删除或不可用，请返回会话后重试。",
    "en-US": "The reply was deleted or is unavailable. Go back to the chat and try again.",
  },
  replyUnfinished: {
    "zh-CN": "这条回复尚未完成，请等待回复结束后再制作。",
    "en-US": "This reply isn't finished. Wait for its end, then make the video.",
  },
  notAboutVideo: {
    "zh-CN": "这条回复不属于视频创作任务，请选择视频方案。",
    "en-US": "This reply isn't about making a video. Choose a video plan.",
  },
  refusal: {
    "zh-CN": "这条回复是权限或运行时反馈，不适合用于制作视频。",
    "en-US": "This reply is about permissions or the system. No video can be made from it.",
  },
  notPublic: {
    "zh-CN": "这条消息没有可用于制作的公开回复，请选择完整的文字方案。",
    "en-US": "This message has no reply to work from. Choose a complete written plan.",
  },
  resultGone: {
    "zh-CN": "未找到所选结果，请返回会话后重试。",
    "en-US": "The result wasn't found. Go back to the chat and try again.",
  },
  threadGone: {
    "zh-CN": "原会话已删除或不可用，请在当前会话中重新开始调整。",
    "en-US": "The original chat was deleted or is unavailable. Start again in this chat.",
  },
  noTarget: {
    "zh-CN": "所选结果缺少调整标识，请重新生成后重试。",
    "en-US": "This result can't be adjusted. Generate it again, then try.",
  },
  revisionThreadGone: {
    "zh-CN": "原线程已删除或不可用，无法打开这份修订。",
    "en-US": "The chat of this revision was deleted or is unavailable.",
  },
  taskGone: {
    "zh-CN": "这份修订对应的任务已不可用，请重新选择生成结果。",
    "en-US": "The task of this revision is gone. Choose a result again.",
  },
  promptChanged: {
    "zh-CN": "这份修订对应的 Prompt 已变化，请重新生成修订。",
    "en-US": "The prompt has changed since this revision. Ask for a new one.",
  },
  referencesGone: {
    "zh-CN": "这份修订的参考素材已不可用，请重新添加后调整。",
    "en-US": "The references of this revision are gone. Add them again.",
  },
  mismatch: {
    "zh-CN": "这份修订与当前任务不匹配，请重新选择生成结果。",
    "en-US": "This revision doesn't fit the task. Choose a result again.",
  },
});
