import type { CorvantaApi } from "../../../../bridge/bridge-api.ts";

export interface DramaAssetsOptions {
  /** Hidden until the library is opened, and again when it is left. */
  panel: HTMLElement;
  api: CorvantaApi;
  projectId?: string;
  /** Shows the view that the user came from, as it was handed to `openPromptCorvantaDramaAssets`. */
  onRestoreView(previousView: unknown): void;
  /** Opens the drama studio on a project. */
  onOpenProject?(projectId: string): void;
}

/** The asset library of the page, open or not. */
export interface DramaAssetsWorkspace extends DramaAssetsOptions {
  previousView: unknown;
  currentProjectId: string | undefined;
  /** Ends the open library. */
  dispose: (() => void) | undefined;
}

export function bindPromptCorvantaDramaAssets(options: DramaAssetsOptions): DramaAssetsWorkspace {
  options.panel.hidden = true;
  return { ...options, previousView: null, currentProjectId: options.projectId, dispose: undefined };
}

/** Shows the library for a project, or for none. The caller hides what lay in its place. */
export async function openPromptCorvantaDramaAssets(
  _workspace: DramaAssetsWorkspace,
  _previousView: unknown,
  _projectId?: string,
): Promise<void> {
  throw new Error("The asset library isn't built yet.");
}
