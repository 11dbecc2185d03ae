/*
 * Builds a valid image context, a valid video context and a proposal that fits a given context. A
 * member passed as a change replaces the default whole, so new settings are not merged with the
 * old ones. The proposal takes its identity, constraints and settings from the context, so it
 * matches whichever one it is built for.
 */
import { identityOf } from "./identity.ts";
import type {
  ImageRevisionContext,
  PromptCorvantaRevisionContext,
  PromptCorvantaRevisionProposal,
  VideoRevisionContext,
  VideoSettings,
} from "./records.ts";

export const imageContext = (change: Partial<ImageRevisionContext> = {}): ImageRevisionContext => ({
  schemaVersion: 1,
  contextVersion: 1,
  mediaType: "image",
  sessionId: "prompt-corvanta-draft-cat",
  taskId: "cat",
  prompt: "A cat at noon",
  settings: { aspectRatio: "1:1", model: "auto" },
  references: [],
  preservedConstraints: [],
  ...change,
});

export const videoSettings: VideoSettings = {
  providerId: "qianfan",
  mode: "text",
  resolution: "2K",
  ratio: "16:9",
  durationSeconds: 5,
  generateAudio: null,
};

/**
 * The session is what draftSessionId gives for the job "sea", so the exemption for incomplete
 * drafts can apply. A test compares the JSON text, so member order matters.
 */
export const videoContext = (change: Partial<VideoRevisionContext> = {}): VideoRevisionContext => ({
  schemaVersion: 1,
  contextVersion: 1,
  mediaType: "video",
  sessionId: "prompt-corvanta-video-draft-sea",
  jobId: "sea",
  prompt: "Waves at dawn",
  settings: videoSettings,
  references: [],
  preservedConstraints: [],
  ...change,
});

export const proposalFor = (context: PromptCorvantaRevisionContext, change = {}): PromptCorvantaRevisionProposal => ({
  ...identityOf(context),
  prompt: "A cat at dusk",
  changeSummary: ["光线更暖"],
  preservedConstraints: context.preservedConstraints,
  assumptions: [],
  referenceSuggestions: [],
  constraintConflicts: [],
  highImpactWarnings: [],
  validationSummary: { messages: [] },
  settings: context.settings,
  ...change,
});
