import { hidePluginPanels, offerPanels, stepOutOfPanel } from "../shell/chrome/panels/plugin-panels.ts";
import { setSecondarySurface } from "../shell/chrome/surfaces.ts";
import { setActiveView } from "../shell/chrome/views.ts";
import { el } from "../shell/elements.ts";
import { clearRuntimeError, errorReason, setRuntimeError, showToast } from "../shell/notices.ts";
import { joinRender, render } from "../shell/render.ts";
import { placeLeft, pluginPanelsHidden } from "../shell/signals.ts";
import { translated } from "../texts/fixed-texts.ts";
import { announceChanges, windowServices } from "./frame/glue.ts";
import { loadOnce } from "./frame/load-once.ts";
import { createPresence, type Presence } from "./frame/presence.ts";
import type { PageServices, Panel, PanelModule } from "./panel.ts";
import { panels } from "./panels.ts";
import { starts } from "./starts.ts";

interface MountedPanel extends Presence {
  id: string;
  root: HTMLElement;
}

const openFailure = "Failed to open the panel";

/** Offers the features' panels to the window and runs their starts: once, when the page loads. */
export function startFeatures(list: Record<string, () => Promise<PanelModule>> = panels, featureStarts = starts): void {
  let shown: MountedPanel | null = null;
  /** The panel that was asked for last, until the user goes elsewhere. */
  let wanted: string | null = null;
  const mounted = loadOnce(async (id: string) => mount(id, await list[id]!(), page));
  // `panels` ties each id to the type of its controller, which a list of any panels can't.
  const page = { ...windowServices(), open, load: async (id: string) => (await mounted(id)).view } as PageServices;

  async function open(id: string): Promise<Panel | undefined> {
    const mayGo = shown?.id === id || stepOutOfPanel();
    if (mayGo !== true && !(await mayGo)) return;
    // A panel steps aside for its approvals, which are shown in this view.
    setActiveView("workbench");
    setSecondarySurface("skills");
    wanted = id;
    try {
      const opened = await mounted(id);
      clearRuntimeError(openFailure);
      if (wanted !== id) return;
      show(opened);
      return opened.view;
    } catch (error) {
      setRuntimeError(openFailure, error);
      // The notice lies under the surface.
      showToast(`${translated(openFailure)}: ${errorReason(error)}`, "danger");
    } finally {
      render();
    }
  }

  function show(panel: MountedPanel): void {
    hidePluginPanels(panel.root);
    panel.root.classList.remove("hidden");
    panel.root.ariaHidden = "false";
    el.skillsSurface.classList.add(`${nameOf(panel.id)}-workbench-open`);
    // A second caller may be waiting for the same panel.
    wanted = panel.id;
    shown = panel;
    panel.show();
  }

  offerPanels({ ids: Object.keys(list), open, mayLeave: () => shown?.mayLeave() ?? true });
  joinRender("featurePanel", () => {
    announceChanges();
    shown?.view.render();
  });
  placeLeft.on(() => hidePluginPanels());
  pluginPanelsHidden.on((keptOpen) => {
    wanted = null;
    const left = shown;
    if (left?.root === keptOpen) return;
    shown = null;
    left?.hide();
  });
  for (const start of featureStarts) {
    try {
      start(page);
    } catch (error) {
      // One broken feature must not keep the window from starting.
      console.error("A feature failed to start:", error);
    }
  }
}

function mount(id: string, module: PanelModule, page: PageServices): MountedPanel {
  const root = document.createElement("section");
  root.id = `${nameOf(id)}-plugin-panel`;
  root.className = "plugin-panel hidden";
  el.skillsSurface.append(root);
  try {
    return { id, root, ...createPresence((presence) => module.mount(root, { ...page, ...presence })) };
  } catch (error) {
    root.remove();
    throw error;
  }
}

const nameOf = (pluginId: string) => pluginId.replace(/^plugin-/, "");
