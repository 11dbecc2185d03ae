/*
 * Reads agenda items through an index of the vault's files and changes them through a single
 * writer that makes each mutation id take effect once. A change is checked here first, then handed
 * to the writer with a payload, which identifies the request, and a plan, which computes the new
 * item from the current one under that item's lock. Index, vault and operation log are shared
 * between the store and its writer, so lookups see what was just written. Updates and memory links
 * must name the revision they were based on, and each write stamps a new one.
 */
import { randomUUID } from "node:crypto";
import { AGENDA_TIMEZONE, type AgendaFieldContext, type AgendaItem } from "../../../../shared/agenda/item.ts";
import type { AgendaMutation, AgendaMutationResult } from "../../../../shared/agenda/mutations.ts";
import type { Signal } from "../../../../shared/signal.ts";
import { isTimeZone } from "../../../../shared/zoned-time.ts";
import { nowIso } from "../../../core/clock.ts";
import type { KnowledgeBase } from "../../knowledge/knowledge-base.ts";
import { hashValue } from "../digests.ts";
import { assertAgendaMutationContract } from "../items/contracts.ts";
import { assertAgendaItemIdContract } from "../items/item-id.ts";
import { validateAgendaPatch } from "../items/patch.ts";
import { invalidInput, notFound, policyDenied, revisionConflict } from "../refusals.ts";
import { AgendaVault } from "./agenda-vault.ts";
import { type AgendaListing, ItemIndex } from "./item-index.ts";
import { ItemWriter } from "./item-writer.ts";
import {
  type AgendaIdempotencyContext,
  applyKind,
  applyRemoteCreateTarget,
  assertCanBeCreatedRemotely,
  createItem,
  STORE_DIAGNOSTICS_ID,
  type Stamp,
  syncTargetFromContext,
} from "./local-mutations.ts";
import { AgendaOperationLog } from "./operation-log.ts";
import { loadMutationReceipt, receiptConflict } from "./receipts.ts";

export interface AgendaStoreOptions {
  vaultDir: string;
  /** Asked for at its first use, since it may be created after the store. */
  knowledgeBase(): KnowledgeBase;
  now?(): string;
  createId?(): string;
  createRevision?(): string;
  /** Throws when the customer, site or plan doesn't exist. Without it no field visit can be written. */
  validateFieldContext?(context: AgendaFieldContext): unknown;
}

/**
 * Optimistic locking: if the item is at revision r2 and the request was based on r1, it is
 * refused, so a stale edit can't overwrite a newer one. A missing item is reported as not found
 * before revisions are compared.
 */
export function requireRevision(
  item: AgendaItem | null,
  expectedRevision: string | null,
  diagnosticsId = STORE_DIAGNOSTICS_ID,
): AgendaItem {
  if (!item) throw notFound(diagnosticsId);
  if (item.revision !== expectedRevision) throw revisionConflict(diagnosticsId);
  return item;
}

/**
 * Derived from the two ids instead of drawn at random, so that an interrupted link can be found
 * again knowing nothing but the item and the article.
 */
const memoryLinkId = (itemId: string, memoryArticleId: string) => `link-memory:${itemId}:${memoryArticleId}`;

/** The only writer of agenda items, each of which is an article of the vault. */
export class AgendaStore {
  readonly vault: AgendaVault;
  readonly log: AgendaOperationLog;
  readonly writer: ItemWriter;
  /** An item file was edited by hand or by another program. */
  readonly changedOutside: Signal;
  readonly #options: AgendaStoreOptions;
  readonly #index: ItemIndex;
  /**
   * Holds the change objects weakly, so a finished change can be collected without being removed
   * here.
   */
  readonly #changesThatListed = new WeakSet<object>();

  constructor(options: AgendaStoreOptions) {
    this.#options = options;
    this.#index = new ItemIndex(options.vaultDir);
    this.changedOutside = this.#index.changedOutside;
    this.vault = new AgendaVault(options.knowledgeBase);
    this.log = new AgendaOperationLog(this.vault);
    this.writer = new ItemWriter({
      vault: this.vault,
      index: this.#index,
      log: this.log,
      // The customer, site or plan may have gone since the interrupted write was prepared.
      checkResumed: (item) => this.#assertFieldContextCanPersist(item),
    });
  }

  async getItem(id: string): Promise<AgendaItem | null> {
    assertAgendaItemIdContract(id);
    return (await this.#index.read(id))?.item ?? null;
  }

  /** The items, and the files that were left out because they can't be read. */
  list(): Promise<AgendaListing> {
    return this.#index.list();
  }

  async listItems(): Promise<readonly AgendaItem[]> {
    return (await this.list()).items;
  }

  /** Within one change the folders are listed only once, however many items are looked for. */
  async findItem(isWanted: (item: AgendaItem) => boolean): Promise<AgendaItem | null> {
    const change = this.vault.openChange;
    if (!change || !this.#changesThatListed.has(change)) await this.list();
    // Marked only after the listing succeeded, so a failed one is tried again by the next search.
    // Items written later in the change are still found, because the writer updates the index
    // itself.
    if (change) this.#changesThatListed.add(change);
    return this.#index.findKnown(isWanted);
  }

  /** The result of a finished write, whatever its payload was. */
  async getMutationResult(mutationId: string): Promise<AgendaMutationResult | null> {
    // Finishing would also carry an interrupted write through, so a receipt without a result gives
    // null here instead of starting that work.
    return (await this.hasFinished(mutationId)) ? this.writer.finish(mutationId) : null;
  }

  async hasFinished(mutationId: string): Promise<boolean> {
    return Boolean((await loadMutationReceipt(this.vault, mutationId))?.result);
  }

  async mutate(
    mutation: AgendaMutation,
    timezone = AGENDA_TIMEZONE,
    context?: AgendaIdempotencyContext,
  ): Promise<AgendaMutationResult> {
    assertAgendaMutationContract(mutation);
    const { mutationId, kind, itemId, expectedRevision } = mutation;
    const patch = mutation.patch && validateAgendaPatch(mutation.patch);
    if (kind === "create" && !isTimeZone(timezone)) throw invalidInput("agenda.invalidTimezone", STORE_DIAGNOSTICS_ID);
    // The timezone matters only to a create. For other kinds it is null, so repeating an update
    // with another timezone still counts as the same request.
    const withoutContext = { mutation: { ...mutation, patch }, createTimezone: kind === "create" ? timezone : null };
    return this.writer.write({
      mutationId,
      itemId,
      payload: { ...withoutContext, idempotencyContext: context },
      // A receipt hashed from the mutation and timezone alone, with no context, is accepted as
      // this request's. The writer then stores the new hash on it and carries on.
      judgeReceipt: ({ payloadHash }) => (payloadHash === hashValue(withoutContext) ? "adopt" : "refuse"),
      plan: async (found) => {
        // This runs under the item's lock, so another write through this store can't slip in
        // between the revision check and the save.
        const current = kind === "create" ? null : requireRevision(found, expectedRevision);
        const target = syncTargetFromContext(context);
        if (current && target) assertCanBeCreatedRemotely(current, target);
        const changed = current
          ? applyKind(current, kind, patch ?? {}, this.stamp())
          : createItem(this.nextId(), patch ?? {}, timezone, this.stamp());
        // Checks the changed item, not the patch, so a field context that the item already had is
        // validated as well. A throw here comes before the receipt is prepared and leaves nothing
        // written.
        await this.#assertFieldContextCanPersist(changed);
        // The target goes on last because its pending_push has to replace the local_only that a
        // new item starts with.
        return { item: applyRemoteCreateTarget(changed, target), logged: { kind, actor: "user" } };
      },
    });
  }

  async linkMemory(
    itemId: string,
    expectedRevision: string,
    memoryArticleId: string,
    requestedAt: string,
  ): Promise<AgendaMutationResult> {
    assertAgendaItemIdContract(itemId);
    const mutationId = memoryLinkId(itemId, memoryArticleId);
    return this.writer.write({
      mutationId,
      itemId,
      payload: { mutationId, itemId, expectedRevision, memoryArticleId, requestedAt },
      // An item has only this one id for its link, so an attempt that never got through must not block the next.
      judgeReceipt: ({ result }) => (result ? "refuse" : "replace"),
      plan: async (current) => ({
        item: { ...requireRevision(current, expectedRevision), memoryArticleId, ...this.stamp() },
        logged: { kind: "link_memory", actor: "user", occurredAt: new Date(requestedAt).toISOString() },
      }),
    });
  }

  /**
   * Completes a link whose write was cut off, without needing the original revision or request
   * time. The receipt must describe exactly this item, article and kind; a missing receipt fails
   * the same test and ends as a conflict.
   */
  async resumeMemoryLink(itemId: string, memoryArticleId: string): Promise<AgendaMutationResult> {
    const mutationId = memoryLinkId(itemId, memoryArticleId);
    const { item, operation } = (await loadMutationReceipt(this.vault, mutationId))?.prepared ?? {};
    const isThisLink =
      item?.id === itemId && item.memoryArticleId === memoryArticleId && operation?.kind === "link_memory";
    const result = isThisLink && (await this.writer.finish(mutationId));
    if (!result) throw receiptConflict(mutationId);
    return result;
  }

  stamp(): Stamp {
    // An empty revision from the option falls back to a random one, whereas the time falls back
    // only when it is null or undefined.
    return { updatedAt: this.#options.now?.() ?? nowIso(), revision: this.#options.createRevision?.() || randomUUID() };
  }

  nextId(): string {
    const id = this.#options.createId?.() || randomUUID();
    assertAgendaItemIdContract(id);
    return id;
  }

  dispose(): void {
    this.#index.dispose();
  }

  /**
   * Items without a field context pass. With one, a missing validator refuses the write instead of
   * skipping the check.
   */
  async #assertFieldContextCanPersist({ fieldContext }: AgendaItem): Promise<void> {
    if (!fieldContext) return;
    if (!this.#options.validateFieldContext)
      throw policyDenied(STORE_DIAGNOSTICS_ID, "agenda.fieldValidationUnavailable");
    await this.#options.validateFieldContext(fieldContext);
  }
}
