/*
 * Holds the inspector's wording in Chinese and English and gives the views one function, `t`, to
 * read it. A view names an entry by its key and passes values for the words in braces. The text is
 * looked up when `t` is called, so views call it while drawing and not once at loading; that is
 * how an open shot follows a change of language at the next update. Refusals about a model's
 * limits, such as the one on H3 and a second video, aren't among these entries and reach the
 * notice from elsewhere.
 */
import { defineTexts } from "../../../../texts/texts.ts";

/**
 * Both languages of an entry need the same names in braces, because callers pass one set of values
 * for either: `seconds` with 5000 / 1000 gives "5 秒" or "5 s". The limits only inform the user,
 * and changing a number here changes no check. `importing` is also compared with the current
 * notice, to tell progress from a warning and to clear it at the end, so no other notice may read
 * the same. The page tests find controls by some of these labels, such as "生成模型", "首帧" and "撤销",
 * and must change along with them.
 */
export const t = defineTexts({
  shot: { "zh-CN": "镜头 {number}", "en-US": "Shot {number}" },
  reviewed: { "zh-CN": "已检查", "en-US": "Checked" },
  prompt: { "zh-CN": "画面与动作", "en-US": "Picture and action" },
  promptHint: {
    "zh-CN": "描述画面、动作和镜头变化",
    "en-US": "Describe the picture, the action and the camera",
  },
  duration: { "zh-CN": "时长", "en-US": "Length" },
  shotDuration: { "zh-CN": "镜头时长", "en-US": "Length of the shot" },
  seconds: { "zh-CN": "{seconds} 秒", "en-US": "{seconds} s" },
  model: { "zh-CN": "模型", "en-US": "Model" },
  videoModel: { "zh-CN": "生成模型", "en-US": "Video model" },
  subtitle: { "zh-CN": "对白与字幕", "en-US": "Dialogue and subtitles" },
  subtitleHint: { "zh-CN": "对白或字幕（选填）", "en-US": "Dialogue or subtitle (optional)" },
  inspiration: { "zh-CN": "从灵感库选取", "en-US": "Pick from the library" },
  toOverview: { "zh-CN": "返回创作总览", "en-US": "Back to the overview" },
  director: { "zh-CN": "3D 运镜预演", "en-US": "Rehearse the camera in 3D" },
  directorSaved: { "zh-CN": "3D 预演 · 已保存机位", "en-US": "3D rehearsal · camera saved" },
  noDirector: { "zh-CN": "本机导演台资源尚未准备好", "en-US": "The director desk isn't set up on this computer" },
  remove: { "zh-CN": "移除镜头", "en-US": "Remove the shot" },
  removed: { "zh-CN": "已移除镜头 {number}", "en-US": "Shot {number} is removed" },
  undo: { "zh-CN": "撤销", "en-US": "Undo" },
  undoTooLate: {
    "zh-CN": "本集已不在画布上，无法撤销。",
    "en-US": "The episode isn't on the canvas any more, so this can't be undone.",
  },

  // What a shot refers to
  input: { "zh-CN": "画面输入", "en-US": "Visual input" },
  inputMode: { "zh-CN": "镜头参考方式", "en-US": "How the shot uses its references" },
  referenceMode: { "zh-CN": "参考素材", "en-US": "References" },
  framesMode: { "zh-CN": "首尾帧", "en-US": "First and last frame" },
  limitsH3: {
    "zh-CN": "H3：参考图片，或最多 1 段参考视频，不能同时使用。",
    "en-US": "H3 takes pictures, or one video, but not both.",
  },
  limitsSeedance: {
    "zh-CN": "Seedance 2.5：最多 30 张图片和 10 段视频。",
    "en-US": "Seedance 2.5 takes up to 30 pictures and 10 videos.",
  },
  limitsOwn: {
    "zh-CN": "{model}：每个镜头只接受一张图片，并从它开始。",
    "en-US": "{model} takes one picture a shot, from which the clip begins.",
  },
  limitsFrames: {
    "zh-CN": "镜头从首帧开始；有尾帧时，在尾帧结束。",
    "en-US": "The shot begins with its first frame, and ends with its last one if it has one.",
  },
  createReference: { "zh-CN": "生成参考图", "en-US": "Make a reference picture" },
  pictures: { "zh-CN": "图片参考", "en-US": "Pictures" },
  videos: { "zh-CN": "视频参考", "en-US": "Videos" },
  uploadPicture: { "zh-CN": "上传图片", "en-US": "Upload a picture" },
  uploadVideo: { "zh-CN": "上传视频", "en-US": "Upload a video" },
  noPictures: { "zh-CN": "从项目素材选图，或上传图片", "en-US": "Choose a picture of the project, or upload one" },
  noVideos: { "zh-CN": "添加视频，参考动作或运镜", "en-US": "Add a video to copy its action or camera" },
  refer: { "zh-CN": "引用{asset}", "en-US": "Refer to {asset}" },
  preview: { "zh-CN": "预览", "en-US": "Preview" },
  importing: { "zh-CN": "正在添加素材…", "en-US": "Adding…" },

  firstFrame: { "zh-CN": "首帧", "en-US": "First frame" },
  lastFrame: { "zh-CN": "尾帧（选填）", "en-US": "Last frame (optional)" },
  choosePicture: { "zh-CN": "选择项目图片", "en-US": "Choose a picture" },
  firstFrameFirst: { "zh-CN": "请先选择首帧", "en-US": "Choose the first frame first" },
  framesNote: {
    "zh-CN": "按首帧构图；此模式不使用普通参考素材。",
    "en-US": "The first frame sets the composition. Other references aren't used in this mode.",
  },
  needsFirstFrame: { "zh-CN": "生成前请选择首帧", "en-US": "Choose a first frame before you generate" },
  lastFrameStays: {
    "zh-CN": "请先移除尾帧，再移除首帧",
    "en-US": "Remove the last frame before the first one",
  },

  backToShot: { "zh-CN": "返回镜头", "en-US": "Back to the shot" },
  loading: { "zh-CN": "正在加载…", "en-US": "Loading…" },
  previewFailed: {
    "zh-CN": "视频无法预览，请检查原文件",
    "en-US": "The video can't be played. Check the original file",
  },

  // An asset
  locked: { "zh-CN": "锁定设定", "en-US": "Locked" },
  episodeNote: { "zh-CN": "本集状态", "en-US": "In this episode" },
  episodeNoteHint: { "zh-CN": "例如：本集衣角湿了", "en-US": "For example: the coat is wet" },
  saveNote: { "zh-CN": "保存本集状态", "en-US": "Save" },
  sharedAsset: { "zh-CN": "共享设定与素材", "en-US": "Shared description and files" },
});
