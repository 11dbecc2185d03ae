import { el } from "../../elements.ts";
import { pluginPanelsHidden } from "../../signals.ts";

const panelSuffix = "-plugin-panel";
const roomSuffix = "-workbench-open";

/**
 * Closes the panels that plugins opened on the skills surface, except one. A panel "name-plugin-panel" has its room on the
 * surface while that carries the class "name-workbench-open".
 */
export function hidePluginPanels(keepOpen?: HTMLElement): void {
  const surface = el.skillsSurface;
  for (const panel of surface.querySelectorAll(`[id$="${panelSuffix}"]`)) {
    if (panel === keepOpen) continue;
    panel.classList.add("hidden");
    panel.ariaHidden = "true";
  }
  const keptRoom = keepOpen?.id.replace(panelSuffix, roomSuffix);
  const rooms = [...surface.classList].filter((name) => name.endsWith(roomSuffix) && name !== keptRoom);
  surface.classList.remove(...rooms);
  pluginPanelsHidden.emit(keepOpen);
}

const openers = new Map<string, (pluginId: string) => Promise<void>>();

/** Called once by the features, which lie above the shell. */
export function offerPanels(pluginIds: readonly string[], open: (pluginId: string) => Promise<void>): void {
  for (const pluginId of pluginIds) openers.set(pluginId, open);
}

export const hasPluginPanel = (pluginId: string): boolean => openers.has(pluginId);

/** Opens the plugin's panel on the skills surface, loading it first if needed. Returns false if it has none. */
export async function openPluginPanel(pluginId: string): Promise<boolean> {
  await openers.get(pluginId)?.(pluginId);
  return hasPluginPanel(pluginId);
}
