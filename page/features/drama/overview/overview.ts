import { render } from "lit-html";
import type { DramaEpisode, DramaProjectDocument } from "../../../../shared/drama/project-records.ts";
import type { SavedDramaSettlement } from "../../../../shared/drama/requests.ts";
import type { DramaSettlementSection } from "../../../../shared/drama/settlement-sections.ts";
import { holdFocus, wrapTabKey } from "../../../controls/floating/modal.ts";
import type { AssetImages } from "../asset-image.ts";
import { dramaAuthoringErrorMessage } from "../error-text.ts";
import type { DramaHostCalls } from "../host-calls.ts";
import { AiSections } from "./ai-sections.ts";
import { SectionNotes } from "./notes.ts";
import { openSaveDialog } from "./save-dialog.ts";
import { assetUsage, type SectionContents, sectionContents } from "./section-contents.ts";
import { overviewSheet } from "./sheet.ts";
import { t } from "./texts.ts";

export type SettlementApi = Pick<
  DramaHostCalls,
  | "savePromptCorvantaDramaSettlement"
  | "expandPromptCorvantaDramaSettlement"
  | "listPromptCorvantaDramaProjects"
  | "getPromptCorvantaDramaVersion"
>;

export interface DramaSettlementOptions {
  /** The overlay is added to it. */
  container: HTMLElement;
  project: DramaProjectDocument;
  api: SettlementApi;
  images: AssetImages;
  episodeId?: string | undefined;
  /** Receives every newer project that the overview learns of. */
  onProject(project: DramaProjectDocument): void;
  /** After saving: generates the episode's shots. Without it there is no such button. */
  onContinue?(project: DramaProjectDocument): void;
  /** After saving: leads to one shot. Without it the shots have no such button. */
  onEditShot?(project: DramaProjectDocument, shotId: string): void;
  /** The user has left the overview. */
  onClose?(): void;
}

/**
 * Shows the creative overview of one episode. The returned function removes it without telling anybody; what was typed is
 * saved all the same.
 */
export function openDramaSettlement(options: DramaSettlementOptions): () => void {
  const overview = new Overview(options);
  return () => overview.takeAway();
}

/** One open overview with its whole state. Its rows are those of the project as it was opened. */
export class Overview {
  readonly options: DramaSettlementOptions;
  readonly episode: DramaEpisode | undefined;
  readonly contents: SectionContents;
  /** The numbers of the shots that use each asset. */
  readonly usage: Map<string, string[]>;
  readonly notes: SectionNotes;
  readonly ai: AiSections;
  /** The section that the drawer shows. */
  shownSection: DramaSettlementSection | undefined;
  notice = "";
  isBusy = false;
  readonly #element: HTMLElement;
  readonly #removed = new AbortController();

  constructor(options: DramaSettlementOptions) {
    const { container, project, episodeId, api, onProject } = options;
    this.options = options;
    this.episode = project.episodes.find(({ id }) => id === episodeId);
    this.contents = sectionContents(project, this.episode);
    this.usage = assetUsage(project, this.episode);
    const place = `${project.id} ${this.episode?.id}`;
    this.notes = new SectionNotes((this.episode?.settlement ?? project.settlement)?.notes, place);
    if (this.notes.hasUnsaved) this.notice = t("unsaved");
    this.ai = new AiSections({
      ...{ project, episodeId, api, notes: this.notes, onProject },
      changed: () => this.draw(),
      notify: (notice) => {
        this.notice = notice;
      },
    });
    this.#element = Object.assign(document.createElement("section"), { className: "drama-overlay", tabIndex: -1 });
    this.#element.role = "dialog";
    this.#element.ariaLabel = t("title");
    this.#element.addEventListener("keydown", (event) => this.#onKey(event));
    holdFocus(this.#element, () => this.#element.isConnected);
    this.draw();
    container.append(this.#element);
    this.#element.focus({ preventScroll: true });
  }

  get isRemoved(): boolean {
    return this.#removed.signal.aborted;
  }

  draw(): void {
    if (!this.isRemoved) render(overviewSheet(this), this.#element);
  }

  remove(): void {
    this.#removed.abort();
    this.ai.close();
    this.#element.remove();
  }

  /** For a studio that shows something else: nobody has asked the user what to keep. */
  takeAway(): void {
    if (this.isRemoved) return;
    this.remove();
    if (!this.notes.hasUnsaved) return;
    this.#send().then(
      ({ project }) => {
        this.notes.settle();
        this.options.onProject(project);
      },
      (error) => console.warn("The notes of a drama's overview were not saved.", error),
    );
  }

  show(section: DramaSettlementSection): void {
    // What is typed during a save would be lost with the overview.
    if (this.isBusy) return;
    this.shownSection = section;
    this.draw();
    this.#element.querySelector<HTMLElement>("[data-drama-settlement-drawer-close]")?.focus();
  }

  closeDrawer(): void {
    const section = this.shownSection;
    if (!section) return;
    this.shownSection = undefined;
    this.draw();
    this.#element.querySelector<HTMLElement>(`[data-drama-settlement-module="${section}"]`)?.focus();
  }

  editNote(section: DramaSettlementSection, text: string): void {
    this.notes.edit(section, text);
    this.notice = t("unsaved");
    this.draw();
  }

  /** Asks what to keep, and for what else. `isLeaving` also offers to give the notes up. */
  askToSave(isLeaving = false): void {
    if (this.isBusy) return;
    this.closeDrawer();
    openSaveDialog(this, isLeaving, this.#removed.signal);
  }

  close(): void {
    if (this.isBusy) return;
    if (this.notes.hasUnsaved) this.askToSave(true);
    else this.leave();
  }

  leave(): void {
    this.remove();
    this.options.onClose?.();
  }

  /** Resolves to undefined if the overview was removed meanwhile. */
  async save(): Promise<SavedDramaSettlement | undefined> {
    const saved = await this.#send();
    if (this.isRemoved) return;
    this.notes.settle();
    this.ai.takeSaved(saved.project);
    return saved;
  }

  #send(): Promise<SavedDramaSettlement> {
    const { project, episodeId, api } = this.options;
    return api.savePromptCorvantaDramaSettlement({
      projectId: project.id,
      ...(episodeId && { episodeId }),
      notes: this.notes.copy(),
    });
  }

  /** Saves, and then goes where `goOn` leads. */
  async saveAnd(goOn: (project: DramaProjectDocument) => void): Promise<void> {
    if (this.isBusy || this.isRemoved) return;
    this.isBusy = true;
    this.notice = t("saving");
    this.draw();
    try {
      const saved = await this.save();
      if (!saved) return;
      this.remove();
      goOn(saved.project);
    } catch (error) {
      this.notice = dramaAuthoringErrorMessage(error);
    } finally {
      this.isBusy = false;
      this.draw();
    }
  }

  #onKey(event: KeyboardEvent): void {
    if (event.isComposing) return;
    if (!this.shownSection) wrapTabKey(event);
    if (event.key !== "Escape") return;
    event.preventDefault();
    event.stopPropagation();
    if (this.isBusy) return;
    if (this.shownSection) this.closeDrawer();
    else this.close();
  }
}
