/*
 * Holds the messages and labels for references, each in Chinese and in English, and exports the
 * function that looks them up by key. The modules beside it use them for the status line and for
 * notices. Some keys are written out where they are used, while others are put together at run
 * time from the kind of a library picture, so a search for the full key doesn't find every use.
 */
import { defineTexts } from "../../../../texts/texts.ts";

/**
 * The endings of the "pick." and "gone." keys have to equal the kinds of a library picture,
 * "character" and "favorite-image". A name in braces has to be the same in both languages, as the
 * caller passes one set of values. The "pick." texts fill {picture}: "{picture} was added."
 * becomes "The favorite picture was added.", which is why they begin with a capital. The 64 MiB
 * are written out in totalTooLarge, while the check uses MAX_REFERENCE_BYTES, so both have to
 * change together. The tests compare several Chinese texts word for word.
 */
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

  "pick.character": { "zh-CN": "角色参考图", "en-US": "The character’s picture" },
  "pick.favorite-image": { "zh-CN": "收藏图片", "en-US": "The favorite picture" },
  "gone.character": {
    "zh-CN": "该角色暂不可用，请重新选择。",
    "en-US": "This character isn't available. Choose another.",
  },
  "gone.favorite-image": {
    "zh-CN": "该收藏图片暂不可用，请重新选择。",
    "en-US": "This favorite picture isn't available. Choose another.",
  },
  busy: {
    "zh-CN": "当前任务正在处理素材或生成，请完成后再添加参考图。",
    "en-US": "The studio is preparing references or generating. Add the picture when that has ended.",
  },
  modeTakesNone: {
    "zh-CN": "当前生成方式不支持参考图，请先在视频创作中切换为“参考素材”。",
    "en-US":
      "The current way of generating takes no reference pictures. Choose “References” in the video studio first.",
  },
  full: {
    "zh-CN": "参考素材数量已达当前模型上限，请先移除一个素材。",
    "en-US": "The current model takes no more references. Remove one first.",
  },
  notRead: { "zh-CN": "{picture}暂时无法读取，请重试。", "en-US": "{picture} can't be read right now. Try again." },
  notUsable: {
    "zh-CN": "{picture}无法读取或超过图片大小限制，请重试。",
    "en-US": "{picture} can't be read or is over the size limit. Try again.",
  },
  added: {
    "zh-CN": "已添加{picture}，可继续编辑后生成。",
    "en-US": "{picture} was added. Go on editing, then generate.",
  },
  chooseModel: {
    "zh-CN": "请选择当前账户可用且支持参考素材的模型后，再添加角色。",
    "en-US": "Choose a model of this account that takes references, then add the character.",
  },
  modelsUnreadable: {
    "zh-CN": "模型暂时无法读取，请重试后再添加角色参考图。",
    "en-US": "The models can't be read right now. Try again, then add the character.",
  },
  modelTakesNoCharacter: {
    "zh-CN": "当前模型不支持角色参考图，请选择支持“参考素材”的模型。",
    "en-US": "The current model takes no characters. Choose one that offers “References”.",
  },
  wouldLoseReferences: {
    "zh-CN": "现有素材无法完整保留到当前模型的“参考素材”模式，请先调整素材或选择兼容模型后再添加角色。",
    "en-US":
      "The current model can't keep all your references beside a character. Remove some or choose another model first.",
  },

  remove: { "zh-CN": "移除参考素材", "en-US": "Remove the reference" },
  removeNamed: { "zh-CN": "移除{name}", "en-US": "Remove {name}" },
  noThumbnail: {
    "zh-CN": "缩略图暂不可用，已选择的素材仍可使用。",
    "en-US": "There is no thumbnail, but the reference can be used.",
  },
});
