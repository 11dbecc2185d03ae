import type { PluginEntry } from "../../../shared/session/workbench-records.ts";
import { openSecondarySurface } from "../../shell/chrome/navigation.ts";
import { hasPluginPanel, hidePluginPanels, openPluginPanel } from "../../shell/chrome/panels/plugin-panels.ts";
import { el } from "../../shell/elements.ts";
import { showToast } from "../../shell/notices.ts";
import { render } from "../../shell/render.ts";
import { state } from "../../shell/state.ts";
import { shownText } from "../../texts/catalog-texts.ts";
import { defineTexts } from "../../texts/texts.ts";
import { comesLaterLine } from "./comes-later.ts";
import { externalBrowserApps, openExternalBrowserAppPanel } from "./external-browser-app.ts";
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

export const appComesLater = (pluginId: string): boolean =>
  !hasPluginPanel(pluginId) && !externalBrowserApps.has(pluginId);

/** Opens an app's panel on the skills surface, in place of the hub. */
export async function openCapabilityHubPlugin(pluginId: string): Promise<void> {
  const plugin = appCatalog().find(({ id }) => id === pluginId);
  if (plugin?.status !== "enabled") return showToast(t("unavailable"), "warning");
  state.selectedPluginId = pluginId;
  state.skillManagementOpen = false;
  showHubSurface();
  const hasPanel =
    (await openPluginPanel(pluginId)) || openExternalBrowserAppPanel(el.skillsSurface, pluginId, showHubSurface);
  if (!hasPanel) showToast(comesLaterLine(shownText(plugin.name)));
  render();
}

export function showHubSurface(): void {
  hidePluginPanels();
  openSecondarySurface("skills");
  render();
}
