import { defineTexts } from "../../../../texts/texts.ts";

export const t = defineTexts({
  "kind.image": { "zh-CN": "图片", "en-US": "Picture" },
  "kind.video": { "zh-CN": "视频", "en-US": "Video" },
  "kind.audio": { "zh-CN": "音频", "en-US": "Sound" },

  wrongPlace: {
    "zh-CN": "当前生成方式不支持该素材位置，请重新选择。",
    "en-US": "This way of generating takes no reference there. Choose again.",
  },
  oneFrameFile: {
    "zh-CN": "首帧或尾帧每次只能选择一个图片文件。",
    "en-US": "Choose one picture at a time for the first or the last frame.",
  },
  unreadable: {
    "zh-CN": "参考素材无法读取，请重新选择支持的本机文件。",
    "en-US": "The reference can't be read. Choose a supported file on this computer.",
  },
  uploadFailed: {
    "zh-CN": "素材上传失败，请检查网络后重新选择。",
    "en-US": "The reference couldn't be uploaded. Check the network and choose it again.",
  },
  frameNeedsPicture: {
    "zh-CN": "首帧和尾帧只能使用图片。",
    "en-US": "The first and the last frame have to be pictures.",
  },
  sourceNeedsVideo: {
    "zh-CN": "源视频位置只能使用 MP4 或 MOV 视频。",
    "en-US": "The source has to be an MP4 or MOV video.",
  },
  wrongKind: {
    "zh-CN": "参考素材类型与当前位置不匹配。",
    "en-US": "This kind of file doesn't fit there.",
  },
  editTakesNoVideo: {
    "zh-CN": "编辑视频的追加素材仅支持图片或音频。",
    "en-US": "Beside the video to edit, only pictures and sounds can be added.",
  },
  emptyFile: { "zh-CN": "参考素材不能是空文件。", "en-US": "The file is empty." },
  fileTooLarge: { "zh-CN": "{kind}文件超过大小限制。", "en-US": "{kind}: the file is over the size limit." },
  emptyOrLarge: {
    "zh-CN": "参考素材为空或超过大小限制，请重新选择。",
    "en-US": "The reference is empty or over the size limit. Choose another.",
  },
  totalTooLarge: {
    "zh-CN": "参考素材总大小不能超过 64 MiB。",
    "en-US": "The references may be 64 MiB together at most.",
  },
  tooMany: {
    "zh-CN": "参考素材数量超过当前模型支持的上限。",
    "en-US": "The current model doesn't take so many references.",
  },
  becameSemantic: {
    "zh-CN": "已切换为复合参考，开场与结尾将由 Prompt 引导，不再严格锁定首尾帧。",
    "en-US": "The frames are references now: the prompt guides how the video begins and ends.",
  },

  remove: { "zh-CN": "移除参考素材", "en-US": "Remove the reference" },
  removeNamed: { "zh-CN": "移除{name}", "en-US": "Remove {name}" },
  noThumbnail: {
    "zh-CN": "缩略图暂不可用，已选择的素材仍可使用。",
    "en-US": "There is no thumbnail, but the reference can be used.",
  },
});
