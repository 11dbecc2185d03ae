/*
 * Turns a proposed revision into the studio's state: works out its references, fills in settings
 * that its context lacks, normalizes the whole and draws it. A key in the state tells which
 * revision is open; if it is the same one, the state is left alone and the view is just brought
 * forward. Leaving another draft may be deferred, and the opening then starts again from the top.
 * References that are still lacking are sought afterwards, so the drawing doesn't wait for them.
 */
import type {
  PromptCorvantaRevisionProposal,
  VideoRevisionContext,
} from "../../../../../shared/media/revision/records.ts";
import { defineTexts } from "../../../../texts/texts.ts";
import {
  promptCorvantaVideoAiContextKey,
  setPromptCorvantaVideoRevisionCollaboration,
} from "../../revision/video-context.ts";
import { normalizeVideoState } from "../draft/normalize-draft.ts";
import { setPromptEditorExpanded } from "../prompt-expansion.ts";
import { videoRevisionReferences } from "../references/restore-references.ts";
import { refreshStudio } from "../results/refresh-studio.ts";
import { deferVideoDraftNavigation } from "../saved-drafts/draft-navigation.ts";
import { createInitialState } from "../saved-drafts/initial-state.ts";
import { markUntouched } from "../saved-drafts/untouched-result.ts";
import type { PromptCorvantaVideoState, VideoStudio } from "../studio.ts";
import type { PromptCorvantaVideoGalleryItem, PromptCorvantaVideoReference, VideoDraft } from "../video-records.ts";
import { inspirationOf } from "./continue-video.ts";
import { providerFallbackMessage } from "./provider-fallback.ts";
import { restorePromptCorvantaVideoRevisionReferences } from "./recover-references.ts";

const t = defineTexts({
  generating: {
    "zh-CN": "当前视频正在生成，请完成后再打开修订。",
    "en-US": "A video is being made. Open the revision when it is done.",
  },
});

/** A revision of a film's prompt that was proposed in a chat. */
export interface VideoRevision {
  kind: "video";
  context: VideoRevisionContext;
  proposal: PromptCorvantaRevisionProposal;
  /** The film whose prompt it revises. */
  sourceResult: PromptCorvantaVideoGalleryItem | null;
  /** The context's first reference, with its file. */
  reference: VideoDraft["reference"];
}

/** Returns false while a film is being made; true also while the current draft is saved first, or if it can't be left. */
export function openPromptCorvantaVideoRevision(studio: VideoStudio, revision: VideoRevision): boolean {
  if (studio.state.isGenerating) {
    studio.options.notify(t("generating"));
    return false;
  }
  const { context, proposal } = revision;
  const source = revision.sourceResult?.promptCorvanta?.references ?? [];
  const references = videoRevisionReferences(context.references, source, revision.reference);
  const revisionSourceKey = keyOf(context, proposal);
  const openAgain = () => void openPromptCorvantaVideoRevision(studio, revision);
  // A deferred opening ends here with true, before anything in the studio was replaced. When it is
  // run again it passes through every check afresh, including the one for a film being made.
  if (!isShown(studio, context, references) && deferVideoDraftNavigation(studio, openAgain)) return true;

  // A draft recovery or a search for references that is still waiting compares this number when it
  // resumes, and then leaves the state alone. It must be raised before the search below, which
  // remembers the new number.
  studio.promptCorvantaVideoExactOpenSequence++;
  if (studio.state.revisionSourceKey !== revisionSourceKey) {
    const asked = settingsOf(context, references);
    const initial = createInitialState();
    const { history, credit } = studio.state;
    const { sourceResult } = revision;
    // Later entries win: the initial values, then the asked settings, then what the revision
    // itself fixes. History and credit are carried over from the state that is being replaced.
    studio.state = normalizeVideoState(
      studio,
      {},
      {
        ...initial,
        ...asked,
        requiresModelSelection: asked.providerId !== "velmora",
        prompt: context.prompt,
        references,
        inspiration: inspirationOf(sourceResult?.promptCorvanta ?? {}),
        continuationSessionId: context.sessionId,
        revisionSourceKey,
        result: sourceResult,
        activeStep: "prompt",
        history: { ...history, view: "current" },
        credit,
      },
    );
    markUntouched(studio);
    // Compares the asked provider with the one in the state, so it has to come after
    // normalization, which may have settled on another.
    const message = providerFallbackMessage(studio, asked);
    if (message) studio.options.notify(message);
    // Marks the draft as it was opened. The search for references puts its files in only if the
    // key is still the same once the thread has been read.
    const contextKey = promptCorvantaVideoAiContextKey(studio);
    setPromptCorvantaVideoRevisionCollaboration(studio, context, proposal);
    void restorePromptCorvantaVideoRevisionReferences(studio, revision, contextKey);
  }
  // Also reached when the revision was open already, so an editor that the user had collapsed
  // expands again.
  studio.promptEditorExpandSuppressed = false;
  setPromptEditorExpanded(studio, true);
  studio.showView();
  studio.render();
  refreshStudio(studio);
  return true;
}

/**
 * The first three parts are read back by position in isShown, so their order must stay. The
 * proposal makes two revisions of one context version differ.
 */
const keyOf = (
  { sessionId, jobId, contextVersion }: VideoRevisionContext,
  proposal: PromptCorvantaRevisionProposal,
): string => JSON.stringify([sessionId, jobId, contextVersion, proposal]);

type Settings = Pick<
  PromptCorvantaVideoState,
  "providerId" | "model" | "mode" | "resolution" | "ratio" | "durationSeconds" | "generateAudio"
>;

/** Older revisions name only the ratio and the duration. */
function settingsOf({ settings }: VideoRevisionContext, references: readonly unknown[]): Settings {
  const initial = createInitialState();
  const given: Partial<Settings> = settings;
  // The model has no substitute and stays undefined if the context names none. A missing mode
  // follows from the references: two of them give "reference", none gives "text".
  return {
    providerId: given.providerId ?? initial.providerId,
    model: given.model,
    mode: given.mode ?? (references.length > 0 ? "reference" : "text"),
    resolution: given.resolution ?? initial.resolution,
    ratio: settings.ratio,
    durationSeconds: settings.durationSeconds,
    generateAudio: given.generateAudio ?? initial.generateAudio,
  };
}

/** True if the studio shows this version of the prompt, with its settings, as it was opened. */
function isShown(
  { state, referenceUpload }: VideoStudio,
  context: VideoRevisionContext,
  references: readonly PromptCorvantaVideoReference[],
): boolean {
  const { sessionId, jobId, contextVersion } = context;
  // The model is left out of the comparison, so a state with another model still counts as shown.
  const { model: _model, ...settings } = settingsOf(context, context.references);
  // Without a key this is an empty list, which can't equal the three parts. Of ["s1", "j1", 2,
  // proposal] only ["s1", "j1", 2] is compared: another proposal for the same version counts as
  // shown and needs no deferral, yet its key differs, so the state is built anew.
  const shown: unknown[] = JSON.parse(state.revisionSourceKey ?? "[]");
  return (
    !referenceUpload &&
    state.prompt === context.prompt &&
    JSON.stringify(shown.slice(0, 3)) === JSON.stringify([sessionId, jobId, contextVersion]) &&
    Object.entries(settings).every(([name, value]) => state[name as keyof typeof settings] === value) &&
    JSON.stringify(state.references) === JSON.stringify(references)
  );
}
