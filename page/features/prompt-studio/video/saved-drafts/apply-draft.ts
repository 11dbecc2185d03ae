/*
 * Replaces what the studio shows with a saved draft. The draft's members are laid over an empty
 * state, while history and credit are carried across; the collaboration and the saved key are then
 * derived from that new state, so the order of steps matters. Nothing here saves the draft being
 * replaced or asks whether it may be left: switchDraft does both before it calls.
 */
import { defineTexts } from "../../../../texts/texts.ts";
import { unmountPromptCorvantaVideoAiAssistant } from "../../revision/video-assistant.ts";
import { normalizeVideoState } from "../draft/normalize-draft.ts";
import { setPromptEditorExpanded } from "../prompt-expansion.ts";
import type { PromptCorvantaVideoState, VideoStudio } from "../studio.ts";
import type { VideoDraft } from "../video-records.ts";
import { currentVideoDraftKey } from "./draft-snapshot.ts";
import { createInitialState } from "./initial-state.ts";
import { savedMessage, startCollaboration } from "./save-draft.ts";

const t = defineTexts({
  addProduct: {
    "zh-CN": "方案已带入，请在01生成设置中添加产品参考图",
    "en-US": "The plan is in place. Now add a picture of the product.",
  },
  referencesGone: {
    "zh-CN": "参考素材已不可用，请重新添加。",
    "en-US": "The references are no longer available. Add them again.",
  },
});

/** Puts a saved draft into the studio, in place of what it shows. */
export function applySavedVideoDraft(studio: VideoStudio, draft: VideoDraft): void {
  // A pending timer saves whatever the studio shows when it fires, which would now be the new
  // draft.
  clearTimeout(studio.videoDraftSaveTimer);
  studio.selectedJobCleanup?.();
  unmountPromptCorvantaVideoAiAssistant(studio);
  const { history, credit } = studio.state;
  // Later spreads win: the draft overrides the empty state, and the kept credit replaces the
  // initial "loading".
  studio.state = normalizeVideoState(
    studio,
    {},
    { ...createInitialState(), ...stateOfDraft(draft), history: { ...history, view: "current" }, credit },
  );
  studio.state = { ...studio.state, statusText: messageFor(draft) };
  studio.promptCorvantaVideoReferenceEpoch++;
  startCollaboration(studio, draft);
  // Taken after the collaboration starts, because the snapshot reads its constraints from there.
  // With this key the draft counts as saved until its content changes.
  studio.videoDraftFingerprint = studio.videoDraftObservedKey = currentVideoDraftKey(studio);
  studio.videoDraftSaveStatus = savedMessage();
  setPromptEditorExpanded(studio, true);
  studio.showView();
  studio.render();
  studio.elements.prompt.focus();
}

/** The members of the state that a draft brings. */
export function stateOfDraft(draft: VideoDraft): Partial<PromptCorvantaVideoState> {
  const { providerId, model, mode, resolution, ratio, durationSeconds, generateAudio, prompt, references } = draft;
  // References are copied one by one, so that changing one in the studio leaves the saved draft
  // alone.
  return {
    ...{ providerId, model, mode, resolution, ratio, durationSeconds, generateAudio, prompt },
    requiresModelSelection: providerId !== "velmora",
    references: references.map((reference) => ({ ...reference })),
    revisionSessionId: draft.sessionId,
    revisionJobId: draft.jobId,
    continuationSessionId: draft.sessionId,
    videoDraftSource: draft.source,
    activeStep: "prompt",
  };
}

/**
 * An empty list counts as lacking a picture, since every is true for it. A draft without a source
 * never does.
 */
export const lacksProductPicture = (draft: Pick<VideoDraft, "source" | "references">): boolean =>
  draft.source !== undefined && draft.references.every(({ kind }) => kind !== "image");

/**
 * The missing product picture takes precedence if references are gone too.
 */
function messageFor(draft: VideoDraft): string {
  if (lacksProductPicture(draft)) return t("addProduct");
  return draft.unavailableReferenceIds.length > 0 ? t("referencesGone") : "";
}
