/** The sections of the production notes, in the order in which screens and prompts list them. */
export const DRAMA_SETTLEMENT_SECTIONS = {
  project: "项目与故事概述",
  characters: "角色与风格",
  environment: "环境与场景",
  storyboard: "分镜补充",
  lighting: "光影与情绪",
  keywords: "情绪关键词",
  audio: "音轨规划",
  cinematography: "镜头与电影感",
} as const;

export type DramaSettlementSection = keyof typeof DRAMA_SETTLEMENT_SECTIONS;

export const isDramaSettlementSection = (value: unknown): value is DramaSettlementSection =>
  typeof value === "string" && Object.hasOwn(DRAMA_SETTLEMENT_SECTIONS, value);

export type DramaSettlementNotes = Partial<Record<DramaSettlementSection, string>>;
