// The canvas as its rooms see it: the board, the inspector and the AI's work.
import type { TemplateResult } from "lit-html";
import type { DramaAuthoringKind } from "../../../../shared/drama/authoring-records.ts";
import type { DramaEpisode, DramaProjectDocument } from "../../../../shared/drama/project-records.ts";
import type { DramaAction } from "../look/action.ts";
import type { DramaProfessionalGuide } from "./guide.ts";
import type { DramaProfessionalOptions } from "./options.ts";

type Project = DramaProjectDocument;

export interface ProfessionalCanvas {
  readonly options: DramaProfessionalOptions;
  /** Holds all of the canvas, also its dialogs and previews. */
  readonly element: HTMLElement;
  readonly places: CanvasPlaces;
  readonly rooms: CanvasRooms;
  readonly guide: DramaProfessionalGuide;

  /** The user's working copy. Rooms edit it in place and then call `changed`; they never replace it. */
  readonly draft: Project | undefined;
  /** Holds edits that the host hasn't confirmed. */
  readonly isDirty: boolean;
  /** Rises with every edit. */
  readonly editVersion: number;
  readonly isSaving: boolean;
  /** An action runs: all buttons are off, fields are not. */
  readonly isBusy: boolean;
  /** After every await, look here before touching the screen. */
  readonly closed: boolean;
  /** The open episode. */
  episode(): DramaEpisode | undefined;

  /** Id of the selected shot or asset revision. */
  selection: string | undefined;
  /** Id of the scene whose shots are shown; empty for all. */
  sceneFilter: string;
  /** The script typed while there is no episode yet. It becomes the brief of the episode that is made first. */
  blankBrief: string;
  /** The inspector was opened from the creative overview, and returns there. */
  returnsToOverview: boolean;

  /** After every edit of the draft: it is to be saved, and all regions show it. */
  changed(): void;
  /** Draws all regions again from the draft, in place: focus, scroll and loaded pictures stay. */
  update(): void;
  /** Saves until nothing is left to save. Resolves to a copy of the draft; to undefined without one or after closing. */
  save(): Promise<Project | undefined>;
  /** Runs a button's operation. Ignored while another one runs; a failure appears in the status line. */
  action(run: () => unknown): Promise<void>;
  /**
   * Saves, hands a copy of the draft to an operation of the host and takes its answer as the new draft. Nothing can be typed
   * while the host works, so nothing is lost. Returns false if the answer no longer applies.
   */
  replaceDraft(ask: (saved: Project, episodeId: string) => Promise<Project>): Promise<boolean>;
  /** Takes from a newer document what only the host writes. The user's texts, references and layouts stay. */
  merge(newer: Project): void;
  /** Whether an answer for this project and episode may still be used: open, the same project, nothing deleted. */
  accepts(projectId: string, episodeId?: string): boolean;
  isDeleted(projectId: string, episodeId?: string): boolean;
  /** Makes and opens a project; the script typed so far moves into its first episode. */
  createProject(): Promise<void>;
  /** Makes and opens an episode, or a project if there is none. */
  newEpisode(title?: string): Promise<void>;
  /** Saves, then opens another screen. A save that fails shows its message and stays here. */
  handOff(open: (saved: Project | undefined, episodeId: string | undefined) => unknown): Promise<void>;

  /** Selects a shot or an asset and shows it in the inspector. */
  select(id: string | undefined): void;
  /**
   * Shows a view in the inspector, which `update` draws again. The draft may have been replaced meanwhile, so `view` finds
   * its shot or asset anew each time. Returns the element that holds it, e.g. to focus a field. */
  showInspector(title: () => string, view: () => TemplateResult): HTMLElement;
  hideInspector(): void;
  /** Tells how an operation went: a text or a failure. */
  status(message: unknown): void;
}

/** Where the rooms draw. Each is empty and belongs to one room. */
export interface CanvasPlaces {
  /** Lies in `drama-pro-board` and takes all the room that is left: the viewport and the zoom. */
  board: HTMLElement;
  /** The `drama-canvas-filter` in the head. Hidden until the board shows it. */
  scenes: HTMLElement;
  /** The `drama-pro-order` under the board. */
  strip: HTMLElement;
  /** The `drama-pro-ai` over the board: the AI's tasks. */
  tasks: HTMLElement;
}

export interface CanvasRooms {
  board: BoardRoom;
  inspector: InspectorRoom;
  authoring: AuthoringRoom;
}

export interface BoardRoom {
  /** Draws the board, its tools and the strip from the draft, in place. */
  update(): void;
  /** Puts all nodes back to their default places. */
  arrange(): void;
  /** Runs inside an action. */
  addShot(): Promise<void>;
  /** Selects a node and scrolls only as far as it takes to see it, beside the inspector that opens. */
  select(id: string): void;
  /** Scrolls to a shot. */
  reveal(shotId: string): void;
  /** Ends a running drag. */
  dispose(): void;
}

export interface InspectorRoom {
  /** Shows what is selected, or hides the inspector. */
  showSelection(): void;
  /** Adds an asset to what a shot refers to, or takes it away. Says why if the shot's model doesn't allow it. */
  toggleReference(shotId: string, assetRevisionId: string): void;
  /** The user closes the inspector, which may lead back to the creative overview. */
  close(): void;
}

/** A button that asks the AI, or shows that the AI is at it. */
export interface AuthoringControl {
  kind: Exclude<DramaAuthoringKind, "settlement">;
  /** The shot of a revision. */
  target?: string;
  label: string;
  icon?: string;
  /** Its data attribute, e.g. `data-professional-refine`. */
  name: string;
  look?: DramaAction["kind"];
  run(): unknown;
}

export interface AuthoringRoom {
  /** Draws the strip of the AI's tasks. */
  update(): void;
  control(control: AuthoringControl): TemplateResult;
  /** What went wrong with the last task of this kind, or an empty line. */
  errorLine(kind: DramaAuthoringKind, target?: string): TemplateResult;
  /** The pending revision of a shot, and the means to ask for one. */
  revision(shotId: string): TemplateResult;
  hasRevision(shotId: string): boolean;
  /** Whether the AI is at all of the open episode, or at this shot of it. */
  isWorking(shotId?: string): boolean;

  showScript(): void;
  showPlan(): void;
  showContinuity(): void;
  showRefinement(): void;
  /** `appendBrief` continues the episode instead of planning it anew. */
  reviewEpisode(kind: "plan" | "continuity", appendBrief?: string): Promise<void>;

  /** How many of the AI's tasks run in the open project, its own requests included. */
  runningTasks(): number;
  /** Whether a request of this canvas for the project is under way. */
  isAsking(projectId: string): boolean;
  /** Before the draft takes a newer document: drops requests that its tasks cover, and notes what its proposals were made from. */
  takeNewer(newer: Project): void;
  /** These tasks ended while the user had newer edits, which were kept. */
  markPreserved(taskIds: readonly string[]): void;
  /** Forgets all it knows of a deleted project, or of one deleted episode. Called while `draft` still holds it. */
  forget(projectId: string, episode?: DramaEpisode): void;
}
