// The page expands a chosen skill into a prompt; the host recognises it and shows the model the user's own words.
interface PromptedSkill {
  name: string;
  summary: string;
  skillMarkdown?: string | null;
}

export function buildExpandedSkillPrompt(skill: PromptedSkill, token: string, focus: string): string {
  return [
    `Use /${token} (${skill.name}) for this task.`,
    ...(skill.skillMarkdown ? ["Skill instructions:", skill.skillMarkdown] : []),
    focus ? `Task: ${focus}` : `Focus: ${skill.summary}`,
  ].join("\n");
}

export function isExpandedSkillPrompt(prompt: string): boolean {
  return /^Use \/\S+ \(.*\) for this task\.\n(?:Skill instructions:\n|Task: |Focus: )/.test(prompt.trimStart());
}
