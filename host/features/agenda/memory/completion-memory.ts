// Completing an item into memory takes three steps: complete it, write an article about it, link the two. The
// completion stays whatever happens to the others, and repeating it does what is left of them.
import { existsSync } from "node:fs";
import { AGENDA_TIMEZONE, type AgendaItem } from "../../../../shared/agenda/item.ts";
import type {
  AgendaCompletionResult,
  AgendaIndexState,
  AgendaMemoryRecovery,
  AgendaMutation,
  AgendaMutationResult,
} from "../../../../shared/agenda/mutations.ts";
import { writeFrontMatter } from "../../../core/front-matter.ts";
import type { KnowledgeBase } from "../../knowledge/knowledge-base.ts";
import type { AgendaStore } from "../store/agenda-store.ts";
import { commitRecovery, persistRecovery, readRecovery } from "./recovery-record.ts";

const DEFAULT_AGENDA_REINDEX_TIMEOUT_MS = 1000;

/**
 * What an earlier attempt achieved, or this one so far.
 */
type Progress = Pick<AgendaMemoryRecovery, "memoryCommitSha" | "memoryIndexState">;

export async function completeAndStoreMemory(
  store: AgendaStore,
  mutation: AgendaMutation,
  reindexTimeoutMs?: number,
): Promise<AgendaCompletionResult> {
  // `kind` comes after the spread and replaces whatever the caller's mutation had. If this throws,
  // no article is written and no recovery is recorded.
  const completion = await store.mutate({ ...mutation, kind: "complete" }, AGENDA_TIMEZONE, {
    completionMemoryMode: "store",
  });
  return storeMemory(store, completion, mutation.requestedAt, reindexTimeoutMs);
}

/** The steps after the completion. */
export async function storeMemory(
  store: AgendaStore,
  completion: AgendaMutationResult,
  requestedAt: string,
  reindexTimeoutMs?: number,
): Promise<AgendaCompletionResult> {
  const { vault } = store;
  const { id: itemId } = completion.item;
  const { articleId, content } = buildMemoryArticle(completion.item);
  // The stored item may have moved on since the completion that was handed in, and its link and
  // revision decide what is left to do.
  const current = (await store.getItem(itemId)) ?? completion.item;

  // While the article isn't written its id is withheld from the result, though the recovery still
  // names it.
  function resultOf(mutation: AgendaMutationResult, recovery: AgendaMemoryRecovery): AgendaCompletionResult {
    const { status, memoryCommitSha, memoryIndexState } = recovery;
    return {
      mutation,
      memoryArticleId: status === "memory_write_pending" ? null : articleId,
      memoryCommitSha,
      memoryIndexState,
      recovery,
    };
  }

  function recoveryOf(
    status: AgendaMemoryRecovery["status"],
    expectedRevision: string,
    progress: Progress,
  ): AgendaMemoryRecovery {
    const { memoryCommitSha, memoryIndexState } = progress;
    return {
      status,
      itemId,
      expectedRevision,
      memoryArticleId: articleId,
      memoryCommitSha,
      memoryIndexState,
      requestedAt,
      error: null,
    };
  }

  // Records which step is still open and returns the completion as a result instead of throwing.
  // The index state is set to pending whichever step failed.
  async function leavePending(status: AgendaMemoryRecovery["status"], memoryCommitSha: string | null, error: unknown) {
    const recovery = recoveryOf(status, completion.item.revision, { memoryCommitSha, memoryIndexState: "pending" });
    recovery.error = error instanceof Error ? error.message : String(error);
    await persistRecovery(vault, recovery);
    return resultOf(completion, recovery);
  }

  /** The link exists by now, so a record that can't be written fails nothing. */
  async function recordLink(link: AgendaMutationResult, recovery: AgendaMemoryRecovery, record = persistRecovery) {
    const isRecorded = await record(vault, recovery).then(
      () => true,
      () => false,
    );
    // If the record couldn't be saved, the link is still returned, with the index reported as
    // pending.
    return resultOf(link, isRecorded ? recovery : { ...recovery, memoryIndexState: "pending" });
  }

  // An earlier attempt got as far as the link, so the article is neither written nor indexed
  // again.
  if (current.memoryArticleId === articleId) {
    const stored = await readRecovery(vault, itemId);
    const link = await store.resumeMemoryLink(itemId, articleId);
    // Keeps the progress on record. Without a record the commit is unknown and the index is taken
    // as current.
    const recovery = recoveryOf(
      "linked",
      current.revision,
      stored ?? { memoryCommitSha: null, memoryIndexState: "current" },
    );
    // A record that already says `linked` just has to be committed. One that says `link_pending`,
    // or none at all, is written anew.
    return recordLink(link, recovery, stored?.status === "linked" ? commitRecovery : persistRecovery);
  }

  let memoryCommitSha: string | null = null;
  try {
    // An article that exists may come from an earlier attempt and is not overwritten. It is only
    // made sure to be committed, and `memoryCommitSha` stays null.
    if (existsSync(vault.knowledgeBase.pathForArticle(articleId))) await vault.ensureCommitted(articleId);
    else memoryCommitSha = await vault.write(articleId, content);
  } catch (error) {
    return leavePending("memory_write_pending", null, error);
  }
  // Runs once the article is in place and delays the link by no more than the timeout. A failed
  // refresh doesn't stop the link.
  const memoryIndexState = await boundedAgendaReindex(vault.knowledgeBase, reindexTimeoutMs);
  // The revision that was just read, since a repeated completion may find the item edited.
  return store.linkMemory(itemId, current.revision, articleId, requestedAt).then(
    (link) => recordLink(link, recoveryOf("linked", link.item.revision, { memoryCommitSha, memoryIndexState })),
    (error) => leavePending("link_pending", memoryCommitSha, error),
  );
}

function buildMemoryArticle({ id, title, body, completedAt, updatedAt }: AgendaItem): {
  articleId: string;
  content: string;
} {
  // The article's id depends on the item's id alone, so each attempt aims at the same file: item
  // `one` gives `30_Memory/agenda-one`.
  const data = { kind: "decision", title, agenda_item_id: id, created_at: completedAt ?? updatedAt };
  return { articleId: `30_Memory/agenda-${id}`, content: writeFrontMatter({ data, body: `# ${title}\n\n${body}\n` }) };
}

/** A refresh that takes longer goes on in the background. */
function boundedAgendaReindex(
  knowledgeBase: KnowledgeBase,
  timeoutMs = DEFAULT_AGENDA_REINDEX_TIMEOUT_MS,
): Promise<AgendaIndexState> {
  // Whichever calls `resolve` first decides, and later calls have no effect. With the default, a
  // refresh of 1500 ms yields "pending" after 1000 ms, and so does one that is rejected earlier.
  return new Promise((resolve) => {
    // `unref` lets the process exit without waiting for this timer.
    const timer = setTimeout(resolve, timeoutMs, "pending").unref();
    knowledgeBase
      .reindex()
      .then(
        () => resolve("current"),
        () => resolve("pending"),
      )
      .finally(() => clearTimeout(timer));
  });
}
