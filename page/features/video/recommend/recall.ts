// Finds the styles that may fit an objective, by words alone. The model only reorders what is found here.
import { oneLine } from "../../../../shared/text/one-line.ts";
import { MAX_CANDIDATES } from "../../../../shared/video/advice.ts";
import type { VideoReelmarkStyle } from "../../../../shared/video/catalog/style.ts";
import { overlap, queryTerms } from "./query-terms.ts";

/**
 * A pinned style that recall did not find gets this as its score, and a match by key starts from
 * it.
 */
export const noScore = { intent: 0, material: 0, role: 0, preference: 0, semantic: 0, risk: 0, novelty: 0, total: 0 };
export type VideoReelmarkStyleScore = typeof noScore;

export interface VideoReelmarkCandidate {
  style: VideoReelmarkStyle;
  score: VideoReelmarkStyleScore;
}

const proseOf = ({ card, fit, limitation }: VideoReelmarkStyle): string[] => [card.description, ...fit, limitation];

/** `order` is the style's position among those that passed the filters. */
export function scoreStyle(
  style: VideoReelmarkStyle,
  terms: ReadonlySet<string>,
  order: number,
): VideoReelmarkStyleScore {
  const { motion, experience, card } = style;
  // Two matching intent terms, one material and one risk give 12 + 3 - 3 = 12, and at order 5
  // novelty adds 0.995. The other parts are whole numbers, so novelty in effect favours the
  // earlier of two styles that otherwise tie.
  const parts = {
    intent: 6 * overlap(terms, style.intent),
    material: 3 * overlap(terms, [...style.materials, ...style.subject]),
    role: 4 * overlap(terms, [style.role, ...motion.patterns, motion.family]),
    preference: 2 * overlap(terms, [...style.character, experience.energy, experience.tempo, ...card.tags]),
    semantic: 4 * overlap(terms, proseOf(style)),
    risk: overlap(terms, style.risks) > 0 ? -3 : 0,
    novelty: Math.max(0, 1 - order / 1000),
  };
  return { ...parts, total: Object.values(parts).reduce((sum, part) => sum + part) };
}

export function recallVideoReelmarkCandidates(
  { styles }: { styles: readonly VideoReelmarkStyle[] },
  intent: string,
): VideoReelmarkCandidate[] {
  // An intent that is exactly a style's key bypasses the scoring and the filters below, including
  // those for reviewed and camera styles.
  const named = styles.find(({ key }) => key === intent.trim().toLowerCase());
  if (named) return [{ style: named, score: { ...noScore, intent: 1, total: 1 } }];

  const terms = queryTerms(intent);
  const asksFor = (...words: string[]) => words.some((word) => terms.has(word));
  const wantsCamera = asksFor("camera", "deep");
  // Both groups must occur: 检查问题并修复 brings inspect and repair through proofRules, whereas "before
  // and after" alone brings state-change but no word of evidence.
  const wantsRepairProof =
    asksFor("repair", "correct", "correction", "resolved", "state-change") &&
    asksFor("inspect", "review", "verify", "evidence");
  // Once a repair proof is asked for, a style qualifies by its role, its family or a single shared
  // term in its prose.
  const canProve = (style: VideoReelmarkStyle) =>
    style.role === "proof" || style.motion.family === "state-change" || overlap(terms, proseOf(style)) > 0;
  // Positions are counted after the filters, so a dropped style leaves no gap in novelty. The sort
  // works on the new array and leaves the catalog's own order alone.
  return styles
    .filter((style) => style.reviewed && (wantsCamera || style.motion.family !== "camera"))
    .filter((style) => !wantsRepairProof || canProve(style))
    .map((style, order) => ({ style, score: scoreStyle(style, terms, order) }))
    .sort(
      (one, other) =>
        other.score.total - one.score.total ||
        one.style.card.order - other.style.card.order ||
        one.style.card.variant - other.style.card.variant,
    )
    .slice(0, MAX_CANDIDATES);
}

const compactVideoReelmarkFact = (fact: string): string => oneLine(fact).slice(0, 240);

/** What the model may quote when it explains a style. */
export function videoReelmarkCandidateFacts({ style }: VideoReelmarkCandidate): string[] {
  const materials = `Source material: ${style.materials.join(", ") || "none"}`;
  // A style without any fit falls back to its description. An empty limitation is dropped, while
  // the materials fact stays even when there are none.
  return [style.fit[0] ?? style.card.description, style.limitation, materials]
    .map(compactVideoReelmarkFact)
    .filter(Boolean);
}
