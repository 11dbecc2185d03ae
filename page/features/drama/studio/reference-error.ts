/*
 * Checks the references of a shot and returns the sentence for the first rule they break. Shots in
 * `frames` mode are judged only by whether a last frame has a first one; the others by kind and
 * number, with limits that depend on the tier.
 */
import type { DramaShot, DramaShotReferenceBinding } from "../../../../shared/drama/project-records.ts";
import { shotTier } from "../../../../shared/drama/reading-rules.ts";
import { defineTexts } from "../../../texts/texts.ts";

const t = defineTexts({
  firstFrameMissing: {
    "zh-CN": "请先选择首帧，再添加尾帧",
    "en-US": "Choose a first frame before you add a last one",
  },
  mixed: {
    "zh-CN": "H3 图片与视频参考不能同时使用，请先移除另一类参考",
    "en-US": "H3 takes pictures or films as references, not both. Remove one kind first",
  },
  oneVideo: { "zh-CN": "H3 最多使用 1 段视频参考", "en-US": "H3 takes at most 1 film as reference" },
  images: { "zh-CN": "Seedance 图片参考最多 30 张", "en-US": "Seedance takes at most 30 pictures as references" },
  videos: { "zh-CN": "Seedance 视频参考最多 10 段", "en-US": "Seedance takes at most 10 films as references" },
});

/** Why a shot can't have these references; undefined if it can. Ask before every change of them. */
export function dramaReferenceError(shot: DramaShot, refs: readonly DramaShotReferenceBinding[]): string | undefined {
  const count = (role: DramaShotReferenceBinding["role"]) => refs.filter((binding) => binding.role === role).length;
  if (shot.referenceMode === "frames") {
    // Other roles aren't counted here, so 31 reference pictures pass.
    return count("last_frame") > 0 && count("first_frame") === 0 ? t("firstFrameMissing") : undefined;
  }
  const images = count("reference_image");
  const videos = count("reference_video");
  // This tier may mix kinds: 30 pictures with 10 films pass. With 31 and 11 only the pictures are
  // named.
  if (shotTier(shot) === "SD2.5") return images > 30 ? t("images") : videos > 10 ? t("videos") : undefined;
  // Comes before the count of films, so 1 picture with 2 films is reported as mixed.
  if (images > 0 && videos > 0) return t("mixed");
  return videos > 1 ? t("oneVideo") : undefined;
}
