export const VIDEO_SKILL_ID = "clip-corvanta";

/** The skill's id, and the one that it had before. */
export const isVideoSkillId = (id: string): boolean => id === VIDEO_SKILL_ID || id === "video-corvanta";

/** True if the prompt's first word calls the video skill, as that of a confirmed selection does. */
export const isExplicitVideoCorvantaPrompt = (prompt: string): boolean =>
  isVideoSkillId(/^\s*\/(\S+)/.exec(prompt)?.[1] ?? "");

/** A confirmed selection that waits in a thread's composer for the next send. */
export interface VideoReelmarkPendingContinuation {
  sessionId: string;
  providerPrompt: string;
  envelopeHash: string;
  generationProjectionHash: string;
}
