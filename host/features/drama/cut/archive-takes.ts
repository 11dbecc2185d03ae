import type { DramaGenerationAttempt, DramaShot, DramaTake } from "../../../../shared/drama/project-records.ts";
import { nowIso } from "../../../core/clock.ts";
import { hashFileSync } from "../../../core/storage/file-digest.ts";

export interface AttemptsToArchive {
  attempts: readonly DramaGenerationAttempt[];
  shots: readonly Pick<DramaShot, "id" | "durationMs">[];
  existingTakes?: readonly DramaTake[];
  now?: string;
  /** Of the whole file, read now. Give the digests of long videos that were hashed without holding the host. */
  digestOf?(path: string): string;
}

/** Makes a take of each video that has arrived. A file that changed since its take was made is refused. */
export function archiveDramaGenerationAttempts({
  attempts,
  shots,
  existingTakes = [],
  now = nowIso(),
  digestOf = (path) => hashFileSync(path).sha256,
}: AttemptsToArchive): { attempts: DramaGenerationAttempt[]; takes: DramaTake[] } {
  const takes = new Map(existingTakes.map((take) => [take.generationAttemptId, take]));
  const archived = attempts.map((attempt) => {
    const { id, shotId, status, outputUri: uri } = attempt;
    if (status !== "succeeded" || !uri) return attempt;
    const shot = shots.find((candidate) => candidate.id === shotId);
    if (!shot) throw new Error(`Cannot archive attempt ${id}: shot not found`);
    const sha256 = digestOf(uri);
    const known = takes.get(id);
    if (known && (known.uri !== uri || known.sha256 !== sha256))
      throw new Error(`Archived take ${known.id} source hash mismatch`);
    const { durationMs } = shot;
    const take = known ?? {
      id: `take-${id}`,
      shotId,
      generationAttemptId: id,
      uri,
      sha256,
      durationMs,
      createdAt: now,
    };
    takes.set(id, take);
    return { ...attempt, takeId: take.id };
  });
  return { attempts: archived, takes: [...takes.values()] };
}
