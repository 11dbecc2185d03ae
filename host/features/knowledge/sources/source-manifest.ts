import { join } from "node:path";
import { nowIso } from "../../../core/clock.ts";
import { queuedJsonFile } from "../../../core/storage/queued-json-file.ts";
import type { KnowledgeSourceRecord } from "./source-record.ts";

export interface SourceManifest {
  version: 1;
  /** Empty when it was never written. */
  updatedAt: string;
  sources: KnowledgeSourceRecord[];
}

/** Returns the new list, or null to leave the manifest alone. */
type SourcesChange = (
  sources: readonly KnowledgeSourceRecord[],
) => KnowledgeSourceRecord[] | null | Promise<KnowledgeSourceRecord[] | null>;

export const sourcesFolder = (vaultDir: string): string => join(vaultDir, ".sources");

const manifestFile = (vaultDir: string) =>
  queuedJsonFile<SourceManifest>(join(sourcesFolder(vaultDir), "manifest.json"), {
    empty: () => ({ version: 1, updatedAt: "", sources: [] }),
  });

export const readSourceManifest = (vaultDir: string): Promise<SourceManifest> => manifestFile(vaultDir).read();

/** The only way to write the manifest, so that no writer loses another's change. */
export function updateSourceManifest(vaultDir: string, change: SourcesChange): Promise<SourceManifest> {
  return manifestFile(vaultDir).update(async (manifest) => {
    const sources = await change(manifest.sources);
    return sources && { version: 1, updatedAt: nowIso(), sources };
  });
}
