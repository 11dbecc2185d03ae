/*
 * Removes one episode from a copy of a project, then rebuilds the timeline and the cut from what
 * remains and has the document parser check the result. The order matters: attempts are filtered
 * before the takes that depend on them, and the cut is chosen last, when the lists it draws on are
 * already reduced. An unknown episode id throws before anything is removed.
 */
import type { DramaProjectDocument } from "../../../../shared/drama/project-records.ts";
import { copyPlainData } from "../../../core/storage/plain-copy.ts";
import { adoptCut, adoptedTakes, emptyCut, selectAdoptedTakes } from "../cut/adopted-takes.ts";
import { DRAMA_FPS } from "../cut/timeline.ts";
import { idsOf } from "../document/field-checks.ts";
import { parseDramaProjectDocument } from "../document/project-document.ts";

/** Returns the project without the episode and without whatever was made of it. The given one stays as it is. */
export function withoutEpisode(stored: DramaProjectDocument, episodeId: string): DramaProjectDocument {
  const project = copyPlainData(stored);
  const episode = project.episodes.find(({ id }) => id === episodeId);
  if (!episode) throw new Error(`Drama episode ${episodeId} not found`);

  const gone = new Set(episode.shotIds);
  const isLeft = ({ shotId }: { shotId: string }) => !gone.has(shotId);
  project.episodes = project.episodes.filter(({ id }) => id !== episodeId);
  project.shots = project.shots.filter(({ id }) => !gone.has(id));
  project.generationAttempts = project.generationAttempts.filter(isLeft);
  const attempts = idsOf(project.generationAttempts);
  // A take stays only if both its shot and its attempt are left, which is why the attempts are
  // filtered first.
  project.takes = project.takes?.filter((take) => isLeft(take) && attempts.has(take.generationAttemptId));
  project.authoringTasks = project.authoringTasks?.filter((task) => task.episodeId !== episodeId);
  // A proposal made for another episode goes too as soon as one of its shots belonged to the
  // deleted one. A proposal without shots is judged by its episode alone, since every() is true
  // for an empty list.
  project.authoringProposals = project.authoringProposals?.filter(
    (proposal) => proposal.episodeId !== episodeId && proposal.shots.every(isLeft),
  );
  project.deliveryHistory = project.deliveryHistory?.filter((entry) => entry.episodeId !== episodeId);

  const { timeline, episodes } = project;
  timeline.episodeIds = episodes.map(({ id }) => id);
  // Summed again from the remaining episodes: without the first of two that last 45,000 and 10,000
  // ms, the total is 10,000. With no episode left it is 0.
  timeline.durationMs = episodes.reduce((total, { durationMs }) => total + durationMs, 0);
  const takes = selectAdoptedTakes(project, adoptedTakes(project));
  if (takes.length > 0) adoptCut(project, takes, timeline.fps ?? DRAMA_FPS);
  else emptyCut(project);
  project.delivery.status = "draft";
  return parseDramaProjectDocument(project);
}
