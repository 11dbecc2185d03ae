import type { MemoryConfirmation, MemoryConfirmationRequest } from "../../../shared/context/context-requests.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";

/** Makes a fact that the model proposed count as memory. It stays a candidate when the save fails. */
export async function confirmSemanticMemoryCandidate(
  host: CorvantaBackendHost,
  { sessionId, receiptId }: MemoryConfirmationRequest,
): Promise<MemoryConfirmation> {
  const memory = host.workspaceMemory;
  const session = host.sessions.get(sessionId);
  const candidate =
    session &&
    memory
      .list(session.workspacePath)
      .find((receipt) => receipt.receiptId === receiptId && receipt.sessionId === sessionId);
  if (!candidate) return { status: "not_found", receipt: null };
  const confirmed = memory.confirmCandidate(receiptId);
  if (!confirmed) return { status: "not_candidate", receipt: null };
  try {
    await host.saved();
  } catch (error) {
    memory.replace(memory.list().map((receipt) => (receipt === confirmed ? candidate : receipt)));
    throw error;
  }
  return { status: "confirmed", receipt: confirmed };
}
