/*
 * Holds the sentences, in Chinese and English, that tell the user why a video can't go ahead and
 * what to do about it.
 */
import { defineTexts } from "../../../texts/texts.ts";

/**
 * The last three keys are spelled exactly like the failure reasons of the hand-off, so a reason
 * can be used as a key; rename them only together. `pickPicture` throws a text from here as its
 * error message, so each must make sense to the user by itself.
 */
export const t = defineTexts({
  unusablePicture: {
    "zh-CN": "视频不能使用这种图片，请换成 PNG、JPEG、WebP、GIF 或 SVG。",
    "en-US": "A video can't use this kind of picture. Choose a PNG, JPEG, WebP, GIF or SVG.",
  },
  noObjective: { "zh-CN": "请先写下视频目标。", "en-US": "Say first what the video is for." },
  openQuestions: {
    "zh-CN": "任务里还有待确认的内容，请在上方“详情”中处理后再生成。",
    "en-US": "The task still has open points. Settle them under Details above, then generate.",
  },
  confirmAgain: {
    "zh-CN": "任务内容已变化，请返回并重新确认样式。",
    "en-US": "The task has changed. Go back and confirm the style again.",
  },
  pictureGone: {
    "zh-CN": "选用的图片已不在原处或用途已改变，请重新选择。",
    "en-US": "A chosen picture is gone or now has another role. Choose it again.",
  },
  tooMuch: {
    "zh-CN": "内容太多，请缩短目标或文案后重试。",
    "en-US": "There is too much content. Shorten the goal or the texts and try again.",
  },
  navigation_failed: { "zh-CN": "无法打开对话，请重试。", "en-US": "The chat couldn't be opened. Try again." },
  destination_mismatch: {
    "zh-CN": "没能进入目标对话，它可能已被删除。",
    "en-US": "The chat for this video couldn't be reached. It may have been deleted.",
  },
  persistence_failed: {
    "zh-CN": "未能保存这次选择。请确认素材仍在原处、磁盘还有空间，然后重试。",
    "en-US":
      "The selection couldn't be saved. Check that its files are still there and the disk has room, then try again.",
  },
});
