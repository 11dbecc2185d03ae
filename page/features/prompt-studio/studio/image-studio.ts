import type { TargetOf } from "../../../../shared/attention/records.ts";
import type { PromptCorvantaRememberDirectionRequest } from "../../../../shared/media/directions.ts";
import type { ImageBatchResponse, PromptCorvantaMediaTask } from "../../../../shared/media/generation.ts";
import type { PromptLibraryCase } from "../../../../shared/media/library.ts";
import type { Session } from "../../../../shared/session/session.ts";
import type { GenerationConfirmationSummary } from "../billing/confirm-generation.ts";
import type { ImageCreditState } from "../billing/credit-state.ts";
import type { MediaBillingPort } from "../billing/media-billing.ts";
import type { ImageHistoryState } from "../history/history-state.ts";
import type { ImageLibraryState } from "../library/screen/library-state.ts";
import type { ImagePicturesState } from "../references/pictures-state.ts";
import type { ImageResultsState } from "../results/results-state.ts";
import type { ImageRevisionState } from "../revision/revision-state.ts";
import type { StudioPage } from "../studio-page.ts";
import type { ImageResultItem, ImageTask } from "../tasks/image-task.ts";
import type { ImageTasksState } from "../tasks/tasks-state.ts";
import type { DramaMaterialOrigin, DramaStudio } from "./drama-studio.ts";
import type { CreatorSlice, ImageHistoryEntry, ImagePanelState, LibrarySlice } from "./panel-state.ts";

export type ImageResultTarget = TargetOf<"prompt-image-result">;

/** A ready-made picture of the library that becomes a reference. */
export type LibraryPicture = { kind: "character"; characterId: string } | { kind: "favorite-image"; slug: string };

/** What the image studio needs of the rest of the window and of the video studio. */
export interface ImageStudioOptions {
  notify(message: string): void;
  /** Present when the gateway account pays for pictures; otherwise they cost credits. */
  imageBilling?: MediaBillingPort;
  confirmGeneration(summary: GenerationConfirmationSummary): Promise<boolean>;
  /** Both are absent when the favourites are kept on this machine. */
  loadFavorites?(): Promise<string[]>;
  saveFavorites?(slugs: string[]): Promise<string[]>;
  loadAccountTasks(): Promise<PromptCorvantaMediaTask[]>;
  /** Fetches a picture that was paid for. */
  recoverImage(taskId: string): Promise<ImageBatchResponse | null>;
  /** Absent until the short dramas are there. */
  drama?: DramaStudio;
  /** Newest first. */
  loadHistory(): Promise<ImageHistoryEntry[]>;
  loadSession(sessionId: string): Promise<Session | null>;
  /** Tells the accounts of this window apart. */
  accountIdentity?(): string;
  /** The threads that may hold revision drafts which were never sent. */
  loadRevisionDraftSessions?(): Promise<Session[]>;
  onGenerationComplete(sessionId: string): Promise<void>;
  /** Clears the notice that points at a result. */
  onResultViewed(target: ImageResultTarget): void;
  previewResults(items: ImageResultItem[], startIndex: number): void;
  /** Undefined while AI revisions are available. */
  revisionUnavailableReason(): string | undefined;
  /** Resolves to true if the direction awaits the user's approval. */
  rememberDirection(request: PromptCorvantaRememberDirectionRequest): Promise<boolean>;
  openHistorySession(sessionId: string): Promise<boolean>;
  openVideoCreator(options?: { reset?: boolean }): void;
  /** Resolves to false if the case did not open. */
  openVideoCase(item: PromptLibraryCase): Promise<boolean>;
  useCharacterVideoReference(characterId: string): Promise<boolean>;
  useLibraryVideoReference(picture: LibraryPicture, isCurrent: () => boolean): Promise<boolean>;
}

/** The places of the studio. Each is created once, and drawn by the one module that it belongs to. */
export interface ImageStudioElements {
  panel: HTMLElement;
  /** In the frame's head: the balance. */
  tools: HTMLElement;
  /** Scrolls by itself. */
  libraryView: HTMLElement;
  creatorView: HTMLElement;
  /** The selected task's references: drop zone, file input, count and row. */
  references: HTMLElement;
  taskList: HTMLElement;
  /** The current results or the history. */
  gallery: HTMLElement;
}

/** The one image studio of a window; every operation takes it as its first argument. */
export interface ImageStudio
  extends ImageTasksState,
    ImageResultsState,
    ImageRevisionState,
    ImageCreditState,
    ImageHistoryState,
    ImagePicturesState,
    ImageLibraryState {
  page: StudioPage;
  options: ImageStudioOptions;
  elements: ImageStudioElements;
  panelState: ImagePanelState;
  /** Draws what the state says. With `activateView` false it leaves the user in the view that they are in. */
  render(activateView?: boolean): void;

  /** Rises with every change of the account: note it before waiting, and drop the result if it has changed. */
  imageAccountGeneration: number;
  /** Whether the library has been opened since its source was configured. */
  promptLibraryHasOpened: boolean;
  /** The drama for which the user is making a picture. */
  dramaMaterialOrigin: DramaMaterialOrigin | undefined;
}

export function updateCreator(studio: ImageStudio, changes: Partial<CreatorSlice>): void {
  studio.panelState = { ...studio.panelState, creator: { ...studio.panelState.creator, ...changes } };
}

export function updateLibrary(studio: ImageStudio, changes: Partial<LibrarySlice>): void {
  studio.panelState = { ...studio.panelState, library: { ...studio.panelState.library, ...changes } };
}

/** Does nothing if the task is gone. The creator's copies of the selected task follow. */
export function updateTask(studio: ImageStudio, taskId: string, changes: Partial<ImageTask>): void {
  const { tasks, selectedTaskId } = studio.panelState.creator;
  const updated = tasks.map((task) => (task.id === taskId ? { ...task, ...changes } : task));
  updateCreator(studio, { tasks: updated });
  const selected = updated.find(({ id }) => id === taskId);
  if (selected && taskId === selectedTaskId) updateCreator(studio, copiesOf(selected));
}

export const getSelectedPromptCorvantaTask = ({ panelState: { creator } }: ImageStudio): ImageTask | undefined =>
  creator.tasks.find(({ id }) => id === creator.selectedTaskId);

export function copiesOf(task: ImageTask) {
  const { prompt, aspectRatio, model, referenceImages, inspiration, continuationSessionId } = task;
  return { prompt, aspectRatio, imageModel: model, referenceImages, inspiration, continuationSessionId };
}

export const notifyPromptCorvanta = (studio: ImageStudio, message: string): void => studio.options.notify(message);
