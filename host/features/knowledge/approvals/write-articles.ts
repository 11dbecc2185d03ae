/*
 * Carries out an approved write of one or more articles in batches and reports which were written,
 * which had changed and which were not reached. Authority is checked again before each article,
 * since rules can change after the approval or during a long run. Articles that were written are
 * recorded with their sources even when their batch breaks off. Two further functions serve
 * promotions: one finds that another approval has already done the work, the other completes the
 * records after a kill.
 */
import type { KnowledgeBaseWriteApproval, KnowledgeWriteItem } from "../../../../shared/approvals/approval-payloads.ts";
import type { ApprovalRequest } from "../../../../shared/approvals/approval-request.ts";
import type { ArticleList, KnowledgeWriteReport } from "../../../../shared/knowledge/write-report.ts";
import { articleListOf } from "../../../../shared/knowledge/write-report.ts";
import type { Session } from "../../../../shared/session/session.ts";
import { errorMessage } from "../../../../shared/text/error-message.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { routineTaskContext } from "../../../permissions/staging/routine-context.ts";
import { routineTaskFullAccess, routineTaskPolicy } from "../../../permissions/staging/routine-tasks.ts";
import { markLlmWikiSourcesPromoted } from "../sources/operations.ts";
import { readSourceManifest } from "../sources/source-manifest.ts";
import type { WorkControl } from "../sources/source-work.ts";
import { writeItemsOf } from "./write-approval.ts";

/** Each batch costs one round of git and one write of the manifest, which take far longer than its articles. */
const BATCH_SIZE = 50;

/** `approval` holds the write as it was proposed again. Ends at a stop, or at the first article that fails. */
export async function writeArticles(
  host: CorvantaBackendHost,
  session: Session,
  approval: ApprovalRequest & { knowledgeBase: KnowledgeBaseWriteApproval },
  control?: WorkControl,
): Promise<KnowledgeWriteReport> {
  const write = approval.knowledgeBase;
  const items = writeItemsOf(write);
  // Items are taken in order and each finished one goes into exactly one of these two lists. The
  // report relies on it: with 70 written and 3 changed, the unwritten ones start at index 73. An
  // item that throws is in neither list and so counts as unwritten.
  const written: KnowledgeWriteItem[] = [];
  const changed: KnowledgeWriteItem[] = [];
  const report = (outcome: KnowledgeWriteReport["outcome"]): KnowledgeWriteReport => ({
    outcome,
    untagged: written.filter(({ preview }) => preview?.isUntagged).length || undefined,
    written: articleListOf(written),
    changed: articleListOf(changed),
    unwritten: articleListOf(items.slice(written.length + changed.length)),
  });

  async function writeBatch(batch: readonly KnowledgeWriteItem[]): Promise<void> {
    // Marks where this batch's own articles begin, so that earlier batches are not marked again.
    const before = written.length;
    try {
      await host.knowledgeBase.confirmWrites(async (confirmUnlessChanged) => {
        for (const item of batch) {
          // A stop takes effect between two articles. It throws the signal's own reason, by which
          // the outer catch knows it.
          control?.signal.throwIfAborted();
          // The check gets the approval as if it were for this item alone, with the item's fields
          // laid over the shared ones and `batch` cleared.
          requireWriteAuthority(host, session, { ...approval, knowledgeBase: { ...write, ...item, batch: undefined } });
          // False means that the article changed since it was proposed; it is skipped and the
          // batch goes on.
          ((await confirmUnlessChanged(item.proposalId)) ? written : changed).push(item);
          control?.onProgress(written.length + changed.length, items.length);
        }
      });
    } finally {
      // This also runs after a stop or a failure, so the sources of articles already written are
      // still marked.
      const articles = written.slice(before).map((item) => ({ ...item, isUntagged: item.preview?.isUntagged }));
      await markLlmWikiSourcesPromoted(host, articles);
    }
  }

  try {
    // 120 items run as 0 to 49, 50 to 99 and 100 to 119.
    for (let start = 0; start < items.length; start += BATCH_SIZE)
      await writeBatch(items.slice(start, start + BATCH_SIZE));
    return report("written");
  } catch (error) {
    // Comparing with the reason keeps a real error that coincides with a stop from being reported
    // as a stop.
    const isStopped = control?.signal.aborted && error === control.signal.reason;
    return isStopped ? report("stopped") : { ...report("failed"), reason: errorMessage(error) };
  }
}

/** The articles of a promotion that another approval of the same documents has written whole; otherwise null. */
export async function listWrittenMeanwhile(
  { knowledgeBaseVaultDir: vaultDir }: CorvantaBackendHost,
  approved: KnowledgeBaseWriteApproval,
): Promise<ArticleList | null> {
  if (!approved.sourcePromotion) return null;
  const { sources } = await readSourceManifest(vaultDir);
  const written = writeItemsOf(approved).map(({ sourceIds = [], preview }) => {
    const source = sources.find(({ sourceId }) => sourceIds.includes(sourceId));
    const articleId = source?.promotedArticleId;
    // An article promoted without tags doesn't stand in for one that would now be written with
    // them; it does if this one is untagged too.
    return articleId && (!source.isUntagged || preview?.isUntagged) ? { articleId } : null;
  });
  // All or nothing: if one of three items is not yet promoted, the result is null.
  return written.every((article) => article !== null) ? articleListOf(written) : null;
}

/** What a promotion had written before it was killed, which neither its sources nor the vault's history know of yet. */
export async function takeInterruptedWrite(
  host: CorvantaBackendHost,
  articles: Parameters<typeof markLlmWikiSourcesPromoted>[1],
): Promise<void> {
  // Nothing was interrupted, so neither the manifest nor git is touched.
  if (articles.length === 0) return;
  await markLlmWikiSourcesPromoted(host, articles);
  const ids = articles.map(({ articleId }) => articleId);
  await host.knowledgeBase.commitArticles(ids, `write ${ids.length} articles`);
}

function requireWriteAuthority(host: CorvantaBackendHost, session: Session, approval: ApprovalRequest): void {
  const policy = routineTaskPolicy(host, session, approval);
  if (policy === "deny") throw new Error("Library file access denied by Security Center.");
  // True when this write runs inside the routine task of the same approval. Otherwise a policy
  // short of "deny" is enough; here it has to be "allow", together with full access for the
  // session.
  const isUnasked = routineTaskContext.getStore()?.approval.id === approval.id;
  if (isUnasked && (policy !== "allow" || !routineTaskFullAccess(host, session.id))) {
    throw new Error("Library file authority changed before write.");
  }
}
