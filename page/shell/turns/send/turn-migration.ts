/*
 * Renames one turn across the page's state in a single pass, since its records are matched by id
 * and would fall apart if some kept the old one.
 */
import { migrateLiveTailProgressTurn } from "../../../runtime/live/live-tail-records.ts";
import { state } from "../../state.ts";
import { setTaskTimeline } from "../stream/timeline.ts";

/** Moves all that the page keeps of a turn from the id that it made up to the host's. */
export function migrateTurnProjectionId(previousId: string, nextId: string): void {
  if (previousId === nextId) return;
  // Items of other turns come back as the same object, not a copy.
  const moved = <Item extends { turnMessageId?: string | null }>(item: Item): Item =>
    item.turnMessageId === previousId ? { ...item, turnMessageId: nextId } : item;

  // The pending message is the turn's opening itself, so its own id changes rather than a
  // turnMessageId.
  if (state.pendingUserMessage?.id === previousId)
    state.pendingUserMessage = { ...state.pendingUserMessage, id: nextId };
  if (state.operationTurnMessageId === previousId) state.operationTurnMessageId = nextId;
  state.runtimeSteps = state.runtimeSteps.map(moved);
  state.interruptions = state.interruptions.map(moved);
  setTaskTimeline(state.taskTimeline.map(moved));
  for (const [id, stream] of Object.entries(state.streamingAnswers)) state.streamingAnswers[id] = moved(stream);
  migrateLiveTailProgressTurn(state, previousId, nextId);
}
