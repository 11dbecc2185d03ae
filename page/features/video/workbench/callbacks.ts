// What the workbench asks of its surroundings. It makes no request to the host itself.
import type {
  ClipCustomizationSuggestion,
  ClipCustomizationSuggestionRequest,
} from "../../../../shared/video/advice.ts";
import type { PictureRole } from "../../../../shared/video/attachment-roles.ts";
import type { ClipCustomizationSpec } from "../../../../shared/video/clip-customization/spec.ts";
import type { WishedTexts } from "../../../../shared/video/context/classification.ts";
import type { VideoCorvantaContextEnvelope } from "../../../../shared/video/context/envelope.ts";
import type { VideoReelmarkProviderStatus } from "../clip/gates.ts";
import type { VideoReelmarkRefreshResult } from "../context/conflicts.ts";
import type { VideoReelmarkPanelStyle } from "./panel-styles.ts";

export type VideoReelmarkSource = "task" | "direct";

/** Binds a selection to the context that the user saw when choosing it. */
export interface VideoReelmarkRecommendationEvidence {
  envelopeVersion: number;
  recommendationProjectionHash: string;
}

export interface VideoReelmarkSelection {
  style: VideoReelmarkPanelStyle;
  source: VideoReelmarkSource;
  intent: string;
  customizationSpec: ClipCustomizationSpec;
  recommendationEvidence?: VideoReelmarkRecommendationEvidence | undefined;
}

export interface VideoReelmarkContextUpdate {
  context?: VideoCorvantaContextEnvelope | undefined;
  contextFallback?: boolean;
  contextLoading?: boolean;
  /** The model's reading of the wish with which the workbench was opened. */
  wishedTexts?: WishedTexts | undefined;
}

export interface VideoReelmarkPanelOpenOptions extends VideoReelmarkContextUpdate {
  source: VideoReelmarkSource;
  contextTitle?: string;
  contextSummary?: string;
  initialIntent?: string;
  /** What the thread's last video was made of. */
  lastClip?: ClipCustomizationSpec | undefined;
  /** Goes straight to the last video's content, since the user has asked for nothing new. */
  resumes?: boolean;
}

export interface VideoReelmarkPick {
  envelope: VideoCorvantaContextEnvelope;
  attachmentId: string;
}

export interface VideoReelmarkPanelCallbacks {
  requestRecommendations?(request: {
    intent: string;
    source: VideoReelmarkSource;
    pinnedKey?: string;
  }): Promise<VideoReelmarkPanelStyle[]>;
  onRecommendationsAccepted?(styles: VideoReelmarkPanelStyle[]): void;
  /** The message of a rejection is shown beside the button; so is that of a rejected pick. */
  onGenerate?(selection: VideoReelmarkSelection): unknown;
  getProviderStatus?(): VideoReelmarkProviderStatus | null | undefined;
  getRuntimeStatus?(): { status: string } | null | undefined;
  retryRuntime?(): void;
  requestCustomizationAssist?(request: ClipCustomizationSuggestionRequest): Promise<ClipCustomizationSuggestion>;
  onEnvelopeChange?(envelope: VideoCorvantaContextEnvelope): void;
  onPickLogo?(intent: string): Promise<VideoReelmarkPick | null | undefined>;
  onPickMedia?(intent: string, role: PictureRole): Promise<VideoReelmarkPick | null | undefined>;
  /** The `src` of a picture that the envelope names, large enough for the preview. */
  getPictureAddress?(attachmentId: string): Promise<string>;
  refreshContext?(envelope: VideoCorvantaContextEnvelope): Promise<VideoReelmarkRefreshResult>;
  onClose?(): void;
  onCopy?(text: string): void;
}
