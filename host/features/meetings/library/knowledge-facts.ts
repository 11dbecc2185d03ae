import type { MeetingLibraryEntry } from "../../../../shared/meetings/records.ts";
import type { KnowledgeSourceRecord } from "../../knowledge/sources/source-record.ts";

/** Adds what the knowledge base knows of each meeting's summary. */
export function enrichLibraryEntries(
  entries: readonly MeetingLibraryEntry[],
  sources: readonly KnowledgeSourceRecord[],
): MeetingLibraryEntry[] {
  const summaries = new Map(
    sources.filter(({ kind }) => kind === "meeting").map((source) => [source.sourceId, source]),
  );
  return entries.map((entry) => {
    const source = summaries.get(entry.sourceId ?? "");
    if (!source) return entry;
    const { promotedArticleId, originalName } = source;
    const needsReimport = (Boolean(promotedArticleId) || entry.kbImported) && originalName !== entry.name;
    return { ...entry, summarized: true, promotedArticleId, needsReimport };
  });
}
