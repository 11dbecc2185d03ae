import type { ContextItem, ContextMessage } from "../../../shared/context/context-item.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { renderContextFragments } from "../fragments/context-fragments.ts";
import type { FragmentContext } from "../fragments/fragment.ts";
import { firstText, isModelOutput, type TurnId, textPart, userItem } from "./items.ts";

/** Updates stand before the turn's input until the model has answered; after that, moving them would rewrite what it saw. */
export function recordContextUpdates(
  { contextManager }: CorvantaBackendHost,
  sessionId: string,
  turnId: TurnId,
  context: FragmentContext,
): void {
  const history = contextManager.items(sessionId);
  const updates = contextUpdatesFor(history, turnId, context);
  const ofTurn = turnId ? history.filter((item) => item.turnId === turnId) : [];
  // Behind an earlier update of the same turn, or the older text would count as the latest.
  const input = ofTurn.find((item) => item.type !== "message" || item.kind !== "context_update");
  if (input && !ofTurn.some(isModelOutput)) contextManager.insertBefore(sessionId, input.id, updates);
  else contextManager.append(sessionId, updates);
}

/** The fragments whose text is not the latest that the items hold. */
export function contextUpdatesFor(
  items: readonly ContextItem[],
  turnId: TurnId,
  context: FragmentContext,
): ContextMessage[] {
  const latest = latestContextFragments(items);
  return renderContextFragments(context)
    .filter(({ key, text, empty }) => (latest.has(key) ? latest.get(key) !== text : !empty))
    .map(({ key, text }) => ({ ...userItem(turnId, "context_update", textPart(text)), contextKey: key }));
}

function latestContextFragments(items: readonly ContextItem[]): Map<string | undefined, string | undefined> {
  const updates = items.filter((item) => item.type === "message").filter(({ kind }) => kind === "context_update");
  return new Map(updates.map((update) => [update.contextKey, firstText(update)]));
}
