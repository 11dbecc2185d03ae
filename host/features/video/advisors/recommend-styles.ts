// Lets the model order the styles that the page has recalled, and explain the first three with the catalogue's facts.
import { z } from "zod";
import { isRecord, isText } from "../../../../shared/rules.ts";
import { oneLine } from "../../../../shared/text/one-line.ts";
import {
  MAX_CANDIDATES,
  type VideoReelmarkRecommendation,
  type VideoReelmarkRerankRequest,
} from "../../../../shared/video/advice.ts";
import { stableVideoCorvantaSerialize } from "../../../../shared/video/digest.ts";
import { parseProjection } from "../context/projections.ts";
import { type AdvisorModel, askAdvisor, withoutModel } from "./ask-advisor.ts";

const PROVIDER_TIMEOUT_MS = 15_000;
const PROVIDER_RESPONSE_BYTES = 16 * 1024;
const PROVIDER_MAX_TOKENS = 1_200;
/**
 * The prompt states this number in words, so both have to change together. With two candidates,
 * two explanations are expected.
 */
const BATCH_SIZE = 3;

type Ranking = Pick<VideoReelmarkRecommendation, "orderedKeys" | "explanations">;

/** The text on one line, cut to its bound; empty for any other value. */
const compactText = (value: unknown, most: number): string => (isText(value) ? oneLine(value).slice(0, most) : "");

/**
 * Text that is too long is cut, not refused. The length check comes after the cut, so text with
 * nothing left on its line fails.
 */
const compact = (most: number) =>
  z
    .string()
    .transform((text) => compactText(text, most))
    .pipe(z.string().min(1));

/**
 * Facts that aren't text are dropped and repeated ones merged after compacting: ["Is short.", "Is
 * short.", 7] leaves one fact. At least one must remain, because the fallback explains a style
 * with its first fact.
 */
const Candidate = z.strictObject({
  key: compact(120),
  cardName: compact(160),
  styleName: compact(160),
  facts: z
    .array(z.unknown())
    .transform((facts) => [...new Set(facts.map((fact) => compactText(fact, 240)).filter(Boolean))])
    .pipe(z.array(z.string()).min(1)),
});

/**
 * Uniqueness is checked on the compacted keys, so two keys that differ only after their 120th
 * character make the request invalid. The order check of the answer relies on distinct keys.
 */
const RerankRequest = z.strictObject({
  intent: compact(1_000),
  context: z.unknown(),
  retainedKey: z.string().nullable(),
  candidates: z
    .array(Candidate)
    .min(1)
    .max(MAX_CANDIDATES)
    .refine((candidates) => new Set(candidates.map(({ key }) => key)).size === candidates.length),
});

/**
 * The request is normalized once, and the prompt, the validator and the fallback share that
 * result. The model's answer is thus compared with the same cut keys and facts that it was shown.
 */
export async function recommendVideoReelmark(
  value: unknown,
  model: AdvisorModel,
): Promise<VideoReelmarkRecommendation> {
  const request = normalizeRequest(value);
  if (!request) return { orderedKeys: [], explanations: {}, ...withoutModel("invalid_request") };
  const options = {
    validate: (answer: unknown) => validateProviderResponse(answer, request),
    timeoutMs: PROVIDER_TIMEOUT_MS,
    maxResponseBytes: PROVIDER_RESPONSE_BYTES,
    maxTokens: PROVIDER_MAX_TOKENS,
  };
  return askAdvisor(model, buildPrompt(request), options, deterministicFallback(request));
}

function normalizeRequest(value: unknown): VideoReelmarkRerankRequest | undefined {
  const request = RerankRequest.safeParse(value).data;
  const context = request && normalizeContext(request.context);
  if (!request || !context) return undefined;
  // A retained key that matches no candidate becomes null and doesn't invalidate the request. A
  // null key compacts to empty text, which no candidate's key can equal.
  const retained = request.candidates.find(({ key }) => key === compactText(request.retainedKey, 120));
  return { ...request, context, retainedKey: retained?.key ?? null };
}

/**
 * Unlike the intent and the candidates, the context isn't compacted. It is refused if any of its
 * texts would change when put on one line.
 */
function normalizeContext(value: unknown): VideoReelmarkRerankRequest["context"] | undefined {
  const context = parseProjection(value, "recommendation");
  if (!context) return undefined;
  const { objective, preferences, constraints, exclusions, materials, uncertainty = "" } = context;
  const labels = materials.flatMap(({ readiness, label }) => [readiness, label]);
  const texts = [objective, ...preferences, ...constraints, ...exclusions, ...labels, uncertainty];
  return texts.every((text) => text === oneLine(text)) ? context : undefined;
}

/**
 * Context members are picked by name, so whatever else the context holds stays out of the prompt.
 * Compacted candidates fit on one line each.
 */
function buildPrompt({ intent, context, retainedKey, candidates }: VideoReelmarkRerankRequest): string {
  const { objective, preferences, constraints, exclusions, materials, uncertainty } = context;
  return [
    "Rerank only the recalled Video Reelmark candidates below.",
    'Return exactly one JSON object: {"orderedKeys":["..."],"recommendations":[{"key":"...","explanation":"..."}]}.',
    "orderedKeys must include every recalled key exactly once. recommendations must explain only the first three ordered keys (or all keys when fewer than three exist). Each explanation must cite one supplied fact verbatim. Do not invent styles, facts, or eligibility.",
    `Intent: ${intent}`,
    `Context: ${stableVideoCorvantaSerialize({ objective, preferences, constraints, exclusions, materials, uncertainty })}`,
    retainedKey ? `Retained key: ${retainedKey}` : "Retained key: none",
    "Candidates:",
    ...candidates.map(
      ({ key, cardName, styleName, facts }) => `${key} | ${cardName} | ${styleName} | facts: ${facts.join("; ")}`,
    ),
  ].join("\n");
}

/** A quotation inside a sentence usually loses the fact's closing full stop. */
const normalizeFact = (fact: string): string => fact.toLocaleLowerCase().replace(/(?<=.)[.。]$/, "");

/** The model reads these messages in its one repair attempt. */
function validateProviderResponse(answer: unknown, { candidates }: VideoReelmarkRerankRequest): Ranking {
  if (!isRecord(answer) || !Array.isArray(answer.orderedKeys) || !Array.isArray(answer.recommendations))
    throw new Error("Video Reelmark provider response must contain orderedKeys and recommendations.");
  if (answer.orderedKeys.length !== candidates.length)
    throw new Error("Video Reelmark provider ordering must cover every recalled candidate.");
  // Exactly min(3, number of candidates) explanations are required, and the position check at the
  // end depends on this count.
  if (answer.recommendations.length !== Math.min(BATCH_SIZE, candidates.length))
    throw new Error("Video Reelmark provider response must explain the visible batch.");
  // The same bound as for the request's keys lets a key that was cut there match again. A key that
  // isn't text becomes empty and matches nothing.
  const orderedKeys = answer.orderedKeys.map((key) => compactText(key, 120));
  // With equal lengths and distinct candidate keys, finding every candidate proves that the order
  // is a permutation. For candidates a and b, the answer ["a", "a"] passes the length check but
  // lacks "b".
  if (!candidates.every(({ key }) => orderedKeys.includes(key)))
    throw new Error("Video Reelmark ordered key is invalid.");

  const explanations = new Map<string, string>();
  for (const recommendation of answer.recommendations) {
    if (!isRecord(recommendation)) throw new Error("Video Reelmark recommendation must be an object.");
    const candidate = candidates.find(({ key }) => key === compactText(recommendation.key, 120));
    const explanation = compactText(recommendation.explanation, 500);
    // An unknown key, a second explanation for the same key and an empty explanation share this
    // message.
    if (!candidate || explanations.has(candidate.key) || !explanation)
      throw new Error("Video Reelmark recommendation key is invalid.");
    // The fact "Is short." is searched for as "is short", so "It is short and bright" counts as
    // citing it.
    if (!candidate.facts.some((fact) => explanation.toLocaleLowerCase().includes(normalizeFact(fact))))
      throw new Error("Video Reelmark explanation is not grounded in a supplied catalog fact.");
    explanations.set(candidate.key, explanation);
  }
  // A Map keeps insertion order, so the explanations must come in the order of the leading keys.
  // If the keys are a, b and "b" is explained first, position 0 differs and the answer is refused.
  if ([...explanations.keys()].some((key, position) => key !== orderedKeys[position]))
    throw new Error("Video Reelmark explanations must describe the first ordered candidates.");
  return { orderedKeys, explanations: Object.fromEntries(explanations) };
}

/**
 * The retained key goes first and the Set drops its second occurrence: "b" before [a, b] gives b,
 * a. The rest keep the page's order. Every candidate gets an explanation here, not just the first
 * three.
 */
function deterministicFallback({ retainedKey, candidates }: VideoReelmarkRerankRequest): Ranking {
  const keys = candidates.map(({ key }) => key);
  return {
    orderedKeys: [...new Set(retainedKey ? [retainedKey, ...keys] : keys)],
    explanations: Object.fromEntries(candidates.map(({ key, facts }) => [key, facts[0]!])),
  };
}
