/*
 * Decides whether a call still belongs to a live user turn, by comparing the session, its runtime,
 * the running operation and the workspace paths. It reads the state afresh each time, so a caller
 * can repeat it later to learn whether the turn has changed.
 */
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import type { InformationalCall } from "../informational-call.ts";

export interface OwnedTurn {
  sessionId: string;
  workspacePath: string;
  operationId: string;
  turnMessageId: string;
}

/** The user's turn that the call's owner is working on; null unless session, runtime and prompt all agree on it. */
export function ownedTurn(
  host: CorvantaBackendHost,
  { ownerId, promptContext, policy }: InformationalCall,
): OwnedTurn | null {
  const session = host.sessions.get(ownerId ?? "");
  const runtime = host.sessionRuntimeRegistry.get(ownerId ?? "");
  if (!session || !runtime) return null;
  const { id: sessionId, workspacePath, messages } = session;
  const operationId = host.operationIdBySession.get(sessionId);
  const { turnMessageId } = runtime.getTurnContext();
  if (!operationId || operationId !== runtime.getOperationId() || !turnMessageId) return null;
  const isUserTurn = messages.some(({ id, role }) => id === turnMessageId && role === "user");
  // A context without a workspace path counts as the empty path, so it matches only a session
  // whose path is empty too.
  const isSameWorkspace = [promptContext, policy].every((context) => (context.workspacePath ?? "") === workspacePath);
  return isUserTurn && isSameWorkspace ? { sessionId, workspacePath, operationId, turnMessageId } : null;
}
