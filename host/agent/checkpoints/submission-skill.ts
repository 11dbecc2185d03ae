interface ConversationSkill {
  id: string;
  status: string;
  useInConversation: boolean;
  /** What the user can type to choose the skill, such as "/deploy". */
  commandHint?: string | null;
}

interface SkillChoice {
  skillId?: string | null;
  prompt: string;
  displayPrompt?: string | null;
}

/** The skill that a submission chose, by id or by a command at the start of its prompt; null when it chose none. */
export function resolveSubmissionSkill<Skill extends ConversationSkill>(
  submission: SkillChoice,
  skills: readonly Skill[],
): Skill | null {
  const usable = skills.filter((skill) => skill.status === "enabled" && skill.useInConversation);
  if (submission.skillId) return usable.find((skill) => skill.id === submission.skillId) ?? null;

  const command = /^[/$](\S+)/.exec((submission.displayPrompt ?? submission.prompt).trim())?.[1]?.toLowerCase();
  if (!command) return null;
  return usable.find((skill) => commandsOf(skill).includes(command)) ?? null;
}

function commandsOf({ id, commandHint }: ConversationSkill): string[] {
  const names = [id, id.replace(/^workspace-skill:/, ""), commandHint?.replace(/^[/$]/, "") ?? ""];
  return names.map((name) => name.toLowerCase());
}
