import type { ExpertSelection, PromptAttachmentSnapshot } from "../../../shared/session/queue/submission.ts";
import type { VideoReelmarkPendingContinuation } from "../../../shared/video/skill-prompt.ts";
import type { MentionEntry } from "../../composer/mentions/mention-entries.ts";

/** The draft beside its text, which the composer holds itself. */
export const composerState = () => ({
  composerAttachments: [] as PromptAttachmentSnapshot[],
  activeComposerSkillId: null as string | null,
  activeComposerExpert: null as ExpertSelection | null,
  /** The skill that the thread starter, and not the user, put into the draft. */
  threadStarterSkillBinding: null as { sessionId: string; skillId: string } | null,
  /** The thread whose draft goes to the image creator instead of the chat. */
  threadStarterPosterSessionId: null as string | null,
  /** The catalog video that the next prompt goes on with. */
  videoReelmarkPendingContinuation: null as VideoReelmarkPendingContinuation | null,
  /** While an input method composes a word. */
  isComposerComposing: false,

  composerMentionQuery: "",
  /** What the host found for the last "@". */
  composerMentionResults: [] as MentionEntry[],
  composerMentionSelection: 0,
  /** The user has closed the panel; the next input opens it again. */
  composerMentionDismissed: false,
  /** Most recent first. */
  recentMentionPaths: [] as string[],
});
