/*
 * Turns a received video into a take of its shot and selects that take in the project's cut. The
 * attempt goes through the archive, which yields the take's id and the new list of takes; the cut
 * is then selected anew with this take in the shot's place. The project and the attempt are
 * changed in place, and saving is left to the caller.
 */
import type { DramaGenerationJob } from "../../../../shared/drama/generation-records.ts";
import type { DramaGenerationAttempt, DramaProjectDocument } from "../../../../shared/drama/project-records.ts";
import { episodeOfShot } from "../../../../shared/drama/reading-rules.ts";
import { adoptCut, adoptedTakes, selectAdoptedTakes } from "../cut/adopted-takes.ts";
import { archiveDramaGenerationAttempts } from "../cut/archive-takes.ts";
import { rememberDramaDelivery } from "../cut/delivery-history.ts";
import { DRAMA_FPS } from "../cut/timeline.ts";

/** Keeps the video as a take of its shot, and puts it into the cut: whoever orders a shot again wants the new one. */
export function keepTake(
  project: DramaProjectDocument,
  attempt: DramaGenerationAttempt,
  { durationMs }: DramaGenerationJob,
  { path, sha256 }: { path: string; sha256: string },
): void {
  const { shotId } = attempt;
  const { attempts, takes } = archiveDramaGenerationAttempts({
    attempts: [{ ...attempt, status: "succeeded", outputUri: path }],
    shots: [{ id: shotId, durationMs }],
    existingTakes: project.takes,
    // The caller has already hashed the file, so its digest is passed on instead of being reckoned
    // again.
    digestOf: () => sha256,
  });
  const takeId = attempts[0]!.takeId!;
  // Status and path were set only on the copy given to the archive; the attempt itself gets just
  // the id here.
  attempt.takeId = takeId;
  project.takes = takes;
  // A shot that is in no episode keeps its take, but there is no place in the cut for it.
  if (!episodeOfShot(project, shotId)) return;
  // Has to come before the cut and the delivery's status change, so that the delivery is
  // remembered as it was.
  rememberDramaDelivery(project);
  adoptCut(project, selectAdoptedTakes(project, adoptedTakes(project).set(shotId, takeId)), DRAMA_FPS);
  project.delivery.status = "draft";
}
