import type { FragmentContext } from "./fragment.ts";

/** Shared by all rule documents. */
export const WORKSPACE_INSTRUCTIONS_MAX_BYTES = 32 * 1024;

/** Earlier documents win: the one that goes beyond the budget is cut, and those behind it are left out. */
export function workspaceInstructionLines({ workspaceInstructions = [] }: FragmentContext): string[] {
  if (workspaceInstructions.length === 0) return [];
  const lines = ["Follow these project rule documents from the selected workspace."];
  let budget = WORKSPACE_INSTRUCTIONS_MAX_BYTES;
  for (const { path, content } of workspaceInstructions) {
    if (budget <= 0) break;
    const bytes = Buffer.from(content);
    lines.push("", `## ${path}`, bytes.length <= budget ? content : bytes.toString("utf8", 0, budget));
    budget -= bytes.length;
  }
  return lines;
}
