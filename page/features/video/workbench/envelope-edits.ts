// The workbench's changes to its copy of the context, and what they mean for the chosen style.
import type { VideoCorvantaContextEnvelope } from "../../../../shared/video/context/envelope.ts";
import { setVideoCorvantaObjectiveOverride } from "../context/corrections.ts";
import { projectVideoCorvantaRecommendation } from "../context/recommendation.ts";
import type { VideoReelmarkRecommendationEvidence } from "./callbacks.ts";
import type { PanelState, Workbench } from "./panel-state.ts";
import { t } from "./texts.ts";

export function currentEvidence({ contextEnvelope }: PanelState): VideoReelmarkRecommendationEvidence | undefined {
  if (!contextEnvelope) return undefined;
  const { envelopeVersion, projectionHash } = projectVideoCorvantaRecommendation(contextEnvelope);
  return { envelopeVersion, recommendationProjectionHash: projectionHash };
}

export function checkReconfirmation(state: PanelState): void {
  const evidence = state.recommendationEvidence;
  state.reconfirmationRequired =
    evidence !== undefined && JSON.stringify(evidence) !== JSON.stringify(currentEvidence(state));
}

/** The user stands by the chosen style under the context as it is now. */
export function renewEvidence(state: PanelState): void {
  state.recommendationEvidence = currentEvidence(state);
  state.reconfirmationRequired = false;
}

export function editEnvelope(
  { state, callbacks }: Workbench,
  edit: (envelope: VideoCorvantaContextEnvelope) => VideoCorvantaContextEnvelope,
): void {
  if (!state.contextEnvelope) return;
  state.contextEnvelope = edit(state.contextEnvelope);
  callbacks.onEnvelopeChange?.(state.contextEnvelope);
  checkReconfirmation(state);
}

/** A task keeps its own objective, and the intent is a further direction; without one it takes the intent, too. */
export function syncDirectObjective(workbench: Workbench): void {
  const { state } = workbench;
  const intent = state.intent.trim();
  const objective = state.contextEnvelope?.objective?.value;
  if (state.source === "task" && objective) return;
  state.intent = intent;
  if (intent && intent !== objective)
    editEnvelope(workbench, (held) => setVideoCorvantaObjectiveOverride(held, intent));
}

export function ensureDirectObjective(workbench: Workbench): void {
  const { state } = workbench;
  if (state.source === "direct" && !state.intent.trim()) state.intent = t("VIDEO_REELMARK_DEFAULT_OBJECTIVE");
  syncDirectObjective(workbench);
}
