/*
 * Holds the short labels of the creation pages in Chinese and English, looked up by key through
 * `t`.
 */
import { defineTexts } from "../../texts/texts.ts";

export const t = defineTexts({
  title: { "zh-CN": "创作平台", "en-US": "Studio" },
  library: { "zh-CN": "灵感库", "en-US": "Library" },
  image: { "zh-CN": "图片创作", "en-US": "Images" },
  video: { "zh-CN": "视频创作", "en-US": "Videos" },
  drama: { "zh-CN": "短剧制作", "en-US": "Short dramas" },
  back: { "zh-CN": "返回目录", "en-US": "Back to catalog" },
});
