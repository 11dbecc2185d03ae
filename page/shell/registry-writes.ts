// The host takes a registry only as a whole list, so two writes at once would undo each other. Each registry has one
// queue, and a write derives its list from the newest record when its turn comes.
import type { McpServerEntry, PluginEntry } from "../../shared/session/workbench-records.ts";
import type { SkillRegistryEntry } from "../../shared/skills/skill-registry.ts";
import { state } from "./state.ts";

/** Runs writes one after the other. A failed write rejects its own caller, and the queue goes on. */
export function createWriteQueue(): <Result>(write: () => Promise<Result>) => Promise<Result> {
  let last: Promise<unknown> = Promise.resolve();
  return (write) => {
    const result = last.then(write, write);
    last = result;
    return result;
  };
}

const skillQueue = createWriteQueue();
const pluginQueue = createWriteQueue();
const mcpQueue = createWriteQueue();

type ListChange<Entry> = (entries: Entry[]) => Entry[];

export const writeSkills = (change: ListChange<SkillRegistryEntry>) =>
  skillQueue(async () => {
    state.skillRegistry = await corvantaApi.updateSkillRegistry({ skills: change(state.skillRegistry?.skills ?? []) });
    return state.skillRegistry;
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
