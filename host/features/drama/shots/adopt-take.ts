import type { DramaGenerationJob } from "../../../../shared/drama/generation-records.ts";
import type { DramaGenerationAttempt, DramaProjectDocument } from "../../../../shared/drama/project-records.ts";
import { DEFAULT_DRAMA_RATIO, episodeOfShot } from "../../../../shared/drama/reading-rules.ts";
import { sameShot } from "../../../../shared/drama/same-shot.ts";
import { adoptCut, adoptedTakes, selectAdoptedTakes } from "../cut/adopted-takes.ts";
import { archiveDramaGenerationAttempts } from "../cut/archive-takes.ts";
import { rememberDramaDelivery } from "../cut/delivery-history.ts";
import { DRAMA_FPS } from "../cut/timeline.ts";
import { verifySource } from "../delivery/verify-source.ts";
import { buildDramaGenerationContext } from "./generation-context.ts";
import { requestedRatio } from "./shot-request.ts";

export interface ArrivedVideo {
  path: string;
  sha256: string;
  /** What `hasBrokenTake` says of its shot. */
  isCutBroken: boolean;
}

/** True if the take that a shot has in the cut can't be filmed, so that the user makes the shot again. */
export async function hasBrokenTake(project: DramaProjectDocument | undefined, shotId: string): Promise<boolean> {
  const [take] = project
    ? selectAdoptedTakes(project, adoptedTakes(project)).filter((cut) => cut.shotId === shotId)
    : [];
  return (
    take !== undefined &&
    !(await verifySource(take).then(
      () => true,
      () => false,
    ))
  );
}

/** Keeps the video as a take of its shot. It goes into the cut only if nothing usable is there and nothing has changed. */
export function keepTake(
  project: DramaProjectDocument,
  attempt: DramaGenerationAttempt,
  job: DramaGenerationJob,
  { path, sha256, isCutBroken }: ArrivedVideo,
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
  if (adoptedTakes(project).has(attempt.shotId) && !isCutBroken) return;
  if (!fitsCut(project, attempt, job)) return;
  rememberDramaDelivery(project);
  adoptCut(project, selectAdoptedTakes(project, adoptedTakes(project).set(attempt.shotId, takeId)), DRAMA_FPS);
  project.delivery.status = "draft";
}

function fitsCut(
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
      submittedContext === buildDramaGenerationContext(project, contextEpisode, shotId))
  );
}
