import type { PromptCorvantaAsset } from "../../../../shared/drama/asset-records.ts";
import type { DramaProjectDocument, DramaShot } from "../../../../shared/drama/project-records.ts";
import { shotsOfEpisode } from "../../../../shared/drama/reading-rules.ts";
import type { MediaBillingPort } from "../../prompt-studio/billing/media-billing.ts";
import type { DramaMaterialOrigin } from "../../prompt-studio/studio/drama-studio.ts";
import type { StudioPage } from "../../prompt-studio/studio-page.ts";
import type { AssetImages } from "../asset-image.ts";
import type { DramaHostCalls } from "../host-calls.ts";
import type { QuickDraft } from "../quick/draft.ts";
import type { DramaInspirationTarget, DramaScreens, ProfessionalController } from "./screens.ts";

/** The drama studio with its whole state. There is one for the page; its functions take it as their first parameter. */
export interface DramaWorkspace {
  page: StudioPage;
  api: DramaHostCalls;
  /** The rooms, which import the studio: it opens them through this, and so do rooms that would import each other. */
  screens: DramaScreens;
  /** Holds the studio and every layer over it. Hidden while the asset library is shown in its place. */
  panel: HTMLElement;
  /** The screen, below all layers. Inert while `act` runs an action. */
  shell: HTMLElement;
  /** The place in the head of the window's panel. */
  tools: HTMLElement;
  /** Tells how the last action went; empty in a new screen. */
  statusLine: HTMLElement;
  /** Draws the studio anew for the current state, and ends the layers over it except task centre and tutorial. */
  render(): void;
  /** Draws the head: mode, tasks, what is under way. */
  updateTaskNotice(): void;
  /** Shows a screen and returns the element that it draws into: an empty one, unless the same screen is shown already. */
  showScreen(name: DramaScreenName): HTMLElement;
  /** What is shown, and where it draws. */
  screen: { name: DramaScreenName; body: HTMLElement };

  images: AssetImages;
  imageBilling: MediaBillingPort;
  videoBilling: MediaBillingPort;

  /** Loaded and drawn, though perhaps out of sight. */
  isOpen: boolean;
  onOpenAssets(projectId?: string): void;
  /** Resolves to the text that replaces the description; to null if the user cancelled. */
  onChooseInspiration(target: DramaInspirationTarget): Promise<string | null>;
  onCreateMaterial(origin: DramaMaterialOrigin): void;

  /** In the host's order: the last one is the newest. */
  projects: DramaProjectDocument[];
  /** The user has yet to choose between quick and professional, and sees nothing else. */
  entryRequired: boolean;
  professional: boolean;
  /** What was selected in professional mode when the user went to quick mode. */
  professionalContext: DramaPlace | undefined;
  currentProjectId: string | undefined;
  episodeId: string | undefined;

  quickDraftState: QuickDraft;
  /** By id. */
  quickDrafts: Record<string, QuickDraft>;
  /** The request id of each paid start, so that a repeated one can be told. */
  quickRequestIds: Map<string, string>;
  quickAssets: PromptCorvantaAsset[];

  directorAvailable: boolean;
  /** The editor of the results screen has unsaved changes. */
  dirty: boolean;
  /** `act` runs an action. */
  busy: boolean;
  /** The screen doesn't show the host's newest list yet. */
  isOutdated: boolean;
  /** AI requests under way. */
  authoringRequests: number;
  /** Rises with every deletion: what was asked of the host before may still hold what is gone. */
  projectMutationVersion: number;
  deletedProjectIds: Set<string>;
  pollTimer: ReturnType<typeof setTimeout> | undefined;
  /** The host's version of the project list that was read last. */
  listVersion: number | undefined;
  /** Rises with every project that an answer of the host has replaced: a list that was asked for before is older. */
  acceptedProjects: number;

  professionalController: ProfessionalController | undefined;
  // Each closes an open layer without telling its opener.
  canvasDispose: (() => void) | undefined;
  settlementDispose: (() => void) | undefined;
  directorDispose: (() => void) | undefined;
  deleteDispose: (() => void) | undefined;
  taskDispose: (() => void) | undefined;
  tutorial: { close(): void } | undefined;
  tutorialMedia: Promise<{ files: Record<string, string> }> | undefined;
}

export type DramaScreenName = "entry" | "quick" | "professional" | "results";

export interface DramaPlace {
  projectId: string;
  episodeId: string | undefined;
}

export const current = ({ projects, currentProjectId }: DramaWorkspace): DramaProjectDocument | undefined =>
  projects.find(({ id }) => id === currentProjectId);

/** Takes in a project that the host returned. Nothing is drawn. */
export function accept(workspace: DramaWorkspace, project: DramaProjectDocument): void {
  const isKnown = workspace.projects.some(({ id }) => id === project.id);
  workspace.projects = isKnown
    ? workspace.projects.map((known) => (known.id === project.id ? project : known))
    : [...workspace.projects, project];
  workspace.acceptedProjects++;
}

/** The shots of the selected episode, in playing order. */
export function episodeShots(workspace: DramaWorkspace): DramaShot[] {
  const project = current(workspace);
  const episode = project?.episodes.find(({ id }) => id === workspace.episodeId) ?? project?.episodes[0];
  return project && episode ? shotsOfEpisode(project, episode) : [];
}

/** Whether the host works on a project: its poll runs as long. */
export function active(project: DramaProjectDocument): boolean {
  const { generationAttempts, canvas, authoringTasks, quickProduction } = project;
  return (
    // A picture that arrives after its canvas was closed belongs on the board too.
    [...generationAttempts, ...(canvas?.nodes ?? [])].some(
      ({ status }) => status === "queued" || status === "running",
    ) ||
    authoringTasks?.some(({ status }) => status === "running") === true ||
    quickProduction?.status === "generating" ||
    quickProduction?.status === "assembling"
  );
}
