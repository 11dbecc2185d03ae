/*
 * Holds the Chinese and English wording for the transcript area: its empty states, the notices in
 * place of a batch's text, and the notes about saving and reading. Some keys are chosen by a value
 * at run time, so they have to match names used in the code beside it.
 */
import { defineTexts } from "../../../texts/texts.ts";

/**
 * `pending`, `failed`, `discarded` and `dropped` are the statuses of a `LiveBatch` and are looked
 * up by that status; a new status needs a text here. "done" has none, since a finished batch
 * without words shows `silent`. `saved` and `savedAutomatically` are passed by name to
 * `saveTranscriptModule`.
 */
export const t = defineTexts({
  heading: { "zh-CN": "转写文本", "en-US": "Transcript" },
  empty: {
    "zh-CN": "开始录音或从语音库选择一条已转写的录音，文本会显示在这里。",
    "en-US": "Start recording, or choose a transcribed recording in the library, and its text appears here.",
  },
  listening: {
    "zh-CN": "正在聆听，第一段文字约 5 秒后出现。",
    "en-US": "Listening. The first text appears in about 5 seconds.",
  },
  blank: { "zh-CN": "这条录音还没有转写文本。", "en-US": "This recording has no transcript yet." },
  pending: { "zh-CN": "转写中…", "en-US": "Transcribing…" },
  failed: { "zh-CN": "…（该片段转写失败）", "en-US": "… (this part failed)" },
  discarded: { "zh-CN": "…（录音已结束，未转写）", "en-US": "… (not transcribed: the recording ended)" },
  dropped: { "zh-CN": "…（转写滞后，已跳过片段）", "en-US": "… (skipped: transcription fell behind)" },
  silent: { "zh-CN": "…（没有识别到语音）", "en-US": "… (no speech)" },
  retry: { "zh-CN": "重试", "en-US": "Retry" },
  lastFailure: { "zh-CN": "最近一次失败原因：{reason}", "en-US": "Last failure: {reason}" },
  jump: { "zh-CN": "↓ 回到最新", "en-US": "↓ Back to latest" },
  cancel: { "zh-CN": "取消", "en-US": "Cancel" },
  save: { "zh-CN": "保存", "en-US": "Save" },
  again: { "zh-CN": "重新转写", "en-US": "Transcribe again" },
  saving: { "zh-CN": "正在保存…", "en-US": "Saving…" },
  saved: { "zh-CN": "已保存 {file}", "en-US": "Saved {file}" },
  savedAutomatically: { "zh-CN": "已自动保存 {file}", "en-US": "Saved {file} automatically" },
  saveFailed: { "zh-CN": "保存失败：{reason}", "en-US": "Saving failed: {reason}" },
  transcriptionFailed: { "zh-CN": "转写失败：{reason}", "en-US": "Transcription failed: {reason}" },
  noSpeech: { "zh-CN": "没有识别到语音。", "en-US": "No speech was recognized." },
  readFailed: { "zh-CN": "读取转写文本失败：{reason}", "en-US": "The transcript couldn't be read: {reason}" },
});
