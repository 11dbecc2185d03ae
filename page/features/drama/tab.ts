import type { TargetOf } from "../../../shared/attention/records.ts";
import { holdFocus } from "../../controls/floating/modal.ts";
import { currentLanguage } from "../../texts/texts.ts";
import type { Panel } from "../panel.ts";
import { openPromptCorvantaDramaMaterialCreation } from "../prompt-studio/studio/drama-material.ts";
import type { DramaAsset, DramaMaterialOrigin } from "../prompt-studio/studio/drama-studio.ts";
import type { StudioPage } from "../prompt-studio/studio-page.ts";
import { bindPromptCorvantaDramaAssets, openPromptCorvantaDramaAssets } from "./assets/library.ts";
import { searchPromptLibrary } from "./inspiration/library-cases.ts";
import { applyPromptCorvantaDramaMaterialReturn } from "./inspiration/material-return.ts";
import { openDramaInspirationPicker } from "./inspiration/picker.ts";
import { screens } from "./joined-screens.ts";
import { bindPromptCorvantaDramaProject } from "./studio/bind.ts";
import { isStudioCovered } from "./studio/layers.ts";
import { closePromptCorvantaDramaProject, saveBeforeLeaving } from "./studio/leave.ts";
import { openPromptCorvantaDramaProject } from "./studio/opening.ts";
import { refreshProjects, scheduleRefresh } from "./studio/project-poll.ts";
import { status } from "./studio/status.ts";

export interface DramaTab extends Panel {
  /** True if the user can see on the screen what became of a shot or a film. */
  isResultOpen(target: TargetOf<"prompt-drama-result">): boolean;
  /** Shows a project, on the canvas also if the quick screens can't show it. The caller has opened the tab. */
  openProject(projectId: string, professional: boolean): Promise<void>;
  /**
   * Puts a picture of the image studio into the draft that asked for it, and shows the draft. Resolves to false if it is gone
   * or full, or has the picture already.
   */
  applyMaterial(origin: DramaMaterialOrigin, asset: DramaAsset): Promise<boolean>;
}

export function mount(root: HTMLElement, page: StudioPage, tools: HTMLElement): DramaTab {
  const { studios } = page;
  const place = (className: string) => Object.assign(document.createElement("div"), { className });
  const panel = place("drama-root");
  const assetsPanel = place("drama-root");
  root.append(panel, assetsPanel);

  const workspace = bindPromptCorvantaDramaProject({
    page,
    screens,
    panel,
    tools,
    onOpenAssets(projectId) {
      panel.hidden = true;
      workspace.updateTaskNotice();
      void openPromptCorvantaDramaAssets(assets, null, projectId);
      assetsPanel.focus();
    },
    onChooseInspiration: (target) =>
      openDramaInspirationPicker(target, (search) => searchPromptLibrary(studios, search)),
    async onCreateMaterial(origin) {
      const { studio } = await studios.load("image");
      openPromptCorvantaDramaMaterialCreation(studio, origin);
    },
  });

  // Escape would close the whole panel.
  assetsPanel.tabIndex = -1;
  holdFocus(assetsPanel, () => !assetsPanel.hidden && !page.whileShown().aborted);
  assetsPanel.addEventListener("keydown", (event) => {
    if (event.key !== "Escape" || event.isComposing || event.defaultPrevented) return;
    event.preventDefault();
    event.stopPropagation();
    assets.dispose?.();
    void openPromptCorvantaDramaProject(workspace);
  });

  const assets = bindPromptCorvantaDramaAssets({
    panel: assetsPanel,
    api: page.api,
    images: workspace.images,
    thumbnailAddress: page.thumbnailAddress,
    // The library may have changed what the projects refer to.
    onRestoreView: () => void openPromptCorvantaDramaProject(workspace),
    onOpenProject: (projectId) => void openProject(projectId, workspace.professional),
  });

  async function openProject(projectId: string, professional: boolean): Promise<void> {
    if (isStudioCovered(workspace) || !(await saveAndLeave().catch(() => false))) return;
    assets.dispose?.();
    Object.assign(workspace, { currentProjectId: projectId, episodeId: undefined, professional });
    await openPromptCorvantaDramaProject(workspace);
  }

  async function saveAndLeave(): Promise<boolean> {
    try {
      await saveBeforeLeaving(workspace);
      return true;
    } catch (error) {
      status(workspace, error);
      throw error;
    }
  }

  /** The screens take their words when they are built. */
  let drawnIn = currentLanguage();

  page.vetoLeaving(() => (workspace.professionalController || workspace.dirty ? saveAndLeave() : true));
  return {
    async show() {
      if (!workspace.isOpen || drawnIn !== currentLanguage()) {
        drawnIn = currentLanguage();
        assets.dispose?.();
        return openPromptCorvantaDramaProject(workspace);
      }
      // Elsewhere the user may have deleted or added what the studio shows.
      workspace.isOutdated = true;
      await refreshProjects(workspace).catch((error) => status(workspace, error));
      scheduleRefresh(workspace);
    },
    render: workspace.updateTaskNotice,
    hide: () => closePromptCorvantaDramaProject(workspace),
    openProject,
    isResultOpen({ projectId, episodeId, productionId }) {
      const { screen, currentProjectId, episodeId: shownEpisode, panel } = workspace;
      if (panel.hidden || projectId !== currentProjectId) return false;
      return screen.name === "quick" || (!productionId && episodeId === shownEpisode);
    },
    async applyMaterial(origin, asset) {
      // Another start of the page may have sent the user for the picture.
      if (!workspace.isOpen) await openPromptCorvantaDramaProject(workspace);
      if (isStudioCovered(workspace)) return false;
      assets.dispose?.();
      const isApplied = applyPromptCorvantaDramaMaterialReturn({
        origin,
        asset,
        apply: (material) => screens.applyQuickMaterialAsset(workspace, material),
      });
      if (isApplied) void studios.open("drama");
      return isApplied;
    },
  };
}
