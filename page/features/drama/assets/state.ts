import type { CorvantaApi } from "../../../../bridge/bridge-api.ts";
import type { DramaAssetRevision, DramaAssetUsage } from "../../../../shared/drama/asset-records.ts";
import { showModalOnce } from "../../../controls/floating/modal.ts";
import type { LatestOnlyGuard } from "../../../controls/latest-only.ts";
import type { PageServices } from "../../panel.ts";
import type { AssetImages } from "../asset-image.ts";

/** What the library asks of the host. A control whose request is absent is disabled, or says so. */
export type DramaAssetsApi = Partial<
  Pick<
    CorvantaApi,
    | "listPromptCorvantaDramaAssets"
    | "listPromptCorvantaDramaProjectAssets"
    | "attachPromptCorvantaDramaAsset"
    | "detachPromptCorvantaDramaAsset"
    | "deletePromptCorvantaDramaAsset"
    | "getPromptCorvantaDramaAssetUsage"
    | "pickPromptCorvantaDramaAssets"
    | "createPromptCorvantaDramaAsset"
    | "revisePromptCorvantaDramaAsset"
    | "previewPromptCorvantaDramaAssetChange"
    | "applyPromptCorvantaDramaAssetChange"
    | "prepareLocalVideoPreview"
    | "prepareCompatibleLocalVideoPreview"
    | "revealArtifactForSpectacle"
  >
>;

export type AssetScope = "library" | "project";
/** "character" stands for everything that isn't a place. */
export type AssetFilter = "all" | "character" | "scene";

/** The library from its opening until the user leaves it. */
export interface AssetLibrary {
  readonly api: DramaAssetsApi;
  readonly images: AssetImages;
  readonly thumbnailAddress: PageServices["thumbnailAddress"];
  readonly project: string | undefined;
  assets: DramaAssetRevision[];
  projectAssets: DramaAssetRevision[];
  scope: AssetScope;
  type: AssetFilter;
  query: string;
  /** How many cards are drawn at most. */
  limit: number;
  selected: string | undefined;
  /** Of the selected asset. */
  usage: { state: "reading" | "failed" } | { state: "ready"; projects: DramaAssetUsage[] };
  loadState: "loading" | "ready" | "failed";
  loadError: string;
  readonly reads: LatestOnlyGuard;
  readonly usageReads: LatestOnlyGuard;
  /** Something is being changed, and nothing else may be. */
  busy: boolean;
  status: string;
  /** False once the user has left: whatever is answered later is dropped. */
  alive: boolean;
  /** The dialog that is open. It is drawn along with the library, and closed when the user leaves. */
  dialog: { close(): void; draw?(): void } | undefined;
  render(): void;
  focusSearch(): void;
  /** Leaves the library for a project. */
  openProject: ((projectId: string) => void) | undefined;
  leave(): void;
}

export function say(library: AssetLibrary, status: string): void {
  library.status = status;
  library.render();
}

/** Runs a change with all others held back. */
export async function whileBusy(library: AssetLibrary, change: () => Promise<void>): Promise<void> {
  if (library.busy) return;
  library.busy = true;
  library.render();
  try {
    await change();
  } finally {
    library.busy = false;
    library.render();
  }
}

/** Opens a dialog that is drawn along with the library. */
export function showDialog(library: AssetLibrary, element: HTMLDialogElement, draw: () => void): void {
  const dialog = { draw, close: () => element.close() };
  library.dialog?.close();
  library.dialog = dialog;
  element.addEventListener("close", () => {
    if (library.dialog === dialog) library.dialog = undefined;
  });
  draw();
  showModalOnce(element);
}

/** From either list: a project keeps what the library has dropped. */
export const findAsset = ({ assets, projectAssets }: AssetLibrary, wanted: string | undefined) =>
  [...assets, ...projectAssets].find(({ id }) => id === wanted);

export const isInLibrary = ({ assets }: AssetLibrary, { id }: DramaAssetRevision) =>
  assets.some((asset) => asset.id === id);

export const isInProject = ({ projectAssets }: AssetLibrary, { id }: DramaAssetRevision) =>
  projectAssets.some((asset) => asset.id === id);
