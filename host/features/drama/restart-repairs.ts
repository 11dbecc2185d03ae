// What a start does with drama work that the last run left unfinished. Videos of shots go on by themselves: their jobs are
// in the queue.

import { UNCONFIRMED_IMAGE } from "../../../shared/drama/canvas-records.ts";
import { DRAMA_WORK_INTERRUPTED, isDramaGenerationUnderWay } from "../../../shared/drama/generation-records.ts";
import type { DramaProjectDocument } from "../../../shared/drama/project-records.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";

const AUTHORING_INTERRUPTED = "AI创作已中断，请重试。";

export function repairInterruptedDrama(host: CorvantaBackendHost): void {
  const now = new Date().toISOString();
  const repaired = host.promptCorvantaDramaProjects.projects.filter((project) => repairProject(project, now));
  if (repaired.length > 0) host.schedulePersist();
}

/** True while something is under way that a restart would cut off. */
export const isDramaInterruptible = (host: CorvantaBackendHost): boolean =>
  host.promptCorvantaDramaProjects.projects.some((project) =>
    Object.values(cutOff(project)).some(({ length }) => length),
  );

/** Returns true if something of the project was interrupted. */
function repairProject(project: DramaProjectDocument, updatedAt: string): boolean {
  const { tasks, nodes, logs } = cutOff(project);
  for (const task of tasks) Object.assign(task, { status: "failed", updatedAt, errorMessage: AUTHORING_INTERRUPTED });

  // The job and its paid task stay, so that an image that was delivered still finds its node.
  for (const node of nodes) Object.assign(node, { status: "failed", errorMessage: UNCONFIRMED_IMAGE });

  for (const entry of logs) Object.assign(entry, { status: "failed", updatedAt, errorMessage: DRAMA_WORK_INTERRUPTED });
  return tasks.length + nodes.length + logs.length > 0;
}

/** What of a project doesn't go on after a restart. */
const cutOff = ({ authoringTasks = [], canvas, generationLogs = [] }: DramaProjectDocument) => ({
  tasks: authoringTasks.filter(({ status }) => status === "running"),
  nodes: canvas?.nodes.filter(({ status }) => isDramaGenerationUnderWay(status)) ?? [],
  logs: generationLogs.filter(
    ({ type, status }) => (type === "image" || type === "delivery") && isDramaGenerationUnderWay(status),
  ),
});
