/*
 * Appends the prompt and a fixed notice in the user's language to the session, then returns a
 * normal response instead of throwing.
 */
import type { SessionResponse } from "../../../shared/session/session-response.ts";
import { createMessage } from "../../core/records/session-message.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import type { PromptSubmission, TurnOptions } from "./agent-turn.ts";
import { requireSession } from "./session-operation.ts";

const texts = {
  "zh-CN": "Corvanta 暂时还不能回答：回答功能尚未完成。您的提问已保留在此会话中。",
  "en-US": "Corvanta can't answer yet: answering is not built yet. Your prompt is kept in this thread.",
};

/** Stands for the agent's turn until there is one: says in the thread that nothing will answer, and fails. */
export async function runTurn(
  host: CorvantaBackendHost,
  submission: PromptSubmission,
  { turnMessageId }: TurnOptions,
): Promise<SessionResponse> {
  const session = requireSession(host, submission.sessionId);
  const text = texts[host.preferences.language];
  const question = createMessage("user", "You", submission.displayPrompt ?? submission.prompt);
  // The question takes the turn's id in place of its own, because the job looks for that id in the
  // thread.
  session.messages.push({ ...question, id: turnMessageId }, createMessage("assistant", "Corvanta", text));
  // Nothing is thrown, so the job learns how the turn ended from this summary.
  host.setRuntimeSummary("failed", { blockingReason: text });
  return host.composeResponse(session);
}
