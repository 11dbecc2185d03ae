/*
 * Turns the record of a finished film back into an editable draft. The record's settings are laid
 * over a fresh initial state, normalised for the provider, and put into the studio together with
 * the film itself; only then is the view shown and refreshed. Two helpers read the references and
 * the inspiration out of the record.
 */
import { normalizeVideoState } from "../draft/normalize-draft.ts";
import { createVideoReferenceId } from "../references/add-files.ts";
import { roleForReference } from "../references/file-kinds.ts";
import { refreshStudio } from "../results/refresh-studio.ts";
import { deferVideoDraftNavigation } from "../saved-drafts/draft-navigation.ts";
import { createInitialState } from "../saved-drafts/initial-state.ts";
import { markUntouched } from "../saved-drafts/untouched-result.ts";
import type { VideoStudio } from "../studio.ts";
import type {
  PromptCorvantaGalleryInfo,
  PromptCorvantaVideoGalleryItem,
  PromptCorvantaVideoReference,
  VideoInspiration,
} from "../video-records.ts";
import { providerFallbackMessage } from "./provider-fallback.ts";

/**
 * Fills the editor with what a result was made from, for another film like it. Returns false if the result doesn't tell;
 * true also while the current draft is saved first, or if it can't be left.
 */
export function openPromptCorvantaVideoContinuation(
  studio: VideoStudio,
  item: PromptCorvantaVideoGalleryItem,
): boolean {
  const { promptCorvanta: info, prompt = "" } = item;
  if (!info || prompt.trim() === "") return false;
  // The callback runs this function again from the top, so nothing of the studio may be changed
  // before this line.
  if (deferVideoDraftNavigation(studio, () => void openPromptCorvantaVideoContinuation(studio, item))) return true;
  studio.selectedJobCleanup?.();
  studio.promptCorvantaVideoExactOpenSequence++;

  const initial = createInitialState();
  const references = referencesOf(info);
  // Kept apart because normalising may replace the provider, while the message below needs the one
  // that the record named.
  const asked = { providerId: info.providerId ?? initial.providerId, model: info.model };
  // Both belong to the studio and not to the draft, so they outlive the reset to the initial
  // state.
  const { history, credit } = studio.state;
  studio.state = normalizeVideoState(
    studio,
    {},
    {
      ...initial,
      ...asked,
      requiresModelSelection: asked.providerId !== "velmora",
      mode: info.mode ?? (references.length > 0 ? "reference" : "text"),
      resolution: info.resolution ?? initial.resolution,
      ratio: info.ratio ?? initial.ratio,
      durationSeconds: info.durationSeconds ?? initial.durationSeconds,
      generateAudio: info.generateAudio ?? initial.generateAudio,
      prompt,
      references,
      inspiration: inspirationOf(info),
      continuationSessionId: item.sessionId ?? null,
      activeStep: "prompt",
      result: { ...item },
      history: { ...history, view: "current" },
      credit,
    },
  );
  markUntouched(studio);
  // Set after normalising, which clears the status line.
  const message = providerFallbackMessage(studio, asked);
  if (message) {
    studio.state = { ...studio.state, statusText: message };
    studio.options.notify(message);
  }
  studio.showView();
  studio.render();
  refreshStudio(studio);
  return true;
}

export function referencesOf({
  references,
  referencePath: path,
  referenceName: name,
  referenceKind: kind,
}: PromptCorvantaGalleryInfo): PromptCorvantaVideoReference[] {
  // A stored list wins even if it is empty; the single reference is read only without one.
  if (references) return references.map((one) => ({ ...one, id: one.id ?? createVideoReferenceId(one.role) }));
  // A single reference counts only with its path, name and kind together.
  if (!path || !name || !kind) return [];
  const role = roleForReference(kind);
  return [{ id: createVideoReferenceId(role), path, name, kind, role }];
}

/**
 * Copies the list of models, so that the draft doesn't share it with the record.
 */
export const inspirationOf = ({ inspiration }: PromptCorvantaGalleryInfo): VideoInspiration | null =>
  inspiration
    ? {
        ...inspiration,
        previewUrl: inspiration.previewUrl ?? null,
        recommendedModels: [...(inspiration.recommendedModels ?? [])],
      }
    : null;
