/*
 * Turns an objective into the next styles to offer. Words alone pick the candidates from the
 * catalog, the host reorders and explains them, and the first few become panel styles. The request
 * reads the shown keys but doesn't add to them: the panel does that when a batch is accepted, so
 * asking again before then can bring the same styles.
 */
import { MAX_CANDIDATES } from "../../../../shared/video/advice.ts";
import { findVideoReelmarkStyle, videoReelmarkCatalogData } from "../../../../shared/video/catalog/catalog.ts";
import type { VideoReelmarkStyle } from "../../../../shared/video/catalog/style.ts";
import { collectDirectVideoCorvantaContext } from "../context/collect-direct.ts";
import { setVideoCorvantaObjectiveOverride } from "../context/corrections.ts";
import { projectVideoCorvantaRecommendation } from "../context/recommendation.ts";
import { adopt, type VideoRoad } from "../hand-off/road.ts";
import type { VideoReelmarkSource } from "../workbench/callbacks.ts";
import { panelStyle, type VideoReelmarkPanelStyle } from "../workbench/panel-styles.ts";
import { noScore, recallVideoReelmarkCandidates, videoReelmarkCandidateFacts } from "./recall.ts";

const BATCH_SIZE = 3;

/** The next three styles for the context's objective: the pinned one, and others that this opening has not shown. */
export async function requestVideoReelmarkRecommendations(
  road: VideoRoad,
  { intent, source, pinnedKey }: { intent: string; source: VideoReelmarkSource; pinnedKey?: string },
): Promise<VideoReelmarkPanelStyle[]> {
  // Comes before the opening is read, because it replaces the envelope there; the lines below
  // would otherwise find no objective and return an empty batch.
  if (source === "direct" && !road.opening.videoCorvantaEnvelope.objective) takeAsObjective(road, intent);
  const { videoCorvantaEnvelope: envelope, videoReelmarkShownKeys } = road.opening;
  if (!envelope.objective) return [];
  const context = projectVideoCorvantaRecommendation(envelope);

  const eligible = recallVideoReelmarkCandidates(videoReelmarkCatalogData, context.objective).filter(
    ({ style }) => style.key === pinnedKey || !videoReelmarkShownKeys.has(style.key),
  );
  const pinned = pinnedKey ? findVideoReelmarkStyle(pinnedKey) : undefined;
  // Recall may miss the pinned style; put at the front, it survives the cut to MAX_CANDIDATES.
  if (pinned && !eligible.some(({ style }) => style === pinned)) eligible.unshift({ style: pinned, score: noScore });
  if (eligible.length === 0) return [];

  const { orderedKeys, explanations } = await road.page.api.videoReelmarkRecommend({
    intent: context.objective,
    context,
    retainedKey: pinnedKey ?? null,
    candidates: eligible.slice(0, MAX_CANDIDATES).map((candidate) => {
      const { key, card } = candidate.style;
      return { key, cardName: card.key, styleName: card.title ?? key, facts: videoReelmarkCandidateFacts(candidate) };
    }),
  });
  // A returned key that matches no eligible style yields nothing instead of an undefined entry.
  const ordered = orderedKeys.flatMap((key) => eligible.find(({ style }) => style.key === key)?.style ?? []);
  return selectProviderVideoReelmarkBatch(ordered, pinnedKey)
    .map(panelStyle)
    .map((style) => ({ ...style, fit: explanations[style.key] || style.fit }));
}

function takeAsObjective({ opening, workbench }: VideoRoad, intent: string): void {
  const { videoCorvantaEnvelope: envelope } = opening;
  // An envelope that is already direct is amended; otherwise a direct context is collected from
  // the intent and adopted.
  if (envelope.source.kind === "direct")
    opening.videoCorvantaEnvelope = setVideoCorvantaObjectiveOverride(envelope, intent);
  else adopt(opening, collectDirectVideoCorvantaContext({ intent }));
  workbench.updateContext({ context: opening.videoCorvantaEnvelope });
}

/** The pinned style first, then the host's order; another card goes before a second variant of one. */
function selectProviderVideoReelmarkBatch(ordered: VideoReelmarkStyle[], pinnedKey?: string): VideoReelmarkStyle[] {
  const ranked = [...new Set([...ordered.filter(({ key }) => key === pinnedKey), ...ordered])];
  // With A1, A2, B1 and C1 in the host's order, where A1 and A2 share a card, the batch is A1, B1,
  // C1. Pinning A2 gives A2, B1, C1. Without C1 and a pin, the second variant fills the last
  // place: A1, B1, A2.
  const firstOfEachCard = ranked.filter((style) => ranked.find(({ card }) => card.key === style.card.key) === style);
  return [...new Set([...firstOfEachCard, ...ranked])].slice(0, BATCH_SIZE);
}
