/*
 * Holds the wording of the model panel in Chinese and English, and gives it out through `t`. The
 * state in voxelle.ts imports only the type of `t`: it stores a key with its values as the status
 * and leaves the words to whoever draws them. So a message is put into a language when it is
 * shown, not when it arises. Keys are thus shared between this table and the code that sets a
 * status, and renaming one means changing both.
 */
import { defineTexts } from "../../../texts/texts.ts";

/**
 * Words in braces are the names of values, so both languages must spell them alike: setStatus
 * passes `reason` for `refused` and `previewFailed`. `refused` is that reason alone, because
 * damageIn already words it. The verdicts of validateFile, `wrongType`, `tooLarge` and `large`,
 * are used as keys just as they come. The limit of 20 MB is written out in `dropHint` and
 * `tooLarge`, twice each, and doesn't follow the check: whoever changes the one has to change the
 * other. Exactly 20 * 1024 * 1024 bytes still pass as `large`, and one byte more is `tooLarge`.
 */
export const t = defineTexts({
  title: { "zh-CN": "Voxelle 图片升维", "en-US": "Voxelle" },
  subtitle: {
    "zh-CN": "上传单张 2D 图片，生成可下载和预览的 3D Gaussian Splat 模型。",
    "en-US": "Turn one picture into a 3D Gaussian splat model",
  },
  back: { "zh-CN": "返回目录", "en-US": "Back to catalog" },

  picture: { "zh-CN": "图片", "en-US": "Picture" },
  dropHere: { "zh-CN": "拖入图片", "en-US": "Drop a picture" },
  dropHint: {
    "zh-CN": "支持 JPG / PNG / WebP / BMP / TIFF，建议 20MB 以内。",
    "en-US": "JPG, PNG, WebP, BMP or TIFF, up to 20 MB.",
  },
  pick: { "zh-CN": "选择图片", "en-US": "Choose a picture" },
  nothingChosen: { "zh-CN": "尚未选择图片。", "en-US": "No picture chosen." },
  chosen: { "zh-CN": "已选择 {name}（{size}）。", "en-US": "Chosen: {name} ({size})." },
  advice: { "zh-CN": "图片建议：", "en-US": "What suits best:" },
  adviceText: {
    "zh-CN": "请选择背景深邃、单主体效果更稳定。",
    "en-US": "One subject on a deep, quiet background.",
  },
  generate: { "zh-CN": "开始生成", "en-US": "Make the model" },
  reset: { "zh-CN": "清空重来", "en-US": "Start over" },

  waiting: { "zh-CN": "等待图片。", "en-US": "Waiting for a picture." },
  ready: { "zh-CN": "图片已准备好，可以开始生成。", "en-US": "The picture is ready." },
  wrongType: {
    "zh-CN": "请选择 JPG、PNG、WebP、BMP 或 TIFF 图片。",
    "en-US": "Choose a JPG, PNG, WebP, BMP or TIFF picture.",
  },
  tooLarge: {
    "zh-CN": "图片超过 20MB。请压缩后重试，主体清晰比超高分辨率更重要。",
    "en-US": "The picture has more than 20 MB. Compress it: a clear subject counts more than many pixels.",
  },
  large: {
    "zh-CN": "图片较大，上传和生成可能更慢。",
    "en-US": "The picture is large, so this may take longer.",
  },
  chooseFirst: { "zh-CN": "请先选择图片。", "en-US": "Choose a picture first." },
  checking: { "zh-CN": "正在检查图片。", "en-US": "Checking the picture." },
  refused: { "zh-CN": "{reason}", "en-US": "{reason}" },
  runFailed: { "zh-CN": "生成失败：{reason}", "en-US": "Failed: {reason}" },
  noService: {
    "zh-CN": "还没有配置图片升维服务。",
    "en-US": "No service for 3D models is set up.",
  },
  timedOut: {
    "zh-CN": "生成等待超时。服务器可能繁忙，请稍后重试。",
    "en-US": "The service took too long. It may be busy, so try again later.",
  },

  idleTitle: { "zh-CN": "等待图片", "en-US": "Waiting for a picture" },
  idleBody: { "zh-CN": "上传图片后开始生成。", "en-US": "Choose a picture to begin." },
  validateTitle: { "zh-CN": "检查图片", "en-US": "Checking the picture" },
  validateBody: {
    "zh-CN": "正在检查图片格式、大小和可用性。",
    "en-US": "Its type, its size, and whether it can be used.",
  },
  uploadTitle: { "zh-CN": "上传图片", "en-US": "Uploading" },
  uploadBody: {
    "zh-CN": "正在上传到图片升维服务，请保持窗口打开。",
    "en-US": "The picture is on its way to the service. Keep the window open.",
  },
  executeTitle: { "zh-CN": "创建任务", "en-US": "Starting the task" },
  executeBody: {
    "zh-CN": "图片已上传，正在创建 3D 生成任务。",
    "en-US": "The service has the picture and starts its work.",
  },
  processingTitle: { "zh-CN": "生成 3D 模型", "en-US": "Making the model" },
  processingBody: {
    "zh-CN": "远端服务器正在生成 .ply 模型，通常需要 1-5 分钟；服务器繁忙时会更久。",
    "en-US": "This usually takes 1 to 5 minutes, longer while the service is busy.",
  },
  processingLong: {
    "zh-CN": "服务器当前可能较忙，任务仍在继续。你可以继续等待，或点击清空重来后稍后重试。",
    "en-US": "The service seems busy, and the task goes on. Wait, or start over later.",
  },
  previewTitle: { "zh-CN": "加载预览", "en-US": "Loading the model" },
  previewBody: {
    "zh-CN": "结果已生成，正在下载并加载 3D 预览。",
    "en-US": "It is done and being downloaded.",
  },
  completeTitle: { "zh-CN": "预览已就绪", "en-US": "The model is ready" },
  completeBody: {
    "zh-CN": "可以拖动旋转模型、滚轮缩放，或下载 .ply 文件。",
    "en-US": "Drag to turn it, use the wheel to zoom, or download the file.",
  },
  failedTitle: { "zh-CN": "生成失败", "en-US": "The model wasn't made" },
  failedBody: {
    "zh-CN": "可能是服务繁忙、图片过大或图片主体不清晰。请换一张更清晰的图片后重试。",
    "en-US": "The service may be busy, or the subject unclear. Try a clearer picture.",
  },

  previewEmpty: { "zh-CN": "生成完成后，3D 预览会显示在这里。", "en-US": "The model will be shown here." },
  previewChosen: { "zh-CN": "点击开始生成后，3D 预览会显示在这里。", "en-US": "Make the model to see it here." },
  vertices: { "zh-CN": "{count} 顶点", "en-US": "{count} splats" },
  fdcColor: { "zh-CN": "f_dc 颜色通道", "en-US": "f_dc colors" },
  plyFile: { "zh-CN": "PLY 文件", "en-US": "PLY file" },
  loading: { "zh-CN": "正在加载模型…", "en-US": "Loading the model…" },
  previewReady: { "zh-CN": "预览已就绪。", "en-US": "The model is ready." },
  previewFailed: { "zh-CN": "预览加载失败：{reason}", "en-US": "The model can't be shown: {reason}" },
  download: { "zh-CN": "下载 .ply", "en-US": "Download .ply" },
  guide: { "zh-CN": "操作指南", "en-US": "How to move it" },
  guideTurn: { "zh-CN": "拖动：旋转模型", "en-US": "Drag: turn the model" },
  guideZoom: { "zh-CN": "滚轮：缩放模型", "en-US": "Wheel: zoom" },
  guidePan: { "zh-CN": "右键拖动：平移模型", "en-US": "Right button and drag: move the model" },
  guideStart: { "zh-CN": "开始预览", "en-US": "Show the model" },
  noModel: { "zh-CN": "还没有可下载的 .ply 文件。", "en-US": "There is no model to download yet." },
  downloadStarted: { "zh-CN": "已开始下载 .ply 文件。", "en-US": "The model is being downloaded." },
});

/**
 * Taken from the first parameter of `t`, so that there is no second list of keys to keep up.
 * setStatus in voxelle.ts accepts this type, which lets the type check find a status whose text
 * was renamed or removed here.
 */
export type TextKey = Parameters<typeof t>[0];
