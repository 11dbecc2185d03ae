// The host takes these records only as a whole. Each has one queue, in which a write is made from the newest record when
// its turn comes; otherwise two quick changes would undo each other. A refusal rejects its caller, who also renders.
import type { ProviderSettings } from "../../shared/providers/provider-settings.ts";
import type { McpServerEntry, PluginEntry } from "../../shared/session/workbench-records.ts";
import type { SkillRegistry } from "../../shared/skills/skill-registry.ts";
import { state } from "./state.ts";
import { createWriteQueue } from "./write-queue.ts";

type Change<Value> = (newest: Value) => Value;
type Registry = "providerSettings" | "mcpRegistry" | "pluginRegistry" | "skillRegistry";
type Stored<Name extends Registry> = NonNullable<(typeof state)[Name]>;

function writesTo<Name extends Registry, Value>(
  name: Name,
  send: (change: Change<Value>, newest: Stored<Name>) => Promise<Stored<Name>>,
) {
  const inTurn = createWriteQueue();
  return (change: Change<Value>): Promise<Stored<Name>> =>
    inTurn(async () => {
      const newest = state[name];
      if (!newest) throw new Error("The workbench has not been read yet.");
      const stored = await send(change, newest);
      state[name] = stored;
      return stored;
    });
}

export const writeProviderSettings = writesTo("providerSettings", (change: Change<ProviderSettings>, settings) =>
  corvantaApi.updateProviderSettings(change(settings)),
);

export const writeMcpServers = writesTo("mcpRegistry", (change: Change<McpServerEntry[]>, { servers }) =>
  corvantaApi.updateMcpRegistry({ servers: change(servers) }),
);

export const writePlugins = writesTo("pluginRegistry", (change: Change<PluginEntry[]>, { plugins }) =>
  corvantaApi.updatePluginRegistry({ plugins: change(plugins) }),
);

export const writeSkills = writesTo("skillRegistry", (change: Change<SkillRegistry["skills"]>, { skills }) =>
  corvantaApi.updateSkillRegistry({ skills: change(skills) }),
);
