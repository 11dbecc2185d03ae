// A drama is written by two hands: the user edits a draft, the host adds videos, AI texts and deliveries. Here is what belongs
// to whom, and how the draft takes the host's part without losing the user's.
import type { DramaEpisode, DramaProjectDocument } from "../../../../shared/drama/project-records.ts";

type Project = DramaProjectDocument;

/** Takes into the draft what only the host writes. It is shared with `newer`, so nobody may edit it in place. */
export function takeHostPart(draft: Project, newer: Project): void {
  const { title, brief, ratio, shots, episodes, ...hostPart } = newer;
  Object.assign(draft, hostPart);
  const newerEpisodes = byId(episodes);
  for (const episode of draft.episodes) {
    const stored = newerEpisodes.get(episode.id);
    if (!stored) continue;
    const { settlement, continuityReport, planningProposal, structure } = stored;
    Object.assign(episode, { settlement, continuityReport, planningProposal, structure });
  }
  const newerShots = byId(shots);
  for (const shot of draft.shots) {
    const stored = newerShots.get(shot.id);
    if (stored) shot.generationAttemptIds = stored.generationAttemptIds;
  }
}

/** The user's part of a project as a text, to see whether somebody else changed it. */
export const userPartOf = ({ title, brief, ratio, shots, episodes }: Project): string =>
  JSON.stringify({
    title,
    brief,
    ratio,
    shots: shots.map((shot) => ({ ...shot, generationAttemptIds: undefined })),
    episodes: episodes.map(({ settlement, continuityReport, planningProposal, structure, ...episode }) => episode),
  });

/** The host's document with another user's part, as `userPartOf` gave it. */
export function withUserPart(stored: Project, userPart: string): Project {
  const project: Project = { ...structuredClone(stored), ...JSON.parse(userPart) };
  for (const shot of project.shots) shot.generationAttemptIds = [];
  takeHostPart(project, structuredClone(stored));
  return project;
}

/** The project without episodes that were deleted here, which a late answer may still hold. */
export function withoutEpisodes(project: Project, isDeleted: (episodeId: string) => boolean): Project {
  const deleted = project.episodes.filter(({ id }) => isDeleted(id));
  if (deleted.length === 0) return project;
  const gone = (episodeId: string | undefined) => deleted.some(({ id }) => id === episodeId);
  const shotIds = new Set(deleted.flatMap((episode) => episode.shotIds));
  return {
    ...project,
    episodes: project.episodes.filter(({ id }) => !gone(id)),
    shots: project.shots.filter(({ id }) => !shotIds.has(id)),
    generationAttempts: project.generationAttempts.filter(
      ({ episodeId, shotId }) => !gone(episodeId) && !shotIds.has(shotId),
    ),
    authoringTasks: project.authoringTasks?.filter(({ episodeId }) => !gone(episodeId)),
  };
}

/** A shot that is gone counts nothing. */
export function sumShotDurations(project: Project): void {
  const shots = byId(project.shots);
  for (const episode of project.episodes) episode.durationMs = durationOf(episode, shots);
}

const durationOf = ({ shotIds }: DramaEpisode, shots: ReadonlyMap<string, { durationMs: number }>) =>
  shotIds.reduce((total, id) => total + (shots.get(id)?.durationMs ?? 0), 0);

const byId = <Entry extends { id: string }>(entries: readonly Entry[]) =>
  new Map(entries.map((entry) => [entry.id, entry]));
