import { randomUUID } from "node:crypto";
import type {
  DramaGenerationAttempt,
  DramaProjectDocument,
  DramaQuickProduction,
  DramaShot,
} from "../../../../shared/drama/project-records.ts";
import type { DramaQuickStart } from "../../../../shared/drama/requests.ts";
import { sameShot } from "../../../../shared/drama/same-shot.ts";
import { shotsToGenerate } from "../../../../shared/drama/shots-to-generate.ts";
import { nowIso } from "../../../core/clock.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { dramaProject } from "../projects/find-project.ts";
import { submitDramaShots } from "../shots/submit-shots.ts";
import { isSameQuickSnapshot, quickProductionSnapshot, quickSnapshotOf } from "./submitted-project.ts";

/**
 * Orders the videos of a quick film, or those that failed once more. Whether there is anything to start follows from the
 * project alone, so a request that is sent again changes and pays nothing.
 */
export async function startPromptCorvantaDramaQuickProduction(
  host: CorvantaBackendHost,
  request: DramaQuickStart,
): Promise<{ project: DramaProjectDocument }> {
  const { projectId, confirmed } = request;
  if (!confirmed) throw new Error("Generation requires explicit confirmation");
  const running = host.dramaQuickStarts.get(projectId);
  const start = running ?? startOnce(host, request).finally(() => host.dramaQuickStarts.delete(projectId));
  host.dramaQuickStarts.set(projectId, start);
  await start;
  return { project: existingProject(host, projectId) };
}

async function startOnce(host: CorvantaBackendHost, { projectId, episodeId, retryFailed, shotIds }: DramaQuickStart) {
  const project = existingProject(host, projectId);
  const production = project.quickProduction;
  if (retryFailed) {
    if (production?.status === "awaiting_retry") await retryFailedShots(host, projectId, production, shotIds);
    return;
  }
  const episode = project.episodes.find(({ id }) => id === episodeId);
  if (!episode) throw new Error("短剧项目或分集不存在");
  const snapshot = quickSnapshotOf(project, episode);
  if (production && isCurrent(production, snapshot)) return;
  if (snapshot.shots.length === 0) throw new Error("请选择有效镜头");
  if (snapshot.shots.some(({ prompt }) => !prompt.trim())) throw new Error("请补充镜头画面描述");

  await submitDramaShots(host, {
    projectId,
    shotIds: episode.shotIds,
    ...(shotIds && { confirmedShotIds: shotIds }),
    isNeeded: (current, shotId) => shotsToGenerate(current).some(({ id }) => id === shotId),
  });
  // Nothing was saved since the orders were written: they and the production reach the disk together.
  const current = existingProject(host, projectId);
  const now = nowIso();
  current.quickProduction = {
    ...{ id: `quick-${randomUUID()}`, status: "generating", episodeId, selectedTakeIds: [], snapshot },
    attemptIds: servingAttempts(current, snapshot.shots),
    ...{ createdAt: now, updatedAt: now },
  };
  host.schedulePersist();
  void host.reconcileQuickProduction(projectId);
}

async function retryFailedShots(
  host: CorvantaBackendHost,
  projectId: string,
  { id, snapshot }: DramaQuickProduction,
  confirmedShotIds?: string[],
) {
  const isStillThere = (project: DramaProjectDocument) =>
    project.quickProduction?.id === id && project.quickProduction.status === "awaiting_retry";
  await submitDramaShots(host, {
    projectId,
    shotIds: snapshot.shots.map((shot) => shot.id),
    ...(confirmedShotIds && { confirmedShotIds }),
    isNeeded: (project, shotId) =>
      isStillThere(project) && shotsToGenerate(project, true).some((shot) => shot.id === shotId),
    source(project) {
      if (!isStillThere(project)) throw new Error("短剧项目已发生变化，请重试");
      return quickProductionSnapshot(project, project.quickProduction!);
    },
  });
  const project = existingProject(host, projectId);
  const production = project.quickProduction!;
  const attemptIds = new Set([...production.attemptIds, ...servingAttempts(project, snapshot.shots)]);
  Object.assign(production, { status: "generating", attemptIds: [...attemptIds], updatedAt: nowIso() });
  delete production.errorMessage;
  host.schedulePersist();
  void host.reconcileQuickProduction(projectId);
}

/**
 * A production at work is never replaced. One that is finished or waits for the user is replaced by another draft: a shot
 * whose text the provider refuses would otherwise keep its film from ever being made.
 */
function isCurrent({ status, snapshot }: DramaQuickProduction, draft: DramaQuickProduction["snapshot"]): boolean {
  if (status === "cancelled") return false;
  const isAtRest = status === "delivered" || status === "awaiting_retry";
  return !isAtRest || isSameQuickSnapshot(snapshot, draft);
}

/** The newest attempt of each shot that has brought, or may still bring, the video that was approved. */
function servingAttempts({ generationAttempts }: DramaProjectDocument, shots: readonly DramaShot[]): string[] {
  const serves = ({ shotId, status, submittedShot }: DramaGenerationAttempt, shot: DramaShot) =>
    shotId === shot.id &&
    status !== "failed" &&
    status !== "cancelled" &&
    (!submittedShot || sameShot(submittedShot, shot));
  return shots.flatMap((shot) => generationAttempts.findLast((attempt) => serves(attempt, shot))?.id ?? []);
}

function existingProject(host: CorvantaBackendHost, projectId: string): DramaProjectDocument {
  const project = dramaProject(host, projectId);
  if (!project) throw new Error("短剧项目不存在");
  return project;
}
