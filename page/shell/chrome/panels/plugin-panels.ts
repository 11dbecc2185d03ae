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
