import type { AgendaItem } from "../../../../shared/agenda/item.ts";
import type { AgendaMutationResult } from "../../../../shared/agenda/mutations.ts";
import { KeyedLocks } from "../../../core/keyed-locks.ts";
import { isStorageFailure, warnUnwritten } from "../../../core/storage/storage-failure.ts";
import { hashValue } from "../digests.ts";
import { agendaArticleId } from "../items/item-id.ts";
import { normalizeAgendaItemDerivedMetadata, serializeAgendaMarkdown } from "../items/write-item.ts";
import type { AgendaVault } from "./agenda-vault.ts";
import type { ItemIndex } from "./item-index.ts";
import { type AgendaOperationEntry, type AgendaOperationLog, articlesOfEntry } from "./operation-log.ts";
import {
  type AgendaMutationReceipt,
  loadMutationReceipt,
  persistMutationReceipt,
  receiptArticleId,
  receiptConflict,
} from "./receipts.ts";

type LoggedFacts = Pick<AgendaOperationEntry, "kind" | "actor"> &
  Partial<Pick<AgendaOperationEntry, "result" | "errorCode" | "occurredAt">>;

export interface ItemWrite {
  mutationId: string;
  /** The request. Another one under the same mutation id is refused. */
  payload: unknown;
  /** Says whether a receipt of another payload is this request's after all, or may be written over. */
  judgeReceipt?(receipt: AgendaMutationReceipt): "adopt" | "replace" | "refuse";
  /** Null for a new item. */
  itemId: string | null;
  /** Runs under the item's lock, and throws to refuse the write. */
  plan(current: AgendaItem | null): Promise<{ item: AgendaItem; logged: LoggedFacts }>;
}

export interface ItemWriterOptions {
  vault: AgendaVault;
  index: ItemIndex;
  log: AgendaOperationLog;
  /** Checks an item again before its interrupted write is made. */
  checkResumed(item: AgendaItem): Promise<void>;
}

/**
 * Writes an item exactly once for each mutation id: the prepared receipt, the item, the log entry, the finished receipt,
 * then one commit of them all. Wherever that is cut off, the same request goes on from there.
 */
export class ItemWriter {
  readonly #options: ItemWriterOptions;
  /** A mutation's lock is always taken before its item's. */
  readonly #locks = new KeyedLocks();

  constructor(options: ItemWriterOptions) {
    this.#options = options;
  }

  write(write: ItemWrite): Promise<AgendaMutationResult> {
    const { vault } = this.#options;
    const { mutationId, itemId } = write;
    const payloadHash = hashValue(write.payload);
    return this.#locks.withLock(`mutation:${mutationId}`, async () => {
      const receipt = await loadMutationReceipt(vault, mutationId);
      if (receipt?.payloadHash === payloadHash) return this.#carryOn(receipt);
      const verdict = receipt && (write.judgeReceipt?.(receipt) ?? "refuse");
      if (verdict === "refuse") throw receiptConflict(mutationId);
      if (receipt && verdict === "adopt") {
        const adopted = { ...receipt, payloadHash };
        await persistMutationReceipt(vault, adopted);
        return this.#carryOn(adopted);
      }
      return this.#locks.withLock(`item:${itemId ?? mutationId}`, () => this.#begin(write, payloadHash));
    });
  }

  /** Returns the result under the id, whatever its payload was, and finishes its write first if that was cut off. */
  finish(mutationId: string): Promise<AgendaMutationResult | null> {
    return this.#locks.withLock(`mutation:${mutationId}`, async () => {
      const receipt = await loadMutationReceipt(this.#options.vault, mutationId);
      return receipt && this.#carryOn(receipt);
    });
  }

  async #begin({ mutationId, itemId, plan }: ItemWrite, payloadHash: string): Promise<AgendaMutationResult> {
    const current = itemId === null ? null : await this.#options.index.read(itemId);
    const planned = await plan(current?.item ?? null);
    const item = normalizeAgendaItemDerivedMetadata(planned.item);
    const preserved = current?.preserved ?? {};
    // Before the receipt, so that an item which the format refuses leaves nothing behind.
    const text = serializeAgendaMarkdown(item, preserved);
    const fromRevision = current?.item.revision ?? null;
    const { kind, actor, result = "success", errorCode = null, occurredAt = item.updatedAt } = planned.logged;
    const operation: AgendaOperationEntry = {
      ...{ operationId: mutationId, itemId: item.id, mutationId, kind, actor, source: item.source },
      ...{ fromRevision, toRevision: item.revision, result, errorCode, occurredAt },
    };
    const receipt = {
      mutationId,
      payloadHash,
      prepared: { item, preserved, fromRevision, articleId: agendaArticleId(item), operation },
    };
    return this.#commit(receipt, async () => {
      await persistMutationReceipt(this.#options.vault, receipt);
      await this.#persistItem(item, text);
      return this.#finalize(receipt, item);
    });
  }

  #carryOn(receipt: AgendaMutationReceipt): Promise<AgendaMutationResult> {
    const { mutationId, prepared, result } = receipt;
    // The commit may be all that is missing.
    if (result) return this.#commit(receipt, async () => result);
    return this.#locks.withLock(`item:${prepared.item.id}`, async () => {
      await this.#options.checkResumed(prepared.item);
      const current = await this.#options.index.read(prepared.item.id);
      const revision = current?.item.revision ?? null;
      if (current && revision === prepared.item.revision)
        return this.#commit(receipt, () => this.#finalize(receipt, current.item));
      if (revision !== prepared.fromRevision) throw receiptConflict(mutationId);
      return this.#commit(receipt, async () => {
        await this.#persistItem(prepared.item, serializeAgendaMarkdown(prepared.item, prepared.preserved));
        return this.#finalize(receipt, prepared.item);
      });
    });
  }

  #persistItem(item: AgendaItem, text: string): Promise<void> {
    const { vault, index } = this.#options;
    const articleId = agendaArticleId(item);
    // The file may hold edits by hand that no commit has.
    return index.whileWriting(vault.knowledgeBase.pathForArticle(articleId), () =>
      vault.write(articleId, text, { backUp: true }),
    );
  }

  async #finalize(receipt: AgendaMutationReceipt, item: AgendaItem): Promise<AgendaMutationResult> {
    const { mutationId, prepared } = receipt;
    // Items are never part of the search index, so it stays current.
    const result: AgendaMutationResult = {
      mutationId,
      item,
      commitSha: null,
      indexState: "current",
      syncState: item.syncState,
    };
    try {
      await this.#options.log.append(prepared.operation);
      await persistMutationReceipt(this.#options.vault, { ...receipt, result });
    } catch (error) {
      // The item is written. Refused for a full disk, it would be made again under another mutation id.
      if (!isStorageFailure(error)) throw error;
      warnUnwritten("A change of the agenda could not be logged.", error);
    }
    return result;
  }

  async #commit(
    { mutationId, prepared }: AgendaMutationReceipt,
    work: () => Promise<AgendaMutationResult>,
  ): Promise<AgendaMutationResult> {
    const { vault } = this.#options;
    const { articleId, operation } = prepared;
    const { result, commitSha } = await vault.change(`${operation.kind} ${articleId}`, async () => {
      const finished = await work();
      vault.include([receiptArticleId(mutationId), articleId, ...articlesOfEntry(operation)]);
      return finished;
    });
    if (commitSha || vault.openChange) return { ...result, commitSha };
    return { ...result, commitSha: await vault.knowledgeBase.lastCommitOf(receiptArticleId(mutationId)) };
  }
}
