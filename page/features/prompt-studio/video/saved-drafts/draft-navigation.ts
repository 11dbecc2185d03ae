// Whatever replaces the draft on display asks here first.
import { promptCorvantaAiGenerationBlock } from "../../revision/collaboration.ts";
import type { VideoStudio } from "../studio.ts";
import { currentVideoDraftSnapshot } from "./draft-snapshot.ts";
import { flushVideoDraft, isSaved, preparingMessage } from "./save-draft.ts";

/** True if the draft can't be left now; the user is told why. */
export function videoDraftNavigationBlocked(studio: VideoStudio): boolean {
  const revision = studio.promptCorvantaVideoAiCollaboration?.collaboration;
  const reason = studio.referenceUpload
    ? preparingMessage()
    : promptCorvantaAiGenerationBlock(revision?.snapshot().state);
  if (!reason) return false;
  studio.state = { ...studio.state, statusText: reason };
  studio.elements.status.textContent = reason;
  studio.options.notify(reason);
  return true;
}

/**
 * Returns false if the draft may be replaced at once. Otherwise it is blocked, or it is saved first and `navigate` runs
 * afterwards, unless the user has gone elsewhere by then.
 */
export function deferVideoDraftNavigation(studio: VideoStudio, navigate: () => void): boolean {
  if (videoDraftNavigationBlocked(studio)) return true;
  const draft = currentVideoDraftSnapshot(studio);
  if (!draft || isSaved(studio, draft)) return false;
  const isCurrent = beginNavigation(studio);
  void flushVideoDraft(studio).then((isFlushed) => {
    if (isFlushed && isCurrent() && !videoDraftNavigationBlocked(studio)) navigate();
  });
  return true;
}

/** The returned function is true until the next navigation or change of account. */
export function beginNavigation(studio: VideoStudio): () => boolean {
  const sequence = ++studio.promptCorvantaVideoExactOpenSequence;
  const epoch = studio.videoDraftBindingEpoch;
  return () => sequence === studio.promptCorvantaVideoExactOpenSequence && epoch === studio.videoDraftBindingEpoch;
}
