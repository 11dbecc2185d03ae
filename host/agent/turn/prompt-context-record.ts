import type { HistoryPromptContext } from "../../context/recording/prompt-context.ts";

/** What the model is told in a turn. The object itself is the key to the turn's tool policy, so it is never copied. */
export interface ProviderPromptContext extends HistoryPromptContext {
  sessionId: string;
  /** A call on the phone stays out of the thread's history. */
  interactionMode?: "phone";
}

export const usesHistory = ({ interactionMode }: ProviderPromptContext): boolean => interactionMode !== "phone";
