import { isConversationSkill } from "../../../shared/skills/skill-lookup.ts";
import type { SkillRegistryEntry } from "../../../shared/skills/skill-registry.ts";
import { generations } from "../../shell/guards.ts";
import { state } from "../../shell/state.ts";
import { closeComposerMentions } from "../mentions/mention-state.ts";

const none: readonly SkillRegistryEntry[] = [];

export const registeredSkills = (): readonly SkillRegistryEntry[] => state.skillRegistry?.skills ?? none;

const usableByRegistry = new WeakMap<readonly SkillRegistryEntry[], readonly SkillRegistryEntry[]>();

/** Returns the same list until the registry changes: streamed text is drawn anew when its skills are other ones. */
export function conversationSkills(): readonly SkillRegistryEntry[] {
  const skills = registeredSkills();
  if (!usableByRegistry.has(skills)) usableByRegistry.set(skills, skills.filter(isConversationSkill));
  return usableByRegistry.get(skills)!;
}

export function findConversationSkill(skillId: string | null): SkillRegistryEntry | null {
  return conversationSkills().find(({ id }) => id === skillId) ?? null;
}

/** A skill that was switched off meanwhile keeps its chip, so that the user sees it and can take it away. */
export function activeComposerSkillEntry(): SkillRegistryEntry | null {
  return registeredSkills().find(({ id }) => id === state.activeComposerSkillId) ?? null;
}

/** The user's own choice of a skill, or of none: it ends whatever had bound one to the draft. */
export function bindComposerSkill(skillId: string | null): void {
  generations.composerDraftRevision++;
  state.activeComposerSkillId = skillId;
  state.threadStarterSkillBinding = null;
  state.videoReelmarkPendingContinuation = null;
  closeComposerMentions();
}
