import type { VideoStudio } from "../studio.ts";

/** Returns a test that is true until the draft, its settings or its account change, or a generation starts. */
export function capturePromptCorvantaVideoReferenceContext(studio: VideoStudio): () => boolean {
  const read = () => [
    studio.videoAccountGeneration,
    studio.promptCorvantaVideoReferenceEpoch,
    studio.videoDraftBindingEpoch,
    studio.promptCorvantaVideoExactOpenSequence,
    studio.state.revisionJobId,
    studio.state.providerId,
    studio.state.model,
    studio.state.mode,
  ];
  const captured = read();
  return () => !studio.state.isGenerating && read().every((value, index) => value === captured[index]);
}
