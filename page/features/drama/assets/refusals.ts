/*
 * Turns the error of a refused request into a sentence in the user's language. The general error
 * text is taken first, then compared with the known beginnings, and the matching key is looked up
 * in this file's own texts. A message that matches none is returned as it is.
 */
import { defineTexts } from "../../../texts/texts.ts";
import { dramaAuthoringErrorMessage } from "../error-text.ts";

const t = defineTexts({
  gone: { "zh-CN": "素材不存在或已从素材库删除", "en-US": "This asset is no longer in the library." },
  projectGone: { "zh-CN": "短剧项目不存在", "en-US": "This project no longer exists." },
  fileGone: { "zh-CN": "素材文件不存在，请重新选择。", "en-US": "The file is gone. Choose it again." },
  unsupported: {
    "zh-CN": "暂不支持该素材格式，请选择图片或视频。",
    "en-US": "This format isn't supported. Choose a picture or a video.",
  },
  otherAsset: { "zh-CN": "请选择同一素材的不同设定版本", "en-US": "These are settings of different assets." },
  changed: {
    "zh-CN": "项目引用已发生变化，请刷新后重新选择",
    "en-US": "The projects have changed meanwhile. Check again and choose anew.",
  },
  noShots: { "zh-CN": "请选择要更新的镜头", "en-US": "Choose the shots to update." },
  shotsChanged: { "zh-CN": "镜头已变化或被重复选择", "en-US": "The shots have changed. Check again." },
});

/** How the host's fixed messages begin. */
const refusals: readonly (readonly [beginning: string, text: Parameters<typeof t>[0]])[] = [
  ["素材不存在或已从素材库删除", "gone"],
  ["Drama asset revision not found", "gone"],
  ["Drama project not found", "projectGone"],
  ["短剧项目不存在", "projectGone"],
  ["Asset file does not exist", "fileGone"],
  ["Unsupported MIME type", "unsupported"],
  ["请选择同一素材的不同设定版本", "otherAsset"],
  ["项目引用已发生变化", "changed"],
  ["请选择要更新的镜头", "noShots"],
  ["更新范围无效", "shotsChanged"],
  ["镜头已变化或被重复选择", "shotsChanged"],
];

/** The sentence for whatever a request about assets was refused with. */
export function assetFailure(error: unknown): string {
  const message = dramaAuthoringErrorMessage(error);
  // Only the beginning has to match, so details after it don't matter: "Unsupported MIME type: x"
  // still gives "unsupported". The first match wins, so a longer beginning must stand before a
  // shorter one that it starts with.
  const known = refusals.find(([beginning]) => message.startsWith(beginning));
  return known ? t(known[1]) : message;
}
