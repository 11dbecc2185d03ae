import { displayNameForPath } from "../../../shared/paths.ts";
import type { Language } from "../../../shared/preferences/desktop-preferences.ts";
import { failureBlock, type MessageBlock } from "../../../shared/session/message-block.ts";
import type { MessageRole, Session, SessionMessage } from "../../../shared/session/session.ts";
import { failureSentence, type TurnFailure } from "../../../shared/session/turn-failure.ts";
import { oneLine } from "../../../shared/text/one-line.ts";
import { messageTimeLabel } from "../../../shared/text/time-labels.ts";
import { timedId } from "../clock.ts";
import { textStart } from "../cut-text.ts";

const MAX_TITLE_LENGTH = 120;

/** A new message; where it opens a turn, the caller gives it the turn's id. */
export function createMessage(
  role: MessageRole,
  title: string,
  content: string,
  blocks: MessageBlock[] = [],
): SessionMessage {
  return { id: timedId("message"), role, title, content, timestampLabel: messageTimeLabel(), blocks };
}

/** What stands in the thread in place of an answer. The block has the words for whoever reads it, the text those of now. */
export const createFailureMessage = (
  failure: TurnFailure,
  language: Language,
  content = failureSentence(failure, language),
): SessionMessage => createMessage("assistant", "Corvanta", content, [failureBlock(failure)]);

type Thread = Pick<Session, "messages">;

export const latestUserMessage = (session: Thread): SessionMessage | undefined =>
  session.messages.findLast(({ role }) => role === "user");

export const getLatestUserPrompt = (session: Thread): string | null => latestUserMessage(session)?.content ?? null;

export const getLatestUserTurnMessageId = (session: Thread): string | null => latestUserMessage(session)?.id ?? null;

/** The prompt's first line with text, as a title of one line. A mentioned file stands there by its name. */
export function deriveSessionTitle(prompt: string, fallback: string): string {
  // Of megabytes without a line break only the start matters.
  const [line = ""] = /\S[^\r\n]{0,2000}/.exec(prompt) ?? [];
  const title = oneLine(line.replace(/@"([^"]+)"/g, (_, path: string) => displayNameForPath(path)));
  return textStart(title, MAX_TITLE_LENGTH) || fallback;
}

/** The title that a session takes from its first prompt; a name that the user gave stays. */
export function resolveSessionTitle(session: Pick<Session, "title" | "customTitle">, displayPrompt: string): string {
  return session.customTitle?.trim() || deriveSessionTitle(displayPrompt, session.title);
}
