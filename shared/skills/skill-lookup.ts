// Finding a skill by the word that calls it, or by what a user types into a search.
import type { SkillRegistryEntry } from "./skill-registry.ts";

const withoutSigil = (word: string): string => word.trim().replace(/^[$/]/, "").toLowerCase();

export function skillInvocationToken({ id, commandHint }: Pick<SkillRegistryEntry, "id" | "commandHint">): string {
  return withoutSigil(commandHint ?? "") || id.toLowerCase();
}

/** True for a skill that a prompt may be sent with. */
export function isConversationSkill(skill: Pick<SkillRegistryEntry, "status" | "useInConversation">): boolean {
  return skill.status === "enabled" && skill.useInConversation;
}

export function findSkillByInvocationToken(
  skills: readonly SkillRegistryEntry[],
  token: string,
): SkillRegistryEntry | null {
  const word = token.trim().toLowerCase();
  if (word === "") return null;
  const answersToWord = (skill: SkillRegistryEntry) => {
    const id = skill.id.toLowerCase();
    const name = skill.name.toLowerCase().replace(/[^a-z0-9-]+/g, "-");
    return [id, id.replace(/^workspace-skill:/, ""), skillInvocationToken(skill), name].includes(word);
  };
  return skills.find(answersToWord) ?? null;
}

export function skillMatchesSearch(skill: SkillRegistryEntry, query: string): boolean {
  const { id, commandHint, name, summary, description, sourceLabel, tags, triggerHints, outputs } = skill;
  const texts = [id, commandHint, name, summary, description, sourceLabel, ...tags, ...triggerHints, ...outputs];
  return texts.join(" ").toLowerCase().includes(withoutSigil(query));
}
