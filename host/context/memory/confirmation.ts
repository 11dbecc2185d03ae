/*
 * Settles what becomes of remembered facts when the user confirms or declines a candidate or a
 * workspace is forgotten. Each path changes the receipts in the host's workspace memory first and
 * then waits for the host to save. Confirming also drops the older confirmed receipts that share a
 * key, and puts them back if the save fails.
 */
import type { MemoryConfirmation, MemoryConfirmationRequest } from "../../../shared/context/context-requests.ts";
import type { StructuredMemoryReceipt } from "../../../shared/context/memory-receipt.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { isHostMetadataKey } from "../receipts/receipt-parts.ts";

/**
 * Makes a fact that the model proposed count as memory, in place of what the user confirmed of the same before. All stays
 * as it was when the save fails.
 */
export async function confirmSemanticMemoryCandidate(
  host: CorvantaBackendHost,
  { sessionId, receiptId }: MemoryConfirmationRequest,
): Promise<MemoryConfirmation> {
  const memory = host.workspaceMemory;
  const session = host.sessions.get(sessionId);
  // The receipt must belong to the asking session, so another thread in the same workspace gets
  // "not_found".
  const candidate =
    session &&
    memory
      .list(session.workspacePath)
      .find((receipt) => receipt.receiptId === receiptId && receipt.sessionId === sessionId);
  if (!candidate) return { status: "not_found", receipt: null };
  // This puts a changed copy into the memory. The old object stays in `candidate`, which the
  // rollback needs.
  const confirmed = memory.confirmCandidate(receiptId);
  if (!confirmed) return { status: "not_candidate", receipt: null };
  const outdated = memoriesReplacedBy(host, candidate);
  memory.replace(memory.list().filter((receipt) => !outdated.includes(receipt)));
  try {
    await host.saved();
  } catch (error) {
    // The list is read again because receipts may have arrived during the save, and these must
    // survive the rollback.
    const others = memory.list().map((receipt) => (receipt === confirmed ? candidate : receipt));
    memory.replace([...outdated, ...others]);
    throw error;
  }
  return { status: "confirmed", receipt: confirmed };
}

export function declineSemanticMemoryCandidate(
  host: CorvantaBackendHost,
  { sessionId, receiptId }: MemoryConfirmationRequest,
): Promise<void> {
  // A confirmed receipt is no longer a candidate, so a late decline leaves it alone.
  const candidates = host.workspaceMemory.list().filter((receipt) => receipt.semanticCandidate);
  return forget(
    host,
    candidates.filter((receipt) => receipt.sessionId === sessionId && receipt.receiptId === receiptId),
  );
}

export const forgetWorkspaceMemory = (host: CorvantaBackendHost, workspacePath: string): Promise<void> =>
  forget(host, host.workspaceMemory.list(workspacePath));

async function forget(host: CorvantaBackendHost, forgotten: readonly StructuredMemoryReceipt[]): Promise<void> {
  const { workspaceMemory } = host;
  // Receipts are matched as objects, not by id, so the list must come from this same memory.
  const gone = new Set(forgotten);
  workspaceMemory.replace(workspaceMemory.list().filter((receipt) => !gone.has(receipt)));
  await host.saved();
}

/** What the user confirmed of the same before. When they change their mind, they have answered which value holds. */
export function memoriesReplacedBy(
  { workspaceMemory }: CorvantaBackendHost,
  { receiptId, workspacePath, facts }: StructuredMemoryReceipt,
): StructuredMemoryReceipt[] {
  // Candidates also carry host keys such as turn_message_id. Counting those would make unrelated
  // facts replace each other.
  const keys = facts.flatMap(({ key }) => (isHostMetadataKey(key) ? [] : key));
  return workspaceMemory
    .list(workspacePath)
    .filter(
      (earlier) =>
        earlier.receiptId !== receiptId && earlier.confirmedAt && earlier.facts.some(({ key }) => keys.includes(key)),
    );
}
