import { draftSessionId } from "../../../../../shared/media/revision/identity.ts";
import type { PromptCorvantaVideoState, VideoStudio } from "../studio.ts";

export const createJobId = (): string => `prompt-video-${crypto.randomUUID()}`;

/** The state of an empty studio, with a new draft's identity. */
export function createInitialState(): PromptCorvantaVideoState {
  return {
    providerId: "qianfan",
    mode: "text",
    resolution: "2K",
    prompt: "",
    ratio: "16:9",
    durationSeconds: 10,
    references: [],
    generateAudio: null,
    inspiration: null,
    continuationSessionId: null,
    currentJobId: null,
    ...newDraftIdentity(),
    activeStep: "setup",
    isGenerating: false,
    result: null,
    resultSource: null,
    statusText: "",
    history: { view: "current", status: "idle", entries: [] },
    credit: { status: "loading", availableCredits: null, reservedCredits: 0 },
    redeem: {
      isOpen: false,
      status: "idle",
      message: "",
      retryAfterSeconds: 0,
      creditsAdded: 0,
      availableCredits: null,
    },
  };
}

/** For a draft that isn't saved or sent yet. */
export function newDraftIdentity(): Pick<PromptCorvantaVideoState, "revisionJobId" | "revisionSessionId"> {
  const revisionJobId = createJobId();
  return { revisionJobId, revisionSessionId: draftSessionId("video", revisionJobId) };
}

/** True if the studio holds nothing that a recovered draft or result would replace. */
export const promptCorvantaVideoCreatorIsBlank = ({ state, referenceUpload }: VideoStudio): boolean =>
  state.prompt.trim() === "" &&
  state.references.length === 0 &&
  !referenceUpload &&
  !state.inspiration &&
  !state.videoDraftSource &&
  !state.currentJobId &&
  !state.isGenerating &&
  !state.result;
