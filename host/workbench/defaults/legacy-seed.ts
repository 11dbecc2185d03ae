// Recognises what earlier releases set up by themselves and nobody has used since.
import type { ProviderConfig, ProviderSettings } from "../../../shared/providers/provider-settings.ts";
import { createDefaultProviderSettings } from "../../providers/settings/provider-settings.ts";
import type { InitialFocus } from "./initial-state.ts";

/** The demonstration folder that early releases opened. No installation is known to have one, and no path is like it. */
const LEGACY_SEED_WORKSPACE_PATH = "\0";

/** True for a workbench that never left the demonstration folder. */
export function shouldResetLegacySeedState(
  {
    activeProject,
    recentProjects,
    recentSessions,
  }: Pick<InitialFocus, "activeProject" | "recentProjects" | "recentSessions">,
  seedPath = LEGACY_SEED_WORKSPACE_PATH,
): boolean {
  const isSeedOrNowhere = (path: string) => path === "" || path === seedPath;
  return (
    activeProject.path === seedPath &&
    recentProjects.some(({ path }) => path === seedPath) &&
    recentProjects.every(({ path }) => isSeedOrNowhere(path)) &&
    recentSessions.every(({ workspacePath }) => isSeedOrNowhere(workspacePath))
  );
}

/** True while an Anthropic provider is the active one only because an early release had chosen it. */
export function isPristineAnthropicDefault({ providers, activeProviderId }: ProviderSettings): boolean {
  const anthropic = providers.find(({ kind }) => kind === "anthropic");
  return anthropic?.enabled === true && activeProviderId === anthropic.id && !providers.some(isConfigured);
}

function isConfigured({ kind, apiKey, baseUrl, model }: ProviderConfig): boolean {
  const untouched = createDefaultProviderSettings().providers.find((provider) => provider.kind === kind);
  const isChanged = (value: string, own: string | undefined) =>
    own !== undefined && value.trim() !== "" && value !== own;
  return apiKey.trim() !== "" || isChanged(baseUrl, untouched?.baseUrl) || isChanged(model, untouched?.model);
}
