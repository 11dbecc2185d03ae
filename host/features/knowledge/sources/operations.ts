/*
 * Answers the requests about imported documents: showing their list, importing files, clearing
 * records and noting which article a source went into. The source manifest is the shared state
 * behind them, and the first three answer with a snapshot built from its records. An import runs
 * inside the host's source work and leaves a mark on disk meanwhile, which a snapshot reports only
 * while no such work is running. Clearing changes the manifest first and deletes the files
 * afterwards.
 */
import type { KnowledgeWriteItem } from "../../../../shared/approvals/approval-payloads.ts";
import {
  isPromotable,
  type LlmWikiClearSourceRecordsRequest,
  type LlmWikiClearSourceRecordsResponse,
  type LlmWikiNormalizeSourcesRequest,
  type LlmWikiNormalizeSourcesResponse,
  type LlmWikiSourceNormalizerSnapshot,
} from "../../../../shared/knowledge/sources.ts";
import { isNonBlank } from "../../../../shared/rules.ts";
import { errorMessage } from "../../../../shared/text/error-message.ts";
import { nowIso } from "../../../core/clock.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { rememberClearedArticles } from "./cleared-articles.ts";
import { interruptedImportSize, markedWhileRunning } from "./interrupted-import.ts";
import { removeSourceNormalizerArtifacts } from "./normalized-file.ts";
import { readSourceManifest, updateSourceManifest } from "./source-manifest.ts";
import type { KnowledgeSourceRecord } from "./source-record.ts";
import { buildLlmWikiSourceNormalizerSnapshot } from "./source-snapshot.ts";

/** The trimmed, non-empty texts of a list that the page has sent. */
export function textsOf(list: unknown): string[] {
  // Anything but a list counts as empty, so a field that is absent from a request selects nothing.
  return Array.isArray(list) ? list.filter(isNonBlank).map((text) => text.trim()) : [];
}

export async function getLlmWikiSourceNormalizerSnapshot({
  knowledgeBaseVaultDir: vaultDir,
  sourceWork,
}: CorvantaBackendHost): Promise<LlmWikiSourceNormalizerSnapshot> {
  const { sources } = await readSourceManifest(vaultDir);
  // While work is running, the mark may belong to that very import, which would then be reported
  // as cut short.
  const interruptedImport = sourceWork.isRunning ? 0 : await interruptedImportSize(vaultDir);
  // Spreading 0 adds nothing, so the key is absent when there is no interrupted import.
  return {
    ...buildLlmWikiSourceNormalizerSnapshot(vaultDir, sources),
    ...(interruptedImport && { interruptedImport }),
  };
}

export async function normalizeLlmWikiSources(
  host: CorvantaBackendHost,
  { paths }: LlmWikiNormalizeSourcesRequest,
): Promise<LlmWikiNormalizeSourcesResponse> {
  // The inner control is the outer one with onProgress wrapped, so one progress report both writes
  // the mark and reaches the source work.
  const { manifest, records, remaining } = await host.sourceWork.run("importing", (control) =>
    markedWhileRunning(host.knowledgeBaseVaultDir, control, (marking) =>
      host.sourceNormalizer.normalizeSources(textsOf(paths), marking),
    ),
  );
  // The unchanged records count in both numbers: of three records with two unchanged, processed is
  // 3 and skipped is 2.
  return {
    ...buildLlmWikiSourceNormalizerSnapshot(host.knowledgeBaseVaultDir, manifest.sources),
    processed: records.length,
    skipped: records.filter(({ status }) => status === "unchanged").length,
    remaining,
  };
}

/** The articles of cleared sources stay in the vault. */
export async function clearLlmWikiSourceRecords(
  { knowledgeBaseVaultDir: vaultDir }: CorvantaBackendHost,
  request: LlmWikiClearSourceRecordsRequest,
): Promise<LlmWikiClearSourceRecordsResponse> {
  const ids = new Set(textsOf(request.sourceIds));
  const statuses = textsOf(request.statuses);
  // One matching condition is enough, and a request without ids, statuses or flags clears nothing.
  const isCleared = (record: KnowledgeSourceRecord) =>
    ids.has(record.sourceId) ||
    statuses.includes(record.status) ||
    (request.includeReady === true && isPromotable(record)) ||
    (request.includePromoted === true && Boolean(record.promotedArticleId));

  // Filled inside the change, so that the files deleted below belong to exactly the records taken
  // from the list as it stood then.
  let cleared: KnowledgeSourceRecord[] = [];
  const { sources } = await updateSourceManifest(vaultDir, async (present) => {
    cleared = present.filter(isCleared);
    // The origins are saved before the shorter list is returned, because the records that hold
    // them are gone afterwards.
    await rememberClearedArticles(vaultDir, cleared);
    return cleared.length > 0 ? present.filter((record) => !isCleared(record)) : null;
  });
  // The files go last, so that a failed change of the manifest leaves no record whose text has
  // been deleted.
  for (const record of cleared) await removeSourceNormalizerArtifacts(vaultDir, record);
  return { ...buildLlmWikiSourceNormalizerSnapshot(vaultDir, sources), cleared: cleared.length };
}

export async function markLlmWikiSourcesPromoted(
  host: CorvantaBackendHost,
  articles: readonly (Pick<KnowledgeWriteItem, "articleId" | "sourceIds"> & { isUntagged?: true })[],
): Promise<void> {
  // One article can have several sources. If two articles name the same source, the later one
  // wins.
  const articleBySource = new Map(
    articles.flatMap((article) => (article.sourceIds ?? []).map((id) => [id, article] as const)),
  );
  if (articleBySource.size === 0) return;
  const updatedAt = nowIso();
  const mark = async (record: KnowledgeSourceRecord): Promise<KnowledgeSourceRecord> => {
    const article = articleBySource.get(record.sourceId);
    if (!article) return record;
    const { articleId, isUntagged } = article;
    const { previousArticleId: previous } = record;
    // The previous article is deleted only if its id differs. A source promoted again to the same
    // id would otherwise lose the article that it has just been given.
    const previousArticleId = previous && previous !== articleId ? await retireArticle(host, previous) : null;
    // isUntagged is set even when it is undefined, which clears the flag of an earlier promotion.
    return { ...record, promotedArticleId: articleId, previousArticleId, updatedAt, isUntagged };
  };
  await updateSourceManifest(host.knowledgeBaseVaultDir, (sources) =>
    sources.some(({ sourceId }) => articleBySource.has(sourceId)) ? Promise.all(sources.map(mark)) : null,
  );
}

/** Returns the id if the article is still there, so that a later promotion tries again. */
async function retireArticle(host: CorvantaBackendHost, articleId: string): Promise<string | null> {
  // A failed deletion is logged and not thrown, so the new promotion is recorded all the same.
  try {
    await host.knowledgeBase.deleteArticle(articleId);
    return null;
  } catch (error) {
    console.warn(`[doz-ariz] 删除旧会议条目失败（不阻断）：${articleId}`, errorMessage(error));
    return articleId;
  }
}
