/*
 * Works out which reasoning efforts a model offers, how they are labelled and which one a newly
 * chosen model starts with.
 */
import type { VelmoraCatalogEntry } from "../../../shared/account/model-catalog.ts";
import { t } from "./texts.ts";

/** Stands in markup for the effort null, the model's standard behaviour. */
export const standardEffort = "standard";

/**
 * An effort without a text of its own is shown by its raw name.
 */
export function reasoningLabelForEffort(effort: string | null): string {
  const known = (["standard", "low", "medium", "high"] as const).find((name) => name === (effort ?? standardEffort));
  return known ? t(`effort.${known}`) : String(effort);
}

function offeredEfforts({
  supportedReasoningEfforts,
  allowsReasoningOmission,
}: VelmoraCatalogEntry): (string | null)[] {
  // Even a model that demands an effort gets null if it lists none, so the choices are never
  // empty.
  const needsEffort = allowsReasoningOmission === false && supportedReasoningEfforts.length > 0;
  return needsEffort ? supportedReasoningEfforts : [null, ...supportedReasoningEfforts];
}

export function reasoningChoicesForModel(entry: VelmoraCatalogEntry): { value: string | null; label: string }[] {
  return offeredEfforts(entry).map((value) => ({ value, label: reasoningLabelForEffort(value) }));
}

/** Keeps the effort chosen before where the model offers it. */
export function preferredReasoningEffort(entry: VelmoraCatalogEntry, current: string | null): string | null {
  const offered = offeredEfforts(entry);
  // Null counts as a choice here and is kept where it is offered.
  if (offered.includes(current)) return current;
  return offered.includes("medium") ? "medium" : (offered[0] ?? null);
}
