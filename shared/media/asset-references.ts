import { isRecord } from "../rules.ts";

/** True if a character, location or style at any depth of a drama's structure uses the asset revision. */
export function structureReferencesAsset(value: unknown, assetRevisionId: string): boolean {
  if (Array.isArray(value)) return value.some((element) => structureReferencesAsset(element, assetRevisionId));
  if (!isRecord(value)) return false;
  if (Array.isArray(value.referenceAssetIds) && value.referenceAssetIds.includes(assetRevisionId)) return true;
  return structureReferencesAsset(Object.values(value), assetRevisionId);
}
