// The library of all references that the user keeps for short dramas. It takes the place of the drama studio while it is open.
import { createLatestOnlyGuard } from "../../../controls/latest-only.ts";
import type { PageServices } from "../../panel.ts";
import type { AssetImages } from "../asset-image.ts";
import { refreshQuietly } from "./lists.ts";
import { clearScreen, drawScreen, PAGE_SIZE } from "./screen.ts";
import type { AssetLibrary, DramaAssetsApi } from "./state.ts";

export interface DramaAssetsOptions<View = unknown> {
  /** Hidden until the library is opened, and again when it is left. */
  panel: HTMLElement;
  api: DramaAssetsApi;
  /** Shared with the drama studio. */
  images: AssetImages;
  /** For files that aren't in the library yet. */
  thumbnailAddress: PageServices["thumbnailAddress"];
  /** The project that is open at first. */
  projectId?: string | undefined;
  /** Shows the view that the user came from, as it was handed to `openPromptCorvantaDramaAssets`. */
  onRestoreView(previousView: View | null): void;
  /** Opens the drama studio on a project. Without it, the projects of an asset are only listed. */
  onOpenProject?(projectId: string): void;
}

/** There is one for the page, whether the library is open or not. */
export interface DramaAssetsWorkspace<View = unknown> extends DramaAssetsOptions<View> {
  previousView: View | null;
  currentProjectId: string | undefined;
  /** Ends the open library without showing anything in its place. */
  dispose: (() => void) | undefined;
}

export function bindPromptCorvantaDramaAssets<View>(options: DramaAssetsOptions<View>): DramaAssetsWorkspace<View> {
  options.panel.hidden = true;
  return { ...options, previousView: null, currentProjectId: options.projectId, dispose: undefined };
}

/** Shows the library for a project, or for none. The caller hides what lay in its place. Resolves once the lists are read. */
export async function openPromptCorvantaDramaAssets<View>(
  workspace: DramaAssetsWorkspace<View>,
  previousView: View | null,
  projectId?: string,
): Promise<void> {
  workspace.dispose?.();
  workspace.previousView = previousView;
  workspace.currentProjectId = projectId;
  const { panel, api, images, thumbnailAddress, onOpenProject } = workspace;

  const library: AssetLibrary = {
    api,
    images,
    thumbnailAddress,
    project: projectId,
    assets: [],
    projectAssets: [],
    scope: "library",
    type: "all",
    query: "",
    limit: PAGE_SIZE,
    selected: undefined,
    usage: { state: "reading" },
    loadState: "loading",
    loadError: "",
    reads: createLatestOnlyGuard(),
    usageReads: createLatestOnlyGuard(),
    busy: false,
    status: "",
    alive: true,
    dialog: undefined,
    render() {
      if (!library.alive) return;
      drawScreen(library, panel);
      library.dialog?.draw?.();
    },
    focusSearch: () => panel.querySelector<HTMLElement>("[data-drama-assets-search]")?.focus(),
    leave() {
      dispose();
      workspace.onRestoreView(workspace.previousView);
    },
    openProject:
      onOpenProject &&
      ((id) => {
        dispose();
        onOpenProject(id);
      }),
  };

  function dispose(): void {
    if (!library.alive) return;
    library.alive = false;
    library.dialog?.close();
    workspace.dispose = undefined;
    panel.hidden = true;
    clearScreen(panel);
  }

  workspace.dispose = dispose;
  panel.hidden = false;
  await refreshQuietly(library);
}
