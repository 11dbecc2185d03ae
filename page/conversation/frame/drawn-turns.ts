// Remembers what the turns on screen were drawn from, so that a render builds only those that have changed.
import { renderPlace } from "../../shell/render.ts";
import type { Turn } from "../turn/turn.ts";
import { sameData } from "./same-data.ts";

let drawn = new Map<string, Turn>();
let drawnSurroundings: unknown;
let lastTurn: Turn | undefined;

/** Returns the turns that look as they did; `surroundings` is whatever all of them depend on, such as the language. */
export function unchangedTurns(turns: readonly Turn[], surroundings: unknown): Set<Turn> {
  const before = sameData(surroundings, drawnSurroundings) ? drawn : undefined;
  drawn = new Map(turns.map((turn) => [turn.id, turn]));
  drawnSurroundings = surroundings;
  lastTurn = turns.at(-1);
  return new Set(turns.filter((turn) => !mayStillMove(turn) && sameData(turn, before?.get(turn.id))));
}

/** The last turn on screen, before `unchangedTurns` is asked again. */
export const lastDrawnTurn = (): Turn | undefined => lastTurn;

/** Has the next render build a turn again, after a change that its records don't show, such as an opened row. */
export function forgetDrawnTurn(turnMessageId: string): void {
  drawn.delete(turnMessageId);
}

/** Draws the turn around an element again. */
export function redrawTurnOf(inside: Element): void {
  forgetDrawnTurn(inside.closest<HTMLElement>("[data-conversation-turn]")?.dataset.conversationTurn ?? "");
  renderPlace("conversation");
}

/** Clocks and paced texts move on without any record changing. */
const mayStillMove = (turn: Turn): boolean =>
  turn.isLatest || !turn.end || turn.hasBufferedText || turn.approval !== null;
