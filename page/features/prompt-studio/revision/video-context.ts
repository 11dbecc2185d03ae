/*
 * Reads the video studio's state in two ways: as the full context of a revision, and as a key that
 * tells whether the running collaboration still fits. With an equal key `followContext` only takes
 * in the prompt; with another one it has a new context built. A revision from the chat is stored
 * with the key of the current draft, so the next render keeps it instead of replacing it.
 */
import { gatewayBilling } from "../../../../shared/account/media-billing.ts";
import type {
  PromptCorvantaRevisionProposal,
  VideoRevisionContext,
  VideoSettings,
} from "../../../../shared/media/revision/records.ts";
import type { PromptCorvantaVideoState, VideoStudio } from "../video/studio.ts";
import { createPromptCorvantaAiCollaboration, type PromptCorvantaAiCollaboration } from "./collaboration.ts";
import { promptCorvantaAiVariables } from "./prompt-variables.ts";
import { followContext } from "./revision-slot.ts";

/** The job that a draft's revisions belong to. */
export const revisionJobOf = ({ currentJobId, revisionJobId }: PromptCorvantaVideoState): string =>
  currentJobId || revisionJobId;

export function promptCorvantaVideoAiContext(
  { state }: Pick<VideoStudio, "state">,
  contextVersion: number,
  preservedConstraints: readonly string[],
): VideoRevisionContext {
  const { providerId, model, mode, resolution, ratio, durationSeconds, generateAudio } = state;
  // The model and billing are part of the settings only for the "velmora" provider.
  const settings = {
    ratio,
    durationSeconds,
    providerId,
    ...(providerId === "velmora" && { model, ...gatewayBilling }),
    mode,
    resolution,
    generateAudio,
  } as VideoSettings;
  return {
    schemaVersion: 1,
    contextVersion,
    mediaType: "video",
    sessionId: state.revisionSessionId,
    jobId: revisionJobOf(state),
    prompt: state.prompt,
    settings,
    references: state.references.map(({ id, name, kind, role }) => ({ id, name, kind, role })),
    preservedConstraints: [...preservedConstraints],
  };
}

/** Changes with the job, the settings and the references, but not with the prompt or the constraints. */
export function promptCorvantaVideoAiContextKey({ state }: Pick<VideoStudio, "state">): string {
  const { providerId, model, mode, resolution, ratio, durationSeconds, generateAudio } = state;
  const billing = providerId === "velmora" && gatewayBilling;
  // Keys are compared as text, so the order of members and of references counts. An undefined size
  // is written as null, and a file of another size under the same id changes the key.
  return JSON.stringify({
    sessionId: state.revisionSessionId,
    jobId: revisionJobOf(state),
    settings: { providerId, model, ...billing, mode, resolution, ratio, durationSeconds, generateAudio },
    references: state.references.map(({ id, name, kind, role, size = null }) => ({ id, name, kind, role, size })),
  });
}

export function ensurePromptCorvantaVideoAiCollaboration(studio: VideoStudio): PromptCorvantaAiCollaboration {
  const slot = followContext(studio.promptCorvantaVideoAiCollaboration, {
    contextKey: promptCorvantaVideoAiContextKey(studio),
    prompt: studio.state.prompt,
    // The version is one above that of the previous collaboration, so 3 leads to 4, and the first
    // one gets 1.
    build: (version, constraints) => promptCorvantaVideoAiContext(studio, version, constraints),
  });
  // Stored back because the slot may be a new one; otherwise each call would build another and
  // lose the answers.
  studio.promptCorvantaVideoAiCollaboration = slot;
  return slot.collaboration;
}

/** Shows a revision of the chat on the current draft, whose references have ids of their own. */
export function setPromptCorvantaVideoRevisionCollaboration(
  studio: VideoStudio,
  revised: VideoRevisionContext,
  proposal: PromptCorvantaRevisionProposal,
): void {
  // Version and constraints come from the revision, but prompt, settings and references from the
  // studio, so the draft must be in place before this call.
  const context = promptCorvantaVideoAiContext(studio, revised.contextVersion, revised.preservedConstraints);
  const { sessionId, jobId, references } = context;
  // With draft references "a" and "b", a suggestion for "b" stays, and one for an unknown "x" goes
  // to "a". Without any references the id is left as it is.
  const localId = (id: string) => (references.some((one) => one.id === id) ? id : (references[0]?.id ?? id));
  const referenceSuggestions = proposal.referenceSuggestions.map((suggestion) => ({
    ...suggestion,
    referenceId: localId(suggestion.referenceId),
  }));
  // The proposal takes on the draft's session and job, so that it agrees with the context it is
  // shown on.
  studio.promptCorvantaVideoAiCollaboration = {
    contextKey: promptCorvantaVideoAiContextKey(studio),
    collaboration: createPromptCorvantaAiCollaboration({
      context,
      variables: promptCorvantaAiVariables(revised.prompt),
      proposal: { ...proposal, sessionId, jobId, referenceSuggestions },
    }),
  };
}
