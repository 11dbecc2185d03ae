// What belongs to a collaboration and outlasts the assistants that show it.
import type { PromptCorvantaAiCollaboration, RevisionInput } from "./collaboration.ts";

export interface ActiveRequest {
  /** Of the collaboration's pending request. */
  token: number;
  /** Settles when the collaboration has the answer, or the error made of a failure. */
  promise: Promise<void>;
  startedAt: number;
  phase: "preparing" | "model" | "organizing";
}

export const activeRequests = new WeakMap<PromptCorvantaAiCollaboration, ActiveRequest>();

/** For another attempt, the answer to a question, and the direction to remember. */
export const lastInputs = new WeakMap<PromptCorvantaAiCollaboration, RevisionInput>();

/** Draws each assistant that shows the collaboration. */
export const bindingRefreshers = new WeakMap<PromptCorvantaAiCollaboration, Set<() => void>>();

export function refreshBindings(collaboration: PromptCorvantaAiCollaboration): void {
  for (const refresh of [...(bindingRefreshers.get(collaboration) ?? [])]) refresh();
}
