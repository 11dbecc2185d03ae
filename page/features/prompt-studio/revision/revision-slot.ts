import type { PromptCorvantaRevisionContext } from "../../../../shared/media/revision/records.ts";
import { createPromptCorvantaAiCollaboration } from "./collaboration.ts";
import { promptCorvantaAiVariables } from "./prompt-variables.ts";
import type { RevisionSlot } from "./revision-state.ts";

interface CurrentTarget {
  contextKey: string;
  prompt: string;
  build(contextVersion: number, preservedConstraints: readonly string[]): PromptCorvantaRevisionContext;
}

/**
 * Takes a changed prompt into the collaboration. With other settings or references a new one takes its place, which keeps
 * only the constraints: what the AI has answered was meant for the old ones.
 */
export function followContext(
  slot: RevisionSlot | null | undefined,
  { contextKey, prompt, build }: CurrentTarget,
): RevisionSlot {
  const variables = promptCorvantaAiVariables(prompt);
  const previous = slot?.collaboration.snapshot();
  if (slot?.contextKey === contextKey) {
    slot.collaboration.editPrompt(prompt);
    slot.collaboration.setVariables(variables);
    return slot;
  }
  const context = build((previous?.contextVersion ?? 0) + 1, previous?.constraints ?? []);
  return { contextKey, collaboration: createPromptCorvantaAiCollaboration({ context, variables }) };
}
