/*
 * Requests recommendations for the objective and accepts them as a full batch of three, keeping
 * the former batch when fewer arrive or the request fails.
 */
import { checkReconfirmation, currentEvidence } from "../envelope-edits.ts";
import type { Workbench } from "../panel-state.ts";
import { t } from "../texts.ts";

export async function loadRecommendations(workbench: Workbench): Promise<void> {
  const { state, callbacks } = workbench;
  const { source, pinnedKey } = state;
  const intent = state.intent.trim();
  if (!intent || state.loading) return;
  // Taken before the wait, so it describes what the request was based on.
  const evidence = currentEvidence(state);
  state.loading = true;
  workbench.draw();
  try {
    const answer = await callbacks.requestRecommendations?.({ intent, source, ...(pinnedKey && { pinnedKey }) });
    if (workbench.state !== state) return;
    // Of five answers the first three are used; two answers, or none, leave an error and the old
    // batch.
    const styles = answer?.slice(0, 3) ?? [];
    state.recommendationError = styles.length === 3 ? "" : t("tooFewMatches");
    if (styles.length === 3) {
      state.recommendations = styles;
      state.recommendationsAreDefault = false;
      // A style that is being customized keeps the evidence with which the user confirmed it.
      if (!state.preflight) state.recommendationEvidence = evidence;
      callbacks.onRecommendationsAccepted?.(styles);
    }
    checkReconfirmation(state);
  } catch {
    state.recommendationError = t("recommendationFailed");
  }
  // Reached after success and failure alike, so the next request isn't blocked.
  state.loading = false;
  workbench.draw();
}
