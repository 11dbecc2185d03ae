import { randomUUID } from "node:crypto";
import { setImmediate as nextTurn } from "node:timers/promises";
import type { DramaAuthoringTask } from "../../../../shared/drama/authoring-records.ts";
import type { DramaProjectDocument } from "../../../../shared/drama/project-records.ts";
import { nowIso } from "../../../core/clock.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { openDramaLog } from "../logs/log-files.ts";
import { dramaProject } from "../projects/find-project.ts";

export type AuthoringScope = Pick<DramaAuthoringTask, "kind" | "episodeId" | "targetId">;

export interface AuthoringJob {
  task: DramaAuthoringTask;
  /** Writes to the task's log: sizes, times and reasons, never what was asked or answered. */
  append(event: string, fields?: Record<string, unknown>): void;
}

const INCOMPLETE_ANSWER = "AI返回内容不完整，请重试。当前剧本已保留。";

/**
 * Does one piece of writing, which shows in the project while it runs and after. Whoever asks for the same thing meanwhile
 * joins it. The job changes the stored project only after its last check, so a failed one leaves it as it was.
 */
export async function runDramaAuthoringTask(
  host: CorvantaBackendHost,
  projectId: string,
  scope: AuthoringScope,
  action: (job: AuthoringJob) => Promise<void>,
  dedupeKey = "",
): Promise<DramaProjectDocument> {
  host.dramaAuthoringController.signal.throwIfAborted();
  const { kind, episodeId, targetId = null } = scope;
  const key = JSON.stringify([projectId, episodeId, kind, targetId, dedupeKey]);
  return host.dramaAuthoringInFlight.run(key, () => runTask(host, projectId, scope, action));
}

async function runTask(
  host: CorvantaBackendHost,
  projectId: string,
  scope: AuthoringScope,
  action: (job: AuthoringJob) => Promise<void>,
): Promise<DramaProjectDocument> {
  const { signal } = host.dramaAuthoringController;
  const createdAt = nowIso();
  const id = `authoring-${randomUUID()}`;
  const task: DramaAuthoringTask = { id, ...scope, status: "running", createdAt, updatedAt: createdAt };
  const project = dramaProject(host, projectId)!;
  project.authoringTasks = [...(project.authoringTasks ?? []), task];
  host.schedulePersist();

  const startedAt = performance.now();
  const elapsed = () => Math.round(performance.now() - startedAt);
  const log = openDramaLog(host, "authoring", id);
  const append: AuthoringJob["append"] = (event, fields) => log(event, { elapsedMs: elapsed(), ...fields });
  append("start", { projectId, episodeId: scope.episodeId, taskId: id, kind: scope.kind });
  try {
    // By then the task can be joined.
    await nextTurn();
    await action({ task, append });
    const current = settle(host, projectId, id, { status: "succeeded" });
    if (!current) throw new Error("短剧项目或创作任务已不存在");
    append("success", { durationMs: elapsed() });
    return current;
  } catch (error) {
    if (signal.aborted) {
      // The next start marks the task.
      append("failure", { durationMs: elapsed(), errorClass: "aborted" });
      throw signal.reason;
    }
    const isUnreadable = error instanceof SyntaxError;
    const failure = isUnreadable ? new Error(INCOMPLETE_ANSWER, { cause: error }) : error;
    const errorMessage = failure instanceof Error ? failure.message : String(failure);
    settle(host, projectId, id, { status: "failed", errorMessage });
    if (isUnreadable) {
      const offset = /position (\d+)/.exec(error.message)?.[1];
      const where = offset === undefined ? {} : { offset: Number(offset) };
      append("parse_validation_failure", { durationMs: elapsed(), errorClass: "invalid_json", ...where });
    } else {
      append("failure", { durationMs: elapsed(), errorClass: error instanceof Error ? error.name : "unknown" });
    }
    throw failure;
  }
}

/** The job may have replaced the project, and the user may have deleted it or the episode. */
function settle(
  host: CorvantaBackendHost,
  projectId: string,
  taskId: string,
  outcome: Pick<DramaAuthoringTask, "status" | "errorMessage">,
): DramaProjectDocument | undefined {
  const project = dramaProject(host, projectId);
  const task = project?.authoringTasks?.find(({ id }) => id === taskId);
  if (!task) return undefined;
  Object.assign(task, outcome, { updatedAt: nowIso() });
  host.schedulePersist();
  return project;
}
