import type { ThreadStarterAction } from "./catalog/records.ts";

/** "same": the action's result still stands in the composer. "confirm": applying it would replace something. */
export function decideAction(
  draft: string,
  action: ThreadStarterAction,
  lastAction: ThreadStarterAction | null,
  contextKey: string,
  lastContextKey = contextKey,
): "same" | "apply" | "confirm" {
  if (action.kind === "plugin") return "confirm";
  const isRepeated = JSON.stringify(action) === JSON.stringify(lastAction) && contextKey === lastContextKey;
  if (isRepeated && draft === action.prompt) return "same";
  return draft.trim() === "" ? "apply" : "confirm";
}
