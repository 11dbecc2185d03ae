// Keeps the draft on the host, so that nothing typed is lost by going elsewhere or by a restart.
import type { VideoRevisionContext, VideoSettings } from "../../../../../shared/media/revision/records.ts";
import { defineTexts } from "../../../../texts/texts.ts";
import {
  AWAITED_STATES,
  createPromptCorvantaAiCollaboration,
  promptCorvantaAiGenerationBlock,
} from "../../revision/collaboration.ts";
import { promptCorvantaAiVariables } from "../../revision/prompt-variables.ts";
import { persistPromptCorvantaVideoRevisionDraft } from "../../revision/save-draft.ts";
import { promptCorvantaVideoAiContext, promptCorvantaVideoAiContextKey } from "../../revision/video-context.ts";
import { canonicalVideoReferenceRole } from "../references/file-kinds.ts";
import type { VideoStudio } from "../studio.ts";
import type { PromptCorvantaVideoReference, VideoDraft } from "../video-records.ts";
import { currentVideoDraftKey, currentVideoDraftSnapshot, videoDraftContentKey } from "./draft-snapshot.ts";
import { forgetUnsavedDraft, keepUnsavedDraft } from "./unsaved-draft.ts";

const t = defineTexts({
  preparing: {
    "zh-CN": "素材正在准备，请完成后再切换草稿。",
    "en-US": "References are still being prepared. Switch drafts when they are done.",
  },
  waiting: { "zh-CN": "草稿待保存", "en-US": "Not saved yet" },
  saving: { "zh-CN": "正在保存草稿…", "en-US": "Saving the draft…" },
  saved: { "zh-CN": "草稿已保存", "en-US": "Draft saved" },
  failed: { "zh-CN": "草稿保存失败，请重试", "en-US": "The draft couldn't be saved. Try again" },
});

/**
 * Milliseconds without an edit before the draft is saved.
 */
const QUIET_MS = 1000;

export const savedMessage = (): string => t("saved");
export const failedMessage = (): string => t("failed");

/** While references are being prepared, the draft isn't whole. */
export const preparingMessage = (): string => t("preparing");

/** Resolves to the draft as the host keeps it. */
export async function saveVideoDraftSnapshot(studio: VideoStudio, draft: VideoDraft): Promise<VideoDraft> {
  // Noted before the wait, to tell afterwards whether the account changed or another navigation
  // began meanwhile.
  const { videoDraftBindingEpoch: epoch, promptCorvantaVideoExactOpenSequence: sequence } = studio;
  const { references, source } = draft;
  const stored = await persistPromptCorvantaVideoRevisionDraft(studio, contextOf(draft), { references, source });
  // The host's answer decides version, prompt, constraints and references; the settings stay as
  // they were sent.
  const canonical = {
    ...draft,
    contextVersion: stored.contextVersion,
    prompt: stored.prompt,
    preservedConstraints: stored.preservedConstraints,
    references: stored.references.map((answer, index): PromptCorvantaVideoReference => {
      // Matched by ID first, then by position in case the host assigned a new one. If a and b were
      // sent and a and x come back, x takes over the remaining members of b. This relies on the
      // host keeping the order.
      const own = references.find(({ id }) => id === answer.id) ?? references[index]!;
      const { id, name, kind } = answer;
      // The own members are spread first, so what the answer doesn't carry over, such as the path,
      // survives.
      return { ...own, id, name, kind, role: canonicalVideoReferenceRole(answer) };
    }),
  };
  const { savedVideoDrafts, state } = studio;
  // Both numbers must be unchanged, or a draft from before the change would enter the present
  // list.
  const isCurrent = epoch === studio.videoDraftBindingEpoch && sequence === studio.promptCorvantaVideoExactOpenSequence;
  // A draft that was sent during the save is neither on display nor listed any more.
  if (isCurrent && (state.revisionJobId === draft.jobId || savedVideoDrafts.has(draft.jobId))) {
    savedVideoDrafts.set(draft.jobId, canonical);
  }
  // Returned even when it wasn't listed, so callers have to check for themselves whether the
  // studio has moved on.
  return canonical;
}

function contextOf(draft: VideoDraft): VideoRevisionContext {
  const { sessionId, jobId, prompt, contextVersion, preservedConstraints, references } = draft;
  const { providerId, model, billingMode, billingVersion, mode, resolution, ratio, durationSeconds } = draft;
  // False for other providers, and spreading false adds nothing, so their settings carry no model
  // or billing members.
  const gateway = providerId === "velmora" && { model, billingMode, billingVersion };
  const { generateAudio } = draft;
  const settings = { providerId, ...gateway, mode, resolution, ratio, durationSeconds, generateAudio } as VideoSettings;
  // Only the identifying members of a reference go into the context; the full references are
  // passed beside it.
  return {
    ...{ schemaVersion: 1, contextVersion, mediaType: "video", sessionId, jobId, prompt, settings },
    references: references.map(({ id, name, kind, role }) => ({ id, name, kind, role })),
    preservedConstraints,
  };
}

/** Resolves to true if the host has all that the studio shows. */
export async function flushVideoDraft(studio: VideoStudio): Promise<boolean> {
  // This call does the work of the pending timer, which would otherwise start a second save.
  clearTimeout(studio.videoDraftSaveTimer);
  if (studio.referenceUpload) {
    studio.options.notify(preparingMessage());
    return false;
  }
  const epoch = studio.videoDraftBindingEpoch;
  // Without a draft the loop is skipped and the result is true, so having nothing to save never
  // holds up a navigation.
  let draft = currentVideoDraftSnapshot(studio);
  try {
    // Repeats until the content sent is the content shown. If "a" is being saved and the user
    // types "ab", the keys differ and the next round sends "ab".
    while (draft && !isSaved(studio, draft)) {
      showSaveStatus(studio, t("saving"));
      const saved = await saveVideoDraftSnapshot(studio, draft);
      if (epoch !== studio.videoDraftBindingEpoch) return false;
      const next = currentVideoDraftSnapshot(studio);
      // Another draft, or none, is on display now. The save went through, but its answer must not
      // be applied to what the studio shows.
      if (next?.jobId !== draft.jobId) return false;
      // The key leaves out time and version, so two snapshots of unchanged content are equal
      // though taken at different moments.
      if (videoDraftContentKey(next) === videoDraftContentKey(draft)) {
        takeSavedDraft(studio, saved, draft);
        // Computed after takeSavedDraft, which may put the host's references into the state. An
        // earlier key would make the draft look unsaved at once.
        studio.videoDraftFingerprint = currentVideoDraftKey(studio);
        // The unsaved copy is dropped only here, once the host holds exactly what is shown.
        forgetUnsavedDraft(studio);
        showSaveStatus(studio, t("saved"));
        return true;
      }
      // The user went on typing.
      draft = next;
    }
    return true;
  } catch {
    // A failure that belongs to the previous account isn't reported to the present one.
    if (epoch !== studio.videoDraftBindingEpoch) return false;
    studio.videoDraftSaveStatus = t("failed");
    studio.state = { ...studio.state, statusText: t("failed") };
    studio.render();
    return false;
  }
}

/**
 * The fingerprint alone isn't enough. When a navigation during the save kept a new draft out of
 * the list, its content matches, yet it still counts as unsaved.
 */
export const isSaved = (studio: VideoStudio, draft: VideoDraft): boolean =>
  videoDraftContentKey(draft) === studio.videoDraftFingerprint && studio.savedVideoDrafts.has(draft.jobId);

/** The host may have counted another version or cleaned the references: the next revision has to name what it keeps. */
function takeSavedDraft(studio: VideoStudio, saved: VideoDraft, sent: VideoDraft): void {
  const revision = studio.promptCorvantaVideoAiCollaboration?.collaboration;
  // A revision that blocks generation is under way, and replacing its collaboration would cut it
  // off.
  if (promptCorvantaAiGenerationBlock(revision?.snapshot().state)) return;
  const areSameReferences = JSON.stringify(saved.references) === JSON.stringify(sent.references);
  // With nothing changed, the collaboration and whatever was asked in it are kept.
  if (areSameReferences && saved.contextVersion === sent.contextVersion) return;
  // Set before the collaboration is started, because its context is built from the studio's state.
  studio.state = { ...studio.state, references: saved.references.map((reference) => ({ ...reference })) };
  startCollaboration(studio, saved);
}

/** Gives the draft a revision of its own, in which nothing has been asked yet. */
export function startCollaboration(
  studio: VideoStudio,
  { contextVersion, preservedConstraints, prompt }: VideoDraft,
): void {
  const collaboration = createPromptCorvantaAiCollaboration({
    context: promptCorvantaVideoAiContext(studio, contextVersion, preservedConstraints),
    variables: promptCorvantaAiVariables(prompt),
  });
  // Read from the same state as the context, so that the stored key and the collaboration belong
  // together.
  const contextKey = promptCorvantaVideoAiContextKey(studio);
  studio.promptCorvantaVideoAiCollaboration = { collaboration, contextKey };
  // An assistant already bound to the studio has to move to the new collaboration, or it would go
  // on following the old one.
  studio.promptCorvantaVideoAiBinding?.follow(collaboration);
}

/** Saves the draft as soon as the user pauses. */
export function scheduleVideoDraftSave(studio: VideoStudio): void {
  const draft = currentVideoDraftSnapshot(studio);
  if (!draft) return;
  // Kept at each call, before the delay, so the latest edit is held even if the timer never fires.
  keepUnsavedDraft(studio, draft);
  // Each edit restarts the wait, so continuous typing leads to one save after the last change.
  clearTimeout(studio.videoDraftSaveTimer);
  showSaveStatus(studio, t("waiting"));
  studio.videoDraftSaveTimer = setTimeout(() => {
    // Waits another round during an upload. A flush would only notify the user and return false.
    if (studio.referenceUpload) return scheduleVideoDraftSave(studio);
    const state = studio.promptCorvantaVideoAiCollaboration?.collaboration.snapshot().state;
    // No save starts while an answer is awaited. Without a collaboration there is nothing to wait
    // for, and the draft is saved.
    if (!state || !AWAITED_STATES.includes(state)) void flushVideoDraft(studio);
  }, QUIET_MS);
}

/**
 * Redraws the draft controls alone, so a change of status doesn't render the whole studio.
 */
export function showSaveStatus(studio: VideoStudio, status: string): void {
  studio.videoDraftSaveStatus = status;
  studio.renderDraftControls();
}
