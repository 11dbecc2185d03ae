/*
 * Checks a request to shorten a list, asks the model through the shared advisor call, and accepts
 * the answer only within the limits the request set. The field id in the result comes from the
 * request, not from the model. An invalid request, an unusable answer and an unavailable model all
 * yield an empty list, told apart by the fallback reason.
 */
import { z } from "zod";
import type {
  ClipCustomizationSuggestion,
  ClipCustomizationSuggestionRequest,
} from "../../../../shared/video/advice.ts";
import { boundedText } from "../../../../shared/video/context/envelope.ts";
import { type AdvisorModel, askAdvisor, withoutModel } from "./ask-advisor.ts";

const MAX_ITEMS = 32;
const MAX_CHARACTERS = 1_200;

/**
 * A list needs at least two values to be reduced. A null maxCharacters means that the style sets
 * no limit per item.
 */
const SuggestionRequest = z.strictObject({
  styleKey: boundedText(128),
  fieldId: boundedText(128),
  label: boundedText(160),
  values: z.array(boundedText(MAX_CHARACTERS)).min(2).max(MAX_ITEMS),
  maxItems: z.int().min(1).max(MAX_ITEMS),
  maxCharacters: z.int().min(1).max(MAX_CHARACTERS).nullable(),
});

/** Asks the model to shorten one text list of a clip to what its style has room for. */
export async function suggestClipCustomization(
  value: unknown,
  model: AdvisorModel,
): Promise<ClipCustomizationSuggestion> {
  const request = SuggestionRequest.safeParse(value).data;
  if (!request) return { fieldId: "", values: [], ...withoutModel("invalid_request") };
  const { fieldId } = request;
  // The validator wraps the checked values with the field id, so an answer has the same shape as
  // the fallback.
  const validate = (answer: unknown) => ({ fieldId, values: validateSuggestion(answer, request) });
  const options = { validate, timeoutMs: 15_000, maxResponseBytes: 8_192, maxTokens: 300 };
  return askAdvisor(model, buildPrompt(request), options, { fieldId, values: [] });
}

/**
 * The values are written as a JSON array, which keeps quotes and line breaks inside a value from
 * blurring where it ends.
 */
function buildPrompt(request: ClipCustomizationSuggestionRequest): string {
  const { styleKey, fieldId, label, values, maxItems, maxCharacters } = request;
  return [
    "Reduce one Clip Corvanta text list without changing its meaning or adding new claims.",
    `Return exactly one JSON object: {"values":["..."]}. Keep at most ${maxItems} items.`,
    ...(maxCharacters === null ? [] : [`Each item must be at most ${maxCharacters} characters.`]),
    "Do not return paths, URLs, source locations, commentary, markdown, or fields other than values.",
    `Style key: ${styleKey}`,
    `Field id: ${fieldId}`,
    `Field label: ${label}`,
    `Current values: ${JSON.stringify(values)}`,
  ].join("\n");
}

function validateSuggestion(
  answer: unknown,
  { maxItems, maxCharacters }: ClipCustomizationSuggestionRequest,
): string[] {
  // Without a limit from the style, the general bound of 1200 characters still applies.
  const values = z
    .array(boundedText(maxCharacters ?? MAX_CHARACTERS))
    .min(1)
    .max(maxItems);
  // The strict object refuses an answer with any member besides values, as the prompt demands.
  const suggestion = z.strictObject({ values }).safeParse(answer).data;
  if (!suggestion) throw new Error("Clip customization suggestion is invalid");
  return suggestion.values;
}
