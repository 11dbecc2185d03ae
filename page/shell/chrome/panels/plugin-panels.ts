import { el } from "../../elements.ts";
import { render } from "../../render.ts";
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

interface OfferedPanels {
  ids: readonly string[];
  open(pluginId: string): Promise<unknown>;
  /** Returns true at once unless the panel that is shown has unsaved work. */
  mayLeave(): boolean | Promise<boolean>;
}

let offered: OfferedPanels | undefined;

/** Called once by the features, which lie above the shell. */
export function offerPanels(panels: OfferedPanels): void {
  offered = panels;
}

export const hasPluginPanel = (pluginId: string): boolean => offered?.ids.includes(pluginId) ?? false;

/** Opens the plugin's panel on the skills surface, loading it first if needed. Returns false if it has none. */
export async function openPluginPanel(pluginId: string): Promise<boolean> {
  if (!hasPluginPanel(pluginId)) return false;
  await offered?.open(pluginId);
  return true;
}

/**
 * Asks the panel that is shown whether the user may leave it. The answer comes at once unless the panel has unsaved work;
 * a panel that agrees later is hidden, so that it isn't asked twice on one way out.
 */
export function stepOutOfPanel(): boolean | Promise<boolean> {
  const answer = offered?.mayLeave() ?? true;
  if (typeof answer === "boolean") return answer;
  return answer.then((agrees) => {
    if (agrees) hidePluginPanels();
    return agrees;
  });
}

/** Runs `go` at once, or when the panel that is shown has agreed to be left, and then with a render. */
export function afterLeavingPanel(go: () => void): void {
  const answer = stepOutOfPanel();
  if (answer === true) go();
  if (typeof answer === "boolean") return;
  void answer.then((agrees) => {
    if (!agrees) return;
    go();
    render();
  });
}
