import type { CorvantaApi } from "../../../../bridge/bridge-api.ts";
import { displayNameForPath } from "../../../../shared/paths.ts";
import type { GalleryItem } from "../../../../shared/session/message-block.ts";
import { errorReason } from "../../../../shared/text/error-message.ts";
import { keptText } from "../../../controls/kept-edits.ts";
import type { PageServices } from "../../panel.ts";
import type { FilesApi } from "../pictures/reference-pictures.ts";
import { downloadWorkbenchItem } from "./assets/download-asset.ts";
import { type AssetTab, addAssetFromSlice, type SliceAsset } from "./assets/slice-assets.ts";
import { createWorkbench, type Workbench } from "./board/board.ts";
import type { WorkbenchItem } from "./board/items.ts";
import { createSlicer, type Slicer } from "./slicer/slicer.ts";
import { type TextKey, t } from "./texts.ts";

export type PanelView = "gallery" | "slicer" | "workbench";

export type GameUiPage = Pick<PageServices, "pictureAddress" | "thumbnailAddress"> & {
  api: FilesApi & Pick<CorvantaApi, "runFigmaImageGen" | "getPanelOrder" | "readImageDataUrl">;
};

type Values = Record<string, string | number>;

const canvas = (id: string) =>
  Object.assign(document.createElement("canvas"), { id, className: "creative-canvas", tabIndex: 0 });

/** The panel's state. It lasts as long as the window: closing only hides the panel. */
export class GameUi {
  readonly page: GameUiPage;
  readonly render: () => void;
  currentView: PanelView = "gallery";
  /** Worded at each render, in the language of the moment. */
  status: () => string = () => "";
  hasFailed = false;

  readonly form = {
    mode: "generate",
    template: "ui-screenshot",
    prompt: keptText("game-ui-prompt"),
    size: "1024x1024",
    count: "1",
  };
  /** The path of the reference; empty without one. */
  source = "";
  /** The files that become the reference next, while they are being read. */
  arriving: readonly File[] | undefined;
  gallery: GalleryItem[] = [];
  isGenerating = false;
  orderedAt = 0;
  orderedSize = "1024x1024";

  readonly slicerCanvas = canvas("game-ui-slicer-canvas");
  slicer: Slicer | undefined;
  /** The picture that was opened last. A large one before it may arrive later. */
  #opening: symbol | undefined;
  slicerSubtitle: () => string = () => t("slicerEmpty");
  slicerHint: () => string = () => t("sliceHintEmpty");
  isCutting = false;
  sliceAssets: SliceAsset[] = [];
  assetTab: AssetTab = "original";
  transparentThreshold = 32;

  readonly workbenchCanvas = canvas("game-ui-workbench-canvas");
  workbench: Workbench | undefined;
  /** The board as it was when the user last left it or added to it. */
  workbenchItems: WorkbenchItem[] = [];

  constructor(page: GameUiPage, render: () => void) {
    this.page = page;
    this.render = render;
  }

  setPanelView(view: PanelView): void {
    this.currentView = view;
    this.render();
  }

  say = (key: TextKey, values?: Values): void => this.tell(() => t(key, values));
  fail = (key: TextKey, values?: Values): void => this.tell(() => t(key, values), true);

  tell(status: () => string, hasFailed = false): void {
    this.status = status;
    this.hasFailed = hasFailed;
    this.render();
  }

  async openSliceCanvas(path: string): Promise<void> {
    const name = displayNameForPath(path);
    const opening = Symbol(name);
    this.#opening = opening;
    this.slicerSubtitle = () => t("slicerOf", { name });
    this.slicerHint = () => t("sliceReading");
    // It told of the results.
    if (!this.isGenerating) this.status = () => "";
    // A new one is empty: the picture before this one must not stay under its name.
    this.slicer?.destroy();
    const slicer = createSlicer(this.slicerCanvas);
    this.slicer = slicer;
    slicer.onExport((slice) => {
      this.sliceAssets = [...this.sliceAssets, addAssetFromSlice(slice)];
      const count = this.sliceAssets.filter(({ tab }) => tab === "original").length;
      this.slicerHint = () => t("sliced", { count });
      this.render();
    });
    this.setPanelView("slicer");
    try {
      const dataUrl = await this.page.api.readImageDataUrl(path);
      if (this.#opening !== opening) return;
      await slicer.loadImage(dataUrl);
      if (this.#opening !== opening) return;
      this.slicerHint = () => t("sliceHint");
    } catch (error) {
      if (this.#opening !== opening) return;
      this.slicerHint = () => t("sliceFailed", { reason: errorReason(error) });
    }
    this.render();
  }

  async cutAll(): Promise<void> {
    this.isCutting = true;
    this.render();
    try {
      await this.slicer?.exportAll();
    } catch (error) {
      this.slicerHint = () => t("sliceFailed", { reason: errorReason(error) });
    }
    this.isCutting = false;
    this.render();
  }

  ensureWorkbench(): Workbench {
    this.workbench ??= createWorkbench(this.workbenchCanvas, {
      onStatus: (text) => this.tell(() => text),
      onDownload: downloadWorkbenchItem,
      onChange: this.render,
    });
    return this.workbench;
  }

  leaveWorkbench(): void {
    if (this.workbench) this.workbenchItems = this.workbench.getItems();
    this.setPanelView("gallery");
  }
}
