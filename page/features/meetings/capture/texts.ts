/*
 * Holds the recorder's wording in Chinese and English, and gives the lookup function t that the
 * capture code calls with a key and the values for the braces. Some keys are written out at the
 * call and others are computed from a phase or a permission status, so a search for a key doesn't
 * find every use.
 */
import { defineTexts } from "../../../texts/texts.ts";

/**
 * The keys idle, acquiring and stopping equal the capture's phases, and not-determined, granted,
 * denied, restricted and unknown equal permission statuses. They are looked up by that value, so a
 * renamed key or a new status needs a change on both sides. A name in braces must be the same in
 * both languages and at the call: refusedOnMac, for instance, takes a status that is itself a
 * translated text. The reason in failed is a whole message, so noFormat appears inside it when no
 * audio format is supported.
 */
export const t = defineTexts({
  recorder: { "zh-CN": "录音", "en-US": "Recorder" },
  start: { "zh-CN": "开始录音", "en-US": "Start recording" },
  stop: { "zh-CN": "停止录音", "en-US": "Stop recording" },
  idle: { "zh-CN": "点击开始录音", "en-US": "Click to start recording" },
  acquiring: { "zh-CN": "正在申请音频权限…", "en-US": "Asking for audio access…" },
  recordingBoth: { "zh-CN": "正在录制（麦克风 + 系统声音）", "en-US": "Recording (microphone + system sound)" },
  recordingDegraded: {
    "zh-CN": "正在录制（仅麦克风；系统声音不可用）",
    "en-US": "Recording (microphone only; system sound is unavailable)",
  },
  recordingMicrophone: { "zh-CN": "正在录制（仅麦克风）", "en-US": "Recording (microphone only)" },
  blocked: { "zh-CN": "无法录音：麦克风权限 {status}", "en-US": "Can't record: microphone access is {status}" },
  stopping: { "zh-CN": "正在保存录音…", "en-US": "Saving the recording…" },
  permissions: {
    "zh-CN": "麦克风 {microphone}\n屏幕录制 {screen}",
    "en-US": "Microphone: {microphone}\nScreen recording: {screen}",
  },
  "not-determined": { "zh-CN": "未请求（not-determined）", "en-US": "not asked yet" },
  granted: { "zh-CN": "已允许（granted）", "en-US": "allowed" },
  denied: { "zh-CN": "已拒绝（denied）", "en-US": "denied" },
  restricted: { "zh-CN": "受限制（restricted）", "en-US": "restricted" },
  unknown: { "zh-CN": "未知（unknown）", "en-US": "unknown" },
  refusedOnMac: {
    "zh-CN": "麦克风权限 {status}。请在“系统设置 → 隐私与安全性 → 麦克风”中允许 Corvanta，然后重启应用。",
    "en-US":
      "Microphone access is {status}. Allow Corvanta under System Settings → Privacy & Security → Microphone, then restart it.",
  },
  refusedOnWindows: {
    "zh-CN": "请在 Windows 设置→隐私→麦克风 中允许桌面应用访问麦克风。",
    "en-US": "Let desktop apps use the microphone under Windows Settings → Privacy → Microphone.",
  },
  failed: { "zh-CN": "录音出错：{reason}", "en-US": "Recording failed: {reason}" },
  noMicrophone: {
    "zh-CN": "没有找到这个麦克风，请连接后刷新列表。",
    "en-US": "The microphone wasn't found. Connect it and refresh the list.",
  },
  noFormat: {
    "zh-CN": "此设备不支持录音所需的音频格式。",
    "en-US": "This device can't record in the required audio format.",
  },
  writeFailed: {
    "zh-CN": "录音写入失败：{reason}，录音已中止。",
    "en-US": "The recording was stopped because it couldn't be written: {reason}.",
  },
  saveFailed: { "zh-CN": "保存录音失败：{reason}", "en-US": "The recording couldn't be saved: {reason}" },
  unplugged: {
    "zh-CN": "麦克风已断开，录音已中止。",
    "en-US": "The recording was stopped because the microphone was disconnected.",
  },
  switched: {
    "zh-CN": "麦克风已断开，已改用系统默认麦克风继续录音。",
    "en-US": "The microphone was disconnected. Recording continues with the default one.",
  },
  kept: { "zh-CN": "已录下的部分保留在语音库中。", "en-US": "What was recorded is kept in the library." },
  fileIsRunning: {
    "zh-CN": "文件转写进行中，请先取消或等待完成",
    "en-US": "A file is being transcribed. Cancel it or wait until it is done.",
  },
  finishing: { "zh-CN": "录音已保存，正在完成剩余片段转写…", "en-US": "Recording saved. Transcribing the last parts…" },
  saved: { "zh-CN": "录音已保存到语音库", "en-US": "Recording saved to the library" },
  thisRecording: { "zh-CN": "本次录音", "en-US": "This recording" },
  indicator: { "zh-CN": "正在录音", "en-US": "Recording" },
});
