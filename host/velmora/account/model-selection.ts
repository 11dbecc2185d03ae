// Which of the account's models the composer offers.
import type { VelmoraCatalog, VelmoraCatalogEntry } from "../../../shared/account/model-catalog.ts";
import type { ModelPreference } from "../../../shared/account/model-preference.ts";
import { selectableCatalogEntries, selectDefaultModel } from "../catalog/model-policy.ts";
import type { VelmoraAccountState } from "./account-records.ts";

export const MAX_MODEL_SELECTION = 8;

/** A new selection offers these next to the default, so that each large family has a model in it. */
export const DEFAULT_MODEL_HINTS: readonly string[] = ["gpt61sol", "claudesonnet45", "gemini37flash"];

/** An id or display name without what people write differently: "GPT-6.1 Sol" and "gpt-6.1-sol" have the same key. */
export function modelKey(name: string): string {
  return name.toLowerCase().replace(/[^\p{L}\p{N}]/gu, "");
}

export function selectInitialModelIds(catalog: VelmoraCatalog, defaultModelId: string): string[] {
  const selectable = selectableCatalogEntries(catalog);
  const matches = (entry: VelmoraCatalogEntry, hint: string) =>
    modelKey(entry.id) === hint || modelKey(entry.displayName) === hint;
  const ordered = [
    ...selectable.filter(({ id }) => id === defaultModelId),
    ...DEFAULT_MODEL_HINTS.flatMap((hint) => selectable.find((entry) => matches(entry, hint)) ?? []),
    ...selectable,
  ];
  return [...new Set(ordered.map(({ id }) => id))].slice(0, MAX_MODEL_SELECTION);
}

/** What is left of an earlier selection in another catalogue; one that lost the default is made anew. */
export function reconcileSelectedModelIds(
  previous: readonly string[] | undefined,
  catalog: VelmoraCatalog,
  defaultModelId: string,
): string[] {
  const selectable = selectableIds(catalog);
  const kept = [...new Set(previous)].filter((id) => selectable.has(id));
  return kept.includes(defaultModelId)
    ? kept.slice(0, MAX_MODEL_SELECTION)
    : selectInitialModelIds(catalog, defaultModelId);
}

export type StoredModels = Pick<VelmoraAccountState, "catalog" | "defaults" | "selectedModelIds">;

export interface ChosenModels {
  /** Null when the catalogue has no model for the composer. */
  defaults: ModelPreference | null;
  selectedModelIds: string[];
}

/** Default and selection for a new catalogue. The earlier default stays only where `keepDefault` allows it. */
export function chooseModels(
  catalog: VelmoraCatalog,
  earlier: StoredModels | null,
  keepDefault: boolean,
): ChosenModels {
  const kept = keepDefault && isPreferenceAvailable(earlier?.defaults, catalog, earlier?.selectedModelIds);
  const first = () => (selectableCatalogEntries(catalog).length > 0 ? selectDefaultModel(catalog) : null);
  const defaults = (kept && earlier?.defaults) || first();
  const selectedModelIds = defaults
    ? reconcileSelectedModelIds(earlier?.selectedModelIds, catalog, defaults.modelId)
    : [];
  return { defaults, selectedModelIds };
}

/** What the composer offers of a stored account, whose selection can be missing or empty. */
export function offeredModelIds({ catalog, defaults, selectedModelIds = [] }: StoredModels): string[] {
  if (!defaults) return [];
  return selectedModelIds.length > 0 ? selectedModelIds : selectInitialModelIds(catalog, defaults.modelId);
}

/** The selection that a user asked for, or an error that tells what is wrong with it. */
export function normalizeRequestedModelIds(
  requested: unknown,
  catalog: VelmoraCatalog,
  defaultModelId: string,
): string[] {
  if (!Array.isArray(requested) || requested.length === 0) {
    throw new Error("At least one Velmora model must be selected.");
  }
  const ids = [...new Set(requested.map((id) => String(id).trim().toLowerCase()))];
  if (ids.length > MAX_MODEL_SELECTION) {
    throw new Error(`At most ${MAX_MODEL_SELECTION} Velmora models can be selected.`);
  }
  const selectable = selectableIds(catalog);
  if (!ids.every((id) => selectable.has(id))) throw new Error("The requested Velmora model is not available.");
  if (!ids.includes(defaultModelId)) throw new Error("The default Velmora model must remain selected.");
  return ids;
}

/** Whether the catalogue, and the selection when one is given, still offer a model with this effort. */
export function isPreferenceAvailable(
  preference: ModelPreference | null | undefined,
  catalog: VelmoraCatalog,
  selection?: readonly string[],
): boolean {
  const entry = selectableCatalogEntries(catalog).find(({ id }) => id === preference?.modelId);
  if (!preference || !entry || selection?.includes(entry.id) === false) return false;
  return preference.reasoningEffort === null
    ? entry.allowsReasoningOmission !== false
    : entry.supportedReasoningEfforts.includes(preference.reasoningEffort);
}

function selectableIds(catalog: VelmoraCatalog): Set<string> {
  return new Set(selectableCatalogEntries(catalog).map(({ id }) => id));
}
