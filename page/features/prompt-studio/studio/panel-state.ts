import type { ImageReferenceRole } from "../../../../shared/media/reference-limits.ts";
import {
  DEFAULT_PROMPT_CORVANTA_EXPLORE_STATE,
  DEFAULT_PROMPT_LIBRARY_FILTER_STATE,
  type ExploreSort,
  type PromptLibraryFilters,
} from "../library/model/filters.ts";
import {
  createPromptCorvantaTask,
  type ImageInspiration,
  type ImageResultItem,
  type ImageTask,
  type ReferenceImage,
} from "../tasks/image-task.ts";

export interface LibrarySlice {
  /** "all", "image", "video", "characters", "favorites" … */
  activeTab: string;
  characterFilters: { gender: string; age: string; occupation: string };
  /** Pages of the character grid that are shown. */
  characterPage: number;
  /** Of the tabs with such a grid that were left. */
  characterPages: Readonly<Record<string, number>>;
  /** By tab. */
  tabScroll: Map<string, number>;
  filters: PromptLibraryFilters;
  favoriteSlugs: string[];
  favoritesOnly: boolean;
  /** The case whose details are open. */
  expandedSlug: string | null;
  scrollTop: number;
  sortMode: ExploreSort;
  visibleLimit: number;
  recommendationSeed: number;
  /** The card that the scroll position is tied to. */
  anchor: { slug: string; offset: number } | null;
}

/** One picture found in a thread. */
export interface ImageHistoryEntry {
  /** Session, batch and item, joined by ":". */
  id: string;
  sessionId: string;
  threadTitle: string;
  timestampLabel: string;
  /** Its place in its gallery. */
  persistedItemIndex: number;
  item: ImageResultItem;
  /** Set when the thread could not be opened any more. */
  deleted?: boolean;
}

export interface ImageHistory {
  view: "current" | "history";
  status: "idle" | "loading" | "ready" | "unavailable";
  /** Newest first. */
  entries: ImageHistoryEntry[];
}

/** Where the results on screen were restored from. */
export interface ImageResultSource {
  /** Null for a batch that spans several threads. */
  sessionId: string | null;
  batchId: string;
  /** The line above the pictures, in the current language. */
  provenance(): string;
}

export interface CreatorSlice {
  activeStep: "setup" | "prompt" | "results";
  // Copies of the selected task's members.
  prompt: string;
  aspectRatio: string;
  imageModel: string;
  referenceImages: ReferenceImage[];
  inspiration: ImageInspiration | null;
  continuationSessionId: string | null;

  count: number;
  outputLabel: "4K";
  dirty: boolean;
  hasResults: boolean;
  isGenerating: boolean;
  /** The first of `activeBatchIds`. */
  activeBatchId: string | null;
  /** Batches that have not settled, in the order of their submission. */
  activeBatchIds: string[];
  /** The tasks of each such batch, in its order. */
  batchTaskIds: ReadonlyMap<string, readonly string[]>;
  regeneratingItemId: string | null;
  results: ImageResultItem[];
  resultSource: ImageResultSource | null;
  pendingReplacement: null;
  /** Never empty. */
  tasks: ImageTask[];
  selectedTaskId: string;
  history: ImageHistory;
}

export interface CreditSlice {
  status: "loading" | "ready" | "unavailable";
  availableCredits: number | null;
  reservedCredits: number;
  /** Tasks that are queued or generating. */
  activeGenerationCount: number;
}

export interface RedeemSlice {
  isOpen: boolean;
  status: "idle" | "submitting" | "success" | "invalid" | "limited" | "unavailable";
  creditsAdded: number | null;
  previousAvailableCredits: number | null;
  currentAvailableCredits: number | null;
  retryAfterSeconds: number;
  message: string;
}

/** Replaced by a copy with every change. */
export interface ImagePanelState {
  activeView: "library" | "creator";
  library: LibrarySlice;
  creator: CreatorSlice;
  credit: CreditSlice;
  redeem: RedeemSlice;
}

/** What files that the user picks, drops or pastes are for. */
export interface ReferenceTarget {
  taskId: string;
  role: ImageReferenceRole;
}

export function createInitialPromptCorvantaPanelState(): ImagePanelState {
  const task = createPromptCorvantaTask();
  const { sort, visibleLimit, recommendationSeed } = DEFAULT_PROMPT_CORVANTA_EXPLORE_STATE;
  return {
    activeView: "library",
    library: {
      activeTab: "all",
      characterFilters: { gender: "", age: "", occupation: "" },
      characterPage: 1,
      characterPages: {},
      tabScroll: new Map(),
      filters: { ...DEFAULT_PROMPT_LIBRARY_FILTER_STATE },
      favoriteSlugs: [],
      favoritesOnly: false,
      expandedSlug: null,
      scrollTop: 0,
      sortMode: sort,
      visibleLimit,
      recommendationSeed,
      anchor: null,
    },
    creator: {
      activeStep: "setup",
      prompt: "",
      aspectRatio: "1:1",
      imageModel: "auto",
      referenceImages: [],
      inspiration: null,
      continuationSessionId: null,
      count: 1,
      outputLabel: "4K",
      dirty: false,
      hasResults: false,
      isGenerating: false,
      activeBatchId: null,
      activeBatchIds: [],
      batchTaskIds: new Map(),
      regeneratingItemId: null,
      results: [],
      resultSource: null,
      pendingReplacement: null,
      tasks: [task],
      selectedTaskId: task.id,
      history: { view: "current", status: "idle", entries: [] },
    },
    credit: { status: "loading", availableCredits: null, reservedCredits: 0, activeGenerationCount: 0 },
    redeem: {
      isOpen: false,
      status: "idle",
      creditsAdded: null,
      previousAvailableCredits: null,
      currentAvailableCredits: null,
      retryAfterSeconds: 0,
      message: "",
    },
  };
}
