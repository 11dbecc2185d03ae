/*
 * Decides what follows once the attempts of a quick production have ended, and holds the one
 * function through which its changes are stamped and scheduled for saving. A production moves from
 * "generating" either to "awaiting_retry" or to "assembling" and on into the export.
 */
import { isDramaGenerationUnderWay } from "../../../../shared/drama/generation-records.ts";
import type { DramaProjectDocument, DramaQuickProduction } from "../../../../shared/drama/project-records.ts";
import { sameShot } from "../../../../shared/drama/same-shot.ts";
import { nowIso } from "../../../core/clock.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { dramaProject } from "../projects/find-project.ts";

/** Moves a quick film on once all its videos have ended: to its export, or to the user's retry. */
export async function reconcileQuickProduction(host: CorvantaBackendHost, projectId: string): Promise<void> {
  const project = dramaProject(host, projectId);
  const production = project?.quickProduction;
  if (!project || production?.status !== "generating") return;
  // If no attempt is found here either, the list stays empty, nothing counts as under way, and the
  // production goes to "awaiting_retry".
  if (production.attemptIds.length === 0) {
    production.attemptIds = lostAttempts(project, production);
    if (production.attemptIds.length > 0) changeProduction(host, production, {});
  }
  const attempts = production.attemptIds.map((id) => project.generationAttempts.find((attempt) => attempt.id === id));
  // An id without an attempt counts as not ended, so the production goes on waiting.
  if (attempts.some((attempt) => !attempt || isDramaGenerationUnderWay(attempt.status))) return;

  // The takes follow the order of the snapshot's shots, not the order in which they were made.
  // With three shots and two takes the film isn't started.
  const takeIds = production.snapshot.shots.flatMap(({ id }) => {
    const made = attempts.find((attempt) => attempt?.shotId === id && attempt.status === "succeeded" && attempt.takeId);
    return made?.takeId ?? [];
  });
  if (takeIds.length < production.snapshot.shots.length) {
    const errorMessage = "部分镜头生成失败，请仅重试失败镜头。";
    return changeProduction(host, production, { status: "awaiting_retry", errorMessage });
  }
  // The status changes before the await, so another call during the export returns at the
  // "generating" check.
  changeProduction(host, production, { status: "assembling", selectedTakeIds: takeIds });
  await host.exportQuickProduction(projectId);
}

export function changeProduction(
  host: CorvantaBackendHost,
  production: DramaQuickProduction,
  change: Partial<DramaQuickProduction>,
): void {
  // An old message goes first, so it survives no change unless the change brings its own.
  delete production.errorMessage;
  Object.assign(production, change, { updatedAt: nowIso() });
  host.schedulePersist();
}

/** The production was stored, and the application ended before it knew its attempts. */
const lostAttempts = ({ generationAttempts }: DramaProjectDocument, { snapshot }: DramaQuickProduction) =>
  snapshot.shots.flatMap(
    (shot) =>
      generationAttempts.findLast(
        ({ shotId, submittedShot }) => shotId === shot.id && (!submittedShot || sameShot(submittedShot, shot)),
      )?.id ?? [],
  );
