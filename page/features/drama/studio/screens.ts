// What the rooms of the drama studio export for the studio and for each other. `joined-screens.ts` joins them.
import type { PromptCorvantaAsset } from "../../../../shared/drama/asset-records.ts";
import type { DramaProjectDocument } from "../../../../shared/drama/project-records.ts";
import type { DramaWorkspace } from "./workspace.ts";

type Project = DramaProjectDocument;

export interface DramaScreens {
  // quick/
  /** Draws the quick screens into `host`. Called at every render in quick mode and whenever the project list changed. */
  renderQuick(workspace: DramaWorkspace, host: HTMLElement): void;
  /** Adds a picture from the image studio to the draft that asked for it. Returns false if it couldn't. */
  applyQuickMaterialAsset(workspace: DramaWorkspace, material: DramaMaterial): boolean;

  // professional/
  /** Builds the canvas in `host` and keeps its controller in `workspace.professionalController`. */
  renderProfessional(workspace: DramaWorkspace, host: HTMLElement): void;
  saveProfessional(workspace: DramaWorkspace, draft: Project): Promise<Project>;

  // tasks/
  showTasks(workspace: DramaWorkspace): void;
  openAuthoringLog(workspace: DramaWorkspace, projectId: string, taskId: string): Promise<void>;

  // results/
  showEpisodeResults(workspace: DramaWorkspace): void;
  /** Saves the editor of the results screen, or the draft of the professional canvas. */
  savePlan(workspace: DramaWorkspace): Promise<void>;
  /** Quotes, confirms and orders the videos of shots. Shows its own failures. */
  generate(workspace: DramaWorkspace, shotIds: readonly string[], regenerate?: boolean): Promise<void>;
  openDeliveryBoard(workspace: DramaWorkspace, project: Project): void;
  openCanvas(workspace: DramaWorkspace, project: Project, target?: { episodeId: string; shotId: string }): void;
  previewFilm(workspace: DramaWorkspace, path: string, label: string): void;
  showTutorial(workspace: DramaWorkspace): void;
}

/** The canvas of professional mode. */
export interface ProfessionalController {
  dispose(): void;
  /** Saves what was edited. Resolves to a copy of the draft; to undefined without one, or if the canvas closed meanwhile. */
  save(): Promise<Project | undefined>;
  /** Takes a newer list: every answer of the poll, changed or not. */
  updateProjects(projects: Project[]): void;
  updateProject(project: Project): void;
  dismissHints(): void;
  /** Shows the pending plan of the open episode. */
  openPlan(): void;
  openContinuation(intent: DramaContinuation): void;
  /** `fromOverview`: closing the shot's inspector returns to the creative overview. */
  editShot(shotId: string, fromOverview?: boolean): void;
  /** A copy with the unsaved edits. */
  getDraft(): Project | undefined;
}

/** How the user goes on from a delivered quick film. */
export type DramaContinuation = "edit" | "next" | "extend";

export interface DramaDirectorOptions {
  container: HTMLElement;
  projectId: string;
  shotId: string;
  /** The shot as the user knows it: "镜头 01". */
  shotLabel?: string;
  ensure?(): Promise<{ url: string }>;
  /** Keeps the desk's document with the shot. */
  save(document: unknown): Promise<void>;
  /** Keeps a PNG as the shot's first frame. */
  capture?(dataUrl: string): Promise<void>;
  /** The user has closed the desk. */
  onClose?(): void;
}

export interface DramaTutorialOptions {
  mode: "quick" | "professional";
  /** The `src` of one file of the sample. Rejects if there is none. */
  resolveMedia(file: string): Promise<string>;
  onClose(reason: "close" | "skip" | "complete"): void;
}

/** The description that a case of the prompt library may replace. */
export interface DramaInspirationTarget {
  projectId: string;
  episodeId?: string;
  shotId?: string;
  /** On the image canvas. */
  nodeId?: string;
  category: "video" | "image";
  /** The name of the shot or the node, as the user sees it. */
  label: string;
}

/** A picture that the image studio made for a quick draft. */
export interface DramaMaterial {
  draftId: string;
  projectId?: string;
  asset: PromptCorvantaAsset;
}
