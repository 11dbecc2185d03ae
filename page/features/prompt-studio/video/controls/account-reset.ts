import { cancelPromptCorvantaGenerationConfirmation } from "../../billing/confirm-generation.ts";
import { unmountPromptCorvantaVideoAiAssistant } from "../../revision/video-assistant.ts";
import { clearPromptEditorExpandTimer } from "../prompt-expansion.ts";
import { createInitialState } from "../saved-drafts/initial-state.ts";
import type { VideoStudio } from "../studio.ts";

/** Empties the studio for another account. The counters come first, so that nothing of the old one arrives afterwards. */
export function resetPromptCorvantaVideoAccount(studio: VideoStudio): void {
  studio.videoAccountGeneration++;
  studio.videoDraftBindingEpoch++;
  studio.promptCorvantaVideoReferenceEpoch++;
  studio.promptCorvantaVideoExactOpenSequence++;
  studio.historyLoadSequence++;

  clearTimeout(studio.videoDraftSaveTimer);
  studio.videoDraftFingerprint = studio.videoDraftObservedKey = studio.videoDraftOpenedKey = "";
  studio.videoDraftSaveStatus = "";
  studio.savedVideoDrafts.clear();
  studio.videoDraftSaveQueues.clear();
  studio.pendingChatVideoDraft = null;

  studio.referenceUpload = null;
  studio.promptCorvantaVideoMaterializeQueue = Promise.resolve();
  studio.selectedJobCleanup?.();

  unmountPromptCorvantaVideoAiAssistant(studio);
  studio.promptCorvantaVideoAiCollaboration = null;
  studio.promptCorvantaVideoRevisionRecoveryAttempted = false;

  cancelPromptCorvantaGenerationConfirmation();
  clearPromptEditorExpandTimer(studio);
  studio.state = createInitialState();
  studio.render();
}
