import { hasAssetExtension } from "../../../../../shared/video/asset-names.ts";

/** Returns the declared names. Throws ordinary errors, since the alias step uses it outside the contract too. */
export function validateAssetNames(names: readonly unknown[]): Set<string> {
  const declared = new Set<string>();
  for (const name of names) {
    if (typeof name !== "string" || !/^[a-z0-9][a-z0-9._-]{0,127}$/.test(name) || !hasAssetExtension(name)) {
      throw new Error("Video Corvanta asset name is invalid");
    }
    if (declared.has(name)) throw new Error("Video Corvanta asset name is duplicate");
    declared.add(name);
  }
  return declared;
}
