import type { Session } from "../../../../../shared/session/session.ts";
import { defineTexts } from "../../../../texts/texts.ts";
import { recoverPromptCorvantaVideoRevisionDrafts } from "../../revision/recover-drafts.ts";
import { normalizeVideoState } from "../draft/normalize-draft.ts";
import { stateOfDraft } from "../saved-drafts/apply-draft.ts";
import { currentVideoDraftKey } from "../saved-drafts/draft-snapshot.ts";
import { promptCorvantaVideoCreatorIsBlank } from "../saved-drafts/initial-state.ts";
import { failedMessage, savedMessage, saveVideoDraftSnapshot, startCollaboration } from "../saved-drafts/save-draft.ts";
import { forgetUnsavedDraft, readUnsavedDraft } from "../saved-drafts/unsaved-draft.ts";
import type { VideoStudio } from "../studio.ts";
import type { VideoDraft } from "../video-records.ts";
import { providerFallbackMessage } from "./provider-fallback.ts";

const t = defineTexts({
  restored: {
    "zh-CN": "已恢复上次保存的视频 Prompt 草稿",
    "en-US": "Your last saved video prompt is back",
  },
  restoredWithoutReferences: {
    "zh-CN": "已恢复上次保存的视频 Prompt 草稿；参考素材已不可用",
    "en-US": "Your last saved video prompt is back; its references are no longer available",
  },
  failed: {
    "zh-CN": "上次保存的视频 Prompt 草稿暂时无法恢复",
    "en-US": "Your last saved video prompt can't be restored at the moment",
  },
});

/** Once for each account, an empty studio takes up the draft that was saved last. */
export async function restorePromptCorvantaVideoRevisionDraft(studio: VideoStudio): Promise<void> {
  const { loadRevisionDraftSessions, notify } = studio.options;
  if (studio.promptCorvantaVideoRevisionRecoveryAttempted || !loadRevisionDraftSessions) return;
  // A studio that is in use only lists the drafts.
  studio.promptCorvantaVideoRevisionRecoveryAttempted = promptCorvantaVideoCreatorIsBlank(studio);
  const { promptCorvantaVideoExactOpenSequence: sequence, videoDraftBindingEpoch: epoch } = studio;
  const isCurrent = () =>
    sequence === studio.promptCorvantaVideoExactOpenSequence && epoch === studio.videoDraftBindingEpoch;
  try {
    const unsaved = await saveUnsavedDraft(studio);
    const sessions = await loadRevisionDraftSessions();
    if (epoch !== studio.videoDraftBindingEpoch) return;
    // Whatever the user has opened meanwhile, the other drafts can be chosen.
    const [newest] = listRecoveredDrafts(studio, sessions);
    const draft = unsaved ?? newest;
    if (!draft || !isCurrent() || !promptCorvantaVideoCreatorIsBlank(studio)) return;

    studio.state = normalizeVideoState(studio, {}, { ...studio.state, ...stateOfDraft(draft) });
    startCollaboration(studio, draft);
    const isSaved = studio.savedVideoDrafts.has(draft.jobId);
    studio.videoDraftFingerprint = isSaved ? currentVideoDraftKey(studio) : "";
    studio.videoDraftSaveStatus = isSaved ? savedMessage() : failedMessage();
    studio.render();
    const message = t(draft.unavailableReferenceIds.length > 0 ? "restoredWithoutReferences" : "restored");
    notify(providerFallbackMessage(studio, draft) + message);
  } catch {
    if (isCurrent()) notify(t("failed"));
  }
}

/** The draft was sent or given up, or is another account's. Any other failure says nothing against it. */
const FINAL_REFUSALS: unknown[] = ["context_invalid", "session_unavailable", "target_unavailable"];

/** What the last window had no time to save. It is the only copy until the host has it. */
async function saveUnsavedDraft(studio: VideoStudio): Promise<VideoDraft | undefined> {
  const unsaved = readUnsavedDraft(studio);
  if (!unsaved) return undefined;
  const epoch = studio.videoDraftBindingEpoch;
  let saved: VideoDraft | undefined;
  try {
    saved = await saveVideoDraftSnapshot(studio, unsaved);
  } catch (error) {
    if (!FINAL_REFUSALS.includes((error as Error).cause)) {
      return epoch === studio.videoDraftBindingEpoch ? unsaved : undefined;
    }
  }
  if (epoch !== studio.videoDraftBindingEpoch) return undefined;
  // By now the user may be typing another one.
  if (readUnsavedDraft(studio)?.jobId === unsaved.jobId) forgetUnsavedDraft(studio);
  if (saved) studio.savedVideoDrafts.set(saved.jobId, saved);
  return saved;
}

/** Adds the unsent drafts of these threads to the selector, newest first. Those that it has already stay as they are. */
export function listRecoveredDrafts(studio: VideoStudio, sessions: readonly Session[]) {
  const drafts = recoverPromptCorvantaVideoRevisionDrafts(sessions);
  for (const draft of drafts) {
    if (!studio.savedVideoDrafts.has(draft.jobId)) studio.savedVideoDrafts.set(draft.jobId, draft);
  }
  studio.renderDraftControls();
  return drafts;
}
