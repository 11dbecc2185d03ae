// The host takes a registry only as a whole list, so two writes at once would undo each other. Each registry has one
// queue, and a write derives its list from the newest record when its turn comes.
import type { ProviderSettings } from "../../shared/providers/provider-settings.ts";
import { createSerialQueue } from "../../shared/serial-queue.ts";
import type { McpServerEntry, PluginEntry } from "../../shared/session/workbench-records.ts";
import type { SkillRegistry, SkillRegistryEntry } from "../../shared/skills/skill-registry.ts";
import { state } from "./state.ts";

const skillQueue = createSerialQueue();
const pluginQueue = createSerialQueue();
const mcpQueue = createSerialQueue();
const providerQueue = createSerialQueue();

type ListChange<Entry> = (entries: Entry[]) => Entry[];

let projectSkills = (registry: SkillRegistry) => registry;

/** The hub keeps the user's unsaved choices over every registry that arrives. */
export function projectSkillRegistries(project: typeof projectSkills): void {
  projectSkills = project;
}

export function takeSkillRegistry(registry: SkillRegistry | null): void {
  state.skillRegistry = registry && projectSkills(registry);
}

/** Returns the registry as the host stored it. */
export const writeSkills = (change: ListChange<SkillRegistryEntry>) =>
  skillQueue(async () => {
    const stored = await corvantaApi.updateSkillRegistry({ skills: change(state.skillRegistry?.skills ?? []) });
    takeSkillRegistry(stored);
    return stored;
  });

export const writePlugins = (change: ListChange<PluginEntry>) =>
  pluginQueue(async () => {
    const plugins = change(state.pluginRegistry?.plugins ?? []);
    state.pluginRegistry = await corvantaApi.updatePluginRegistry({ plugins });
    return state.pluginRegistry;
  });

export const writeMcpServers = (change: ListChange<McpServerEntry>) =>
  mcpQueue(async () => {
    state.mcpRegistry = await corvantaApi.updateMcpRegistry({ servers: change(state.mcpRegistry?.servers ?? []) });
    return state.mcpRegistry;
  });

export const writeProviderSettings = (change: (settings: ProviderSettings) => ProviderSettings) =>
  providerQueue(async () => {
    if (!state.providerSettings) throw new Error("The provider settings have not been read yet.");
    state.providerSettings = await corvantaApi.updateProviderSettings(change(state.providerSettings));
    return state.providerSettings;
  });
