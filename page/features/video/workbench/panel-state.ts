import type {
  ClipCustomizationField,
  ClipCustomizationSpec,
} from "../../../../shared/video/clip-customization/spec.ts";
import type { WishedTexts } from "../../../../shared/video/context/classification.ts";
import type { VideoCorvantaContextEnvelope } from "../../../../shared/video/context/envelope.ts";
import type { ClipCustomizationDraft } from "../clip/draft.ts";
import type { VideoCorvantaMergeResult } from "../context/conflicts.ts";
import type {
  VideoReelmarkPanelCallbacks,
  VideoReelmarkPanelOpenOptions,
  VideoReelmarkRecommendationEvidence,
  VideoReelmarkSource,
} from "./callbacks.ts";
import type { VideoReelmarkPanelElements } from "./elements.ts";
import type { OwnClip } from "./own-clip.ts";
import {
  findStyle,
  type VideoReelmarkGalleryCard,
  type VideoReelmarkPanelStyle,
  videoReelmarkPopularStyles,
} from "./panel-styles.ts";

/** The model's help with a list that is too long: neither member is set while it is being asked. */
export interface CustomizationAssist {
  fieldId: string;
  values?: string[];
  error?: string;
}

/** The state of one opening of the workbench. */
export class PanelState {
  readonly source: VideoReelmarkSource;
  readonly contextTitle: string;
  readonly contextSummary: string;
  contextEnvelope: VideoCorvantaContextEnvelope | undefined;
  contextFallback: boolean;
  contextLoading: boolean;
  contextExpanded = false;
  wishedTexts: WishedTexts | undefined;
  intent: string;

  refreshResult: VideoCorvantaMergeResult | undefined;
  refreshNotice = "";
  refreshing = false;
  missingSource = false;
  sourceUnavailable = false;

  recommendations: VideoReelmarkPanelStyle[];
  recommendationsAreDefault = true;
  recommendationError = "";
  recommendationEvidence: VideoReelmarkRecommendationEvidence | undefined;
  reconfirmationRequired = false;
  loading = false;

  category: string | undefined;
  query = "";
  queryDraft = "";
  readonly activeVariants = new Map<string, number>();
  readonly lastClip: ClipCustomizationSpec | undefined;
  readonly resumes: boolean;
  selectedKey: string | undefined;
  selectedFromGallery = false;
  pinnedKey: string | undefined;

  /** The customization view is shown. */
  preflight = false;
  customizationDraft: ClipCustomizationDraft | undefined;
  /** By their ids, which other styles share. */
  readonly editedFields = new Map<string, ClipCustomizationField>();
  customizationAssist: CustomizationAssist | undefined;
  pendingCustomizationFocus: { fieldId: string; index: number } | undefined;
  focusedMarker: string | undefined;
  /** The user is asked whether the samples that remain may go into the video. */
  asksAboutSamples = false;
  generating = false;
  /** Why the last pick or generation failed. */
  failure = "";

  constructor(options: VideoReelmarkPanelOpenOptions, cards: VideoReelmarkGalleryCard[]) {
    this.source = options.source;
    this.contextTitle = options.contextTitle?.trim() ?? "";
    this.contextSummary = options.contextSummary?.trim() ?? "";
    this.contextEnvelope = structuredClone(options.context);
    this.contextFallback = options.contextFallback ?? false;
    this.contextLoading = options.contextLoading ?? false;
    this.intent = options.initialIntent?.trim() ?? "";
    this.recommendations = videoReelmarkPopularStyles(cards);
    this.lastClip = options.lastClip;
    this.resumes = options.resumes ?? false;
    this.selectedKey = findStyle(cards, options.lastClip?.styleKey)?.key;
  }
}

/** What every part of the workbench works on. */
export interface Workbench {
  readonly elements: VideoReelmarkPanelElements;
  readonly callbacks: VideoReelmarkPanelCallbacks;
  /** Replaced by every opening and closing. Work that finds another state after an await is out of date. */
  state: PanelState;
  readonly ownClip: OwnClip;
  cards: VideoReelmarkGalleryCard[];
  gallerySearchTimer?: ReturnType<typeof setTimeout>;
  draw(): void;
  /** Draws the bar at the foot alone. */
  drawBar(): void;
}

export const selectedStyle = ({ state, cards }: Workbench): VideoReelmarkPanelStyle | undefined =>
  findStyle(cards, state.selectedKey) ?? state.recommendations.find(({ key }) => key === state.selectedKey);

/** Not once the user has chosen another style, or has already gone on. */
export const resumesLastClip = ({
  resumes,
  lastClip,
  selectedKey,
  intent,
  refreshing,
  preflight,
}: PanelState): boolean =>
  resumes && selectedKey === lastClip?.styleKey && intent.trim() !== "" && !refreshing && !preflight;

export const hasConflicts = ({ refreshResult }: PanelState): boolean => Boolean(refreshResult?.conflicts.length);

export const enteredText = (event: Event): string => (event.target as HTMLInputElement).value;
