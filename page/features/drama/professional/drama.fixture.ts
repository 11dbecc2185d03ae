/*
 * Builds the documents that tests work on: single shots, a whole professional project from a map
 * of episode ids to shot ids, and a host's answer to a save. Each builder spreads its changes
 * last, so a test can replace any field, lists included.
 */
import type { DramaEpisode, DramaProjectDocument, DramaShot } from "../../../../shared/drama/project-records.ts";

export const shotOf = (id: string, changes: Partial<DramaShot> = {}): DramaShot => ({
  id,
  durationMs: 5_000,
  assetRevisionIds: [],
  generationAttemptIds: [],
  prompt: `${id} 的画面`,
  mode: "H3",
  channel: "cinematic",
  ...changes,
});

/** A professional project; its episodes are given by their shots' ids. */
export function dramaOf(
  id: string,
  episodes: Record<string, string[]> = { "episode-1": ["shot-1", "shot-2"] },
  changes: Partial<DramaProjectDocument> = {},
): DramaProjectDocument {
  // The default map gives one episode of 2 × 5,000 = 10,000 ms and two shots. Shots are made from
  // the ids in the map, so an id under two episodes yields two shots with that id. The timeline's
  // duration stays 0 unless a test replaces the timeline.
  return {
    schemaVersion: 1,
    id,
    title: `短剧 ${id}`,
    creationMode: "professional",
    brief: "",
    ratio: "9:16",
    assetRevisions: [],
    episodes: Object.entries(episodes).map(
      ([episodeId, shotIds], index): DramaEpisode => ({
        id: episodeId,
        title: `第 ${index + 1} 集`,
        durationMs: 5_000 * shotIds.length,
        shotIds,
      }),
    ),
    shots: Object.values(episodes)
      .flat()
      .map((shotId) => shotOf(shotId)),
    generationAttempts: [],
    timeline: { id: "timeline-1", episodeIds: Object.keys(episodes), durationMs: 0 },
    delivery: { id: "delivery-1", timelineId: "timeline-1", format: "mp4", status: "draft", outputUri: null },
    ...changes,
  };
}

/** The host's answer to a save: it trims texts, and what the AI wrote meanwhile is in it. */
export const storedAs = (
  { shots, title, ...project }: DramaProjectDocument,
  changes: Partial<DramaProjectDocument> = {},
): DramaProjectDocument =>
  structuredClone({
    ...project,
    title: title.trim(),
    shots: shots.map((shot) => ({ ...shot, prompt: shot.prompt.trim() })),
    ...changes,
  });
