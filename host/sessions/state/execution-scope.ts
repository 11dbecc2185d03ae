import { executionContext, executionOwnerContext } from "../../core/call-contexts.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import type { SessionExecutionRuntime } from "../runtime/session-runtime.ts";

/** The session whose state the running code reads and writes; null outside any session's context. */
export function sessionScopedStateId(_host: object): string | null {
  return executionContext.getStore() ?? null;
}

export function currentExecutionRuntime(host: CorvantaBackendHost): SessionExecutionRuntime | null {
  return host.sessionRuntimeRegistry.get(executionContext.getStore() ?? "") ?? null;
}

/**
 * The runtime whose turn new steps belong to. Outside a session's context only the work that made a session the active
 * one has any, so that a background task never writes into a turn that it doesn't own.
 */
export function runtimeForTurnContext(host: CorvantaBackendHost): SessionExecutionRuntime | null {
  if (executionContext.getStore() !== undefined) return currentExecutionRuntime(host);
  const { sessionId, owner } = host.ambientTurn;
  const isOwner = sessionId !== null && owner === runningWork();
  return (isOwner && host.sessionRuntimeRegistry.get(sessionId)) || null;
}

/** The token of the bridge request, timer or job that the running code belongs to. */
export function runningWork(): object | null {
  return executionOwnerContext.getStore() ?? null;
}

export function runtimeTurnMessageIdForSession(host: CorvantaBackendHost, sessionId: string): string | null {
  return host.sessionRuntimeRegistry.get(sessionId)?.getTurnContext().turnMessageId ?? null;
}
