import { hidePluginPanels, offerPanels } from "../shell/chrome/panels/plugin-panels.ts";
import { setSecondarySurface } from "../shell/chrome/surfaces.ts";
import { el } from "../shell/elements.ts";
import { setRuntimeError } from "../shell/notices.ts";
import { joinRender, render } from "../shell/render.ts";
import { placeLeft, pluginPanelsHidden } from "../shell/signals.ts";
import { state } from "../shell/state.ts";
import { applyResponse } from "../shell/threads/responses.ts";
import type { Panel, PanelServices } from "./panel.ts";
import { panels } from "./panels.ts";

interface MountedPanel {
  root: HTMLElement;
  panel: Panel;
}

const mounted = new Map<string, Promise<MountedPanel>>();
let shown: MountedPanel | null = null;
/** The panel that was asked for last, until the person goes elsewhere. */
let wanted: string | null = null;

export function startPanels(list = panels): void {
  offerPanels(Object.keys(list), (pluginId) => open(pluginId, list));
  joinRender("featurePanel", () => shown?.panel.render());
  placeLeft.on(() => hidePluginPanels());
  pluginPanelsHidden.on((keptOpen) => {
    wanted = null;
    if (shown?.root === keptOpen) return;
    shown?.panel.hide?.();
    shown = null;
  });
}

async function open(pluginId: string, list: typeof panels): Promise<void> {
  setSecondarySurface("skills");
  wanted = pluginId;
  if (!mounted.has(pluginId)) mounted.set(pluginId, mount(pluginId, list));
  try {
    const opened = await mounted.get(pluginId)!;
    if (wanted !== pluginId) return;
    hidePluginPanels(opened.root);
    opened.root.classList.remove("hidden");
    opened.root.ariaHidden = "false";
    el.skillsSurface.classList.add(`${nameOf(pluginId)}-workbench-open`);
    shown = opened;
  } catch (error) {
    // The next opening tries again.
    mounted.delete(pluginId);
    setRuntimeError("Failed to open the panel", error);
  }
  render();
}

async function mount(pluginId: string, list: typeof panels): Promise<MountedPanel> {
  const module = await list[pluginId]!();
  const root = document.createElement("section");
  root.id = `${nameOf(pluginId)}-plugin-panel`;
  root.className = "plugin-panel hidden";
  el.skillsSurface.append(root);
  try {
    return { root, panel: module.mount(root, services()) };
  } catch (error) {
    root.remove();
    throw error;
  }
}

const nameOf = (pluginId: string) => pluginId.replace(/^plugin-/, "");

const services = (): PanelServices => ({
  api: corvantaApi,
  viewedSessionId: () => state.activeSessionId,
  applyResponse(response) {
    applyResponse(response);
    render();
  },
  close() {
    setSecondarySurface("none");
    render();
  },
});
