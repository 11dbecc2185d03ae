// The one footer at the end of a finished turn.
import type { SessionMessage } from "../../../shared/session/session.ts";
import { failureSentence } from "../../../shared/session/turn-failure.ts";
import { currentLanguage } from "../../texts/texts.ts";
import { clockTimeOf, createMessageActionBar } from "../chrome/message-action-bar.ts";
import {
  isPromptCorvantaMessageComplete,
  promptCorvantaMessageVideoAction,
  renderPromptCorvantaMessageVideoAction,
} from "../media/video-action.ts";
import { copyMarkdown } from "../text/markdown/copy-markdown.ts";
import { taskTimelineEntryTitle, taskTimelineStatusLabel } from "../tools/entry-texts.ts";
import type { Turn } from "../turn/turn.ts";
import { shownReplies } from "./feed-filter.ts";

/**
 * Marks the target with the turn's id in either case, but an incomplete turn gets no footer and
 * the target is hidden. The footer is appended, so whatever the target holds already stays.
 */
export function renderTurnMessageActions(target: HTMLElement, turn: Turn): void {
  target.dataset.turnActions = turn.id;
  if (!isPromptCorvantaMessageComplete(turn)) {
    target.classList.add("hidden");
    return;
  }

  const { prompt } = turn;
  const replies = shownReplies(turn);
  const answer = replies.findLast(({ role }) => role === "assistant");
  // System replies come first and the last assistant reply comes last; earlier assistant replies
  // offer no video. A message without an action drops out through the empty array.
  const videoActions = [...replies.filter(({ role }) => role === "system"), ...(answer ? [answer] : [])].flatMap(
    (message) => promptCorvantaMessageVideoAction(message) ?? [],
  );
  // Without an answer, the message of the last video action stands in for it.
  const source = answer ?? videoActions.at(-1)?.message;

  const receipts = receiptsOf(turn);
  // The fallbacks for the text apply only when there is no source: first the replies, then the
  // receipts, then the prompt. The transcript holds all of them, in that order.
  const options = {
    text: (source && shownText(source)) ?? (joined(contents(replies)) || receipts || prompt.content),
    transcript: joined([...contents([prompt, ...replies]), receipts]),
    timestamp: clockTimeOf((source ?? replies.at(-1) ?? prompt).timestampLabel),
  };
  const footer = createMessageActionBar({ ...options, copy: copyMarkdown });
  for (const action of videoActions) renderPromptCorvantaMessageVideoAction(footer, action);
  // Records all that the footer was drawn from, the language included, so that equal signatures
  // mean an equal footer.
  target.dataset.actionSignature = JSON.stringify([options, videoActions, currentLanguage()]);
  target.append(footer);
}

/** One line for each entry of the timeline, except the answers that the messages hold already. */
function receiptsOf(turn: Turn): string {
  // An entry without text of its own goes by its title. The trim at the end removes the space that
  // an empty status label would leave.
  return turn.entries
    .filter(({ messageId }) => !turn.replies.some(({ id }) => id === messageId))
    .map((entry) =>
      `${entry.text?.trim() || taskTimelineEntryTitle(turn, entry)} ${taskTimelineStatusLabel(entry)}`.trimEnd(),
    )
    .join("\n");
}

const contents = (messages: readonly SessionMessage[]) => messages.map(shownText);

/** A reply that is only a failure is shown by its code, whatever text the host has stored with it. */
function shownText({ content, blocks = [] }: SessionMessage): string {
  // The first failure block decides. As soon as the message has a markdown block too, its content
  // is used instead.
  const failure = blocks.find((block) => block.kind === "failure");
  if (!failure || blocks.some(({ kind }) => kind === "markdown")) return content;
  return joined([failureSentence(failure, currentLanguage()), failure.reason ?? ""]);
}

/**
 * Blank texts would leave empty paragraphs: "a", " " and "b" give "a" and "b" with one empty line
 * between. If all are blank the result is empty, which lets the fallbacks above move on.
 */
const joined = (texts: readonly string[]) => texts.filter((text) => text.trim()).join("\n\n");
