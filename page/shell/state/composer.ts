import type { ExpertSelection, PromptAttachmentSnapshot } from "../../../shared/session/submission.ts";

/** The draft beside its text, which the composer holds itself. */
export const composerState = () => ({
  composerAttachments: [] as PromptAttachmentSnapshot[],
  activeComposerSkillId: null as string | null,
  activeComposerExpert: null as ExpertSelection | null,
});
