/** A skill as the host lists it for the page and the model. */
export interface SkillRegistryEntry {
  id: string;
  name: string;
  /** One line. */
  summary: string;
  description: string;
  status: "enabled" | "disabled" | "draft";
  sourceLabel: string;
  tags: string[];
  triggerHints: string[];
  outputs: string[];
  /** The word that calls the skill, usually after "$". */
  commandHint: string | null;
  skillMarkdown: string | null;
  /** Only such a skill can be chosen for a prompt. */
  useInConversation: boolean;
}

export interface SkillRegistry {
  skills: SkillRegistryEntry[];
  lastUpdatedAt: string;
}
