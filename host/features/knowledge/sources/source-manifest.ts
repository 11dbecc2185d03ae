/*
 * Keeps the list of imported documents in one JSON file below the vault. Reads and changes go
 * through a queued file, which can be rebuilt from the converted texts and articles when it is
 * damaged. Before a caller or a change sees the records, they are compared with the articles on
 * disk. That correction is stored only when a change returns a list that contains it.
 */
import { existsSync } from "node:fs";
import { join } from "node:path";
import { isRecord } from "../../../../shared/rules.ts";
import { nowIso } from "../../../core/clock.ts";
import { queuedJsonFile } from "../../../core/storage/queued-json-file.ts";
import { mapInSlices } from "../../../core/time-slices.ts";
import { pathForArticle } from "../vault/article-id.ts";
import { rebuildSourceRecords } from "./rebuild-manifest.ts";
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
    parse: (stored) => {
      // Only the outer shape is checked. The records within are taken as they stand, so the cast
      // below proves nothing about their fields.
      if (!isRecord(stored) || !Array.isArray(stored.sources)) throw new Error("The list of documents is damaged");
      return stored as unknown as SourceManifest;
    },
    recovery: {
      holds: { "zh-CN": "知识库的文档列表", "en-US": "The knowledge base's list of documents" },
      rebuild: () => ({ version: 1, updatedAt: nowIso(), sources: rebuildSourceRecords(vaultDir) }),
    },
  });

export async function readSourceManifest(vaultDir: string): Promise<SourceManifest> {
  return withoutLostArticles(vaultDir, await manifestFile(vaultDir).read());
}

/** The only way to write the manifest, so that no writer loses another's change. */
export async function updateSourceManifest(vaultDir: string, change: SourcesChange): Promise<SourceManifest> {
  const updated = await manifestFile(vaultDir).update(async (manifest) => {
    // The change gets the list as it stands when its turn comes, so it must build its result from
    // that and not from a list read earlier.
    const sources = await change((await withoutLostArticles(vaultDir, manifest)).sources);
    // Null passes through and writes nothing. An empty list is truthy, so clearing the last record
    // is still written.
    return sources && { version: 1, updatedAt: nowIso(), sources };
  });
  // Compared again, since the change may have returned null and left the stored records
  // uncorrected.
  return withoutLostArticles(vaultDir, updated);
}

/** The user can delete an article at any time. Its source is then promotable again. */
async function withoutLostArticles(vaultDir: string, manifest: SourceManifest): Promise<SourceManifest> {
  const sources = await mapInSlices(manifest.sources, (record) => {
    const { promotedArticleId } = record;
    if (!promotedArticleId || existsSync(pathForArticle(vaultDir, promotedArticleId))) return record;
    // The lost id moves to ownArticleId, so the record still knows which article it had:
    // "70_Sources/a" leaves promotedArticleId null and stands there instead.
    return { ...record, promotedArticleId: null, ownArticleId: promotedArticleId };
  });
  return { ...manifest, sources };
}
