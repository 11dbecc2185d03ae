// The video studio's one object. Its functions take it as their first parameter, and nothing else keeps studio state.
import type { CorvantaApi } from "../../../../bridge/bridge-api.ts";
import type { VideoMode } from "../../../../shared/account/media-models.ts";
import type { TargetOf } from "../../../../shared/attention/records.ts";
import type { PromptCorvantaRememberDirectionRequest } from "../../../../shared/media/directions.ts";
import type { PromptCorvantaMediaTask } from "../../../../shared/media/generation.ts";
import type { PromptCorvantaVideoDraftSource } from "../../../../shared/media/targets/records.ts";
import type { Session } from "../../../../shared/session/session.ts";
import type { GenerationConfirmationSummary } from "../billing/confirm-generation.ts";
import type { MediaBillingPort } from "../billing/media-billing.ts";
import type { PromptCorvantaAiBinding } from "../revision/binding.ts";
import type { PromptCorvantaAiCollaboration } from "../revision/collaboration.ts";
import { renderVideoDraftControls } from "./saved-drafts/draft-controls.ts";
import { createInitialState } from "./saved-drafts/initial-state.ts";
import type {
  PromptCorvantaVideoGalleryItem,
  PromptCorvantaVideoHistoryEntry,
  PromptCorvantaVideoReference,
  PromptCorvantaVideoResultSource,
  VideoDraft,
  VideoInspiration,
} from "./video-records.ts";

export type VideoStep = "setup" | "prompt" | "results";

/** Replaced whole at every change; each change ends in `studio.render()`. */
export interface PromptCorvantaVideoState {
  /** "velmora", or one of the providers that older drafts name. */
  providerId: string;
  /** The gateway's model. */
  model?: string;
  /** The draft was made for another provider, so the user must choose a model first. */
  requiresModelSelection?: boolean;
  mode: VideoMode;
  resolution: string;
  prompt: string;
  /** "adaptive" follows the references. */
  ratio: string;
  /** -1 leaves the length to the provider or to the source video. */
  durationSeconds: number;
  references: PromptCorvantaVideoReference[];
  /** Null where the provider has no switch for it. */
  generateAudio: boolean | null;
  inspiration: VideoInspiration | null;
  /** The thread that the draft continues or was saved in. */
  continuationSessionId: string | null;
  /** The job on display, while it is pending. */
  currentJobId: string | null;
  revisionSessionId: string;
  revisionJobId: string;
  /** Names the revision of a chat that the studio shows. */
  revisionSourceKey?: string;
  /** The chat reply that the draft began with. */
  videoDraftSource?: PromptCorvantaVideoDraftSource;
  activeStep: VideoStep;
  isGenerating: boolean;
  result: PromptCorvantaVideoGalleryItem | null;
  resultSource: PromptCorvantaVideoResultSource | null;
  statusText: string;
  history: {
    view: "current" | "history";
    status: "idle" | "loading" | "ready" | "unavailable";
    entries: PromptCorvantaVideoHistoryEntry[];
  };
  /** "ready" means that the gateway's catalog was asked for, whether or not it came. */
  credit: {
    status: "loading" | "ready" | "unavailable";
    availableCredits: number | null;
    reservedCredits: number;
  };
  redeem: {
    isOpen: boolean;
    status: string;
    message: string;
    retryAfterSeconds: number;
    creditsAdded: number;
    availableCredits: number | null;
  };
}

/** The places of the studio's markup that more than one of its parts needs. */
export interface VideoStudioElements {
  view: HTMLElement;
  prompt: HTMLTextAreaElement;
  /** Around the prompt and what its editor and the AI assistant put beside it. */
  promptField: HTMLElement;
  /** Holds the prompt, its tools and the generate button; it grows while the editor is expanded. */
  promptColumn: HTMLElement;
  minimizePrompt: HTMLButtonElement;
  /** Beside the copy button; drawn by `renderVideoDraftControls`. */
  draftControls: HTMLElement;
  materialSlots: HTMLElement;
  referenceInput: HTMLInputElement;
  /** Shows the result, or the history. */
  gallery: HTMLElement;
  status: HTMLElement;
}

export type VideoResultTarget = TargetOf<"prompt-video-result">;

/** What the studio needs of the window. A missing member is a normal case. */
export interface VideoStudioOptions {
  api: CorvantaApi;
  videoBilling: MediaBillingPort;
  /** Shows a transient notice. */
  notify(message: string): void;
  confirmGeneration(summary: GenerationConfirmationSummary): Promise<boolean>;
  /** Undefined while AI revisions are available. */
  revisionUnavailableReason?(): string | undefined;
  hydrateReferencePreview?(media: HTMLImageElement | HTMLVideoElement, path: string, onFailure: () => void): void;
  pickLibraryReference?(tab: "characters" | "favorites", isCurrent: () => boolean): void;

  loadHistory?(): Promise<PromptCorvantaVideoHistoryEntry[]>;
  /** Names the account that is connected, without its key. */
  accountIdentity?(): string;
  /** The receipts of the account's generations. */
  loadAccountTasks?(): Promise<PromptCorvantaMediaTask[]>;
  loadJob?(jobId: string, sessionId: string): Promise<PromptCorvantaVideoHistoryEntry | null>;
  /** Null if the thread doesn't exist or belongs to another account. */
  loadSession?(sessionId: string): Promise<Session | null>;
  loadRevisionDraftSessions?(): Promise<Session[]>;

  rememberDirection?(request: PromptCorvantaRememberDirectionRequest): Promise<boolean>;
  openHistorySession?(sessionId: string): Promise<boolean>;
  openHistoryEntry?(entry: PromptCorvantaVideoHistoryEntry): Promise<void>;
  onGenerationComplete?(sessionId: string): Promise<void> | void;
  onResultViewed?(target: VideoResultTarget): void;
  onBackToLibrary?(): void;
  onReturnToCase?(slug: string): void;
}

/** What the screen gives the parts below it, which can't import it. */
export interface VideoScreen {
  /** Brings the whole studio in line with its state. */
  render(): void;
  /** Only the result or the history. */
  renderGallery(): void;
  /** Brings the video tab of the panel into view. */
  showView(): void;
}

export interface VideoStudio extends VideoScreen {
  /** Only the selector of the drafts, and whether the current one is saved. */
  renderDraftControls(): void;
  readonly elements: VideoStudioElements;
  readonly options: VideoStudioOptions;
  state: PromptCorvantaVideoState;

  // Counters. A step that waits keeps the value it saw, and drops its result when the value has moved.
  /** Moves with the account. */
  videoAccountGeneration: number;
  /** Moves with the account. */
  videoDraftBindingEpoch: number;
  /** Moves with every open, navigation and change of draft. */
  promptCorvantaVideoExactOpenSequence: number;
  /** Moves when references that are still being prepared no longer fit the draft. */
  promptCorvantaVideoReferenceEpoch: number;
  historyLoadSequence: number;

  /** By job, in the order in which they were saved or found. */
  savedVideoDrafts: Map<string, VideoDraft>;
  /** The latest save of each job. */
  videoDraftSaveQueues: Map<string, Promise<unknown>>;
  /** The content that was last saved or applied; empty for none. */
  videoDraftFingerprint: string;
  /** The content that the last render saw. */
  videoDraftObservedKey: string;
  /** The content with which a result was opened: until it changes, it isn't a draft of the user. */
  videoDraftOpenedKey: string;
  videoDraftSaveStatus: string;
  videoDraftSaveTimer: ReturnType<typeof setTimeout> | undefined;
  /** The reply of a chat whose draft is being opened. */
  pendingChatVideoDraft: {
    sourceKey: string;
    opening: Promise<boolean>;
    /** False once the studio shows something else. */
    isLatest(): boolean;
    /** False once the user has left the chat. */
    isWanted(): boolean;
  } | null;
  /** Set after the first look for a draft of this account. */
  promptCorvantaVideoRevisionRecoveryAttempted: boolean;

  /** The AI revision of the current draft, with the key of the context that it was made for. */
  promptCorvantaVideoAiCollaboration: { collaboration: PromptCorvantaAiCollaboration; contextKey: string } | null;
  /** The AI assistant on the prompt. */
  promptCorvantaVideoAiBinding: PromptCorvantaAiBinding | null;

  /** Set while references are being prepared. */
  referenceUpload: { completed: number; total: number } | null;
  promptCorvantaVideoMaterializeQueue: Promise<unknown>;

  /** Ends the running watch of a job. */
  selectedJobCleanup: (() => void) | null;
  /** The billing port that the last refresh of the balance saw. */
  boundVideoBilling: MediaBillingPort | null;
  /** By the failed item itself, not by its id. */
  videoSubmissionFailures: WeakMap<PromptCorvantaVideoGalleryItem, VideoSubmissionFailure>;

  promptEditorExpanded: boolean;
  /** The user collapsed the editor, so it doesn't expand by itself. */
  promptEditorExpandSuppressed: boolean;
  promptEditorExpandTimer: ReturnType<typeof setTimeout> | undefined;
}

/** The order never reached the gateway. */
export interface VideoSubmissionFailure {
  notSubmitted: true;
  supportId?: string;
}

export function createVideoStudio(
  elements: VideoStudioElements,
  options: VideoStudioOptions,
  screen: VideoScreen,
): VideoStudio {
  const studio: VideoStudio = {
    ...screen,
    renderDraftControls: () => renderVideoDraftControls(studio),
    elements,
    options,
    state: createInitialState(),
    videoAccountGeneration: 0,
    videoDraftBindingEpoch: 0,
    promptCorvantaVideoExactOpenSequence: 0,
    promptCorvantaVideoReferenceEpoch: 0,
    historyLoadSequence: 0,
    savedVideoDrafts: new Map(),
    videoDraftSaveQueues: new Map(),
    videoDraftFingerprint: "",
    videoDraftObservedKey: "",
    videoDraftOpenedKey: "",
    videoDraftSaveStatus: "",
    videoDraftSaveTimer: undefined,
    pendingChatVideoDraft: null,
    promptCorvantaVideoRevisionRecoveryAttempted: false,
    promptCorvantaVideoAiCollaboration: null,
    promptCorvantaVideoAiBinding: null,
    referenceUpload: null,
    promptCorvantaVideoMaterializeQueue: Promise.resolve(),
    selectedJobCleanup: null,
    boundVideoBilling: null,
    videoSubmissionFailures: new WeakMap(),
    promptEditorExpanded: false,
    promptEditorExpandSuppressed: false,
    promptEditorExpandTimer: undefined,
  };
  return studio;
}
