/*
 * Keeps the state of the sprite panel and offers the steps that change it: choosing a reference
 * picture, opening a sheet and playing it. A step sets fields and then calls render for the
 * controls, showFrame for the canvas, or both. Dropped files first go through
 * materializeImageFiles; a sheet is then read as a data URL, decoded and stored as previewState,
 * which the playback works on. Reading takes time, so the latest request is remembered, in
 * arriving for references and in #opening for sheets, and a result is taken over only if it
 * belongs to that request.
 */
import type { CorvantaApi } from "../../../../bridge/bridge-api.ts";
import { displayNameForPath } from "../../../../shared/paths.ts";
import type { GalleryItem } from "../../../../shared/session/message-block.ts";
import { errorReason } from "../../../../shared/text/error-message.ts";
import { keepText, keptText } from "../../../controls/kept-edits.ts";
import type { PageServices } from "../../panel.ts";
import { decodePicture } from "../pictures/decode-picture.ts";
import { type FilesApi, materializeImageFiles } from "../pictures/reference-pictures.ts";
import { DEFAULT_ACTIONS, selectedAction } from "./actions.ts";
import { type Background, ensureOneActiveFrame, FRAME_COUNT, nextActiveFrame } from "./frames.ts";
import { createPlayback, drawEmptyPreview, drawPreviewFrame, type PreviewState } from "./sheet-preview.ts";
import { type TextKey, t } from "./texts.ts";

export type SpritesPage = Pick<PageServices, "pictureAddress" | "thumbnailAddress"> & {
  api: FilesApi & Pick<CorvantaApi, "runSpriteAnimate" | "getPanelOrder" | "readImageDataUrl">;
};

type Values = Record<string, string | number>;

const DEFAULT_FPS = 8;

/** The panel's state. It lasts as long as the window: closing only hides the panel. */
export class Sprites {
  readonly page: SpritesPage;
  readonly render: () => void;
  readonly canvas = Object.assign(document.createElement("canvas"), {
    id: "sprite-animate-preview-canvas",
    width: 360,
    height: 360,
  });
  /** Worded at each render, in the language of the moment. */
  status: () => string = () => "";
  hasFailed = false;

  /** The path of the reference; empty without one. */
  source = "";
  sourceName = "";
  /** The files that become the reference next, while they are being read. Nothing is ordered meanwhile. */
  arriving: readonly File[] | undefined;
  action = selectedAction(DEFAULT_ACTIONS);
  customPrompt = keptText("sprite-prompt");
  gallery: GalleryItem[] = [];
  isGenerating = false;

  previewState: PreviewState | undefined;
  /** The sheet that was opened last. A large one before it may arrive later. */
  #opening: symbol | undefined;
  /**
   * The speed and the background are kept here as well as in previewState, so the next sheet opens
   * with the last choice and a choice made without a sheet isn't lost.
   */
  fps = DEFAULT_FPS;
  background: Background = "checker";
  readonly #playback = createPlayback(() => this.showFrame());
  readonly #showMask: () => void;

  constructor(page: SpritesPage, render: () => void, showMask: () => void) {
    this.page = page;
    this.render = render;
    this.#showMask = showMask;
  }

  say = (key: TextKey, values?: Values): void => this.#tell(key, values, false);
  fail = (key: TextKey, values?: Values): void => this.#tell(key, values, true);

  #tell(key: TextKey, values: Values | undefined, hasFailed: boolean): void {
    this.status = () => t(key, values);
    this.hasFailed = hasFailed;
    this.render();
  }

  async selectReferenceFromFiles(files: readonly File[]): Promise<void> {
    if (files.length === 0) return;
    this.arriving = files;
    this.render();
    // Compares the array itself, not its contents: a newer choice or a reset puts something else
    // in arriving, and this read then has nothing to set.
    const isWanted = () => this.arriving === files;
    try {
      const [picture] = await materializeImageFiles(this.page.api, files, "character-reference");
      if (!isWanted()) return;
      if (picture) Object.assign(this, { source: picture.path, sourceName: picture.name });
      else this.fail("notPicture");
    } catch (error) {
      if (isWanted()) this.fail("referenceFailed", { reason: errorReason(error) });
    }
    // Asked again because an outdated read must not clear the arriving of a newer one, which would
    // end that wait early.
    if (!isWanted()) return;
    this.arriving = undefined;
    this.render();
  }

  /** Returns false if the sheet isn't shown; the one before it then stays. */
  async openPreview(path: string, label: string): Promise<boolean> {
    // A symbol equals only itself, so opening the same path twice with the same label still makes
    // two distinct requests.
    const opening = Symbol(label);
    this.#opening = opening;
    try {
      const dataUrl = await this.page.api.readImageDataUrl(path);
      const image = await decodePicture(dataUrl, "image load failed");
      if (this.#opening !== opening) return false;
      // The old state has to be stopped while it can still be reached; after the assignment below
      // previewState refers to the new one.
      if (this.previewState) this.#playback.setPreviewPlaying(this.previewState, false);
      const activeFrames = Array.from({ length: FRAME_COUNT }, () => true);
      const { fps, background } = this;
      const still = { frame: 0, playing: false, raf: 0, lastFrameAt: 0 };
      this.previewState = { path, label, dataUrl, image, fps, background, activeFrames, ...still };
      // A sheet that arrives while the canvas is hidden stays paused at frame 0.
      this.setPlaying(this.canvas.checkVisibility());
      return true;
    } catch (error) {
      if (this.#opening === opening) this.fail("previewFailed", { reason: errorReason(error) });
      return false;
    }
  }

  async openPreviewFromFiles(files: readonly File[]): Promise<void> {
    if (files.length === 0) return;
    const opening = Symbol("files");
    this.#opening = opening;
    try {
      const [sheet] = await materializeImageFiles(this.page.api, files, "character-reference");
      if (this.#opening !== opening) return;
      if (!sheet) return this.fail("notSheet");
      const name = files[0]?.name || displayNameForPath(sheet.path);
      // openPreview sets a mark of its own. When it returns false, the message it left, if any,
      // stands and no success is told.
      if (await this.openPreview(sheet.path, name)) this.say("previewLoaded", { name });
    } catch (error) {
      this.fail("loadFailed", { reason: errorReason(error) });
    }
  }

  clearPreview(): void {
    // Makes a sheet that is still being read outdated; otherwise it would appear after the preview
    // was cleared.
    this.#opening = undefined;
    if (this.previewState) this.#playback.setPreviewPlaying(this.previewState, false);
    this.previewState = undefined;
    this.render();
    this.showFrame();
  }

  setPlaying(playing: boolean): void {
    if (this.previewState) this.#playback.setPreviewPlaying(this.previewState, playing);
    this.render();
    this.showFrame();
  }

  setSpeed(fps: number): void {
    // NaN and infinite values become 8.
    this.fps = Number.isFinite(fps) ? fps : DEFAULT_FPS;
    if (this.previewState) this.previewState.fps = this.fps;
    this.render();
  }

  setBackground(background: Background): void {
    this.background = background;
    if (this.previewState) this.previewState.background = background;
    this.render();
    this.showFrame();
  }

  toggleFrame(frame: number): void {
    const preview = this.previewState;
    if (!preview) return;
    // Works on a copy, and throws a RangeError for an index outside the array, so frame has to be
    // an existing one.
    const toggled = preview.activeFrames.with(frame, !preview.activeFrames[frame]);
    preview.activeFrames = ensureOneActiveFrame(toggled, frame);
    // If frame 5 is on show and gets switched off, the preview moves to the frame that
    // nextActiveFrame gives, so a paused picture doesn't keep showing one that no longer plays.
    if (!preview.activeFrames[preview.frame]) preview.frame = nextActiveFrame(preview.activeFrames, preview.frame);
    this.showFrame();
  }

  /** Draws the surface and the switches of the frames, and nothing else, since it runs for every frame. */
  showFrame(): void {
    if (!this.canvas.checkVisibility()) return;
    if (this.previewState) drawPreviewFrame(this.canvas, this.previewState);
    else drawEmptyPreview(this.canvas, this.background);
    this.#showMask();
  }

  reset(): void {
    this.source = "";
    this.arriving = undefined;
    this.action = selectedAction(DEFAULT_ACTIONS);
    this.customPrompt = "";
    keepText("sprite-prompt", "");
    this.gallery = [];
    this.status = () => "";
    // Comes last, since its render shows the fields emptied above in one go.
    this.clearPreview();
  }
}
