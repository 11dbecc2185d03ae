import type { PluginEntry } from "../../../shared/session/workbench-records.ts";
import { SOCIAL_SOURCE_PLUGIN_ID } from "../../../shared/skills/apps-not-included.ts";
import { openSecondarySurface } from "../../shell/chrome/navigation.ts";
import { hidePluginPanels, openPluginPanel } from "../../shell/chrome/panels/plugin-panels.ts";
import { el } from "../../shell/elements.ts";
import { showToast } from "../../shell/notices.ts";
import { render } from "../../shell/render.ts";
import { state } from "../../shell/state.ts";
import { defineTexts } from "../../texts/texts.ts";
import { openExternalBrowserAppPanel } from "./external-browser-app.ts";
import { socialSourcePluginCatalog } from "./social-source-entry.ts";

const t = defineTexts({
  unavailable: { "zh-CN": "该应用当前不可用，请先启用。", "en-US": "This app is unavailable. Enable it first." },
});

let folded = { from: undefined as PluginEntry[] | undefined, catalog: [] as PluginEntry[] };

/** The apps as the page presents them; the same list for as long as the registry is the same. */
export function appCatalog(): PluginEntry[] {
  const from = state.pluginRegistry?.plugins;
  if (from !== folded.from) folded = { from, catalog: socialSourcePluginCatalog(from ?? []) };
  return folded.catalog;
}

/** Opens an app's panel on the skills surface, in place of the hub. */
export async function openCapabilityHubPlugin(pluginId: string): Promise<void> {
  const plugin = appCatalog().find(({ id }) => id === pluginId);
  if (plugin?.status !== "enabled") return showToast(t("unavailable"), "warning");
  state.selectedPluginId = pluginId;
  state.skillManagementOpen = false;
  showHubSurface();
  if (!(await openPluginPanel(pluginId))) openExternalBrowserAppPanel(el.skillsSurface, pluginId, showHubSurface);
  render();
}

/** The social platforms have one workbench together. */
export const openChinaChannelPanel = (): Promise<void> => openCapabilityHubPlugin(SOCIAL_SOURCE_PLUGIN_ID);

export function showHubSurface(): void {
  hidePluginPanels();
  openSecondarySurface("skills");
  render();
}
