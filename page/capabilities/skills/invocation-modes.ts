// Switching between "the model may pick this skill" and "only when I name it": shown at once, saved in batches.
import type { SkillRegistry, SkillRegistryEntry } from "../../../shared/skills/skill-registry.ts";

export type InvocationMode = "implicit" | "explicit";

export const invocationMode = (skill: SkillRegistryEntry): InvocationMode =>
  skill.allowImplicitInvocation === false ? "explicit" : "implicit";

export interface InvocationOptions {
  read(): SkillRegistry;
  save(skills: SkillRegistryEntry[]): Promise<SkillRegistry>;
  update(registry: SkillRegistry): void;
  failed(error: unknown): void;
}

export interface SkillInvocationController {
  /** Returns the registry with the unsaved choices applied. Every registry that arrives has to pass here. */
  project(registry: SkillRegistry): SkillRegistry;
  /** Resolves when the save that carries the choice has ended. */
  setMode(skillId: string, mode: InvocationMode): Promise<void>;
}

interface Change {
  mode: InvocationMode;
  /** The entry as the host last stored it. */
  previous: SkillRegistryEntry;
}

export function createSkillInvocationController({
  read,
  save,
  update,
  failed,
}: InvocationOptions): SkillInvocationController {
  const pending = new Map<string, Change>();
  let flushing: Promise<void> | null = null;

  function project(registry: SkillRegistry): SkillRegistry {
    return pending.size === 0 ? registry : withChanges(registry, pending, withMode);
  }

  /** Takes the batch out of the pending changes, and returns those of it that no newer choice has replaced. */
  function settle(batch: Map<string, Change>): Map<string, Change> {
    const settled = new Map([...batch].filter(([id, change]) => pending.get(id) === change));
    for (const id of settled.keys()) pending.delete(id);
    return settled;
  }

  function rebase(saved: SkillRegistry): void {
    for (const [id, change] of pending) {
      const stored = saved.skills.find((skill) => skill.id === id);
      if (stored) change.previous = stored;
      else pending.delete(id);
    }
  }

  async function flush(): Promise<void> {
    while (pending.size > 0) {
      const batch = new Map(pending);
      try {
        const saved = await save(project(read()).skills);
        settle(batch);
        rebase(saved);
        update(project(saved));
      } catch (error) {
        update(project(withChanges(read(), settle(batch), rolledBack)));
        failed(error);
      }
    }
    flushing = null;
  }

  return {
    project,
    async setMode(skillId, mode) {
      const skill = read().skills.find(({ id }) => id === skillId);
      if (skill?.kind !== "skill" || invocationMode(skill) === mode) return;
      pending.set(skillId, { mode, previous: pending.get(skillId)?.previous ?? skill });
      update(project(read()));
      flushing ??= flush();
      await flushing;
    },
  };
}

function withChanges(
  registry: SkillRegistry,
  changes: Map<string, Change>,
  apply: (skill: SkillRegistryEntry, change: Change) => SkillRegistryEntry,
): SkillRegistry {
  const skills = registry.skills.map((skill) => {
    const change = changes.get(skill.id);
    return change ? apply(skill, change) : skill;
  });
  return { ...registry, skills };
}

function withMode(skill: SkillRegistryEntry, { mode }: Change): SkillRegistryEntry {
  return { ...skill, allowImplicitInvocation: mode === "implicit", implicitInvocationOverride: mode === "implicit" };
}

function rolledBack(
  { implicitInvocationOverride: _, ...skill }: SkillRegistryEntry,
  { previous }: Change,
): SkillRegistryEntry {
  const { allowImplicitInvocation, implicitInvocationOverride } = previous;
  return {
    ...skill,
    allowImplicitInvocation,
    ...(implicitInvocationOverride === undefined ? {} : { implicitInvocationOverride }),
  };
}
