/*
 * Gives the host's log labels in English; an unknown label stays as it is.
 */
import { currentLanguage } from "../../../texts/texts.ts";

/** The host names its work in Chinese. */
const english: Readonly<Record<string, string>> = {
  精修本集分镜: "Refined storyboard",
  AI修订镜头: "AI revision of a shot",
  创作总览补充: "AI addition to the overview",
  智能拆场: "Scene plan",
  连续性检查: "Continuity check",
  镜头视频生成: "Video of a shot",
  画布生图: "Picture of the image canvas",
  成片导出: "Film export",
};

/**
 * `Object.hasOwn` keeps a label such as "constructor" from finding an inherited member.
 */
export const logLabel = (label: string): string =>
  currentLanguage() === "en-US" && Object.hasOwn(english, label) ? english[label]! : label;
