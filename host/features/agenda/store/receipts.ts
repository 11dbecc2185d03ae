/*
 * Stores one receipt under each mutation id: the hash of the request, the prepared write and, once
 * there is one, the result. Loading gives null if there is no receipt, and a conflict error if the
 * stored record doesn't fit its id or lacks a needed part. Persisting writes the whole record
 * under the same id, so a receipt with a result takes the place of the one without.
 */
import type { AgendaMutationResult } from "../../../../shared/agenda/mutations.ts";
import { isRecord, isText } from "../../../../shared/rules.ts";
import { shortDigest } from "../digests.ts";
import { membersOf } from "../items/contracts.ts";
import type { AgendaDocument } from "../items/read-item.ts";
import { idempotencyConflict } from "../refusals.ts";
import { type AgendaVault, type RecordShelf, recordArticleId } from "./agenda-vault.ts";
import type { AgendaOperationEntry } from "./operation-log.ts";

const receipts: RecordShelf = { folder: "Receipts", digestKey: "mutation_id_hash" };

/** All that is needed to finish a write after an interruption. */
export interface AgendaPreparedWrite extends AgendaDocument {
  fromRevision: string | null;
  articleId: string;
  operation: AgendaOperationEntry;
}

export interface AgendaMutationReceipt {
  mutationId: string;
  payloadHash: string;
  prepared: AgendaPreparedWrite;
  /** Once the write is finished. It names no commit, since the receipt is itself part of that commit. */
  result?: AgendaMutationResult;
}

export const receiptArticleId = (mutationId: string): string => recordArticleId(receipts, mutationId);

export const receiptConflict = (mutationId: string) => idempotencyConflict(`agenda-receipt-${shortDigest(mutationId)}`);

export async function loadMutationReceipt(
  vault: AgendaVault,
  mutationId: string,
): Promise<AgendaMutationReceipt | null> {
  const stored = await vault.readRecord(receipts, mutationId, () => receiptConflict(mutationId));
  if (stored === null) return null;
  const { mutationId: storedId, payloadHash, prepared, result } = membersOf(stored);
  const { item, operation } = membersOf(prepared);
  // A missing result is valid, as it marks a write that was prepared but not finished. A result
  // that is there has to carry the same mutation id. Inside item and operation nothing is checked.
  const isValid =
    storedId === mutationId &&
    isText(payloadHash) &&
    isRecord(item) &&
    isRecord(operation) &&
    (result === undefined || membersOf(result).mutationId === mutationId);
  if (!isValid) throw receiptConflict(mutationId);
  return stored as AgendaMutationReceipt;
}

export function persistMutationReceipt(vault: AgendaVault, receipt: AgendaMutationReceipt): Promise<void> {
  return vault.writeRecord(receipts, receipt.mutationId, receipt);
}
