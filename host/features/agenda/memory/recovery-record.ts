/*
 * Stores how far an item's completion into memory has got, so that a later attempt can go on from
 * there. Records lie on one shelf of the vault and are found by item id. They are written as given
 * and checked when read, so a caller gets either a well-formed record or null.
 */
import { type AgendaMemoryRecovery, MEMORY_RECOVERY_STATUSES } from "../../../../shared/agenda/mutations.ts";
import { isNonBlank, isOneOf, isText, isTimestamp } from "../../../../shared/rules.ts";
import { membersOf } from "../items/contracts.ts";
import { isAgendaItemId } from "../items/item-id.ts";
import { isOptionalText } from "../items/item-rules.ts";
import { type AgendaVault, type RecordShelf, recordArticleId } from "../store/agenda-vault.ts";

const recoveries: RecordShelf = { folder: "MemoryRecovery", digestKey: "item_id_hash" };

export function persistRecovery(vault: AgendaVault, recovery: AgendaMemoryRecovery): Promise<void> {
  return vault.writeRecord(recoveries, recovery.itemId, recovery);
}

/** For a record that is written already. */
export function commitRecovery(vault: AgendaVault, { itemId }: AgendaMemoryRecovery): Promise<void> {
  return vault.ensureCommitted(recordArticleId(recoveries, itemId));
}

/** A damaged record counts as none. */
export async function readRecovery(vault: AgendaVault, itemId: string): Promise<AgendaMemoryRecovery | null> {
  return normalizeRecovery(await vault.readRecord(recoveries, itemId));
}

function normalizeRecovery(value: unknown): AgendaMemoryRecovery | null {
  // A record without `error` is accepted: the default makes it null, which passes the check below.
  const {
    status,
    itemId,
    expectedRevision,
    memoryArticleId,
    memoryCommitSha,
    memoryIndexState,
    requestedAt,
    error = null,
  } = membersOf(value);
  // Without a valid status, id or revision there is nothing to resume from, so the record is
  // dropped.
  if (!isOneOf(MEMORY_RECOVERY_STATUSES)(status) || !isAgendaItemId(itemId) || !isNonBlank(expectedRevision))
    return null;
  if (!isNonBlank(memoryArticleId) || !isTimestamp(requestedAt) || !isOptionalText(error)) return null;
  // The last two are mended instead of refused: a commit that isn't text becomes null, and a state
  // other than "current" becomes "pending", the more cautious claim.
  return {
    status,
    itemId,
    expectedRevision,
    memoryArticleId,
    memoryCommitSha: isText(memoryCommitSha) ? memoryCommitSha : null,
    memoryIndexState: memoryIndexState === "current" ? "current" : "pending",
    requestedAt,
    error,
  };
}
