import type { PromptSubmission } from "../../../sessions/admission/agent-turn.ts";

/** True for what the composer makes of "/doz-ariz": a line that names the skill, its instructions, then the task. */
export const isExpandedLlmWikiSkillPrompt = (prompt: string): boolean => prompt.startsWith("Use /doz-ariz (");

/** What the user wrote after the command; null for any other prompt. */
export function knowledgeCommandArgument({ prompt, displayPrompt = prompt }: PromptSubmission): string | null {
  const typed = /^[/$]doz-ariz\s(.*)/s.exec(displayPrompt)?.[1];
  if (typed !== undefined) return typed;
  return isExpandedLlmWikiSkillPrompt(prompt) ? (/^Task: (.*)/ms.exec(prompt)?.[1] ?? null) : null;
}
