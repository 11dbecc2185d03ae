import { defineTexts } from "../../texts/texts.ts";

export const t = defineTexts({
  title: { "zh-CN": "创作平台", "en-US": "Studio" },
  library: { "zh-CN": "灵感库", "en-US": "Library" },
  image: { "zh-CN": "图片创作", "en-US": "Images" },
  video: { "zh-CN": "视频创作", "en-US": "Videos" },
  back: { "zh-CN": "返回目录", "en-US": "Back to the catalogue" },
  wikiUnavailable: {
    "zh-CN": "DOZ Ariz 未启用，无法保存创作记录。",
    "en-US": "DOZ Ariz is switched off, so the direction can't be saved.",
  },
  noApproval: {
    "zh-CN": "本次创作记录暂时无法进入知识库审批。",
    "en-US": "This direction can't be submitted to the knowledge base right now.",
  },
});
