import type { DramaProjectDocument } from "../../../../shared/drama/project-records.ts";
import { sumShotDurations, takeHostPart, userPartOf, withUserPart } from "./merge-host-data.ts";
import { keepEdits, keptEdits } from "./unsaved-work.ts";

type Project = DramaProjectDocument;

export type SaveState = "saving" | "saved" | "failed";

export interface DraftPorts {
  save(project: Project): Promise<Project>;
  onSaveState(state: SaveState): void;
  /** Called before the draft takes the host's part of a newer document. */
  takes(newer: Project): void;
  isClosed(): boolean;
}

/** The user's working copy of the open project, and the only way by which it reaches the host. */
export class ProjectDraft {
  project: Project | undefined;
  isDirty = false;
  /** Rises with every edit, and when an answer of the host takes the draft's place. */
  version = 0;
  readonly #ports: DraftPorts;
  #running: Promise<Project | undefined> | undefined;
  /** What the host holds of the user's part. It trims texts and fills in defaults, so it differs from the draft. */
  #stored = "";

  constructor(ports: DraftPorts) {
    this.#ports = ports;
  }

  get isSaving(): boolean {
    return this.#running !== undefined;
  }

  changed(): void {
    this.isDirty = true;
    this.version += 1;
  }

  /** Replaces the draft. Whatever wasn't saved is gone, so save first. Edits that a crash has left behind come back. */
  open(project: Project | undefined): void {
    this.project = structuredClone(project);
    this.isDirty = false;
    this.#stored = project ? userPartOf(project) : "";
    const edited = project && keptEdits(project.id, this.#stored);
    if (!edited) return;
    this.project = withUserPart(project, edited);
    this.changed();
  }

  /** For edits that can't be saved yet. */
  keep(): void {
    const { project } = this;
    if (project) keepEdits({ projectId: project.id, stored: this.#stored, edited: userPartOf(project) });
  }

  copy(): Project | undefined {
    return structuredClone(this.project);
  }

  /** Takes what only the host writes. */
  take(newer: Project): void {
    if (!this.project) return;
    this.#ports.takes(newer);
    takeHostPart(this.project, newer);
  }

  /** Whether the user's part was changed by another than this draft. */
  isChangedElsewhere(newer: Project): boolean {
    return userPartOf(newer) !== this.#stored;
  }

  /** All callers share one save, which goes on until nothing is left to save. */
  save(): Promise<Project | undefined> {
    if (!this.#running && !this.isDirty) return Promise.resolve(this.copy());
    this.#running ??= this.#saveAll()
      .catch((error) => {
        this.#ports.onSaveState("failed");
        throw error;
      })
      .finally(() => {
        this.#running = undefined;
      });
    return this.#running;
  }

  /** Resolves when no save is under way, however it ended. */
  async settled(): Promise<void> {
    await this.#running?.catch(() => {});
  }

  async #saveAll(): Promise<Project | undefined> {
    while (this.project && this.isDirty) {
      this.#ports.onSaveState("saving");
      const { project, version } = this;
      const sent = structuredClone(project);
      sumShotDurations(sent);
      const saved = await this.#ports.save(sent);
      // Another project took the place of one that was deleted meanwhile.
      if (this.project !== project) continue;
      this.take(saved);
      this.#stored = userPartOf(saved);
      if (this.version !== version) continue;
      this.isDirty = false;
      project.title = saved.title;
      for (const episode of project.episodes) {
        episode.durationMs = saved.episodes.find(({ id }) => id === episode.id)?.durationMs ?? episode.durationMs;
      }
    }
    keepEdits(null);
    // Also after the canvas has closed, what was typed last has been sent.
    if (this.#ports.isClosed()) return;
    this.#ports.onSaveState("saved");
    return this.copy();
  }
}
