import type { DramaSettlementSection } from "../../../../shared/drama/settlement-sections.ts";
import { defineTexts } from "../../../texts/texts.ts";

/** The name of a section of the creative overview, wherever a screen mentions it. */
export const sectionTitle: (section: DramaSettlementSection) => string = defineTexts<DramaSettlementSection>({
  project: { "zh-CN": "项目与故事", "en-US": "Project and story" },
  characters: { "zh-CN": "角色与风格", "en-US": "Characters and style" },
  environment: { "zh-CN": "环境与场景", "en-US": "Places and scenes" },
  storyboard: { "zh-CN": "故事板", "en-US": "Storyboard" },
  lighting: { "zh-CN": "灯光与色彩", "en-US": "Light and color" },
  keywords: { "zh-CN": "情绪与关键词", "en-US": "Mood" },
  audio: { "zh-CN": "声音与音乐", "en-US": "Sound and music" },
  cinematography: { "zh-CN": "摄影与运镜", "en-US": "Camera" },
});
