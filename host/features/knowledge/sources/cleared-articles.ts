// Clearing a record leaves its article in the vault. This file remembers where each such article came from.
import { join } from "node:path";
import { queuedJsonFile } from "../../../core/storage/queued-json-file.ts";
import { sourcesFolder } from "./source-manifest.ts";
import { articleIdOfSource, type KnowledgeSourceRecord } from "./source-record.ts";

/** The source's `originalPath`, by article id. */
export type ClearedArticles = Record<string, string>;

const clearedFile = (vaultDir: string) =>
  queuedJsonFile<ClearedArticles>(join(sourcesFolder(vaultDir), "cleared.json"), {
    empty: () => ({}),
    recovery: { holds: { "zh-CN": "已清除文档的来源记录", "en-US": "Where cleared documents came from" } },
  });

export const readClearedArticles = (vaultDir: string): Promise<ClearedArticles> => clearedFile(vaultDir).read();

export async function rememberClearedArticles(
  vaultDir: string,
  cleared: readonly KnowledgeSourceRecord[],
): Promise<void> {
  const origins = cleared.flatMap((record) => {
    const articleId = articleIdOfSource(record);
    return articleId ? [[articleId, record.originalPath] as const] : [];
  });
  if (origins.length > 0) await clearedFile(vaultDir).update((known) => ({ ...known, ...Object.fromEntries(origins) }));
}
