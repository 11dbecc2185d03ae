import { gatewayBilling } from "../../../../../shared/account/media-billing.ts";
import { ensurePromptCorvantaVideoAiCollaboration } from "../../revision/video-context.ts";
import { FALLBACK_MODEL } from "../draft/provider-profile.ts";
import type { VideoStudio } from "../studio.ts";
import type { VideoDraft } from "../video-records.ts";
import { isUntouched } from "./untouched-result.ts";

/** True if the studio shows work of the user that wasn't sent yet. */
export function editableVideoDraft(studio: VideoStudio): boolean {
  const { isGenerating, currentJobId, revisionJobId } = studio.state;
  if (isGenerating || currentJobId) return false;
  return !isUntouched(studio) || studio.savedVideoDrafts.has(revisionJobId);
}

/** The draft as it is now, or null if there is none. */
export function currentVideoDraftSnapshot(studio: VideoStudio): VideoDraft | null {
  const { state } = studio;
  const { revisionSessionId: sessionId, revisionJobId: jobId, videoDraftSource: source, references } = state;
  const saved = studio.savedVideoDrafts.get(jobId);
  const isEmpty = state.prompt === "" && references.length === 0 && !source && !saved;
  if (isEmpty || !editableVideoDraft(studio)) return null;

  const { constraints, contextVersion } = ensurePromptCorvantaVideoAiCollaboration(studio).snapshot();
  const { prompt, providerId, mode, resolution, ratio, durationSeconds, generateAudio } = state;
  return {
    sessionId,
    jobId,
    ...(source && { source: { ...source } }),
    prompt,
    providerId,
    // The host keeps no draft of the gateway's without a model, and there is none while the catalog can't be read.
    ...(providerId === "velmora" && { model: state.model ?? FALLBACK_MODEL, ...gatewayBilling }),
    ...{ mode, resolution, ratio, durationSeconds, generateAudio },
    references: references.map((reference) => ({ ...reference })),
    reference: null,
    unavailableReferenceIds: [],
    preservedConstraints: constraints,
    contextVersion: Math.max(contextVersion, saved?.contextVersion ?? 0),
    appliedAtMs: Date.now(),
  };
}

/** Equal for equal content, whenever it was taken and however often it was edited in between; empty for no draft. */
export function videoDraftContentKey(draft: VideoDraft | null): string {
  if (!draft) return "";
  const { appliedAtMs: _time, contextVersion: _version, ...content } = draft;
  return JSON.stringify(content);
}

export const currentVideoDraftKey = (studio: VideoStudio): string =>
  videoDraftContentKey(currentVideoDraftSnapshot(studio));
