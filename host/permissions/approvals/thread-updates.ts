// The steps with which approvals and runs write into a thread and answer.

import type { CommandSuggestion } from "../../../shared/agent/command-suggestion.ts";
import type { Session, SessionMessage } from "../../../shared/session/session.ts";
import type { SessionResponse } from "../../../shared/session/session-response.ts";
import { withSuggestionFirst } from "../../actions/outline/outline.ts";
import { nowIso } from "../../core/clock.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { currentResponse } from "../../sessions/state/live-session.ts";

/** Changes the live record, never a copy from before a wait. A deleted thread stays deleted. */
export function changeThread(
  host: CorvantaBackendHost,
  sessionId: string,
  change: Partial<Session>,
  ...added: SessionMessage[]
): void {
  const session = host.sessions.get(sessionId);
  if (!session) return;
  const { messages } = { ...session, ...change };
  host.sessions.set(sessionId, { ...session, ...change, messages: added.length ? [...messages, ...added] : messages });
}

export const approvalGone = (host: CorvantaBackendHost, sessionId: string): SessionResponse =>
  host.composeUnavailableResponse(sessionId, "The requested approval is no longer available.");

/** Makes the thread the one in work and responds once its state is on disk. */
export async function saveAndRespond(host: CorvantaBackendHost, sessionId: string): Promise<SessionResponse> {
  const session = host.sessions.get(sessionId);
  if (session) {
    host.setContinuationFocus(sessionId);
    host.upsertRecentSession(session, nowIso());
    await host.saved();
  }
  return currentResponse(host, sessionId);
}

/** Ends the thread's task chain as failed, if it has a live one. */
export function failTaskChain(host: CorvantaBackendHost, sessionId: string, phase: string): void {
  if (host.taskChains.endChain(sessionId, "failed", phase)) host.emitChainEvent(sessionId);
}

/** Puts the command at the head of the outline of the session in scope. */
export function suggestFirst(host: CorvantaBackendHost, suggestion: CommandSuggestion): void {
  host.executionOutline = withSuggestionFirst(host.executionOutline, suggestion);
}
