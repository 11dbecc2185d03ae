/*
 * Holds the wording of the recordings library in Chinese and English, one entry per message, and
 * hands it out through `t`. Callers pass a key and, where the wording has a placeholder in braces,
 * the value for it. The player takes its two notices from here: `notNow` when playback is refused
 * and `unplayable` when the audio element reports an error.
 */
import { defineTexts } from "../../../texts/texts.ts";

/**
 * Both languages of an entry carry the same placeholders, `{name}`, `{reason}` or `{count}`, and
 * must go on doing so, since the caller passes one set of values whatever the language. Some
 * messages quote a button: `interrupted`, `interruptedAtStart` and `partly` name the label of
 * `transcribe`, so a new label there has to be carried into them. These three tell different
 * states apart: pieces kept up to a break, no words at all, and a transcript with gaps. `empty`
 * sends the user to the left and so depends on the panel's layout.
 */
export const t = defineTexts({
  heading: { "zh-CN": "语音库", "en-US": "Library" },
  empty: {
    "zh-CN": "还没有录音。点击左侧按钮开始录音，或在左侧上传音频文件。",
    "en-US": "No recordings yet. Start one or add an audio file on the left.",
  },
  loadFailed: { "zh-CN": "加载语音库失败：{reason}", "en-US": "The library couldn't be loaded: {reason}" },
  playNamed: { "zh-CN": "播放《{name}》", "en-US": "Play “{name}”" },
  rename: { "zh-CN": "重命名", "en-US": "Rename" },
  renameFailed: { "zh-CN": "重命名失败：{reason}", "en-US": "Renaming failed: {reason}" },
  resync: {
    "zh-CN": "重命名后请重新总结并入库以同步知识库",
    "en-US": "Summarize the meeting and add it again to update its name in the knowledge base",
  },
  openFolder: { "zh-CN": "打开文件夹", "en-US": "Open folder" },
  delete: { "zh-CN": "删除", "en-US": "Delete" },
  cancel: { "zh-CN": "取消", "en-US": "Cancel" },
  deleteQuestion: { "zh-CN": "删除这条录音？", "en-US": "Delete this recording?" },
  deleteCopy: {
    "zh-CN": "《{name}》的音频、转写文本和尚未入库的总结会被永久删除，无法恢复。已经入库的总结会保留。",
    "en-US":
      "The audio, the transcript and the summary of “{name}” will be deleted for good. What is in the knowledge base stays.",
  },
  deleteBusy: {
    "zh-CN": "已有删除任务进行中，请稍候再试",
    "en-US": "Another recording is being deleted. Try again later.",
  },
  deleted: { "zh-CN": "已删除《{name}》", "en-US": "Deleted “{name}”" },
  deleteFailed: { "zh-CN": "删除失败：{reason}", "en-US": "Deleting failed: {reason}" },
  transcribing: { "zh-CN": "转写中…", "en-US": "Transcribing…" },
  summarizing: { "zh-CN": "总结中…", "en-US": "Summarizing…" },
  transcribe: { "zh-CN": "转写", "en-US": "Transcribe" },
  interrupted: {
    "zh-CN": "转写没有做完，已保留 {count} 段。点击“转写”会接着做。",
    "en-US": "The transcription didn't get to its end. Pieces kept: {count}. Transcribe goes on from there.",
  },
  summaryCut: {
    "zh-CN": "总结没有做完，已完成的部分已保留。再总结一次，会接着做。",
    "en-US": "The summary didn't get to its end. What was done is kept: summarize again to go on from there.",
  },
  interruptedAtStart: {
    "zh-CN": "转写没有做完，还没有任何文字。点击“转写”重新开始。",
    "en-US": "The transcription was cut off before its first words. Transcribe starts it again.",
  },
  partly: {
    "zh-CN": "转写不完整，缺少部分录音的文字。点击“转写”可以补全。",
    "en-US": "Some of the recording is missing from the transcript. Transcribe completes it.",
  },
  view: { "zh-CN": "查看转写", "en-US": "View transcript" },
  summarize: { "zh-CN": "生成会议总结", "en-US": "Summarize" },
  resummarize: { "zh-CN": "重新总结", "en-US": "Summarize again" },
  editSummary: { "zh-CN": "编辑总结并入库", "en-US": "Edit summary and add to knowledge base" },
  transcribed: { "zh-CN": "已转写", "en-US": "Transcribed" },
  summarized: { "zh-CN": "已总结", "en-US": "Summarized" },
  promoted: { "zh-CN": "已入库", "en-US": "In knowledge base" },
  needsReimport: { "zh-CN": "需重新入库", "en-US": "Add again" },
  noSelection: { "zh-CN": "未选择录音", "en-US": "No recording selected" },
  play: { "zh-CN": "播放", "en-US": "Play" },
  pause: { "zh-CN": "暂停", "en-US": "Pause" },
  position: { "zh-CN": "播放位置", "en-US": "Position" },
  speed: { "zh-CN": "播放速度调节（即将推出）", "en-US": "Playback speed (coming later)" },
  notNow: {
    "zh-CN": "录音或转写进行中，暂时不能播放历史录音。",
    "en-US": "Nothing can be played while recording or transcribing.",
  },
  unplayable: {
    "zh-CN": "无法播放这段音频，文件可能已损坏。",
    "en-US": "This audio can't be played. The file may be damaged.",
  },
});
