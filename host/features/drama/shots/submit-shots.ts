/*
 * Takes the user's order for shot videos, checks it, and puts one job for each needed shot in the
 * drama queue. The work has two halves: planning, which waits for the catalogue, the account and
 * the references and changes nothing in the project, and ordering, which changes project and queue
 * in one go without waiting. Because the project can change during the first half, its state is
 * copied at the start and compared before the second. A failure in planning or in that comparison
 * therefore leaves no attempt behind.
 */
import { randomUUID } from "node:crypto";
import type { VelmoraMediaModel } from "../../../../shared/account/media-models.ts";
import type { DramaGenerationRequest } from "../../../../shared/drama/generation-records.ts";
import type {
  DramaGenerationAttempt,
  DramaProjectDocument,
  DramaShot,
} from "../../../../shared/drama/project-records.ts";
import { dramaRatio, episodeOfShot, latestAttempt, shotTier } from "../../../../shared/drama/reading-rules.ts";
import type { DramaShotsOrder } from "../../../../shared/drama/requests.ts";
import { isSamePlain } from "../../../../shared/same-plain.ts";
import { nowIso } from "../../../core/clock.ts";
import { copyPlainData } from "../../../core/storage/plain-copy.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { prepareVelmoraReferences } from "../../../velmora/media/prepare-references.ts";
import { MAX_PROMPT_CODE_POINTS } from "../../../velmora/media/validate-input.ts";
import { ownerIdOf } from "../../media/gateway/execution-context.ts";
import { velmoraVideoInput } from "../../media/videos/video-request.ts";
import { validateDramaShotReferences } from "../document/shot-references.ts";
import { dramaProject } from "../projects/find-project.ts";
import { buildDramaGenerationContext } from "./generation-context.ts";
import { shotRequest } from "./shot-request.ts";
import { dramaVideoFolder } from "./video-folder.ts";

/**
 * The order as `submitDramaShots` takes it. The caller decides through `isNeeded` which shots get
 * a video, and through `source` which version of the document they are made from.
 */
export interface ShotsToSubmit {
  projectId: string;
  shotIds: readonly string[];
  /** Those whose price the user has seen, when that may be fewer. */
  confirmedShotIds?: readonly string[];
  /** Asked again in the moment of the order, since another one may have come first. */
  isNeeded(project: DramaProjectDocument, shotId: string): boolean;
  /** The document that the videos are made from, when that isn't the project as it is now. */
  source?(project: DramaProjectDocument): DramaProjectDocument;
}

const CHANGED = "分镜已发生变化，请重新确认生成";

/**
 * What planning one shot yields and `order` needs, so that ordering has nothing left to wait for.
 * `ownerId` is the account that the plan was made under.
 */
interface PlannedShot {
  request: DramaGenerationRequest;
  submittedShot: DramaShot;
  submittedContext: string;
  episodeId: string;
  ownerId: string;
}

export async function generatePromptCorvantaDramaShots(
  host: CorvantaBackendHost,
  { projectId, episodeId, shotIds, confirmed, regenerate = false }: DramaShotsOrder,
): Promise<{ project: DramaProjectDocument; attempts: DramaGenerationAttempt[] }> {
  if (!confirmed) throw new Error("Generation requires explicit confirmation");
  const project = existingProject(host, projectId);
  const shots = new Map(project.shots.map((shot) => [shot.id, shot]));
  // One unknown id refuses the whole order, as does an empty list.
  if (shotIds.length === 0 || shotIds.some((id) => !shots.has(id))) throw new Error("请选择有效镜头");
  const episode = project.episodes.find(({ id }) => id === episodeId);
  // An `episodeId` that the project doesn't have leaves `episode` undefined, and then every shot
  // counts as foreign to it. Without an `episodeId` the shots may come from several episodes.
  if (episodeId && shotIds.some((id) => !episode?.shotIds.includes(id)))
    throw new Error("请选择本集的有效镜头 (episode)");
  if (shotIds.some((id) => !episodeOfShot(project, id))) throw new Error("镜头已从本集移除");
  if (shotIds.some((id) => !shots.get(id)!.prompt.trim())) throw new Error("请补充镜头画面描述");

  const attempts = await submitDramaShots(host, {
    projectId,
    shotIds,
    isNeeded(current, shotId) {
      // A shot with no attempt, or whose latest one failed or was cancelled, needs a video. One
      // that is queued or running never does, even with `regenerate`, so a shot can't have two
      // videos under way through this operation.
      const status = latestAttempt(current, shotId)?.status;
      return !status || status === "failed" || status === "cancelled" || (regenerate && status === "succeeded");
    },
  });
  return { project: existingProject(host, projectId), attempts };
}

/** Orders a video for each of the shots that needs one. Nothing is ordered when any of them can't be. */
export async function submitDramaShots(
  host: CorvantaBackendHost,
  { projectId, shotIds, confirmedShotIds = shotIds, isNeeded, source = (project) => project }: ShotsToSubmit,
): Promise<DramaGenerationAttempt[]> {
  const project = existingProject(host, projectId);
  // Documents change in place. Without the copy, `before` would share its objects with the live
  // project and an edit would show on both sides of the comparison.
  const before = copyPlainData(submissionState(source(project), shotIds));
  // The set drops repeated ids: ["a", "a"] orders one video.
  const needed = [...new Set(shotIds)].filter((id) => isNeeded(project, id));
  // A shot may have come to need a video since the user saw the price. Then the order is refused,
  // so that nobody pays for more than was shown.
  if (needed.some((id) => !confirmedShotIds.includes(id))) throw new Error(CHANGED);
  const document = source(project);
  const { models } = await host.getPromptCorvantaMediaCatalog();
  // One plan that fails rejects them all, and as no attempt exists yet, nothing has to be undone.
  const planned = await Promise.all(needed.map((id) => planShot(host, document, id, models)));
  // With nothing planned no account is needed: the check below finds no plan to compare with the
  // null.
  const owner = planned.length > 0 ? await host.currentVelmoraOwner() : null;

  // From here on nothing waits, so that no other order can come between the look at the project and its change.
  const current = existingProject(host, projectId);
  if (!isSamePlain(submissionState(source(current), shotIds), before)) throw new Error(CHANGED);
  // The account may have been changed or disconnected during the wait. The plans were made for the
  // earlier one and must not be charged to another.
  if (planned.some(({ ownerId }) => !owner || ownerId !== ownerIdOf(owner)))
    throw new Error("velmora_owner_unavailable");
  // `isNeeded` is asked again on the current project. Of two equal orders the first to arrive here
  // leaves its attempts as "queued"; the second then filters out its shots and returns an empty
  // list.
  const attempts = planned
    .filter(({ submittedShot }) => isNeeded(current, submittedShot.id))
    .map((shot) => order(host, current, shot));
  // Runs after all jobs are enqueued, so the queue is woken once for the whole order.
  host.scheduleDramaQueue();
  return attempts;
}

function existingProject(host: CorvantaBackendHost, projectId: string): DramaProjectDocument {
  const project = dramaProject(host, projectId);
  if (!project) throw new Error("短剧项目不存在");
  return project;
}

/** All that a video is made from: what the user confirmed must still hold when it is ordered. A second click is no change. */
function submissionState(project: DramaProjectDocument, shotIds: readonly string[]) {
  // The full list of shot ids of these episodes is compared too, so a shot added, removed or moved
  // within them counts as a change, even if it wasn't ordered itself.
  const episodes = project.episodes.filter((episode) => episode.shotIds.some((id) => shotIds.includes(id)));
  return {
    shots: project.shots
      .filter(({ id }) => shotIds.includes(id))
      .map((shot) => ({ ...shot, generationAttemptIds: undefined })),
    episodes: episodes.map(({ id, shotIds: ids }) => ({ id, ids, context: buildDramaGenerationContext(project, id) })),
    ratio: dramaRatio(project),
  };
}

async function planShot(
  host: CorvantaBackendHost,
  project: DramaProjectDocument,
  shotId: string,
  models: readonly VelmoraMediaModel[],
): Promise<PlannedShot> {
  // The attempt keeps this shot as it was when ordered. As a copy it stays the same when the user
  // edits the project's shot later.
  const submittedShot = copyPlainData(project.shots.find(({ id }) => id === shotId)!);
  const episodeId = episodeOfShot(project, shotId)!.id;
  const submittedContext = buildDramaGenerationContext(project, episodeId, shotId);
  validateDramaShotReferences(submittedShot, project.assetRevisions, true);
  // Spreading the prompt below counts code points, so an emoji stored as two UTF-16 units counts
  // as one character.
  const request = shotRequest(project, submittedShot, submittedContext, models);
  // The user sees only the shot's own text, which is short.
  if (submittedContext && [...request.prompt].length > MAX_PROMPT_CODE_POINTS)
    throw new Error("创作总览的说明太长：与镜头描述合计不能超过 20,000 字，请缩短后再生成。");
  const folder = dramaVideoFolder(host, project.id);
  const { ownerFingerprint } = await host.velmoraExecutionContext(request.jobId, "", folder, folder);
  // The result is dropped. Building the input here lets a request that can't be built fail while
  // nothing has been ordered.
  velmoraVideoInput(request, await prepareVelmoraReferences(request.references ?? []));
  return { request, submittedShot, submittedContext, episodeId, ownerId: ownerIdOf(ownerFingerprint) };
}

/**
 * Must stay synchronous: the caller relies on nothing coming between its last check and these
 * changes. The attempt goes into the project and the job into the queue, tied together by `jobId`
 * and `attemptId`.
 */
function order(host: CorvantaBackendHost, project: DramaProjectDocument, planned: PlannedShot): DramaGenerationAttempt {
  const { request, submittedShot, submittedContext, episodeId, ownerId } = planned;
  const { id: shotId, durationMs } = submittedShot;
  const { jobId, providerId, prompt, resolution } = request;
  const attempt: DramaGenerationAttempt = {
    id: `attempt-${randomUUID()}`,
    shotId,
    episodeId,
    submittedShot,
    submittedContext,
    provider: "velmora",
    status: "queued",
    createdAt: nowIso(),
    outputUri: null,
    jobId,
    errorMessage: null,
    takeId: null,
  };
  project.generationAttempts.push(attempt);
  // The shot is looked up in the project again because `submittedShot` is a copy, and ids pushed
  // onto that wouldn't reach the document.
  const shot = project.shots.find(({ id }) => id === shotId);
  if (shot) shot.generationAttemptIds.push(attempt.id);
  // A shot that was approved and has been removed since. Its attempt keeps it.
  else project.shots.push({ ...copyPlainData(submittedShot), generationAttemptIds: [attempt.id] });
  host.dramaGenerationQueue.enqueue({
    ...{ id: jobId, projectId: project.id, episodeId, shotId, attemptId: attempt.id, providerId, prompt, durationMs },
    ...{ mode: shotTier(submittedShot), resolution, createdAt: attempt.createdAt, request, ownerId },
  });
  return attempt;
}
