import type { DramaGenerationJob } from "../../../../shared/drama/generation-records.ts";
import type { DramaGenerationAttempt, DramaProjectDocument } from "../../../../shared/drama/project-records.ts";
import { DEFAULT_DRAMA_RATIO, episodeOfShot } from "../../../../shared/drama/reading-rules.ts";
import { sameShot } from "../../../../shared/drama/same-shot.ts";
import { adoptCut, adoptedTakes, selectAdoptedTakes } from "../cut/adopted-takes.ts";
import { archiveDramaGenerationAttempts } from "../cut/archive-takes.ts";
import { rememberDramaDelivery } from "../cut/delivery-history.ts";
import { DRAMA_FPS } from "../cut/timeline.ts";
import { buildDramaGenerationContext } from "./generation-context.ts";
import { requestedRatio } from "./shot-request.ts";

export interface ArrivedVideo {
  path: string;
  sha256: string;
}

/** Keeps the video as a take of its shot. It goes into the cut only if nothing else is there and nothing has changed. */
export function keepTake(
  project: DramaProjectDocument,
  attempt: DramaGenerationAttempt,
  job: DramaGenerationJob,
  { path, sha256 }: ArrivedVideo,
): void {
  const { attempts, takes } = archiveDramaGenerationAttempts({
    attempts: [{ ...attempt, status: "succeeded", outputUri: path }],
    shots: [{ id: attempt.shotId, durationMs: job.durationMs }],
    existingTakes: project.takes,
    digestOf: () => sha256,
  });
  const takeId = attempts[0]!.takeId!;
  attempt.takeId = takeId;
  project.takes = takes;
  if (!belongsInCut(project, attempt, job)) return;
  rememberDramaDelivery(project);
  adoptCut(project, selectAdoptedTakes(project, adoptedTakes(project).set(attempt.shotId, takeId)), DRAMA_FPS);
  project.delivery.status = "draft";
}

function belongsInCut(
  project: DramaProjectDocument,
  { shotId, submittedShot, submittedContext }: DramaGenerationAttempt,
  { episodeId, request }: DramaGenerationJob,
): boolean {
  const episodes = episodeId ? project.episodes.filter(({ id }) => id === episodeId) : project.episodes;
  const shot = project.shots.find(({ id }) => id === shotId);
  if (!shot || !episodes.some(({ shotIds }) => shotIds.includes(shotId))) return false;
  const contextEpisode = episodeId ?? episodeOfShot(project, shotId)?.id ?? "";
  return (
    (!submittedShot || sameShot(submittedShot, shot)) &&
    requestedRatio(project, shot) === (request.ratio ?? DEFAULT_DRAMA_RATIO) &&
    (submittedContext === undefined ||
      submittedContext === buildDramaGenerationContext(project, contextEpisode, shotId)) &&
    !adoptedTakes(project).has(shotId)
  );
}
