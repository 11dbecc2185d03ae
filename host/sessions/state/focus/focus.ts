import { executionContext } from "../../../core/call-contexts.ts";
import { getLatestUserPrompt } from "../../../core/records/session-message.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";

/** Makes it the session that continuing work and the page follow. */
export function setContinuationFocus(host: CorvantaBackendHost, sessionId: string): void {
  if (host.sessions.has(sessionId)) host.activeSessionId = sessionId;
}

/** A plugin puts its result into a thread of its own; afterwards the user is back where they were. */
export function restorePluginFocus(
  host: CorvantaBackendHost,
  priorSessionId: string | null,
  pluginSessionId?: string,
): void {
  const { activeSessionId } = host;
  const hasMovedOn = pluginSessionId !== undefined && pluginSessionId !== activeSessionId;
  if (priorSessionId === null || priorSessionId === activeSessionId || hasMovedOn) return;
  if (!host.sessions.has(priorSessionId)) return;
  host.activeSessionId = priorSessionId;
  host.schedulePersist();
}

export function nextStepFromOutline({ executionOutline }: CorvantaBackendHost, fallback: string): string {
  return executionOutline.suggestedCommands[0]?.label ?? executionOutline.checkpoints[0]?.title ?? fallback;
}

/** The latest prompt of the session in scope, else of the active one; empty without any. */
export function getLatestPromptSummary(host: CorvantaBackendHost): string {
  const session = host.sessions.get(executionContext.getStore() ?? host.activeSessionId ?? "");
  return (session && getLatestUserPrompt(session)) ?? "";
}
