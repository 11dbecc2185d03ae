import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";

/** Makes it the session that continuing work and the page follow. */
export function setContinuationFocus(
  host: Pick<CorvantaBackendHost, "sessions" | "activeSessionId">,
  sessionId: string,
): void {
  if (host.sessions.has(sessionId)) host.activeSessionId = sessionId;
}

/** A plugin puts its result into a thread of its own; afterwards the user is back where they were. */
export function restorePluginFocus(
  host: Pick<CorvantaBackendHost, "sessions" | "activeSessionId" | "persist">,
  priorSessionId: string | null,
  pluginSessionId?: string,
): void {
  const { activeSessionId } = host;
  const hasMovedOn = pluginSessionId !== undefined && pluginSessionId !== activeSessionId;
  if (priorSessionId === null || priorSessionId === activeSessionId || hasMovedOn) return;
  if (!host.sessions.has(priorSessionId)) return;
  host.activeSessionId = priorSessionId;
  host.persist();
}

export function nextStepFromOutline(
  { executionOutline }: Pick<CorvantaBackendHost, "executionOutline">,
  fallback: string,
): string {
  return executionOutline.suggestedCommands[0]?.label ?? executionOutline.checkpoints[0]?.title ?? fallback;
}
