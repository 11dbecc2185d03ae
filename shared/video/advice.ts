// What the workbench asks the model for. An advisor never fails: it names a fallback reason instead.
import type { RecommendationPayload, VideoCorvantaProjection } from "./context/frozen-context.ts";

export type AdviceFallbackReason = "invalid_request" | "provider_invalid" | "provider_unavailable";

/**
 * Both kinds of answer extend this, so a caller checks one field, `fallbackReason`, to tell a
 * fallback from an answer of the model, where it is null.
 */
export interface AdviceOrigin {
  providerLabel: string;
  fallbackReason: AdviceFallbackReason | null;
}

export const MAX_CANDIDATES = 15;

export interface VideoReelmarkRerankRequest {
  intent: string;
  context: VideoCorvantaProjection<RecommendationPayload>;
  retainedKey: string | null;
  candidates: { key: string; cardName: string; styleName: string; facts: string[] }[];
}

/**
 * Refers to candidates by key alone, so no two candidates of one request may share a key.
 */
export interface VideoReelmarkRecommendation extends AdviceOrigin {
  orderedKeys: string[];
  explanations: Record<string, string>;
}

export interface ClipCustomizationSuggestionRequest {
  styleKey: string;
  fieldId: string;
  label: string;
  values: string[];
  maxItems: number;
  maxCharacters: number | null;
}

/**
 * `fieldId` says which field the values are for, as in the request.
 */
export interface ClipCustomizationSuggestion extends AdviceOrigin {
  fieldId: string;
  values: string[];
}
