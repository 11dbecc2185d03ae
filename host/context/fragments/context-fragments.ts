/*
 * Gathers the blocks of context that accompany a request. Each block's lines come from a function
 * of its own, and fragment wraps them in the tags of their key and notes whether there were any.
 * Platform and time are parameters, so the same arguments can be rendered again in a test.
 */
import { hostPlatform } from "../../core/platform.ts";
import { activeInstructionLines, noExpertText } from "./active-instructions.ts";
import { environmentLines } from "./environment.ts";
import { type ContextFragment, type FragmentContext, fragment } from "./fragment.ts";
import { memoryLines } from "./memory.ts";
import { sessionStateLines } from "./session-state.ts";
import { skillsInstructionsLines } from "./skills-instructions.ts";
import { workspaceInstructionLines } from "./workspace-instructions.ts";

/** All that a request tells the model beside what was said, in the order in which it is recorded. */
export function renderContextFragments(
  context: FragmentContext,
  platform: NodeJS.Platform = hostPlatform(),
  now = new Date(),
): ContextFragment[] {
  // Each key appears once, and also when it is empty, so an earlier block can be ended by a newer
  // one. Only active_instructions has a text for that case.
  return [
    fragment("environment_context", environmentLines(context, platform, now)),
    fragment("active_instructions", activeInstructionLines(context), noExpertText),
    fragment("skills_instructions", skillsInstructionsLines(context.skillCatalog)),
    fragment("workspace_instructions", workspaceInstructionLines(context)),
    fragment("memory", memoryLines(context)),
    fragment("session_state", sessionStateLines(context)),
  ];
}
