/*
 * Decides what the model is told when the user sends a message. If the pending selection applies,
 * the prompt is built from the skill call, the prepared prompt and the user's own draft, and the
 * workbench is bypassed. Otherwise the displayed text goes out as it is.
 */
import {
  isVideoSkillId,
  VIDEO_SKILL_ID,
  type VideoReelmarkPendingContinuation,
} from "../../../../shared/video/skill-prompt.ts";

export interface VideoReelmarkSubmissionRoute {
  displayPrompt: string;
  providerShortcutPrompt: string;
  bypassWorkbench: boolean;
}

/** A send carries the confirmed selection only in its own thread, and only while no other skill was chosen. */
export function resolveVideoReelmarkSubmissionRoute(send: {
  pending: VideoReelmarkPendingContinuation | null;
  sessionId: string;
  activeSkillId: string | null;
  displayPrompt: string;
  draftPrompt: string;
}): VideoReelmarkSubmissionRoute {
  const { pending, activeSkillId, displayPrompt } = send;
  // Without a pending selection the left side is undefined, which no session id equals, so this
  // also covers null and `pending` is set below.
  if (pending?.sessionId !== send.sessionId || (activeSkillId && !isVideoSkillId(activeSkillId)))
    return { displayPrompt, providerShortcutPrompt: displayPrompt, bypassWorkbench: false };
  const draft = send.draftPrompt.trim();
  // An empty draft yields an empty entry, which the filter below drops along with its label.
  const lines = [
    `/${VIDEO_SKILL_ID}`,
    pending.providerPrompt.trim(),
    draft && `User-visible instruction (apply content overrides): ${draft}`,
  ];
  return { displayPrompt, providerShortcutPrompt: lines.filter(Boolean).join("\n"), bypassWorkbench: true };
}
