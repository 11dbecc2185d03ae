/*
 * Keeps the history of agenda writes on two shelves of the vault: one record for each operation
 * and, for each item, an index of operation ids with their times. Appending stores the entry first
 * and the index second, so an interruption in between leaves an entry that the index lacks, and
 * appending it again closes that gap. Listing goes the other way: it sorts the item's index, cuts
 * out one page and reads just the entries of that page. No state is held in memory between calls.
 */
import { isDeepStrictEqual } from "node:util";
import type { AgendaErrorCode } from "../../../../shared/agenda/errors.ts";
import { type AgendaItemSource, isAgendaTimestamp } from "../../../../shared/agenda/item.ts";
import type { AgendaMutationKind } from "../../../../shared/agenda/mutations.ts";
import { isRecord, isText } from "../../../../shared/rules.ts";
import { shortDigest } from "../digests.ts";
import { membersOf } from "../items/contracts.ts";
import { idempotencyConflict, invalidInput } from "../refusals.ts";
import { type AgendaVault, type RecordShelf, recordArticleId } from "./agenda-vault.ts";

const PAGE_SIZE = 50;
const entries: RecordShelf = { folder: "Operations" };
const indexes: RecordShelf = { folder: "OperationIndexes" };

export interface AgendaOperationEntry {
  operationId: string;
  itemId: string;
  mutationId: string;
  kind: AgendaMutationKind | "link_memory" | "pull" | "remote_delete_detected" | "resolve_conflict" | "push";
  actor: "user" | "system_sync";
  source: AgendaItemSource;
  fromRevision: string | null;
  toRevision: string;
  result: "success" | "pending" | "conflict" | "failure";
  errorCode: AgendaErrorCode | null;
  occurredAt: string;
}

export interface AgendaOperationLogPage {
  /** Newest first. */
  entries: AgendaOperationEntry[];
  nextCursor: string | null;
}

type Reference = Pick<AgendaOperationEntry, "operationId" | "occurredAt">;

const isReference = (value: unknown): value is Reference =>
  isRecord(value) && isText(value.operationId) && isText(value.occurredAt);

/**
 * The presence of toRevision tells an entry from a mere reference; the remaining fields go
 * unchecked. The null left by a failed read is dropped here too.
 */
const isEntry = (value: unknown): value is AgendaOperationEntry => isReference(value) && "toRevision" in value;

/**
 * Equal times fall back to the operation id, because pages are cut by position and need a stable
 * order. A time that can't be parsed gives NaN, which is falsy, so the id decides then as well.
 */
function compareReferences(one: Reference, other: Reference): number {
  return Date.parse(other.occurredAt) - Date.parse(one.occurredAt) || one.operationId.localeCompare(other.operationId);
}

export function articlesOfEntry({ operationId, itemId }: AgendaOperationEntry): string[] {
  return [recordArticleId(entries, operationId), recordArticleId(indexes, itemId)];
}

/** One record for each finished write, and an index of them for each item. */
export class AgendaOperationLog {
  readonly #vault: AgendaVault;

  constructor(vault: AgendaVault) {
    this.#vault = vault;
  }

  /** The same entry again only repairs the index. A "pending" entry may become "success"; nothing else may change. */
  async append(entry: AgendaOperationEntry): Promise<void> {
    const { operationId, occurredAt } = entry;
    if (!isAgendaTimestamp(occurredAt)) throw invalidInput("agenda.invalidTimestamp", "agenda-operation-log");
    const conflict = () => idempotencyConflict(`agenda-operation-${shortDigest(operationId)}`);
    const stored = await this.#vault.readRecord(entries, operationId, conflict);
    if (!isDeepStrictEqual(stored, entry)) {
      // The stored entry has to equal the new one in all fields but the result. A stored success
      // followed by "pending" therefore ends in the conflict.
      const settlesPending = entry.result === "success" && isDeepStrictEqual(stored, { ...entry, result: "pending" });
      if (stored !== null && !settlesPending) throw conflict();
      await this.#vault.writeRecord(entries, operationId, entry);
    }
    await this.#ensureIndex(entry);
  }

  /** Passes over records that can't be read, so a page may be short. */
  async list(itemId: string, cursor: string | null = null): Promise<AgendaOperationLogPage> {
    // The cursor is an offset into the sorted index, and one that isn't all digits starts at 0.
    // With 51 references the first page covers 0 to 49 and returns "50"; the second holds one and
    // returns null.
    const start = cursor && /^\d+$/.test(cursor) ? Number(cursor) : 0;
    const references = (await this.#readIndex(itemId)).sort(compareReferences);
    const page = references.slice(start, start + PAGE_SIZE);
    const read = await Promise.all(
      page.map(({ operationId }) => this.#vault.readRecord(entries, operationId).catch(() => null)),
    );
    return {
      entries: read.filter(isEntry),
      nextCursor: references.length > start + PAGE_SIZE ? `${start + PAGE_SIZE}` : null,
    };
  }

  async #ensureIndex({ itemId, operationId, occurredAt }: AgendaOperationEntry): Promise<void> {
    const known = await this.#readIndex(itemId);
    if (known.some((one) => one.operationId === operationId && one.occurredAt === occurredAt)) return;
    // An older reference under the same id is taken out first, so the operation is listed once,
    // with its current time.
    const records = [...known.filter((one) => one.operationId !== operationId), { operationId, occurredAt }];
    await this.#vault.writeRecord(indexes, itemId, { itemId, records: records.sort(compareReferences) });
  }

  /** A damaged index counts as empty: it must not keep its item from being changed. */
  async #readIndex(itemId: string): Promise<Reference[]> {
    const index = membersOf(await this.#vault.readRecord(indexes, itemId));
    return index.itemId === itemId && Array.isArray(index.records) ? index.records.filter(isReference) : [];
  }
}
