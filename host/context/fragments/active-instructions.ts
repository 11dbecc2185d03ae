/*
 * Passes on the chosen expert's instructions, and holds the text that stands in when there are
 * none.
 */
import type { FragmentContext } from "./fragment.ts";

export const noExpertText =
  "No expert is active now. Earlier active instructions and the skills they required no longer apply; answer as Corvanta.";

export function activeInstructionLines({ expertInstructions = [] }: FragmentContext): readonly string[] {
  return expertInstructions;
}
