import { stoppedNoteTitle } from "../../../../shared/session/stopped-note.ts";
import { createMessage, getLatestUserTurnMessageId } from "../../../core/records/session-message.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { changeSession } from "../../state/live-session.ts";

/** The stopped turn's prompt settles as completed, so only this note tells later that its answer is a part. */
export function noteStoppedTurn(host: CorvantaBackendHost, sessionId: string, turnMessageId?: string | null): void {
  const session = host.sessions.get(sessionId);
  if (!session || !turnMessageId || getLatestUserTurnMessageId(session) !== turnMessageId) return;
  // A stop that came behind the answer has cut nothing.
  if (session.turnElapsedMs[turnMessageId] !== undefined && session.messages.at(-1)?.role === "assistant") return;
  const note = createMessage("system", stoppedNoteTitle, "The user stopped this turn before it was finished.");
  changeSession(host, sessionId, ({ messages }) => ({ messages: [...messages, note] }));
}
