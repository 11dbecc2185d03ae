/*
 * Builds the catalogue from an untyped gateway answer: the list is unwrapped, each row becomes an
 * entry or is dropped, duplicates go, and the rest is sorted and hashed. Family, modality and
 * reasoning efforts are derived from the id, owner and endpoints, since the rows don't state them
 * in a fixed form. The sort has to come before the hash, because the revision covers the entries
 * in their final order.
 */
import { createHash } from "node:crypto";
import { velmoraMediaModel } from "../../../shared/account/media-models.ts";
import {
  type ModelFamily,
  type ModelModality,
  modelFamilies,
  type VelmoraCatalog,
  type VelmoraCatalogEntry,
} from "../../../shared/account/model-catalog.ts";
import { isNonBlank, isRecord } from "../../../shared/rules.ts";
import {
  hasEndpoint,
  IMAGE_ENDPOINT_TYPES,
  normalizeEndpointTypes,
  TEXT_ENDPOINT_TYPES,
  VIDEO_ENDPOINT_TYPES,
} from "../access/endpoint-types.ts";
import { readVelmoraResponseData } from "../access/envelope.ts";
import { firstOfEachId, VelmoraModelRow } from "../access/model-rows.ts";
import { VelmoraModelCatalogError } from "./catalog-error.ts";
import { allowsReasoningOmissionForModel, FEATURED_MODELS, supportedReasoningEffortsForModel } from "./model-policy.ts";

/**
 * The row schema is cut to these facts, so that the other members of a row can't make the parse
 * below fail.
 */
const ModelFacts = VelmoraModelRow.pick({ context_window: true, supports_tools: true, tool_contract_version: true });

/** Turns the gateway's model list into the catalogue. Its revision doesn't depend on the order of the answer. */
export function normalizeVelmoraCatalog(raw: unknown, fetchedAt: string): VelmoraCatalog {
  // Among rows with the same id the first in the answer stays, so duplicates are removed before
  // sorting.
  const entries = firstOfEachId(modelList(raw).flatMap((row) => normalizeEntry(row) ?? [])).sort(compareEntries);
  if (entries.length === 0) throw new VelmoraModelCatalogError("Velmora model catalog is empty.");
  // The fetch time is left out of the hash: the same list fetched later keeps its revision.
  const revision = createHash("sha256").update(JSON.stringify(entries)).digest("hex");
  return { revision, source: "remote", fetchedAt, entries };
}

function modelList(raw: unknown): unknown[] {
  try {
    const list = readVelmoraResponseData(raw);
    if (Array.isArray(list)) return list;
  } catch {
    // No envelope: as invalid as one without a list.
  }
  // Reached both when the envelope can't be read and when its data is no array.
  throw new VelmoraModelCatalogError("Velmora model catalog response is invalid.");
}

/** The revision is taken over the entry as written, so the order of its members counts. */
export function normalizeEntry(value: unknown): VelmoraCatalogEntry | undefined {
  if (!isRecord(value) || !isNonBlank(value.id)) return undefined;
  const given = value.id.trim();
  // A media model's id keeps its case, as in "MiniMax-H3"; others are lowered so that "GPT-5" and
  // "gpt-5" meet as duplicates.
  const id = velmoraMediaModel(given) ? given : given.toLowerCase();
  const owner = isNonBlank(value.owned_by) ? value.owned_by.trim() : null;
  const endpointTypes = normalizeEndpointTypes(value.supported_endpoint_types);
  const modality = modalityForModel(id, endpointTypes);
  const facts = ModelFacts.parse(value);
  return {
    id,
    displayName: displayNameForModel(id),
    family: familyForModel(id, owner),
    owner,
    endpointTypes,
    modality,
    contextWindow: facts.context_window,
    supportsTools: facts.supports_tools,
    toolContractVersion: facts.tool_contract_version,
    composerEligible: modality === "text",
    featuredRank: FEATURED_MODELS.get(id) ?? null,
    supportedReasoningEfforts: supportedReasoningEffortsForModel(id),
    allowsReasoningOmission: allowsReasoningOmissionForModel(id),
  };
}

/** "gpt-6.1-sol" reads "GPT-6.1 Sol", any other id its words. */
export function displayNameForModel(modelId: string): string {
  // "gpt-6.1-sol" splits into "gpt", "6.1" and "sol". A bare "gpt" has no second part and falls
  // through to "Gpt".
  const [first = "", second, ...rest] = modelId.split("-");
  if (first === "gpt" && second !== undefined) return [`GPT-${second}`, ...rest.map(titleCase)].join(" ");
  return modelId.split("-").map(titleCase).join(" ");
}

function titleCase(word: string): string {
  // Only the first letter changes, so "MiniMax" keeps its inner capital, and an empty word from a
  // double hyphen stays empty.
  return word.charAt(0).toUpperCase() + word.slice(1);
}

export function familyForModel(modelId: string, owner: string | null): ModelFamily {
  // The lookahead demands the hyphen but leaves it out of the match, so the matched text is itself
  // the family name.
  const named = /^(?:gpt|claude|gemini)(?=-)/.exec(modelId);
  if (named) return named[0] as ModelFamily;
  const maker = owner?.toLowerCase() ?? "";
  if (/claude|anthropic/.test(maker)) return "claude";
  if (/gemini|google/.test(maker)) return "gemini";
  return maker.includes("openai") && modelId.startsWith("gpt") ? "gpt" : "other";
}

export function modalityForModel(modelId: string, endpointTypes: readonly string[]): ModelModality {
  // A known media model settles its kind before the name patterns and endpoints are tried.
  const media = velmoraMediaModel(modelId);
  if (media) return media.kind;
  const words = modelId.toLowerCase().replace(/[._]/g, "-");
  if (/(?:^|-)image(?:[-\d]|$)|nano-?banana/.test(words) || hasEndpoint(endpointTypes, IMAGE_ENDPOINT_TYPES)) {
    return "image";
  }
  // Video is asked before text, so a model served on both is a video model and stays out of the
  // composer.
  if (hasEndpoint(endpointTypes, VIDEO_ENDPOINT_TYPES)) return "video";
  return hasEndpoint(endpointTypes, TEXT_ENDPOINT_TYPES) ? "text" : "unknown";
}

const naturalOrder = new Intl.Collator("en", { numeric: true, sensitivity: "base" });

/** By family, featured models first, then the newest version first. */
export function compareEntries(left: VelmoraCatalogEntry, right: VelmoraCatalogEntry): number {
  // Each comparison counts only when the one before gives 0. The ids are swapped in the last one,
  // which puts the higher version first.
  return (
    modelFamilies.indexOf(left.family) - modelFamilies.indexOf(right.family) ||
    rank(left) - rank(right) ||
    naturalOrder.compare(right.id, left.id)
  );
}

/**
 * Two models without a rank differ by 0 here, so their ids decide.
 */
const rank = (entry: VelmoraCatalogEntry) => entry.featuredRank ?? Number.MAX_SAFE_INTEGER;
