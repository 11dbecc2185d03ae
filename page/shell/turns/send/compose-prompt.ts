import { findSkillByInvocationToken, skillInvocationToken } from "../../../../shared/skills/skill-lookup.ts";
import { buildExpandedSkillPrompt } from "../../../../shared/skills/skill-prompt.ts";
import type { SkillRegistryEntry } from "../../../../shared/skills/skill-registry.ts";
import { conversationSkills } from "../../../composer/skills/active-skill.ts";

export interface ComposedPrompt {
  /** What the model is told. */
  prompt: string;
  /** What the conversation shows. */
  displayPrompt: string;
  skillId?: string;
}

const skillShortcut = /^[/$]([a-z0-9][a-z0-9-]*)(?:\s+(.*))?$/is;

/** The skill is the one of the draft's chip, or the one whose word opens the text. */
export function composePrompt(text: string, chosenSkill: SkillRegistryEntry | null = null): ComposedPrompt {
  if (chosenSkill) return skillPrompt(chosenSkill, text);
  const [, word = "", rest = ""] = skillShortcut.exec(text) ?? [];
  const calledSkill = findSkillByInvocationToken(conversationSkills(), word);
  return calledSkill ? skillPrompt(calledSkill, rest) : { prompt: text, displayPrompt: text };
}

function skillPrompt(skill: SkillRegistryEntry, focus: string): ComposedPrompt {
  const token = skillInvocationToken(skill);
  return {
    prompt: buildExpandedSkillPrompt(skill, token, focus),
    displayPrompt: `/${token} ${focus}`.trimEnd(),
    skillId: skill.id,
  };
}
