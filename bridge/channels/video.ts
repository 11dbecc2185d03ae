/*
 * Names the calls behind the video features: advice on a clip, classifying and persisting its
 * context, looking up the last clip and preparing the render runtime. Each is a plain request, so
 * the bridge forwards the arguments as they are and hands back the host's promise. Two of them can
 * resolve to null, which a caller must handle apart from a rejection.
 */
import type { Session } from "../../shared/session/session.ts";
import type {
  ClipCustomizationSuggestion,
  ClipCustomizationSuggestionRequest,
  VideoReelmarkRecommendation,
  VideoReelmarkRerankRequest,
} from "../../shared/video/advice.ts";
import type { ClipCustomizationSpec } from "../../shared/video/clip-customization/spec.ts";
import type {
  VideoCorvantaContextClassification,
  VideoCorvantaContextCollection,
} from "../../shared/video/context/classification.ts";
import type { VideoCorvantaPersistRequest } from "../../shared/video/context/frozen-context.ts";
import type { VideoRuntimeStatus } from "../../shared/video/render.ts";
import { request } from "../members.ts";

/**
 * The `plugin:` prefix is shared with tables in other files, so a new channel here must differ
 * from theirs too. Preparing the runtime has no progress channel: the page hears nothing through
 * this member until the promise settles.
 */
export const videoMembers = {
  videoReelmarkRecommend: request<[request: VideoReelmarkRerankRequest], VideoReelmarkRecommendation>(
    "plugin:video-reelmark-recommend",
  ),
  clipCorvantaSuggestCustomization: request<[request: ClipCustomizationSuggestionRequest], ClipCustomizationSuggestion>(
    "plugin:clip-corvanta-suggest-customization",
  ),
  videoCorvantaClassifyContext: request<[request: VideoCorvantaContextCollection], VideoCorvantaContextClassification>(
    "plugin:video-corvanta-classify-context",
  ),
  /** Null when the host refuses the context. */
  videoCorvantaPersistContext: request<[request: VideoCorvantaPersistRequest], Session | null>(
    "plugin:video-corvanta-persist-context",
  ),
  /** What the thread's last confirmed video was made of. */
  videoCorvantaLastClip: request<[sessionId: string], ClipCustomizationSpec | null>("plugin:video-corvanta-last-clip"),
  /** Installs the render runtime if needed, and resolves when that has ended. */
  videoCorvantaPrepareRuntime: request<[], VideoRuntimeStatus>("plugin:video-corvanta-prepare-runtime"),
};
