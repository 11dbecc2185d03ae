/*
 * Holds the Chinese and English wording for the meeting assistant's main view and for the
 * questions asked before audio is transcribed. Callers pick a text by its key, and some keys are
 * computed from a setting or an argument, so a search for the literal key doesn't find each use.
 */
import { defineTexts } from "../../texts/texts.ts";

/**
 * `transcription-choice.ts` uses the chosen language as a key, so `zh` and `en` must match the
 * values of that setting, and `automatic` stands in when it is empty. The `imported` and `library`
 * keys double as the context passed to `chooseForFile`. The 5 and 20 seconds in `live` are fixed
 * words, not placeholders: if the length of the batches changes, both languages need the new
 * numbers.
 */
export const t = defineTexts({
  title: { "zh-CN": "会议助手", "en-US": "Meeting assistant" },
  subtitle: {
    "zh-CN": "录制麦克风与系统声音，录音保存到本机语音库。",
    "en-US": "Records the microphone and the system's sound into a library on this computer.",
  },
  back: { "zh-CN": "返回目录", "en-US": "Back to catalog" },
  microphone: { "zh-CN": "麦克风", "en-US": "Microphone" },
  numberedMicrophone: { "zh-CN": "麦克风 {number}", "en-US": "Microphone {number}" },
  defaultMicrophone: { "zh-CN": "系统默认", "en-US": "System default" },
  refreshMicrophones: { "zh-CN": "刷新麦克风列表", "en-US": "Refresh microphones" },
  systemAudio: { "zh-CN": "同时录制系统声音（环回）", "en-US": "Also record system sound (loopback)" },
  language: { "zh-CN": "转写语言", "en-US": "Spoken language" },
  automatic: { "zh-CN": "自动检测", "en-US": "Detect automatically" },
  zh: { "zh-CN": "中文", "en-US": "Chinese" },
  en: { "zh-CN": "英文", "en-US": "English" },
  live: {
    "zh-CN": "实时转写（首段约 5 秒，之后约 20 秒）",
    "en-US": "Live text (after 5 s, then every 20 s)",
  },
  recordingEyebrow: { "zh-CN": "录音设置", "en-US": "Recording" },
  recordingQuestion: { "zh-CN": "本次录音是否实时转写？", "en-US": "Transcribe this recording live?" },
  recordingCopy: {
    "zh-CN": "选择实时转写后，录音过程中会持续生成文字；也可以仅录音，稍后再从语音库转写。",
    "en-US":
      "With live transcription, text appears while you record. You can also only record, and transcribe from the library later.",
  },
  transcribeLive: { "zh-CN": "实时转写", "en-US": "Transcribe live" },
  recordOnly: { "zh-CN": "仅录音", "en-US": "Record only" },
  imported: { "zh-CN": "音频已导入", "en-US": "Audio imported" },
  library: { "zh-CN": "音频转写", "en-US": "Transcription" },
  fileQuestion: { "zh-CN": "是否现在转写《{name}》？", "en-US": "Transcribe “{name}” now?" },
  fileCopy: {
    "zh-CN": "这段音频（{size}）会发送到 Cloudflare Workers AI。转写语言：{language}。",
    "en-US": "This audio ({size}) will be sent to Cloudflare Workers AI. Spoken language: {language}.",
  },
  replaces: { "zh-CN": "现有的转写文本会被替换。", "en-US": "The current transcript will be replaced." },
  transcribeNow: { "zh-CN": "现在转写", "en-US": "Transcribe now" },
  transcribeLater: { "zh-CN": "稍后转写", "en-US": "Later" },
  quotaHint: {
    "zh-CN": "转写将使用你的 Cloudflare 转写额度，完成后自动保存为同名 .md，并调用模型生成可编辑总结。",
    "en-US":
      "Transcription uses your Cloudflare quota. The text is saved as a .md file of the same name, and the model writes a summary that you can edit.",
  },
});
