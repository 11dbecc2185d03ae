import { render } from "lit-html";
import type { DramaProjectDocument, DramaReferenceRole } from "../../../../shared/drama/project-records.ts";
import { holdFocus, wrapTabKey } from "../../../controls/floating/modal.ts";
import type { MediaBillingPort } from "../../prompt-studio/billing/media-billing.ts";
import type { AssetImages } from "../asset-image.ts";
import { dramaAuthoringErrorMessage } from "../error-text.ts";
import type { DramaHostCalls } from "../host-calls.ts";
import { ProjectReader } from "../read-project.ts";
import { showDramaBillingRecovery } from "../studio/billing-notice.ts";
import type { DramaInspirationTarget } from "../studio/screens.ts";
import { Board } from "./board.ts";
import { CanvasDraft } from "./draft.ts";
import { canvasFoot } from "./foot.ts";
import { canvasHead } from "./head.ts";
import { t } from "./texts.ts";
import { expectedUse } from "./use-image.ts";

const POLL_PAUSE = 1000;
/** So long after an edit the canvas is saved by itself, also while the user types on. */
const SAVE_PAUSE = 2000;

export type ImageCanvasApi = Pick<
  DramaHostCalls,
  | "savePromptCorvantaDramaCanvas"
  | "listPromptCorvantaDramaProjects"
  | "getPromptCorvantaDramaVersion"
  | "generatePromptCorvantaDramaCanvasNode"
  | "cancelPromptCorvantaDramaCanvasNode"
>;

/** What a finished image can do in a shot. */
export type ImageUse = Exclude<DramaReferenceRole, "reference_video">;

export interface ShotTarget {
  episodeId: string;
  shotId: string;
}

export interface DramaImageCanvasOptions {
  /** The overlay is added to it. */
  container: HTMLElement;
  project: DramaProjectDocument;
  api: ImageCanvasApi;
  images: AssetImages;
  /** Of images. */
  billing: MediaBillingPort;
  /** The shot that the canvas was opened for. */
  target?: ShotTarget | undefined;
  /** Resolves to a prompt, or to null if the user picked none. */
  onChooseInspiration?(request: DramaInspirationTarget): Promise<string | null>;
  returnLabel: string;
  /** Receives every project that the host returns. */
  onProject(project: DramaProjectDocument): void;
  /** Binds an image to the target shot and saves the shot. */
  onUseImage?(assetRevisionId: string, use: ImageUse): Promise<void>;
  /** The user goes on to the creative overview. */
  onSettlement(project: DramaProjectDocument): void;
  onClose(): void;
}

/** Shows a project's image canvas. The returned function removes it without calling anything. */
export function openDramaImageCanvas(options: DramaImageCanvasOptions): () => void {
  const canvas = new ImageCanvas(options);
  return () => canvas.remove();
}

/** One open canvas with its whole state. */
export class ImageCanvas {
  readonly options: DramaImageCanvasOptions;
  readonly draft: CanvasDraft;
  /** What the bar below offers to the target shot; the newest image until the user chooses. */
  chosenAsset: string | undefined;
  chosenUse: ImageUse = "reference_image";
  /** The nodes whose list of references is open. */
  readonly openReferences = new Set<string>();
  message = "";
  isBusy = false;
  isClosed = false;
  readonly #board: Board;
  readonly #element: HTMLElement;
  readonly #head: HTMLElement;
  readonly #notice: HTMLElement;
  readonly #foot: HTMLElement;
  readonly #reader: ProjectReader;
  #isOffline = false;
  #poll: ReturnType<typeof setTimeout> | undefined;
  #save: ReturnType<typeof setTimeout> | undefined;

  constructor(options: DramaImageCanvasOptions) {
    const { container, project, api, billing } = options;
    this.options = options;
    this.draft = new CanvasDraft(project);
    const shot = project.shots.find(({ id }) => id === options.target?.shotId);
    if (shot) this.chosenUse = expectedUse(shot);
    this.#reader = new ProjectReader(api, project.id);
    const part = (tag: string, className: string) => Object.assign(document.createElement(tag), { className });
    this.#element = Object.assign(part("section", "drama-overlay"), { tabIndex: -1 });
    this.#element.role = "dialog";
    this.#element.ariaLabel = t("title");
    this.#head = part("header", "drama-head");
    this.#notice = Object.assign(part("div", "drama-foot drama-canvas-notice"), { hidden: true });
    this.#foot = part("footer", "drama-foot");
    this.#board = new Board(this);
    this.#element.append(this.#head, this.#board.element, this.#notice, this.#foot);
    this.#element.addEventListener("keydown", (event) => this.#onKey(event));
    holdFocus(this.#element, () => this.#element.isConnected);
    addEventListener("beforeunload", this.#saveLast);
    this.draw();
    container.append(this.#element);
    this.#board.restoreView();
    this.#element.focus({ preventScroll: true });
    // Prices stand on the buttons as soon as they are known; an order reads them again.
    billing.load().then(
      () => this.draw(),
      () => {},
    );
    this.#schedulePoll();
  }

  draw(): void {
    if (this.isClosed) return;
    render(canvasHead(this), this.#head);
    this.#board.draw();
    render(canvasFoot(this), this.#foot);
    this.#foot.hidden = !this.options.target;
  }

  /** Call it after every edit of the draft. */
  changed(): void {
    this.message = "";
    this.#hideFailure();
    this.draw();
    // An action saves by itself, and a failure stays on screen until the next edit.
    this.#save ??= setTimeout(() => {
      this.#save = undefined;
      if (!this.isBusy && this.draft.isDirty) this.save().catch((error) => this.say(dramaAuthoringErrorMessage(error)));
    }, SAVE_PAUSE);
  }

  /** Brings a node into view, ready to be described. */
  describe(nodeId: string): void {
    this.#element.querySelector<HTMLElement>(`[data-drama-canvas-node="${CSS.escape(nodeId)}"] textarea`)?.focus();
  }

  say(message: string): void {
    this.message = message;
    this.draw();
  }

  /** Runs one action of the user; a second one is ignored meanwhile. Shows its failure and never rejects. */
  async act(action: () => Promise<unknown>): Promise<void> {
    if (this.isBusy || this.isClosed) return;
    const focused = document.activeElement;
    this.isBusy = true;
    this.#hideFailure();
    this.#setInert(true);
    this.draw();
    try {
      await action();
    } catch (error) {
      this.#showFailure(dramaAuthoringErrorMessage(error));
    } finally {
      this.isBusy = false;
      this.#setInert(false);
      this.draw();
      if (focused instanceof HTMLElement && document.activeElement === this.#element) focused.focus();
    }
  }

  async save(): Promise<void> {
    const blank = this.draft.nodes.find(({ status, prompt }) => status !== "draft" && !prompt.trim());
    if (blank) throw new Error(t("promptOf", { name: blank.title }));
    const project = await this.draft.save(this.options.api);
    this.options.onProject(project);
    this.draw();
  }

  async saveIfDirty(): Promise<void> {
    if (this.draft.isDirty) await this.save();
  }

  take(project: DramaProjectDocument): void {
    this.draft.merge(project);
    this.options.onProject(project);
    this.draw();
  }

  /** What wasn't saved yet is saved all the same. */
  remove(): void {
    if (this.isClosed) return;
    this.isClosed = true;
    clearTimeout(this.#poll);
    clearTimeout(this.#save);
    this.#board.dispose();
    this.#element.remove();
    removeEventListener("beforeunload", this.#saveLast);
    this.#saveLast();
  }

  /** Also as the window closes or reloads, when nobody is left to hear how it went. */
  readonly #saveLast = (): void => {
    if (!this.draft.isDirty) return;
    this.draft.save(this.options.api).then(this.options.onProject, (error) => console.warn("Canvas not saved", error));
  };

  close(): Promise<void> {
    return this.act(async () => {
      await this.saveIfDirty();
      this.remove();
      this.options.onClose();
    });
  }

  goToOverview(): Promise<void> {
    return this.act(async () => {
      await this.saveIfDirty();
      this.remove();
      this.options.onSettlement(this.draft.project);
    });
  }

  #setInert(isInert: boolean): void {
    for (const part of [this.#head, this.#board.element, this.#foot]) part.inert = isInert;
  }

  #hideFailure(): void {
    this.#notice.replaceChildren();
    this.#notice.hidden = true;
  }

  #showFailure(message: string): void {
    if (this.isClosed) return;
    const { billing } = this.options;
    this.#notice.hidden = false;
    showDramaBillingRecovery(this.#notice, {
      message,
      onRefresh: async () => {
        await billing.refresh();
        this.draw();
        return billing.balanceLabel();
      },
    });
  }

  #schedulePoll(): void {
    this.#poll = setTimeout(async () => {
      if (!this.#element.isConnected) return this.remove();
      const isBeforeSaves = this.draft.beforeSaves();
      const wasOffline = this.#isOffline;
      try {
        await this.#reader.readChanged((project) => {
          if (this.isClosed || this.isBusy || !isBeforeSaves()) return false;
          this.take(project);
          return true;
        });
        this.#isOffline = false;
      } catch {
        this.#isOffline = true;
      }
      if (this.isClosed) return;
      if (this.#isOffline) this.say(t("offline"));
      else if (wasOffline) this.say("");
      this.#schedulePoll();
    }, POLL_PAUSE);
  }

  #onKey(event: KeyboardEvent): void {
    wrapTabKey(event);
    if (event.key !== "Escape" || event.isComposing || event.defaultPrevented) return;
    event.preventDefault();
    event.stopPropagation();
    void this.close();
  }
}
