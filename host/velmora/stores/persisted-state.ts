// What counts as a valid account state file. It is checked only as far as its readers rely on it, so that a file of
// another release still restores the account.
import type { VelmoraAccountSnapshot } from "../../../shared/account/account-records.ts";
import type { VelmoraCatalog } from "../../../shared/account/model-catalog.ts";
import { ModelPreference } from "../../../shared/account/model-preference.ts";
import { isRecord, isText } from "../../../shared/rules.ts";
import type { VelmoraAccountState } from "../account/account-records.ts";

/**
 * One invalid part refuses the whole state. The fingerprint and the selected models may be
 * missing, but if present they must be valid. The result is built anew from the known members, and
 * missing ones stay absent instead of becoming undefined.
 */
export function parsePersistedState(text: string): VelmoraAccountState | null {
  const state = parsedOrNull(text);
  if (!isRecord(state) || state.version !== 1 || containsSecretProperty(state)) return null;
  const { credentialFingerprint, account, catalog, defaults, selectedModelIds } = state;
  if (!isAccountSnapshot(account) || !isCatalog(catalog)) return null;
  if (credentialFingerprint !== undefined && !isFingerprint(credentialFingerprint)) return null;
  if (defaults !== null && !isPreference(defaults)) return null;
  if (selectedModelIds !== undefined && !isSelectedModelIds(selectedModelIds)) return null;
  return {
    version: 1,
    ...(credentialFingerprint !== undefined && { credentialFingerprint }),
    account,
    catalog,
    defaults,
    ...(selectedModelIds !== undefined && { selectedModelIds }),
  };
}

function parsedOrNull(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return null;
  }
}

/**
 * Of the last three members only the presence is checked, so an error of null passes. A modelCount
 * of 0 is valid.
 */
export function isAccountSnapshot(value: unknown): value is VelmoraAccountSnapshot {
  return (
    isRecord(value) &&
    value.provider === "velmora" &&
    value.displayName === "Velmora" &&
    value.authType === "api-key" &&
    isText(value.baseUrl) &&
    typeof value.modelCount === "number" &&
    value.modelCount >= 0 &&
    ["status", "catalogSource", "error"].every((name) => name in value)
  );
}

/**
 * An empty list of entries passes, but a single bad entry refuses the catalog and with it the
 * whole state.
 */
export function isCatalog(value: unknown): value is VelmoraCatalog {
  return (
    isRecord(value) &&
    isText(value.revision) &&
    (value.source === "remote" || value.source === "cache") &&
    isText(value.fetchedAt) &&
    Array.isArray(value.entries) &&
    value.entries.every(isCatalogEntry)
  );
}

/**
 * The two lists may hold anything. The last member may be missing or a boolean; null is refused,
 * since its typeof is "object".
 */
function isCatalogEntry(entry: unknown): boolean {
  return (
    isRecord(entry) &&
    isText(entry.id) &&
    isText(entry.displayName) &&
    Array.isArray(entry.endpointTypes) &&
    Array.isArray(entry.supportedReasoningEfforts) &&
    ["undefined", "boolean"].includes(typeof entry.allowsReasoningOmission)
  );
}

/**
 * Upper-case digits are refused: the text must be exactly 64 lower-case hexadecimal characters.
 */
const isFingerprint = (value: unknown): value is string => isText(value) && /^[0-9a-f]{64}$/.test(value);

const isPreference = (value: unknown): value is ModelPreference => ModelPreference.safeParse(value).success;

const isSelectedModelIds = (value: unknown): value is string[] => Array.isArray(value) && value.every(isText);

/**
 * Matches the end of a name already reduced to lower-case letters. "api_key" becomes "apikey" and
 * is caught, as is "accessToken", while "credentialFingerprint" and "maxTokens" pass because of
 * how they end.
 */
const secretName = /(?:api|access|private|secret)key$|(?:secret|password|token|credentials?|authorization)$/;

/** Whether a member anywhere in the value is named like one that holds a key or password. */
export function containsSecretProperty(value: unknown): boolean {
  // Names decide, not values, so a key under a harmless name isn't noticed. Array indexes reduce
  // to an empty name and match nothing, but the elements are searched. The value must not contain
  // itself, or the search would not end.
  if (typeof value !== "object" || value === null) return false;
  return Object.entries(value).some(
    ([name, member]) => secretName.test(name.toLowerCase().replace(/[^a-z]/g, "")) || containsSecretProperty(member),
  );
}
