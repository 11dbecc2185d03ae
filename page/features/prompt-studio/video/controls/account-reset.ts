/*
 * Clears what the studio holds for one account and hands back a way to restore it. The current
 * state object, draft keys and saved drafts are set aside first; then counters advance, timers and
 * watches stop, and a fresh state is drawn. The undo restores that snapshot alone and then resumes
 * watching a job that is still pending.
 */
import { cancelPromptCorvantaGenerationConfirmation } from "../../billing/confirm-generation.ts";
import { unmountPromptCorvantaVideoAiAssistant } from "../../revision/video-assistant.ts";
import { clearPromptEditorExpandTimer } from "../prompt-expansion.ts";
import { watchSelectedVideoJob } from "../results/job-watch.ts";
import { isPending } from "../results/result-state.ts";
import { createInitialState } from "../saved-drafts/initial-state.ts";
import type { VideoStudio } from "../studio.ts";

/**
 * Empties the studio for another account. The counters come first, so that nothing of the old one arrives afterwards. The
 * returned function puts everything back, for an account that stayed after all.
 */
export function resetPromptCorvantaVideoAccount(studio: VideoStudio): () => void {
  const { state, videoDraftOpenedKey, videoDraftFingerprint, videoDraftObservedKey, videoDraftSaveStatus } = studio;
  // A copy, so that later changes to the old map don't reach the snapshot.
  const savedVideoDrafts = new Map(studio.savedVideoDrafts);
  const content = { state, videoDraftOpenedKey, videoDraftFingerprint, videoDraftObservedKey, videoDraftSaveStatus };

  // The undo doesn't turn these counters back, so work begun before the reset stays outdated even
  // if the account returns.
  studio.videoAccountGeneration++;
  studio.videoDraftBindingEpoch++;
  studio.promptCorvantaVideoReferenceEpoch++;
  studio.promptCorvantaVideoExactOpenSequence++;
  studio.historyLoadSequence++;

  clearTimeout(studio.videoDraftSaveTimer);
  studio.videoDraftFingerprint = studio.videoDraftObservedKey = studio.videoDraftOpenedKey = "";
  studio.videoDraftSaveStatus = "";
  studio.savedVideoDrafts = new Map();
  studio.videoDraftSaveQueues.clear();
  studio.pendingChatVideoDraft = null;

  studio.referenceUpload = null;
  studio.promptCorvantaVideoMaterializeQueue = Promise.resolve();
  // This ends the watch on the displayed job, which is why the undo has to start one again.
  studio.selectedJobCleanup?.();

  unmountPromptCorvantaVideoAiAssistant(studio);
  studio.promptCorvantaVideoAiCollaboration = null;
  studio.promptCorvantaVideoRevisionRecoveryAttempted = false;

  cancelPromptCorvantaGenerationConfirmation();
  clearPromptEditorExpandTimer(studio);
  studio.state = createInitialState();
  studio.render();

  return () => {
    Object.assign(studio, content, { savedVideoDrafts });
    studio.render();
    followDisplayedJob(studio);
  };
}

function followDisplayedJob(studio: VideoStudio): void {
  const { result: item, resultSource } = studio.state;
  // A finished result needs no watch, and without its source there is no session to watch it in.
  if (!item || !resultSource || !isPending(item)) return;
  const { sessionId } = resultSource;
  watchSelectedVideoJob(studio, {
    id: `${sessionId}:${item.id}`,
    sessionId,
    threadTitle: "",
    timestampLabel: "",
    item,
  });
}
