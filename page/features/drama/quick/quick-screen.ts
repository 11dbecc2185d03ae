// The quick screens of the drama studio: one sentence becomes three shots, and those a film.
import { render } from "lit-html";
import { keyed } from "lit-html/directives/keyed.js";
import type { DramaAssetRevision } from "../../../../shared/drama/asset-records.ts";
import type { DramaAuthoringTask } from "../../../../shared/drama/authoring-records.ts";
import type { DramaProjectDocument } from "../../../../shared/drama/project-records.ts";
import type { MediaBillingPort } from "../../prompt-studio/billing/media-billing.ts";
import type { AssetImages } from "../asset-image.ts";
import type { DramaContinuation } from "../studio/screens.ts";
import { composerScreen } from "./composer/composer.ts";
import type { QuickDraft } from "./draft.ts";
import { deliveredScreen } from "./film/delivered.ts";
import { isStillOpen, type PlanningRun, planningScreen } from "./film/planning.ts";
import { type JoiningRun, progressScreen } from "./film/progress.ts";
import { reviewScreen } from "./film/review.ts";
import { guideTowardsHint } from "./hints.ts";

type Project = DramaProjectDocument;

export interface NewQuickFilm {
  brief: string;
  ratio: QuickDraft["ratio"];
  /** Of each shot. */
  durationMs: number;
  assetRevisionIds: string[];
}

export interface ShotEdit {
  shotId: string;
  prompt: string;
  subtitle: string;
  /** The references that are still ticked. */
  assetRevisionIds: string[];
}

export type MaterialKind = "character" | "scene";

export interface MaterialRequest {
  kind: MaterialKind;
  draftId: string;
  projectId?: string | undefined;
}

/**
 * What the quick screens are drawn from, anew at every change. They reach the host only through these functions; a control
 * whose function is absent is hidden or disabled, and a rejected promise carries the message to show.
 */
export interface QuickScreenOptions {
  container: HTMLElement;
  /** The oldest first. */
  projects: readonly Project[];
  /** Without it, or if it isn't listed, the composer is shown. */
  currentProjectId?: string | undefined;
  /** The composer changes it in place. */
  draft: QuickDraft;
  /** Earlier ones. */
  drafts: readonly QuickDraft[];
  /** What the library offers as references. */
  assets: readonly DramaAssetRevision[];
  images: AssetImages;
  billing?: MediaBillingPort | undefined;
  /** Dialogs close with it. */
  whileShown?(): AbortSignal;

  prepareLocalVideoPreview(path: string): Promise<string>;
  // These two tell the user themselves how it went.
  saveVideo(path: string): void;
  revealFile(path: string): void;

  onDraftChange?(draft: QuickDraft): void;
  onNewDraft?(): void;
  onOpenDraft?(draft: QuickDraft): void;
  onOpenProject?(projectId: string): void;
  onEditIdea?(project: Project): void;
  onDeleteProject?(project: Project): void;
  onOpenProfessional?(intent: DramaContinuation): void;
  onCreateMaterial?(request: MaterialRequest): void;
  /** Resolves to undefined when the user picked nothing. */
  onUploadAsset?(kind: MaterialKind): Promise<DramaAssetRevision | undefined>;

  onCreateProject(film: NewQuickFilm): Promise<Project>;
  /** Resolves when the AI has written the shots. */
  onPlan(project: Project): Promise<Project>;
  /** Starts the paid generation; `retry` orders only what failed. */
  onConfirm(project: Project, retry?: boolean): Promise<Project>;
  /** Resolves when the film is joined, or has failed again. */
  onRetryDelivery(project: Project): Promise<Project>;
  /** Orders another clip of a shot, after the user has seen its price. */
  onRemakeClip?(shotId: string): void;
  onSaveShotEdits?(project: Project, edits: ShotEdit[]): Promise<Project>;
  onRenameProject?(project: Project, title: string): Promise<Project>;
}

/** The screens in one container. Whoever handles an event reads `options` then: each poll brings new ones. */
export interface QuickScreen {
  options: QuickScreenOptions;
  /** The shots that the AI is writing, or failed to write. */
  planning?: PlanningRun | undefined;
  /** The last film that was joined again after a failure. */
  joining?: JoiningRun | undefined;
  draw(): void;
}

const screens = new WeakMap<HTMLElement, QuickScreen>();

/** Shows what fits the current project. Drawing again changes nothing that the user is typing, playing or pointing at. */
export function renderPromptCorvantaDramaQuick(options: QuickScreenOptions): void {
  const known = screens.get(options.container);
  const screen = known ?? { options, draw: () => draw(screen) };
  screen.options = options;
  screens.set(options.container, screen);
  screen.draw();
}

export const currentFilm = ({ options }: QuickScreen): Project | undefined =>
  options.projects.find(({ id }) => id === options.currentProjectId);

function draw(screen: QuickScreen): void {
  const { options, planning } = screen;
  const { container } = options;
  const film = currentFilm(screen);
  const previous = container.firstElementChild;
  if (planning && !isStillOpen(planning, options)) screen.planning = undefined;
  // Two films never share an element: it would go on playing the first one.
  render(keyed(film?.id ?? options.draft.id, shownScreen(screen, film)), container);
  guideTowardsHint(container);
  // What had the focus may be gone with the screen before.
  if (container.firstElementChild !== previous && document.activeElement === document.body) {
    container.querySelector<HTMLElement>("textarea, .drama-next .primary")?.focus({ preventScroll: true });
  }
}

function shownScreen(screen: QuickScreen, film: Project | undefined): unknown {
  if (screen.planning) return planningScreen(screen, screen.planning);
  if (!film) return composerScreen(screen);
  const { quickProduction, delivery } = film;
  switch (quickProduction?.status) {
    case "generating":
    case "assembling":
    case "awaiting_retry":
    case "delivery_failed":
      return progressScreen(screen, film);
  }
  const script = lastScript(film);
  if (script?.status === "running") return planningScreen(screen, { project: film });
  const isDelivered = quickProduction?.status === "delivered" || delivery.status === "delivered";
  if (delivery.outputUri && isDelivered) return deliveredScreen(screen, film);
  return reviewScreen(screen, film, script?.status === "failed" ? script.errorMessage : undefined);
}

const lastScript = ({ authoringTasks }: Project): DramaAuthoringTask | undefined =>
  authoringTasks?.findLast(({ kind }) => kind === "script");
