/*
 * Holds the wording for adding audio files and transcribing them, in Chinese and English, behind
 * the lookup function t. Progress and result messages take their numbers and names through braces,
 * which need the same names in both languages.
 */
import { defineTexts } from "../../../texts/texts.ts";

/**
 * The English texts put a count in brackets or after a noun, so that one wording fits both 1 and
 * 5. The size limit and the list of formats are plain words here and don't follow a change in the
 * code that checks them. The page tests look for some Chinese texts by their wording:
 * transcribing, the start of importedNotice, and notReplaced with a count of 1. Rewording those
 * means changing the tests too.
 */
export const t = defineTexts({
  whileRecording: { "zh-CN": "录音进行中，无法转写文件", "en-US": "Files can't be transcribed while recording" },
  busy: { "zh-CN": "已有转写任务进行中，请稍候再试", "en-US": "Another transcription is running. Try again later." },
  transcribing: { "zh-CN": "转写中…", "en-US": "Transcribing…" },
  preparing: { "zh-CN": "正在准备音频…", "en-US": "Preparing the audio…" },
  chunkProgress: {
    "zh-CN": "转写中 {done}/{total} · {time}/{length}",
    "en-US": "Transcribing {done}/{total} · {time}/{length}",
  },
  segmentProgress: { "zh-CN": "转写中 第 {done}/{total} 段", "en-US": "Transcribing part {done} of {total}" },
  cancelled: { "zh-CN": "已取消转写", "en-US": "Transcription cancelled" },
  doneWithFailures: {
    "zh-CN": "转写完成（{count} 段失败，可点重试后重新保存）",
    "en-US": "Transcribed, with failed parts ({count}). Retry them, then save again.",
  },
  notReplaced: {
    "zh-CN": "{count} 段转写失败，原来的转写文本未被替换。可重试失败的片段，再点『保存』。",
    "en-US": "Parts failed ({count}), so the earlier transcript was kept. Retry them, then save.",
  },
  donePartly: {
    "zh-CN": "转写完成（部分段失败，详见文末标注）",
    "en-US": "Transcribed in part. See the note at the end of the text.",
  },
  done: { "zh-CN": "转写完成", "en-US": "Transcribed" },
  failed: { "zh-CN": "转写失败：{reason}", "en-US": "Transcription failed: {reason}" },
  undecodable: {
    "zh-CN": "这段音频在本机也无法解码，文件可能已损坏。",
    "en-US": "This computer can't decode the audio either, so the file may be damaged.",
  },
  upload: { "zh-CN": "上传音频入库", "en-US": "Add audio files" },
  drop: { "zh-CN": "拖入或点击选择音频文件", "en-US": "Drop or choose audio files" },
  formats: {
    "zh-CN": "支持 webm / mp3 / wav / m4a / ogg / flac / mp4。导入后可立即选择转写或稍后处理。",
    "en-US": "webm, mp3, wav, m4a, ogg, flac or mp4. Transcribe them right away or later.",
  },
  removeFile: { "zh-CN": "移除文件", "en-US": "Remove file" },
  importing: { "zh-CN": "正在导入 {name}…", "en-US": "Importing {name}…" },
  aboutFile: { "zh-CN": "{name}：{text}", "en-US": "{name}: {text}" },
  emptyFile: { "zh-CN": "文件为空", "en-US": "The file is empty" },
  tooLarge: { "zh-CN": "文件超过 256MB 限制", "en-US": "The file is larger than 256 MB" },
  unsupported: { "zh-CN": "不支持的文件格式", "en-US": "This file format isn't supported" },
  importFailed: { "zh-CN": "导入失败", "en-US": "The import failed" },
  importedNotice: { "zh-CN": "已导入：{names}", "en-US": "Imported: {names}" },
  cannotStart: {
    "zh-CN": "无法开始《{name}》的转写，请从语音库重试。",
    "en-US": "“{name}” couldn't be transcribed. Try again from the library.",
  },
});
