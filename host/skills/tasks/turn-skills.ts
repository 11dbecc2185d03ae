// What a turn knows of the skills of its session's workspace.
import type { SkillRegistryEntry } from "../../../shared/skills/skill-registry.ts";
import { resolveSubmissionSkill } from "../../agent/checkpoints/submission-skill.ts";
import type { ProviderPromptContext } from "../../agent/turn/prompt-context-record.ts";
import type { InstructedSkill } from "../../context/recording/prompt-context.ts";
import type { SkillChoice } from "../../context/recording/skills.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { expertPromptContext } from "../experts/dependency-facts.ts";
import { skillsOfSession } from "../registry/held-registry.ts";
import { isReadableSkill } from "../registry/skill-entries.ts";

export function chosenSkill(
  host: CorvantaBackendHost,
  sessionId: string,
  choice: SkillChoice,
): SkillRegistryEntry | null {
  // Most prompts name no skill, and then no folder need be read.
  if (!choice.skillId && !/^\s*[/$]/.test(choice.displayPrompt ?? choice.prompt)) return null;
  return resolveSubmissionSkill(choice, skillsOfSession(host, sessionId).skills);
}

/** The skill that a submission chose, if the model may read it. */
export function findReadableSkill(
  host: CorvantaBackendHost,
  sessionId: string,
  choice: SkillChoice,
): InstructedSkill | null {
  const skill = chosenSkill(host, sessionId, choice);
  return skill && isReadableSkill(skill) ? skill : null;
}

/** What the model is told of the skills that it may pick, and of the turn's expert. */
export function skillPromptContext(
  host: CorvantaBackendHost,
  sessionId: string,
  turnMessageId: string | null,
): Pick<ProviderPromptContext, "skillCatalog" | "expertInstructions" | "expertSkills"> {
  const skillCatalog = skillsOfSession(host, sessionId)
    .skills.filter((skill) => isReadableSkill(skill) && skill.allowImplicitInvocation)
    .map(({ id, name, description }) => ({ id, name: onOneLine(name), description: onOneLine(description) }));
  return { skillCatalog, ...expertPromptContext(host, sessionId, turnMessageId) };
}

const onOneLine = (text: string) => text.replace(/\s+/g, " ");
