/*
 * Checks the character and the studio, works out a whole new draft in the mode "reference", and
 * only then stores it and hands over to the library import, which fetches the portrait. A refusal
 * before that point changes only the step and the status text here. The context is captured before
 * the models are loaded, so that a draft that has moved on meanwhile is left alone.
 */
import { promptCorvantaCharacter } from "../../../../../shared/media/characters/catalog.ts";
import { isFrameRole } from "../../../../../shared/media/reference-limits.ts";
import { normalizeVideoState, referencesWereDiscarded } from "../draft/normalize-draft.ts";
import { providerProfile } from "../draft/provider-profile.ts";
import type { PromptCorvantaVideoState, VideoStudio } from "../studio.ts";
import { capturePromptCorvantaVideoReferenceContext } from "./draft-context.ts";
import { asReferenceImage } from "./frames-to-references.ts";
import { appendImportedPromptCorvantaVideoLibraryReference, isTakingReferences } from "./library-import.ts";
import { t } from "./texts.ts";

/** Adds a character's portrait, after bringing the draft to a model and a mode that take it. */
export async function appendImportedPromptCorvantaVideoReference(
  studio: VideoStudio,
  characterId: string,
): Promise<boolean> {
  if (!promptCorvantaCharacter(characterId)) return refuse(t("gone.character"));
  if (!isTakingReferences(studio)) return refuse(t("busy"));
  showSetup("");

  const isCurrent = capturePromptCorvantaVideoReferenceContext(studio);
  const { requiresModelSelection } = studio.state;
  // A draft that waits for the user's choice skips the loading, because onVelmora refuses it in
  // any case.
  if (studio.state.providerId !== "velmora" && !requiresModelSelection) {
    try {
      await studio.options.videoBilling.load();
    } catch {
      // If the draft has moved on, the failure is dropped without a message.
      return isCurrent() && refuse(t("modelsUnreadable"));
    }
    if (!isCurrent()) return false;
  }
  const draft = onVelmora(studio);
  if (!draft) return refuse(t("chooseModel"));
  const { modes, referenceLimits } = providerProfile(studio, draft);
  if (!modes.includes("reference") || referenceLimits.image === 0) return refuse(t("modelTakesNoCharacter"));

  // Frames become reference pictures before the draft is normalized, so that they are judged by
  // the role they will have in the new mode.
  const references = draft.references.map((one) => (isFrameRole(one.role) ? asReferenceImage(one) : one));
  const next = normalizeVideoState(studio, { mode: "reference" }, { ...draft, references });
  // Nothing of the new draft is stored yet, so a refusal here keeps the user's mode and
  // references.
  if (referencesWereDiscarded(references, next.references)) return refuse(t("wouldLoseReferences"));

  studio.state = { ...next, activeStep: "setup" };
  // Outdates every context captured so far, this function's own too. The import below captures a
  // new one, so this has to come first.
  studio.promptCorvantaVideoReferenceEpoch++;
  delete studio.elements.referenceInput.dataset.promptCorvantaVideoPickRole;
  studio.render();
  // Passing tell brings the import's messages to the status line as well. The draft stays in the
  // new mode even if the import fails.
  return appendImportedPromptCorvantaVideoLibraryReference(studio, { kind: "character", characterId }, undefined, tell);

  function refuse(message: string): false {
    showSetup(message);
    studio.options.notify(message);
    return false;
  }
  function showSetup(statusText: string): void {
    studio.state = { ...studio.state, activeStep: "setup", statusText };
    studio.showView();
    studio.render();
  }
  function tell(message: string): void {
    studio.state = { ...studio.state, statusText: message };
    studio.render();
    studio.options.notify(message);
  }
}

/** The draft with a model of the account, or null if the user has to choose one. */
function onVelmora({ state, options: { videoBilling } }: VideoStudio): PromptCorvantaVideoState | null {
  // The preferred model only fills a gap: a chosen model that the account doesn't offer gives null
  // and isn't swapped.
  const model = state.model ?? videoBilling.preferredModel();
  const isOffered = videoBilling.models().some(({ id }) => id === model);
  if (state.requiresModelSelection || !model || !isOffered) return null;
  return { ...state, providerId: "velmora", model, credit: { ...state.credit, status: "ready" } };
}
