/*
 * Shortens model names for the composer and joins them with the effort.
 */
import type { ModelFamily, VelmoraCatalog } from "../../../shared/account/model-catalog.ts";
import type { ModelPreference } from "../../../shared/account/model-preference.ts";
import { reasoningLabelForEffort } from "./reasoning.ts";

const namePrefixes: Record<ModelFamily, string> = { gpt: "GPT-", claude: "Claude ", gemini: "Gemini ", other: "" };

export function compactDisplayName(displayName: string, family: ModelFamily): string {
  const prefix = namePrefixes[family];
  // The prefix must match exactly, including its last character: `Claude Sonnet` becomes `Sonnet`,
  // while `Claude-Sonnet` stays whole.
  return displayName.startsWith(prefix) ? displayName.slice(prefix.length) : displayName;
}

/** A model that has left the catalog goes by its id. */
export function compactModelLabel(modelId: string, catalog: VelmoraCatalog | null): string {
  const entry = catalog?.entries.find(({ id }) => id === modelId);
  return entry ? compactDisplayName(entry.displayName, entry.family) : modelId;
}

/**
 * For `GPT-5.6 Sol` of the family `gpt`, the effort `high` gives `5.6 Sol High` in English, and
 * null gives `5.6 Sol Standard`.
 */
export function formatModelPreference(preference: ModelPreference, catalog: VelmoraCatalog | null): string {
  return `${compactModelLabel(preference.modelId, catalog)} ${reasoningLabelForEffort(preference.reasoningEffort)}`;
}
