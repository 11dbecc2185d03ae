/*
 * Holds the words around the director desk in Chinese and English, exported as the lookup `t`.
 * Some label the buttons and the note in the head, some fill the stage while the desk loads or
 * after it failed, and others become the messages of errors thrown by the desk and its message
 * line.
 */
import { defineTexts } from "../../../texts/texts.ts";

/**
 * Thrown texts pass through `dramaAuthoringErrorMessage` before they are shown. One that began
 * like a key of the host's sentences would be swapped for that sentence, so compare the two when
 * changing it. The page tests find buttons and notes by their Chinese words, which therefore have
 * to change together with the tests. `{number}` arrives already padded, such as "02".
 */
export const t = defineTexts({
  name: { "zh-CN": "3D 运镜预演", "en-US": "3D camera preview" },
  shot: { "zh-CN": "镜头 {number}", "en-US": "Shot {number}" },
  desk: { "zh-CN": "3D 导演台", "en-US": "3D director desk" },
  back: { "zh-CN": "返回分镜", "en-US": "Back to the shots" },
  save: { "zh-CN": "保存机位到此镜头", "en-US": "Save camera to this shot" },
  saving: { "zh-CN": "正在保存…", "en-US": "Saving…" },
  saved: { "zh-CN": "已保存机位 ✓", "en-US": "Camera saved ✓" },
  saveAgain: { "zh-CN": "重试保存机位", "en-US": "Try saving again" },
  capture: { "zh-CN": "取首帧作参考", "en-US": "Use first frame" },
  retry: { "zh-CN": "重新加载", "en-US": "Load again" },
  opening: { "zh-CN": "正在打开 3D 导演台", "en-US": "Opening the director desk" },
  openingDetail: {
    "zh-CN": "正在准备场景与运镜工具，首次打开可能需要一点时间。",
    "en-US": "Preparing the scene and its cameras. The first time may take a moment.",
  },
  openingNote: { "zh-CN": "正在准备本地导演台…", "en-US": "Preparing the local desk…" },
  failed: { "zh-CN": "导演台暂时无法打开", "en-US": "The director desk can't be opened" },
  failedNote: {
    "zh-CN": "连接未完成，可重新加载或返回分镜",
    "en-US": "Not connected. Load it again, or go back to the shots.",
  },
  ready: { "zh-CN": "已连接 · 拖动机位和人物后保存", "en-US": "Connected. Move cameras and characters, then save." },
  savingNote: { "zh-CN": "正在保存机位工程", "en-US": "Saving the camera set-up" },
  savedNote: { "zh-CN": "已保存到此镜头", "en-US": "Saved to this shot" },
  captured: { "zh-CN": "机位首帧已加入当前镜头参考", "en-US": "The first frame is now a reference of this shot" },
  timeout: {
    "zh-CN": "场景加载超时，请重新加载。已有的分镜与素材已保留。",
    "en-US": "The scene took too long. Load it again. Your shots and assets are kept.",
  },
  noService: {
    "zh-CN": "导演台启动服务尚未连接，请重启更新后的 Corvanta。",
    "en-US": "The desk's service isn't connected. Restart Corvanta after its update.",
  },
  badAddress: {
    "zh-CN": "导演台地址无效，请重新加载。",
    "en-US": "The desk's address isn't valid. Load it again.",
  },
  noCapture: { "zh-CN": "截图保存服务不可用", "en-US": "Frames can't be saved" },
  notReady: { "zh-CN": "请等待导演台加载完成", "en-US": "Wait until the desk has loaded" },
  noAnswer: { "zh-CN": "导演台暂未响应，请重试此操作", "en-US": "The desk didn't answer. Try again." },
  refused: { "zh-CN": "导演台操作失败", "en-US": "The desk couldn't do that" },
  closed: { "zh-CN": "预演已关闭", "en-US": "The preview was closed" },
});
