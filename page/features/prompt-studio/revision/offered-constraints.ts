import { currentLanguage } from "../../../texts/texts.ts";

const keep = (subject: string) => `保持${subject}不变`;

// Each holds a word by which a quick action knows that it is forbidden, so these stay Chinese in both languages.
export const PROMPT_CORVANTA_IMAGE_AI_CONSTRAINTS: readonly string[] = [
  ...["主体", "背景", "构图", "色彩", "风格", "文字", "光线"].map(keep),
];
export const PROMPT_CORVANTA_VIDEO_AI_CONSTRAINTS: readonly string[] = [
  ...["主体", "场景", "镜头", "节奏", "色彩", "动作", "开场", "结尾"].map(keep),
];

const ENGLISH = new Map([
  [keep("主体"), "Keep the subject"],
  [keep("背景"), "Keep the background"],
  [keep("构图"), "Keep the composition"],
  [keep("色彩"), "Keep the colors"],
  [keep("风格"), "Keep the style"],
  [keep("文字"), "Keep the text"],
  [keep("光线"), "Keep the light"],
  [keep("场景"), "Keep the scene"],
  [keep("镜头"), "Keep the camera"],
  [keep("节奏"), "Keep the pacing"],
  [keep("动作"), "Keep the motion"],
  [keep("开场"), "Keep the opening"],
  [keep("结尾"), "Keep the ending"],
]);

/** How the user reads a constraint; one that came with a draft or a reply stays as it was written. */
export const constraintLabel = (constraint: string): string =>
  (currentLanguage() === "en-US" && ENGLISH.get(constraint)) || constraint;
