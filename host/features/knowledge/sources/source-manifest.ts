import { join } from "node:path";
import { createSerialQueue, type SerialQueue } from "../../../../shared/serial-queue.ts";
import { nowIso } from "../../../core/clock.ts";
import { writeFileAtomic } from "../../../core/storage/atomic-file.ts";
import { readTextIfPresent } from "../vault/vault-files.ts";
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

const queueByVault = new Map<string, SerialQueue>();

export const sourcesFolder = (vaultDir: string): string => join(vaultDir, ".sources");

const sourceManifestPath = (vaultDir: string) => join(sourcesFolder(vaultDir), "manifest.json");

export async function readSourceManifest(vaultDir: string): Promise<SourceManifest> {
  const text = await readTextIfPresent(sourceManifestPath(vaultDir));
  return text === null ? { version: 1, updatedAt: "", sources: [] } : JSON.parse(text);
}

/** The only way to write the manifest, so that no writer loses another's change. */
export function updateSourceManifest(vaultDir: string, change: SourcesChange): Promise<SourceManifest> {
  const inTurn = queueByVault.get(vaultDir) ?? createSerialQueue();
  queueByVault.set(vaultDir, inTurn);
  return inTurn(async () => {
    const manifest = await readSourceManifest(vaultDir);
    const sources = await change(manifest.sources);
    if (!sources) return manifest;
    const changed: SourceManifest = { version: 1, updatedAt: nowIso(), sources };
    await writeFileAtomic(sourceManifestPath(vaultDir), `${JSON.stringify(changed, null, 2)}\n`);
    return changed;
  });
}
