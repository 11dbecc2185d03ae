// From the reports of drama production to attention requests; null for a report that contradicts its project.
import type { TaskAttentionRequest } from "../../shared/attention/records.ts";
import { safeTaskTitle } from "../../shared/attention/wording.ts";
import { buildRequest, elapsedBetween, safeAmount } from "./build-request.ts";

/**
 * The episode, the take and the output may be absent. An attempt without an episode is placed by
 * its shot, but a succeeded one without a matching take is refused.
 */
interface Attempt {
  id: string;
  status: string;
  shotId: string;
  episodeId?: string | null;
  takeId?: string | null;
  outputUri?: string | null;
  createdAt: string;
}

/** What is read of a drama project. */
export interface ReportedDramaProject {
  id: string;
  title: string;
  shots: readonly { id: string }[];
  episodes: readonly { id: string; title: string; shotIds: readonly string[] }[];
  generationAttempts: readonly Attempt[];
  takes: readonly { id: string; generationAttemptId?: string | null; shotId: string; uri: string }[];
  quickProduction?: { id: string; episodeId: string; attemptIds: readonly string[] } | null;
}

interface DramaReport {
  project: ReportedDramaProject;
  completedAt: string;
}

export function promptDramaAttentionFromTerminal(
  event: DramaReport & { attemptId: string },
): TaskAttentionRequest | null {
  const { project, attemptId } = event;
  const attempt = project.generationAttempts.find(({ id }) => id === attemptId);
  if (!attempt) return null;
  const { status, shotId, episodeId } = attempt;
  // A failed attempt needs no take. A succeeded one counts only if the project holds the take that
  // it points to.
  if (status !== "failed" && !(status === "succeeded" && hasTake(project, attempt))) return null;
  // The attempt's own episode id decides if there is one, even when that episode no longer lists
  // the shot. Otherwise the episodes that list the shot are searched, and a second match makes the
  // place ambiguous, which gives null.
  const [episode, another] = project.episodes.filter(({ id, shotIds }) =>
    episodeId ? id === episodeId : shotIds.includes(shotId),
  );
  if (!episode || another || !project.shots.some(({ id }) => id === shotId)) return null;

  // A shot that the episode no longer lists has index -1, thus position 0, and gets the words for
  // a past shot. In a list of "other" and "s", the shot "s" has position 2.
  const position = episode.shotIds.indexOf(shotId) + 1;
  // An unreadable date parses to NaN, which safeAmount and elapsedBetween turn into undefined. The
  // request is then built without that number instead of being lost for it.
  const completedAtMs = Date.parse(event.completedAt);
  return buildRequest({
    kind: "prompt-drama-terminal",
    status: status === "failed" ? "failed" : "succeeded",
    title: status === "failed" ? "镜头生成失败" : "镜头生成完成",
    message: [...new Set(displayNames(project, episode)), position > 0 ? `镜头 ${position}` : "历史镜头"].join(" · "),
    target: { kind: "prompt-drama-result", projectId: project.id, episodeId: episode.id, shotId, attemptId },
    metadata: {
      completedAtMs: safeAmount(completedAtMs),
      elapsedMs: elapsedBetween(Date.parse(attempt.createdAt), completedAtMs),
    },
  });
}

export function promptDramaQuickDeliveryAttentionFromTerminal(
  event: DramaReport & { productionId: string; status: string; deliveryId?: string },
): TaskAttentionRequest | null {
  const { project, productionId, status, deliveryId } = event;
  const production = project.quickProduction;
  // A project without a quick production has no id to compare here, so it ends in null as well.
  if (production?.id !== productionId || (status !== "delivered" && status !== "delivery_failed")) return null;
  const episode = project.episodes.find(({ id }) => id === production.episodeId);
  const attempts = project.generationAttempts.filter(({ id }) => production.attemptIds.includes(id));
  // The target needs one shot and attempt to point at. The last attempt made for the production's
  // episode is preferred; if none names that episode, the first of the production's attempts
  // serves. With no attempts at all there is no anchor and no request.
  const anchor = attempts.findLast(({ episodeId }) => episodeId === production.episodeId) ?? attempts[0];
  if (!episode || !anchor) return null;

  return buildRequest({
    kind: "prompt-drama-terminal",
    status: status === "delivered" ? "succeeded" : "failed",
    title: status === "delivered" ? "成片已完成" : "成片导出失败",
    message: displayNames(project, episode).join(" · "),
    target: {
      kind: "prompt-drama-result",
      projectId: project.id,
      episodeId: episode.id,
      shotId: anchor.shotId,
      attemptId: anchor.id,
      productionId,
      ...(deliveryId && { deliveryId }),
    },
    metadata: { completedAtMs: safeAmount(Date.parse(event.completedAt)) },
  });
}

/**
 * Take and attempt must point at each other and agree on shot and output. A missing takeId or
 * outputUri matches no take, because both are strings on the take.
 */
function hasTake({ takes }: ReportedDramaProject, { id, takeId, shotId, outputUri }: Attempt): boolean {
  return takes.some(
    (take) => take.id === takeId && take.generationAttemptId === id && take.shotId === shotId && take.uri === outputUri,
  );
}

/**
 * A title that safeTaskTitle turns down is replaced by a general word, so the message always has
 * both parts.
 */
const displayNames = (project: { title: string }, episode: { title: string }) => [
  safeTaskTitle(project.title) ?? "短剧项目",
  safeTaskTitle(episode.title) ?? "本集",
];
