/*
 * Joins the skills feature to the host: the state it holds, the operations it offers, what is
 * saved and restored, and which requests from the page it answers. State begins empty and is
 * replaced by `restore` when a stored document is read. The requests then run the host's
 * operations, and those that change a registry pass through `ifSavable` first.
 */
import { skillMembers } from "../../bridge/channels/skills.ts";
import type { SkillRegistry } from "../../shared/skills/skill-registry.ts";
import { ifSavable } from "../core/storage/when-saved.ts";
import type { Subject } from "../subject.ts";
import { ExpiringMap } from "./management/expiring-map.ts";
import { createSkillManagement } from "./management/host-service.ts";
import type { SkillManagementService } from "./management/management-service.ts";
import { SkillDraft } from "./management/skill-sources.ts";
import type { SkillPackageSource } from "./packages/read-package.ts";
import * as registries from "./registries/registry-updates.ts";
import {
  getSkillRegistry,
  refreshSkillRegistry,
  storedSkillRegistry,
  updateSkillRegistry,
} from "./registry/held-registry.ts";
import { normalizeSkillRegistry } from "./registry/normalize-skill.ts";
import { defaultSkillLibraryRoot } from "./registry/skill-roots.ts";
import { runSkillExecution } from "./tasks/skill-activation.ts";
import { beginSkillTask, settleSkillTask } from "./tasks/skill-tasks.ts";
import { findReadableSkill, skillPromptContext } from "./tasks/turn-skills.ts";

export interface SkillState {
  /** The folder of the personal skills. */
  readonly skillLibraryRoot: string;
  /**
   * Passed through `normalizeSkillRegistry` both at creation and on restore, so code that reads it
   * needn't handle a missing registry.
   */
  skillRegistry: SkillRegistry;
  /** The project that the page was last shown, whose skills the registry holds. May be empty. */
  skillRegistryWorkspace: string;
  readonly skillManagement: SkillManagementService;
  readonly skillSelections: ExpiringMap<SkillPackageSource>;
  /** By confirmation id: the frozen text of what the user confirmed. */
  readonly skillUiConfirmations: ExpiringMap<string>;
  /** The last draft that the agent prepared. */
  readonly skillDraftBySession: Map<string, SkillDraft>;
}

/**
 * The spread comes first, so an operation named below would win over one of the same name from the
 * registry updates.
 */
const operations = {
  ...registries,
  beginSkillTask,
  findReadableSkill,
  getSkillRegistry,
  refreshSkillRegistry,
  runSkillExecution,
  settleSkillTask,
  skillPromptContext,
  updateSkillRegistry,
};

export const skills: Subject<SkillState, typeof operations> = {
  operations,
  // The library folder can be set in the host's options, which keeps a test or a second host away
  // from the one in the home folder. The workspace begins empty, meaning that no project has been
  // shown.
  createState: (host) => ({
    skillLibraryRoot: host.options.skillLibraryRoot ?? defaultSkillLibraryRoot(),
    skillRegistry: normalizeSkillRegistry(null),
    skillRegistryWorkspace: "",
    skillManagement: createSkillManagement(host),
    skillSelections: new ExpiringMap(),
    skillUiConfirmations: new ExpiringMap(),
    skillDraftBySession: new Map(),
  }),
  // Lists the state that is kept per session id; a new map of that kind belongs here too.
  bySession: (host) => [host.skillDraftBySession],
  save: { skillRegistry: storedSkillRegistry },
  saveBySession: { skillDrafts: (host, sessionId) => host.skillDraftBySession.get(sessionId) },
  // A draft that no longer fits the schema becomes null instead of throwing, so one bad draft
  // doesn't stop the others from being restored.
  restore(host, stored) {
    host.skillRegistry = normalizeSkillRegistry(stored.document.skillRegistry);
    stored.fillBySession(host.skillDraftBySession, "skillDrafts", (draft) => SkillDraft.safeParse(draft).data ?? null);
  },
  // Reading, running and testing go straight to the host; the three registry updates are wrapped
  // because their result has to be stored.
  answer: (door, host) =>
    door.answer(skillMembers, {
      getSkillRegistry: host.getSkillRegistry,
      updateSkillRegistry: ifSavable(host, host.updateSkillRegistry),
      runSkillExecution: host.runSkillExecution,
      getMcpRegistry: host.getMcpRegistry,
      updateMcpRegistry: ifSavable(host, host.updateMcpRegistry),
      testMcpServer: host.testMcpServer,
      invokeMcpServer: host.invokeMcpServer,
      updatePluginRegistry: ifSavable(host, host.updatePluginRegistry),
    }),
  start: { others: (host) => void host.skillManagement.recover(host.skillLibraryRoot) },
};
