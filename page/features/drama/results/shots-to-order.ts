import type { DramaProjectDocument, DramaShot } from "../../../../shared/drama/project-records.ts";
import { latestAttempt } from "../../../../shared/drama/reading-rules.ts";
import { sameShot } from "../../../../shared/drama/same-shot.ts";

/**
 * Those of the chosen shots that a confirmation pays for. A finished one is made again only on request, or after the user was
 * asked to review it, once.
 */
export function shotsToOrder(
  project: DramaProjectDocument,
  shotIds: readonly string[],
  regenerate: boolean,
): { shots: DramaShot[]; regenerate: boolean } {
  const isDone = ({ id }: DramaShot) => latestAttempt(project, id)?.status === "succeeded";
  const shots = project.shots.filter((shot) => {
    if (!shotIds.includes(shot.id)) return false;
    const status = latestAttempt(project, shot.id)?.status;
    if (status === "succeeded") return regenerate || (Boolean(shot.reviewReason) && !isMadeSinceReview(project, shot));
    return status === undefined || status === "failed" || status === "cancelled";
  });
  return { shots, regenerate: regenerate || shots.some(isDone) };
}

function isMadeSinceReview(project: DramaProjectDocument, shot: DramaShot): boolean {
  const made = latestAttempt(project, shot.id)?.submittedShot;
  return made !== undefined && made.reviewReason === shot.reviewReason && sameShot(made, shot);
}

/** True if a shot was changed after its clip was ordered. Only the user knows whether that is worth another clip. */
export function hasOlderClip(
  project: DramaProjectDocument,
  shot: DramaShot,
  attempt = latestAttempt(project, shot.id),
): boolean {
  const made = attempt?.submittedShot;
  return made !== undefined && !sameShot(made, shot);
}
