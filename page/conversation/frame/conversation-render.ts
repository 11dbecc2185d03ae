/*
 * Draws the viewed thread by building a frame of elements and committing it over the live ones.
 * Messages become turns, each turn is compared with what was last drawn, and the stream gets a
 * builder for each turn along with word on whether it still looks the same. What was last drawn
 * lives in drawn-turns.ts and also tells whether the view has moved to another thread. Scrolling
 * and the motion of active turns come after the commit, because they work on the elements that are
 * then in place.
 */
import type { SessionMessage } from "../../../shared/session/session.ts";
import { registeredSkills } from "../../composer/skills/active-skill.ts";
import { el } from "../../shell/elements.ts";
import { state } from "../../shell/state.ts";
import { currentLanguage } from "../../texts/texts.ts";
import { publishedAddresses } from "../artifacts/published-addresses.ts";
import { syncTurnActivityMotion } from "../chrome/activity-text.ts";
import { findByAttribute, setAttribute } from "../element.ts";
import { videoActionSurroundings } from "../media/video-action.ts";
import { shouldSuppressMessageInFeed } from "../messages/feed-filter.ts";
import { messageRenderSignature, renderAssistantMessageArticle } from "../messages/message-article.ts";
import { refreshToolCallWindows } from "../tools/details-window.ts";
import { renderPendingApprovalCard } from "../tools/pending-approval.ts";
import { readLoggedRuns } from "../turn/logged-runs.ts";
import { smoothConversationText } from "../turn/paced-text.ts";
import { expertTaskWaterfall } from "../turn/reasoning-segments.ts";
import { pruneStreamingAnswers } from "../turn/streaming-answer.ts";
import type { Turn } from "../turn/turn.ts";
import { buildTurn } from "../turn/turn-container.ts";
import { approvalWithoutTurn, readTurns, withPendingPrompts } from "../turn/viewed-turns.ts";
import { lastDrawnTurn, unchangedTurns } from "./drawn-turns.ts";
import { keepReadingPlace } from "./reading-place.ts";
import { conversationScrollFollower, scrollConversationToLatest } from "./scrolling.ts";
import { createStableMessageStream, type StableMessageStream } from "./stable-stream.ts";
import { firstDrawnMessage } from "./turn-window.ts";

/**
 * Bound to one root element. When el.messageStream is a different element, the next render starts
 * a new stream instead of going on with this one.
 */
let stream: (StableMessageStream & { root: Element }) | undefined;

/** Draws the viewed thread. Turns whose records haven't changed are left as they stand. */
export function renderMessages(
  messages: readonly SessionMessage[] = state.session?.messages ?? [],
  keepScroll = false,
): void {
  const root = el.messageStream;
  if (stream?.root !== root) stream = { ...createStableMessageStream(root), root };
  const sessionId = state.session?.id ?? "";
  const shown = withPendingPrompts(messages);
  smoothConversationText.session(sessionId);
  pruneStreamingAnswers(shown);
  const from = firstDrawnMessage(sessionId, shown);
  const turns = readTurns(shown, from);
  void readLoggedRuns(turns);

  // Has to be read before unchangedTurns below, which puts the last of the new turns in its place.
  const previous = lastDrawnTurn();
  const successor = previous && confirmedTurn(previous, turns);
  if (successor) stream.migrate(previous.sessionId, sessionId, previous.id, successor.id);
  // A confirmed prompt counts as the same thread even if its session id has just changed, so the
  // view doesn't jump. Without a previous turn, as on the first render, this is true.
  const isOtherThread = !successor && previous?.sessionId !== sessionId;

  // One call per render: it replaces its memory while it compares, so a second call would compare
  // the turns with themselves.
  const unchanged = unchangedTurns(turns, surroundings());
  const frame = stream.begin(sessionId);
  const article = (message: SessionMessage, turn?: Turn) =>
    frame.message(message.id, messageRenderSignature(message, turn), () =>
      renderAssistantMessageArticle(message, turn),
    );
  // Messages ahead of the first prompt in the window are drawn straight into the frame, without a
  // turn. The loop ends at that prompt.
  for (const message of shown.slice(from)) {
    if (message.role === "user") break;
    if (!shouldSuppressMessageInFeed(message)) frame.target.append(article(message));
  }
  for (const turn of turns) {
    frame.target.append(
      frame.turn(turn.id, unchanged.has(turn), () => buildTurn(turn, (reply) => article(reply, turn))),
    );
  }
  // Without a row nothing would open its card again once that is closed.
  renderPendingApprovalCard(frame.target, { approval: approvalWithoutTurn() });
  // The commit is handed over, not called here, because the place of the answer has to be measured
  // both before and after it.
  keepReadingPlace(root, frame.target, frame.commit);
  setAttribute(root, "hidden", !root.firstChild);
  expertTaskWaterfall.retain(
    sessionId,
    turns.filter(({ streams }) => streams.length > 0).map(({ id }) => id),
  );

  for (const active of root.querySelectorAll(':scope > [data-turn-status="active"]')) syncTurnActivityMotion(active);
  if (root.lastElementChild) refreshToolCallWindows(root.lastElementChild);
  // Another thread jumps whatever keepScroll says; the flag counts only within the same thread.
  if (isOtherThread) conversationScrollFollower.jump();
  else if (!keepScroll) scrollConversationToLatest();
}

/** Returns false, and draws nothing, when the turn isn't on screen. */
export function refreshActiveTurnFeed(turnMessageId: string): boolean {
  const isShown = findByAttribute(el.messageStream, "data-turn-feed", turnMessageId) !== null;
  if (isShown) renderMessages();
  return isShown;
}

/** The turn that a prompt on its way has become, now that the host has given it, or its thread, another id. */
function confirmedTurn(previous: Turn, turns: readonly Turn[]): Turn | undefined {
  const latest = turns.at(-1);
  if (!previous.isUnconfirmed || latest?.prompt.content !== previous.prompt.content) return undefined;
  // If the session is the same and the old id is still among the turns, nothing has been renamed
  // and there is nothing to migrate.
  const isRenamed = latest.sessionId !== previous.sessionId || !turns.some(({ id }) => id === previous.id);
  return isRenamed ? latest : undefined;
}

/**
 * Compared by value in unchangedTurns. A change in one entry, such as the language, makes every
 * turn count as changed.
 */
function surroundings(): unknown {
  return [
    currentLanguage(),
    registeredSkills(),
    state.bootstrap?.expertCatalog,
    videoActionSurroundings(),
    publishedAddresses(),
  ];
}
