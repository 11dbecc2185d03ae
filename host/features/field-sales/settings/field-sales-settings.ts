/*
 * Reads, changes and restores the field-sales settings, which live in two places: origins and
 * default origin in the workbench's document, the user's keys in the sealed `amapKeyFile`. On
 * start `restoreFieldSalesConfig` fills the host from the document, and `storedFieldSalesConfig`
 * gives back what the document is to hold. Keys that couldn't be sealed wait in
 * `host.unsealedAmapKeys`, and while they do, they take precedence over the file.
 */
import {
  type EffectiveFieldSalesConfig,
  type FieldSalesConfig,
  FieldSalesConfigSave,
  FieldSalesOrigin,
} from "../../../../shared/field-sales/records.ts";
import { isRecord, isText } from "../../../../shared/rules.ts";
import type { StoredRecords } from "../../../core/storage/stored-records.ts";
import type { CorvantaBackendHost as Host } from "../../../corvanta-backend-host.ts";
import { hasKey, noKeys } from "./amap-key-file.ts";
import { type AmapKeys, resolveEffectiveAmapKeys } from "./map-keys.ts";

/** What the workbench's document holds of the settings. */
export type FieldSalesPlaces = Pick<FieldSalesConfig, "origins" | "defaultOriginId">;

/** The settings with the keys that count now: the user's own, or those of the installation. */
export async function getFieldSalesConfig(host: Host): Promise<EffectiveFieldSalesConfig> {
  const keys = resolveEffectiveAmapKeys(userKeys(host), await host.readOfficialAmapKeys());
  return { ...host.fieldSalesPlaces, ...keys };
}

/** Returns the stored settings. */
export async function saveFieldSalesConfig(host: Host, request: FieldSalesConfigSave): Promise<FieldSalesConfig> {
  // Built from the user's own keys and not the effective ones, or the installation's keys would be
  // stored as the user's.
  const current = { ...host.fieldSalesPlaces, ...userKeys(host) };
  const saved = applyFieldSalesConfigSave(current, FieldSalesConfigSave.parse(request));
  const { origins, defaultOriginId, ...keys } = saved;
  // Unchanged keys aren't written, so other settings can be saved where secure storage is missing.
  const isOtherKey = keys.amapJsApiKey !== current.amapJsApiKey || keys.amapSecurityCode !== current.amapSecurityCode;
  if (isOtherKey) {
    // Comes first because it may throw; the unsealed keys and the places are then still as they
    // were.
    host.amapKeyFile.write(keys);
    host.unsealedAmapKeys = noKeys;
  }
  host.fieldSalesPlaces = { origins, defaultOriginId };
  await host.saved();
  return saved;
}

/**
 * A field left out keeps its current value. For `defaultOriginId`, `null` is a value of its own
 * and clears it, hence the test for `undefined` instead of `??`.
 */
export function applyFieldSalesConfigSave(current: FieldSalesConfig, request: FieldSalesConfigSave): FieldSalesConfig {
  return {
    amapJsApiKey: (request.amapJsApiKey ?? current.amapJsApiKey).trim(),
    amapSecurityCode: (request.amapSecurityCode ?? current.amapSecurityCode).trim(),
    origins: request.origins ?? current.origins,
    defaultOriginId: request.defaultOriginId === undefined ? current.defaultOriginId : request.defaultOriginId,
  };
}

/** Older releases kept the keys in the document, in the clear. */
export function restoreFieldSalesConfig(host: Host, { document }: StoredRecords): void {
  const stored = isRecord(document.fieldSalesConfig) ? document.fieldSalesConfig : {};
  // Each field is checked by itself: one invalid origin empties the list of origins but leaves the
  // default origin.
  host.fieldSalesPlaces = {
    origins: FieldSalesOrigin.array().safeParse(stored.origins).data ?? [],
    defaultOriginId: isText(stored.defaultOriginId) ? stored.defaultOriginId : null,
  };
  const keys = { amapJsApiKey: trimmed(stored.amapJsApiKey), amapSecurityCode: trimmed(stored.amapSecurityCode) };
  // A key file that exists wins over keys in the document.
  if (!hasKey(keys) || host.amapKeyFile.exists()) return;
  try {
    host.amapKeyFile.write(keys);
  } catch (error) {
    // They stay where they are until they can be sealed, or the user would have to find them again.
    host.unsealedAmapKeys = keys;
    host.options.writeDebugLog?.(`The map's keys could not be moved to secure storage: ${error}`);
  }
}

export function storedFieldSalesConfig({ fieldSalesPlaces, unsealedAmapKeys }: Host): object {
  // Spreading `false` adds nothing, so the keys appear in the document only while they are
  // unsealed.
  return { ...fieldSalesPlaces, ...(hasKey(unsealedAmapKeys) && unsealedAmapKeys) };
}

function userKeys({ unsealedAmapKeys, amapKeyFile }: Host): AmapKeys {
  return hasKey(unsealedAmapKeys) ? unsealedAmapKeys : amapKeyFile.read();
}

const trimmed = (value: unknown): string => (isText(value) ? value.trim() : "");
