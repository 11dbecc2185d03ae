/*
 * Reduces any value to complete developer settings, so that missing or malformed input yields the
 * defaults.
 */
import { isRecord } from "../../../shared/rules.ts";
import type { DeveloperSettings } from "../../../shared/session/workbench-records.ts";

const DEVELOPER_FEATURES = ["providerSettings"] as const;

export const createDefaultDeveloperSettings = (): DeveloperSettings => normalizeDeveloperSettings(undefined);

/** Keeps the known features; whatever is not there is off. */
export function normalizeDeveloperSettings(value: unknown): DeveloperSettings {
  const given = isRecord(value) ? value : {};
  // A list that is no record counts as empty: { enabled: true, allowList: 5 } stays enabled, with
  // providerSettings off.
  const allowed = isRecord(given.allowList) ? given.allowList : {};
  return {
    enabled: Boolean(given.enabled),
    allowList: Object.fromEntries(DEVELOPER_FEATURES.map((feature) => [feature, Boolean(allowed[feature])])),
  };
}
