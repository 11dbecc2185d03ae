/*
 * Takes down what a quick production is approved with, compares two such snapshots, and builds a
 * project from one again. A snapshot holds the ratio, the episode's shots and just the asset
 * revisions that these shots refer to. When a project is rebuilt, those parts come from the
 * snapshot and the rest, such as the episode's other fields, from the project as it is now.
 */
import type {
  DramaEpisode,
  DramaProjectDocument,
  DramaQuickProduction,
  DramaQuickSnapshot,
} from "../../../../shared/drama/project-records.ts";
import { dramaRatio, shotsOfEpisode } from "../../../../shared/drama/reading-rules.ts";
import { sameShots } from "../../../../shared/drama/same-shot.ts";
import { isSamePlain } from "../../../../shared/same-plain.ts";
import { copyPlainData } from "../../../core/storage/plain-copy.ts";

/** What the user approves with the price. */
export function quickSnapshotOf(project: DramaProjectDocument, episode: DramaEpisode): DramaQuickSnapshot {
  const shots = shotsOfEpisode(project, episode);
  // A revision that several shots use is kept once, and in the project's order, not in the order
  // of use: shots with [b, a] and [b] give a, b if the project lists a first.
  const used = new Set(shots.flatMap(({ assetRevisionIds }) => assetRevisionIds));
  const assetRevisions = project.assetRevisions.filter(({ id }) => used.has(id));
  return copyPlainData({ ratio: dramaRatio(project), shots, assetRevisions });
}

/** How often the shots were generated doesn't count. */
export const isSameQuickSnapshot = (one: DramaQuickSnapshot, other: DramaQuickSnapshot): boolean =>
  one.ratio === other.ratio &&
  sameShots(one.shots, other.shots) &&
  isSamePlain(one.assetRevisions, other.assetRevisions);

/** The project as it was approved, whatever was edited since, with nothing but the production's own videos. */
export function quickProductionSnapshot(
  project: DramaProjectDocument,
  { episodeId, snapshot, attemptIds, selectedTakeIds }: DramaQuickProduction,
): DramaProjectDocument {
  // The snapshot has no record of the episode itself, so the episode must still exist in the
  // project.
  const approved = project.episodes.find(({ id }) => id === episodeId);
  if (!approved) throw new Error("已提交的分集已删除");
  const { ratio, shots, assetRevisions } = snapshot;
  // Reckoned from the approved shots, since the episode's own length may have changed: 5000 and
  // 8000 ms give 13000, for the episode and the timeline alike.
  const durationMs = shots.reduce((total, shot) => total + shot.durationMs, 0);
  const episode = { ...approved, shotIds: shots.map(({ id }) => id), durationMs };
  // The order of the spreads matters: the approved parts come after the project's and replace
  // them. Attempts and takes are narrowed to the ids that the production lists, and a project
  // without takes gets an empty list.
  return copyPlainData({
    ...project,
    ...{ ratio, shots, assetRevisions, episodes: [episode] },
    timeline: { ...project.timeline, episodeIds: [episodeId], durationMs },
    generationAttempts: project.generationAttempts.filter(({ id }) => attemptIds.includes(id)),
    takes: project.takes?.filter(({ id }) => selectedTakeIds.includes(id)) ?? [],
  });
}
