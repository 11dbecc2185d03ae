import type { TemplateResult } from "lit-html";
import type { DramaEpisode, DramaProjectDocument } from "../../../../shared/drama/project-records.ts";
import { defineTexts } from "../../../texts/texts.ts";
import { openAuthoring } from "./authoring/authoring.ts";
import { openBoard } from "./board/board.ts";
import { ProjectDraft, type SaveState } from "./draft.ts";
import { createDramaProfessionalGuide, type DramaProfessionalGuide } from "./guide.ts";
import { openInspector } from "./inspector/inspector.ts";
import { withoutEpisodes } from "./merge-host-data.ts";
import type { DramaProfessionalOptions } from "./options.ts";
import { createFirstProject, createNextEpisode } from "./projects.ts";
import type { CanvasPlaces, CanvasRooms, ProfessionalCanvas } from "./rooms.ts";
import { buildCanvas, type CanvasScreen, drawCanvas } from "./screen.ts";
import { keepStory, keptStory } from "./unsaved-work.ts";

type Project = DramaProjectDocument;

/** So long after the last edit the draft is saved by itself. */
const SAVE_PAUSE_MS = 2_000;

/** So often edits are kept on this machine until then: the application may end in the middle of a sentence. */
const KEEP_PAUSE_MS = 500;

const t = defineTexts({
  saving: { "zh-CN": "正在保存…", "en-US": "Saving…" },
  saved: { "zh-CN": "已保存", "en-US": "Saved" },
  failed: { "zh-CN": "未保存", "en-US": "Not saved" },
});

/** The whole state of one open canvas. */
export class InnerCanvas implements ProfessionalCanvas {
  readonly options: DramaProfessionalOptions;
  readonly screen: CanvasScreen;
  readonly rooms: CanvasRooms;
  readonly guide: DramaProfessionalGuide;

  /** In the order of the host. The entry of the open project may be older than the draft: see `shownProjects`. */
  projects: readonly Project[];
  episodeId: string | undefined;
  selection: string | undefined;
  sceneFilter = "";
  returnsToOverview = false;
  inspector: { title: () => string; view: () => TemplateResult } | undefined;
  /** How the last save went, until the next edit. */
  saveState: SaveState | undefined;
  isRailOpen = false;
  isBusy = false;
  closed = false;
  closeDialog: (() => void) | undefined;
  readonly current: ProjectDraft;

  // An answer that was under way during a deletion must not bring anything back.
  readonly #deletedProjects = new Set<string>();
  readonly #deletedEpisodes = new Set<string>();
  #story = keptStory();
  #creating: Promise<void> | undefined;
  #pause: ReturnType<typeof setTimeout> | undefined;
  #keeping: ReturnType<typeof setTimeout> | undefined;
  readonly #closing = new AbortController();

  constructor(options: DramaProfessionalOptions) {
    this.options = options;
    this.projects = options.projects;
    this.current = new ProjectDraft({
      save: options.onSave,
      onSaveState: (state) => {
        this.saveState = state;
        this.update();
      },
      takes: (newer) => this.rooms.authoring.takeNewer(newer),
      isClosed: () => this.closed,
    });
    this.screen = buildCanvas(this);
    const anchor = (name: string) => () => this.element.querySelector<HTMLElement>(`[${name}]`);
    this.guide = createDramaProfessionalGuide({
      anchors: {
        refineEpisode: anchor("data-professional-refine"),
        reviseShot: anchor("data-professional-revise-shot"),
      },
    });
    this.rooms = { authoring: openAuthoring(this), inspector: openInspector(this), board: openBoard(this) };
    options.container.append(this.element);
    // The window closes: the last words still reach the host, though nobody is left to hear how it went. A story without a
    // project is kept on this machine, and would become a new project at every end.
    addEventListener("beforeunload", () => void this.save().catch(() => {}), { signal: this.#closing.signal });
    this.show(options.project, options.episodeId);
  }

  get element(): HTMLElement {
    return this.screen.element;
  }

  get places(): CanvasPlaces {
    return this.screen.places;
  }

  get draft(): Project | undefined {
    return this.current.project;
  }

  get blankBrief(): string {
    return this.#story;
  }

  set blankBrief(story: string) {
    this.#story = story;
    keepStory(story);
  }

  get isDirty(): boolean {
    return this.current.isDirty;
  }

  get isSaving(): boolean {
    return this.current.isSaving;
  }

  get editVersion(): number {
    return this.current.version;
  }

  episode(): DramaEpisode | undefined {
    return this.draft?.episodes.find(({ id }) => id === this.episodeId);
  }

  /** The projects as the rail shows them. */
  shownProjects(): readonly Project[] {
    const { draft, projects } = this;
    if (!draft) return projects;
    if (!projects.some(({ id }) => id === draft.id)) return [...projects, draft];
    return projects.map((project) => (project.id === draft.id ? draft : project));
  }

  showRail(isOpen: boolean): void {
    this.isRailOpen = isOpen;
    this.update();
  }

  /** Opens a project. Save the draft first: it is gone afterwards. */
  show(project: Project | undefined, episodeId?: string): void {
    // A later switch back finds the project as it was left.
    this.projects = this.shownProjects().filter(({ id }) => !this.isDeleted(id));
    this.current.open(project);
    if (this.isDirty) this.#saveInAMoment();
    this.showEpisode(episodeId);
  }

  /** Opens an episode from its beginning, or the first one. */
  showEpisode(id?: string): void {
    this.#openEpisode(id);
    this.selection = undefined;
    this.sceneFilter = "";
    this.inspector = undefined;
    this.update();
  }

  /** Puts an answer of the host in the draft's place, and stays in the open episode if it is still there. */
  takeWhole(project: Project): void {
    const shown = this.withoutDeleted(project);
    this.current.open(shown);
    this.#openEpisode(this.episodeId);
    const { selection } = this;
    const isSelectable = [...shown.shots, ...shown.assetRevisions].some(({ id }) => id === selection);
    if (selection !== undefined && !isSelectable) {
      this.selection = undefined;
      this.inspector = undefined;
    }
    this.update();
  }

  #openEpisode(id: string | undefined): void {
    const episodes = this.draft?.episodes ?? [];
    this.episodeId = (episodes.find((episode) => episode.id === id) ?? episodes[0])?.id;
  }

  /** What the head says of the last save. */
  saveLabel = (): string => (this.saveState ? t(this.saveState) : "");

  changed(): void {
    this.current.changed();
    this.saveState = undefined;
    this.update();
    this.#saveInAMoment();
  }

  #saveInAMoment(): void {
    clearTimeout(this.#pause);
    this.#pause = setTimeout(() => {
      // The host refuses an answer of the AI to texts that have changed since.
      if (this.rooms.authoring.runningTasks() > 0) this.#saveInAMoment();
      else this.save().catch((error) => this.status(error));
    }, SAVE_PAUSE_MS);
    this.#keeping ??= setTimeout(() => {
      this.#keeping = undefined;
      if (this.isDirty) this.current.keep();
    }, KEEP_PAUSE_MS);
  }

  update(): void {
    if (this.closed) return;
    drawCanvas(this);
    this.rooms.board.update();
    this.rooms.authoring.update();
  }

  async save(): Promise<Project | undefined> {
    const saved = await this.current.save();
    if (this.closed) return;
    this.update();
    return saved;
  }

  /** Before the canvas goes away: also a story that has no project yet. */
  async saveAll(): Promise<Project | undefined> {
    if (!this.draft && this.blankBrief.trim()) await this.createProject();
    return this.save();
  }

  async action(run: () => unknown): Promise<void> {
    if (this.closed || this.isBusy) return;
    this.isBusy = true;
    this.status("");
    this.update();
    try {
      await run();
    } catch (error) {
      this.status(error);
    } finally {
      this.isBusy = false;
      this.update();
    }
  }

  async replaceDraft(ask: (saved: Project, episodeId: string) => Promise<Project>): Promise<boolean> {
    await this.save();
    const { element } = this;
    const focused = document.activeElement;
    const held = focused instanceof HTMLElement && element.contains(focused) ? focused : undefined;
    // Ends a text composition, whose text still belongs to the draft that is saved.
    held?.blur();
    element.inert = true;
    try {
      const saved = await this.save();
      if (!saved) return false;
      const answer = await ask(saved, this.episodeId ?? "");
      if (!this.accepts(saved.id)) return false;
      this.current.version += 1;
      this.takeWhole(answer);
      return true;
    } finally {
      element.inert = false;
      held?.focus({ preventScroll: true });
    }
  }

  merge(newer: Project): void {
    const { draft } = this;
    if (!draft || !this.accepts(newer.id)) return;
    this.current.take(this.withoutDeleted(newer));
    this.update();
  }

  accepts(projectId: string, episodeId?: string): boolean {
    return !this.closed && this.draft?.id === projectId && !this.isDeleted(projectId, episodeId);
  }

  isDeleted(projectId: string, episodeId?: string): boolean {
    return this.#deletedProjects.has(projectId) || this.#deletedEpisodes.has(`${projectId}\n${episodeId}`);
  }

  rememberDeleted(projectId: string, episodeId?: string): void {
    if (episodeId === undefined) this.#deletedProjects.add(projectId);
    else this.#deletedEpisodes.add(`${projectId}\n${episodeId}`);
  }

  withoutDeleted(project: Project): Project {
    return withoutEpisodes(project, (episodeId) => this.isDeleted(project.id, episodeId));
  }

  /** Two requests that both need a project share it. */
  createProject(): Promise<void> {
    this.#creating ??= createFirstProject(this).finally(() => {
      this.#creating = undefined;
    });
    return this.#creating;
  }

  newEpisode(title?: string): Promise<void> {
    return createNextEpisode(this, title);
  }

  handOff(open: (saved: Project | undefined, episodeId: string | undefined) => unknown): Promise<void> {
    return this.action(async () => {
      this.guide.dismiss();
      const saved = await this.saveAll();
      if (this.closed) return;
      // The other screen may stay open for long.
      void Promise.resolve(open(saved, this.episodeId)).catch((error) => this.status(error));
    });
  }

  select(id: string | undefined): void {
    this.selection = id;
    this.rooms.inspector.showSelection();
    this.update();
  }

  showInspector(title: () => string, view: () => TemplateResult): HTMLElement {
    this.guide.dismiss();
    this.inspector = { title, view };
    return drawCanvas(this);
  }

  hideInspector(): void {
    this.inspector = undefined;
    drawCanvas(this);
  }

  status(message: unknown): void {
    this.options.onStatus?.(message);
  }

  dispose(): void {
    if (this.closed) return;
    // Whoever closes the canvas has saved. Should somebody forget, the user loses nothing.
    if (this.isDirty) this.save().catch((error) => this.status(error));
    this.closed = true;
    clearTimeout(this.#pause);
    this.#closing.abort();
    this.guide.dispose();
    this.rooms.board.dispose();
    this.closeDialog?.();
    this.element.remove();
  }
}
