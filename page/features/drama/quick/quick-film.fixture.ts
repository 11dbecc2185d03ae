/*
 * Builds project documents for tests: a planned film, and attempts at its shots to put into it.
 * Both builders take changes that replace whole fields, so a nested object has to be given in
 * full.
 */
import type {
  DramaGenerationAttempt,
  DramaProjectDocument,
  DramaShot,
} from "../../../../shared/drama/project-records.ts";

const createdAt = "2026-01-01T00:00:00.000Z";

/** A planned film of three shots, before anything was generated. */
export function quickFilm(changes: Partial<DramaProjectDocument> = {}): DramaProjectDocument {
  // The ids run from shot-1 to shot-3, and the episode below lists the same ones.
  const shots = [1, 2, 3].map(
    (number): DramaShot => ({
      id: `shot-${number}`,
      durationMs: 5_000,
      assetRevisionIds: [],
      generationAttemptIds: [],
      prompt: `第 ${number} 个画面`,
      subtitle: `第 ${number} 句`,
      mode: "H3",
      channel: "cinematic",
    }),
  );
  // Three shots of 5,000 ms make the 15,000 ms of both the episode and the timeline.
  return {
    schemaVersion: 1,
    id: "film",
    title: "雨夜",
    creationMode: "quick",
    brief: "雨夜里的一把伞",
    ratio: "9:16",
    assetRevisions: [],
    episodes: [{ id: "episode-1", title: "雨夜", durationMs: 15_000, shotIds: shots.map(({ id }) => id) }],
    shots,
    generationAttempts: [],
    timeline: { id: "timeline-1", episodeIds: ["episode-1"], durationMs: 15_000 },
    delivery: { id: "delivery-1", timelineId: "timeline-1", format: "mp4", status: "draft", outputUri: null },
    ...changes,
  };
}

export function attemptAt(
  shot: DramaShot,
  status: DramaGenerationAttempt["status"],
  changes: Partial<DramaGenerationAttempt> = {},
): DramaGenerationAttempt {
  // The id comes from shot and status, so a second success of one shot needs its own id in the
  // changes.
  return {
    id: `attempt-${shot.id}-${status}`,
    shotId: shot.id,
    provider: "velmora",
    status,
    createdAt,
    outputUri: status === "succeeded" ? `/films/${shot.id}.mp4` : null,
    jobId: null,
    errorMessage: null,
    takeId: null,
    submittedShot: shot,
    ...changes,
  };
}
