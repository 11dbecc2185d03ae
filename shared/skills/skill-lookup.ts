// Finding a skill by the word that calls it, or by what a person types into a search.

/** What the lookups read of a registry entry. */
export interface SearchableSkill {
  id: string;
  name: string;
  summary: string;
  description: string;
  status: "enabled" | "disabled" | "draft";
  useInConversation: boolean;
  commandHint: string | null;
  sourceLabel: string;
  tags: string[];
  triggerHints: string[];
  outputs: string[];
  skillMarkdown: string | null;
}

const withoutSigil = (word: string): string => word.trim().replace(/^[$/]/, "").toLowerCase();

export function skillInvocationToken({ id, commandHint }: Pick<SearchableSkill, "id" | "commandHint">): string {
  return withoutSigil(commandHint ?? "") || id.toLowerCase();
}

/** True for a skill that a prompt may be sent with. */
export function isConversationSkill(skill: Pick<SearchableSkill, "status" | "useInConversation">): boolean {
  return skill.status === "enabled" && skill.useInConversation;
}

export function findSkillByInvocationToken<Skill extends SearchableSkill>(
  skills: readonly Skill[],
  token: string,
): Skill | null {
  const word = token.trim().toLowerCase();
  if (word === "") return null;
  const answersToWord = (skill: Skill) => {
    const id = skill.id.toLowerCase();
    const name = skill.name.toLowerCase().replace(/[^a-z0-9-]+/g, "-");
    return [id, id.replace(/^workspace-skill:/, ""), skillInvocationToken(skill), name].includes(word);
  };
  return skills.find(answersToWord) ?? null;
}

export function skillMatchesSearch(skill: SearchableSkill, query: string): boolean {
  const { id, commandHint, name, summary, description, sourceLabel, tags, triggerHints, outputs } = skill;
  const texts = [id, commandHint, name, summary, description, sourceLabel, ...tags, ...triggerHints, ...outputs];
  return texts.join(" ").toLowerCase().includes(withoutSigil(query));
}
