import { normalizeVideoState } from "../draft/normalize-draft.ts";
import { keepUntouched } from "../saved-drafts/untouched-result.ts";
import type { VideoStudio } from "../studio.ts";

/** Reads the account's models, prices and balance, and gives a draft without a model the first that the account may use. */
export async function refreshCredits(studio: VideoStudio): Promise<void> {
  const { videoBilling } = studio.options;
  studio.boundVideoBilling = videoBilling;
  const generation = studio.videoAccountGeneration;
  setStatus("loading");
  studio.render();
  // The quote says what is missing.
  await videoBilling.load().catch(() => {});
  if (generation !== studio.videoAccountGeneration) return;

  setStatus("ready");
  keepUntouched(studio, () => {
    const { state } = studio;
    const model = state.model ?? videoBilling.preferredModel() ?? undefined;
    const chosen = state.requiresModelSelection ? state : { ...state, model, providerId: "velmora" };
    // What the status line says was not about the balance, and the user may not have read it yet.
    studio.state = { ...normalizeVideoState(studio, {}, chosen), statusText: state.statusText };
  });
  studio.render();

  function setStatus(status: "loading" | "ready"): void {
    studio.state = { ...studio.state, credit: { ...studio.state.credit, status } };
  }
}
