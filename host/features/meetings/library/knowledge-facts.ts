import { existsSync } from "node:fs";
import type { MeetingLibraryEntry } from "../../../../shared/meetings/records.ts";
import type { KnowledgeSourceRecord } from "../../knowledge/sources/source-record.ts";
import { pathForArticle } from "../../knowledge/vault/article-id.ts";

/** Adds what the knowledge base knows of each meeting's summary. */
export function enrichLibraryEntries(
  vaultDir: string,
  entries: readonly MeetingLibraryEntry[],
  sources: readonly KnowledgeSourceRecord[],
): MeetingLibraryEntry[] {
  const summaries = new Map(
    sources.filter(({ kind }) => kind === "meeting").map((source) => [source.sourceId, source]),
  );
  return entries.map((entry) => {
    const source = summaries.get(entry.sourceId ?? "");
    if (!source) return entry;
    const { promotedArticleId, previousArticleId: previous, originalName } = source;
    // Until the new summary is filed, the article of the one before it goes on answering.
    const isOutdated = !promotedArticleId && Boolean(previous) && existsSync(pathForArticle(vaultDir, previous!));
    const kbImported = entry.kbImported || isOutdated;
    const needsReimport = isOutdated || ((Boolean(promotedArticleId) || kbImported) && originalName !== entry.name);
    return { ...entry, summarized: true, promotedArticleId, kbImported, needsReimport };
  });
}
