// Every choice of a model goes through here: how it is called, how hard it may think, which one comes first.
import {
  isSelectableVelmoraComposerModel,
  type VelmoraCatalog,
  type VelmoraCatalogEntry,
} from "../../../shared/account/model-catalog.ts";
import type { ModelPreference } from "../../../shared/account/model-preference.ts";
import type { ProviderStyle } from "../../../shared/providers/provider-definitions.ts";
import { hasEndpoint, OPENAI_ENDPOINT_TYPES } from "../access/endpoint-types.ts";
import { VelmoraModelCatalogError } from "./catalog-error.ts";

const preferredDefaultModel = "gpt-6.1-sol";

/** Models that stand first in their family; the smaller rank comes first. */
export const FEATURED_MODELS: ReadonlyMap<string, number> = new Map([
  [preferredDefaultModel, 1],
  ["claude-sonnet-4-5", 1],
  ["gemini-3.7-flash", 1],
]);

/** Featured models that are always called over the protocol that streams, whatever endpoints the gateway lists. */
export const FEATURED_PROTOCOL_OVERRIDES: ReadonlyMap<string, ProviderStyle> = new Map([
  [preferredDefaultModel, "openai"],
  ["gemini-3.7-flash", "openai"],
]);

interface ReasoningRule {
  models: RegExp;
  efforts: readonly string[];
  allowsOmission: boolean;
}

/** The first that matches an id holds; a model without a rule takes no effort at all. */
const reasoningRules: readonly ReasoningRule[] = [
  { models: /^gpt-(?:[5-9]|1\d)(?!\d)/, efforts: ["low", "medium", "high"], allowsOmission: false },
  { models: /^gemini-(?:[3-9]|1\d)(?!\d)/, efforts: ["low", "medium", "high"], allowsOmission: true },
];

const reasoningRule = (modelId: string) => reasoningRules.find(({ models }) => models.test(modelId));

export function supportedReasoningEffortsForModel(modelId: string): string[] {
  return [...(reasoningRule(modelId)?.efforts ?? [])];
}

export function allowsReasoningOmissionForModel(modelId: string): boolean {
  return reasoningRule(modelId)?.allowsOmission ?? true;
}

export interface ReasoningPolicy {
  /** What is recorded as the choice. */
  effectiveEffort: string | null;
  /** What the request carries; null leaves the effort out. */
  requestField: string | null;
}

export function resolveReasoningPolicy(modelId: string, requested: string | null): ReasoningPolicy {
  const supported = supportedReasoningEffortsForModel(modelId);
  const standard = !allowsReasoningOmissionForModel(modelId) && supported.includes("medium") ? "medium" : null;
  const effort = requested !== null && supported.includes(requested) ? requested : standard;
  return { effectiveEffort: effort, requestField: effort };
}

export function resolveVelmoraModelRequestProtocol(modelId: string, endpointTypes: readonly string[]): ProviderStyle {
  const fixed = FEATURED_PROTOCOL_OVERRIDES.get(modelId.trim().toLowerCase());
  if (fixed) return fixed;
  const served = endpointTypes.map((type) => type.trim().toLowerCase());
  return served.includes("anthropic") && !hasEndpoint(served, OPENAI_ENDPOINT_TYPES) ? "anthropic" : "openai";
}

export function selectableCatalogEntries(catalog: VelmoraCatalog): VelmoraCatalogEntry[] {
  return catalog.entries.filter(isSelectableVelmoraComposerModel);
}

/** What a newly connected account starts with. */
export function selectDefaultModel(catalog: VelmoraCatalog): ModelPreference {
  const selectable = selectableCatalogEntries(catalog);
  const entry = selectable.find(({ id }) => id === preferredDefaultModel) ?? selectable[0];
  if (!entry) throw new VelmoraModelCatalogError("Velmora model catalog contains no Composer model.");
  return { modelId: entry.id, reasoningEffort: entry.supportedReasoningEfforts.includes("medium") ? "medium" : null };
}
