/*
 * Keeps what the model panel shows, with messages as text keys. A file goes through handleFiles to
 * selectFile, which drops the earlier picture and model. A finished model enters by showModel and
 * waits behind the guide until dismissTutorial, after which the viewer is loaded and started. The
 * class owns the object URLs of the picture and the model and revokes them when they are replaced.
 * `#modelUrl` also tells a slow viewer start whether it is still wanted.
 */
import type { CorvantaApi } from "../../../../bridge/bridge-api.ts";
import { errorReason } from "../../../../shared/text/error-message.ts";
import { damageIn } from "../../../controls/damaged-picture.ts";
import { downloadBlob } from "../pictures/download.ts";
import { forgetTask } from "./kept-task.ts";
import { fileNameStem, validateFile } from "./picture-rules.ts";
import { type PlySummary, parsePlyHeader } from "./ply-header.ts";
import { type Progress, progressAt, type Stage } from "./progress.ts";
import type { SplatViewer } from "./splat-viewer.ts";
import type { TextKey, t } from "./texts.ts";

export type VoxelleApi = Pick<CorvantaApi, "getSplatService">;

interface Model {
  bytes: ArrayBuffer;
  /** After the picture that it was made from, which the user may have replaced since. */
  fileName: string;
  summary: PlySummary | null;
}

/** The panel's state. It lasts as long as the window: closing only hides the panel. */
export class Voxelle {
  readonly api: VoxelleApi;
  readonly render: () => void;
  /**
   * Made once and kept here, so that the viewer's canvas has a place that doesn't depend on what
   * is drawn around it.
   */
  readonly viewerContainer = Object.assign(document.createElement("div"), { className: "splat-viewer" });
  status: Parameters<typeof t> = ["waiting"];
  isMuted = true;
  progress: Progress = progressAt("idle");

  selectedFile: File | undefined;
  selectedPreviewUrl = "";
  model: Model | undefined;
  /** "guide" shows how to move the model before the first one is shown. */
  preview: "empty" | "chosen" | "blank" | "guide" | "loading" | "shown" = "empty";
  tutorialDismissed = false;
  /** Goes on with every run and every reset, so that an earlier run notices that it is over. */
  runToken = 0;
  isRunning = false;
  abortController: AbortController | undefined;
  stopProgressTimer = (): void => {};
  #viewer: SplatViewer | undefined;
  #modelUrl = "";

  constructor(api: VoxelleApi, render: () => void) {
    this.api = api;
    this.render = render;
  }

  setStatus(key: TextKey, values?: Record<string, string>, muted = true): void {
    this.status = [key, values];
    this.isMuted = muted;
    this.render();
  }

  setProgress(progress: Stage | Progress): void {
    this.progress = typeof progress === "string" ? progressAt(progress) : progress;
    this.render();
  }

  /**
   * Takes the first file and ignores the others. The check for damage comes before selectFile, so
   * a refused file leaves the earlier picture and model as they were.
   */
  async handleFiles([file]: readonly File[]): Promise<void> {
    if (!file) return;
    const reason = await damageIn([file]);
    if (reason) this.setStatus("refused", { reason }, false);
    else this.selectFile(file);
  }

  selectFile(file: File): void {
    const { isAccepted, message } = validateFile(file);
    if (!isAccepted) {
      this.setStatus(message ?? "wrongType", undefined, false);
      return;
    }
    // Must come before the new address is stored, or the old one could no longer be revoked.
    this.#forgetPicture();
    this.selectedFile = file;
    this.selectedPreviewUrl = URL.createObjectURL(file);
    this.isRunning = false;
    this.clearModel();
    this.preview = "chosen";
    this.progress = progressAt("idle");
    // A picture can be accepted with a message: "large" is shown unmuted, a plain "ready" muted.
    this.setStatus(message ?? "ready", undefined, message === undefined);
  }

  showModel(bytes: ArrayBuffer, fileName: string): void {
    this.model = { bytes, fileName, summary: parsePlyHeader(bytes) };
    void this.renderPlyPreview();
  }

  /**
   * Starts over from any state: the old viewer goes first, then either the guide or the new viewer
   * takes its place.
   */
  async renderPlyPreview(): Promise<void> {
    this.disposeViewer();
    this.preview = this.tutorialDismissed ? "loading" : "guide";
    this.render();
    if (this.tutorialDismissed) await this.#startViewer();
  }

  dismissTutorial(): void {
    this.tutorialDismissed = true;
    void this.renderPlyPreview();
  }

  showGuide(): void {
    this.tutorialDismissed = false;
    if (this.model) void this.renderPlyPreview();
  }

  async #startViewer(): Promise<void> {
    const { model } = this;
    if (!model) return;
    const address = URL.createObjectURL(new Blob([model.bytes], { type: "application/octet-stream" }));
    this.#modelUrl = address;
    // Every object URL is unique, so a newer start or disposeViewer, which empties the field,
    // makes this false. It is asked again after each await.
    const isCurrent = () => this.#modelUrl === address;
    try {
      const { startSplatViewer } = await import("./splat-viewer.ts");
      if (!isCurrent()) return;
      const viewer = await startSplatViewer(this.viewerContainer, address);
      // This viewer was never stored, so disposeViewer can't reach it and it has to be freed here.
      if (!isCurrent()) return viewer.dispose();
      this.#viewer = viewer;
      this.preview = "shown";
      this.setStatus("previewReady");
    } catch (error) {
      // An outdated start may fail just because its address was revoked, and that mustn't
      // overwrite the present status.
      if (!isCurrent()) return;
      this.preview = "blank";
      this.setStatus("previewFailed", { reason: errorReason(error) }, false);
    }
  }

  disposeViewer(): void {
    const viewer = this.#viewer;
    this.#viewer = undefined;
    viewer?.dispose();
    URL.revokeObjectURL(this.#modelUrl);
    this.#modelUrl = "";
  }

  clearModel(): void {
    this.model = undefined;
    this.disposeViewer();
  }

  downloadCurrentPly(): void {
    if (!this.model) {
      this.setStatus("noModel", undefined, false);
      return;
    }
    downloadBlob(new Blob([this.model.bytes], { type: "application/octet-stream" }), this.model.fileName);
    // Once the download has been handed over, the kept task is forgotten, while the model stays in
    // the panel.
    forgetTask();
    this.setStatus("downloadStarted");
  }

  resetPanel(): void {
    forgetTask();
    // Raised before the abort, so that a run which wakes up from it already finds its token
    // outdated.
    this.runToken++;
    this.abortController?.abort();
    this.abortController = undefined;
    this.stopProgressTimer();
    this.isRunning = false;
    this.#forgetPicture();
    this.clearModel();
    this.preview = "empty";
    this.progress = progressAt("idle");
    this.setStatus("waiting");
  }

  #forgetPicture(): void {
    URL.revokeObjectURL(this.selectedPreviewUrl);
    this.selectedPreviewUrl = "";
    this.selectedFile = undefined;
  }
}

/**
 * "a.b.png" becomes "a.b.ply".
 */
export const modelNameFor = ({ name }: File): string => `${fileNameStem(name)}.ply`;
