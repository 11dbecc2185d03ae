/*
 * Tells which logs a project has and where they lie, without reading their contents. The list
 * merges authoring tasks, generation attempts and recorded log entries by id, while the lookups
 * accept an id only if the project records hold it. Both sides name an attempt's log through
 * `logIdOf`, so an id from the list can be looked up again.
 */
import type { DramaAuthoringKind } from "../../../../shared/drama/authoring-records.ts";
import type { DramaGenerationLogEntry } from "../../../../shared/drama/generation-records.ts";
import type { DramaGenerationAttempt, DramaProjectDocument } from "../../../../shared/drama/project-records.ts";
import type { InDramaProject } from "../../../../shared/drama/requests.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { dramaProject } from "../projects/find-project.ts";
import { dramaLogPath, existingDramaLogs, hasDramaLog } from "./log-files.ts";

type LogFile = { path: string | null };

export const VIDEO_LOG_LABEL = "镜头视频生成";

/**
 * The `Record` type makes a new authoring kind a type error until it has a label.
 */
const authoringLabels: Readonly<Record<DramaAuthoringKind, string>> = {
  script: "精修本集分镜",
  shot: "AI修订镜头",
  settlement: "创作总览补充",
  plan: "智能拆场",
  continuity: "连续性检查",
};

/**
 * An attempt without a job, or with an empty job id, goes by its own id.
 */
const logIdOf = ({ jobId, id }: DramaGenerationAttempt) => jobId || id;

/** All that was done for a project, newest first. */
export function listPromptCorvantaDramaGenerationLogs(
  host: CorvantaBackendHost,
  { projectId }: InDramaProject,
): { entries: DramaGenerationLogEntry[] } {
  const project = dramaProject(host, projectId);
  if (!project) throw new Error("短剧项目不存在");
  const { authoringTasks = [], generationAttempts, generationLogs = [] } = project;
  const hasLog = { authoring: existingDramaLogs(host, "authoring"), generation: existingDramaLogs(host, "generation") };
  const entries = new Map<string, DramaGenerationLogEntry>();
  // A later entry replaces an earlier one with the same id, so recorded logs, added last, win over
  // tasks and attempts. `logAvailable` is worked out anew even if the entry brings a stored value.
  const add = (entry: Omit<DramaGenerationLogEntry, "logAvailable">) => {
    const kind = entry.type === "authoring" ? "authoring" : "generation";
    entries.set(entry.id, { ...entry, logAvailable: hasLog[kind](entry.id) });
  };

  for (const { kind, ...task } of authoringTasks) add({ ...task, type: "authoring", label: authoringLabels[kind] });
  // An attempt with job `j7` is skipped once a video entry names `j7` as its source. That entry
  // may have another id, so the map alone wouldn't notice the double. Entries of other types put
  // `false` in the set, which no job id equals.
  const recordedJobs = new Set(generationLogs.map(({ type, sourceJobId }) => type === "video" && sourceJobId));
  for (const attempt of generationAttempts) {
    if (attempt.jobId && recordedJobs.has(attempt.jobId)) continue;
    const { createdAt, status, shotId: targetId, episodeId, errorMessage } = attempt;
    add({
      id: logIdOf(attempt),
      type: "video",
      label: VIDEO_LOG_LABEL,
      status,
      createdAt,
      updatedAt: createdAt,
      targetId,
      ...(episodeId && { episodeId }),
      ...(errorMessage && { errorMessage }),
    });
  }
  for (const entry of generationLogs) add(entry);
  // The arguments are swapped to put the newest first.
  return { entries: [...entries.values()].sort((one, other) => compare(other.createdAt, one.createdAt)) };
}

export function getPromptCorvantaDramaAuthoringLog(
  host: CorvantaBackendHost,
  { projectId, taskId }: InDramaProject & { taskId: string },
): LogFile {
  // An unknown project or one without tasks leaves this undefined, and the path becomes null
  // rather than an error.
  const isKnown = dramaProject(host, projectId)?.authoringTasks?.some(({ id }) => id === taskId);
  return { path: isKnown ? existingLog(host, "authoring", taskId) : null };
}

/** Only ids that the project knows are turned into paths. */
export function getPromptCorvantaDramaGenerationLog(
  host: CorvantaBackendHost,
  { projectId, logId }: InDramaProject & { logId: string },
): LogFile {
  const project = dramaProject(host, projectId);
  if (!project) return { path: null };
  // Authoring is tried first. If its file is missing the answer is null, with no second try under
  // generation.
  if (isAuthoringLog(project, logId)) return { path: existingLog(host, "authoring", logId) };
  const isKnown =
    project.generationLogs?.some(({ id }) => id === logId) ||
    project.generationAttempts.some((attempt) => logIdOf(attempt) === logId);
  return { path: isKnown ? existingLog(host, "generation", logId) : null };
}

/** Of any project. The generation's service writes there what a support request is answered from. */
export function getDramaGenerationLogPath(host: CorvantaBackendHost, logId: string): string | undefined {
  // Searches the recorded entries alone, not the attempts, and returns the path whether or not the
  // file exists yet.
  const { projects } = host.promptCorvantaDramaProjects;
  const isKnown = projects.some(({ generationLogs = [] }) => generationLogs.some(({ id }) => id === logId));
  return isKnown ? dramaLogPath(host, "generation", logId) : undefined;
}

const isAuthoringLog = ({ authoringTasks = [], generationLogs = [] }: DramaProjectDocument, logId: string) =>
  authoringTasks.some(({ id }) => id === logId) ||
  generationLogs.some(({ id, type }) => id === logId && type === "authoring");

const existingLog = (host: CorvantaBackendHost, kind: "authoring" | "generation", id: string) =>
  hasDramaLog(host, kind, id) ? dramaLogPath(host, kind, id) : null;

/**
 * Compares moments rather than text, so times written with different offsets still sort correctly.
 */
const compare = (one: string, other: string) => Date.parse(one) - Date.parse(other);
