/*
 * Ties an expert to the turn that works with it: a stored preparation goes only to its owner, and
 * the marker labels the turn's messages. `expertMarker` must be called before the turn adds
 * messages, since it notes the ids present at that moment; the function it returns is for later.
 */
import type { SessionMessage } from "../../../shared/session/session.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import type { PromptSubmission } from "../../sessions/admission/agent-turn.ts";
import { changeSession } from "../../sessions/state/live-session.ts";
import type { ExpertPreparation } from "../../skills/experts/preparation/preparation-record.ts";
import type { TurnOwner } from "./turn-record.ts";

export function ownExpertPreparation(host: CorvantaBackendHost, owner: TurnOwner): ExpertPreparation | null {
  const preparation = host.expertPreparations.get(owner.sessionId);
  // The session's entry can belong to another turn, or to another operation, so both ids must
  // match.
  const isOwn = preparation?.turnMessageId === owner.turnMessageId && preparation.operationId === owner.operationId;
  return isOwn ? preparation : null;
}

/**
 * Returns a function that puts the chosen expert on the user messages that the turn has added by then. It returns the
 * session's messages, or null for a turn without an expert.
 */
export function expertMarker(
  host: CorvantaBackendHost,
  { sessionId, expertContext, prompt, displayPrompt = prompt }: PromptSubmission,
  turnMessageId: string,
): () => SessionMessage[] | null {
  if (!expertContext) return () => null;
  const earlier = new Set(host.sessions.get(sessionId)?.messages.map(({ id }) => id));
  // The turn's own message counts even if it was already there when the ids were noted.
  const lacksExpert = (message: SessionMessage) =>
    message.role === "user" && !message.expertContext && (message.id === turnMessageId || !earlier.has(message.id));

  return () => {
    const session = host.sessions.get(sessionId);
    // Marked messages no longer match, so a repeated call changes and saves nothing.
    if (!session?.messages.some(lacksExpert)) return session?.messages ?? null;
    // Besides the expert, each marked message gets the displayed prompt as its content.
    const messages = session.messages.map((message) =>
      lacksExpert(message) ? { ...message, content: displayPrompt, expertContext: { ...expertContext } } : message,
    );
    changeSession(host, sessionId, () => ({ messages }));
    host.schedulePersist();
    return messages;
  };
}
