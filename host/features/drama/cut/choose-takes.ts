import type { DramaSelectedTake } from "../../../../shared/drama/delivery-records.ts";
import type { DramaGenerationAttempt, DramaShot, DramaTake } from "../../../../shared/drama/project-records.ts";
import { isSha256 } from "../document/attempt-and-take.ts";

type Shot = Pick<DramaShot, "id" | "durationMs">;

/** The newest video of each shot; a shot without one is left out. */
export function selectedTakesFromAttempts({
  attempts,
  takes = [],
  shots,
}: {
  attempts: readonly DramaGenerationAttempt[];
  takes?: readonly DramaTake[];
  shots: readonly Shot[];
}): DramaSelectedTake[] {
  return shots.flatMap((shot) => {
    const attempt = attempts.findLast(
      ({ shotId, status, takeId }) => shotId === shot.id && status === "succeeded" && takeId,
    );
    if (!attempt) return [];
    const take = takes.find(({ id }) => id === attempt.takeId);
    if (!take) throw new Error(`Generation attempt ${attempt.id} references missing take`);
    if (take.shotId !== shot.id || take.generationAttemptId !== attempt.id)
      throw new Error(`Generation attempt ${attempt.id} does not match take`);
    return [selectedTake(shot, take)];
  });
}

/** The take as it goes into the cut: as long as its shot is now. */
export function selectedTake(shot: Shot, { id, uri, sha256 }: DramaTake): DramaSelectedTake {
  if (!isSha256(sha256)) throw new Error(`Take ${id} has no verified media sha256`);
  return { shotId: shot.id, takeId: id, durationMs: shot.durationMs, sourceUri: uri, sourceSha256: sha256 };
}
