/*
 * Lists the scenes that the experts tab can filter by, each with its tint, picture and expert
 * slugs. The hub's view names a scene by its index here, so the order matters to other code.
 */
import type { TemplateResult } from "lit-html";
import { defineTexts } from "../../texts/texts.ts";
import type { Tint } from "../drawings/mark.ts";
import { scenePictures } from "../drawings/scene-pictures.ts";

export const sceneTitle = defineTexts({
  analysis: { "zh-CN": "用数据做决定", "en-US": "Decide with data" },
  building: { "zh-CN": "从想法到上线", "en-US": "From idea to launch" },
  writing: { "zh-CN": "写好每份文稿", "en-US": "Get the words right" },
  reaching: { "zh-CN": "让更多人看见", "en-US": "Reach more people" },
  planning: { "zh-CN": "把团队带起来", "en-US": "Grow the team" },
});

interface FeaturedScene {
  key: keyof typeof scenePictures;
  tint: Tint;
  picture: TemplateResult;
  /** The source slugs of its experts. */
  slugs: readonly string[];
}

/**
 * The picture is looked up by the key, so a scene can't be paired with another scene's picture.
 */
const scene = (key: FeaturedScene["key"], tint: Tint, ...slugs: string[]) => ({
  key,
  tint,
  slugs,
  picture: scenePictures[key],
});

/**
 * A slug may stand in several scenes: "product-manager" is in both the first and the second.
 */
export const capabilityHubScenes: readonly FeaturedScene[] = [
  scene("analysis", "sky", "data-analyst", "product-manager"),
  scene("building", "violet", "product-manager", "code-reviewer"),
  scene("writing", "amber", "content-writer", "contract-reviewer"),
  scene("reaching", "coral", "content-writer", "data-analyst"),
  scene("planning", "mint", "recruiting-partner", "contract-reviewer"),
];
