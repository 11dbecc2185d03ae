/*
 * Assembles the section for one turn from its record. The record is first projected into a
 * presentation, which the clock, the feed, the result and the progress flags all read, so that
 * they work from the same view of the turn. Each part is filled while still detached, and the feed
 * gets its rows before the process disclosure is rendered on it. Nothing is kept between calls
 * here except the one disclosure object, which all turns share.
 */
import { createTurnProcessDisclosure } from "../chrome/process-disclosure.ts";
import { element } from "../element.ts";
import { renderTurnMessageActions } from "../messages/turn-actions.ts";
import { renderCompletedTurnAfterAssistant } from "../result/completed-turn.ts";
import { projectTurnPresentation } from "../result/turn-presentation.ts";
import type { Turn } from "./turn.ts";
import { type MessageRenderer, renderTurnFeedProjection } from "./turn-feed.ts";
import { expertWaterfallStatus, turnProgressFlags } from "./turn-status.ts";
import { renderTurnWorkStatus } from "./work-status.ts";

export const turnProcessDisclosure = createTurnProcessDisclosure();

/** Builds a whole turn: the prompt, the feed under its clock, the result, the actions, and the notes that follow it. */
export function buildTurn(turn: Turn, renderMessage: MessageRenderer): HTMLElement {
  const { id, sessionId } = turn;
  const presentation = projectTurnPresentation(turn);
  const prompt = renderMessage(turn.prompt);
  const clock = element("div");
  const feed = element("div", { class: "turn-feed", "data-turn-feed": id }, clock);
  const result = element("div", { class: "turn-result", "data-turn-result": id });
  const actions = element("div", "turn-actions");

  renderTurnWorkStatus(clock, turn, presentation);
  renderTurnFeedProjection(feed, turn, presentation, renderMessage);
  renderCompletedTurnAfterAssistant(result, turn, presentation);
  // The artifact is looked for in the result just rendered, so this must come after
  // renderCompletedTurnAfterAssistant; before it the div is empty and the class would stay off.
  feed.classList.toggle("has-file-cards", result.querySelector("[data-artifact-path]") !== null);
  renderTurnMessageActions(actions, turn);
  const { waiting, active } = turnProgressFlags(turn, presentation);
  turnProcessDisclosure.render(feed, {
    sessionId,
    turnMessageId: id,
    waiting,
    active,
    steered: turn.steering.length > 0,
  });

  const status = expertWaterfallStatus(turn);
  const attributes = { class: "conversation-turn", "data-conversation-turn": id, "data-turn-status": status };
  return element(
    "section",
    attributes,
    prompt,
    feed,
    result,
    actions,
    ...turn.notes.map((note) => renderMessage(note)),
  );
}
