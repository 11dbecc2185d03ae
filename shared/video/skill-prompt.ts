export const VIDEO_SKILL_ID = "clip-corvanta";

/** The skill's id, and the one that it had before. */
export const isVideoSkillId = (id: string): boolean => id === VIDEO_SKILL_ID || id === "video-corvanta";

/** True if the prompt's first word calls the video skill, as that of a confirmed selection does. */
export const isExplicitVideoCorvantaPrompt = (prompt: string): boolean =>
  isVideoSkillId(/^\s*\/(\S+)/.exec(prompt)?.[1] ?? "");

/** With which a confirmed selection waits in the composer, before what the user wants. */
export const preparedSentences = {
  chinese: { before: "请使用已选择的「", after: "」样式生成动画。", goal: "目标：" },
  english: { before: "Create the animation with the selected “", after: "” style.", goal: " Goal: " },
};

export const preparedSentence = new RegExp(
  Object.values(preparedSentences)
    .map(({ before, after, goal }) => `^${before}.*?${after}(?:${goal})?`)
    .join("|"),
);

/** A confirmed selection that waits in a thread's composer for the next send. */
export interface VideoReelmarkPendingContinuation {
  sessionId: string;
  providerPrompt: string;
  envelopeHash: string;
  generationProjectionHash: string;
}
