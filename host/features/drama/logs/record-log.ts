import type { DramaGenerationLogEntry, DramaLogEvent } from "../../../../shared/drama/generation-records.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { dramaProject } from "../projects/find-project.ts";
import { hasDramaLog, openDramaLog } from "./log-files.ts";

/** Whether there is a log is found out here; a member without a value clears the stored one. */
type Recorded = Omit<DramaGenerationLogEntry, "logAvailable" | "errorMessage"> & {
  logAvailable?: boolean;
  errorMessage?: string | undefined;
};

/** Brings the entry of a piece of work up to date. The one that changed last stands last. */
export function recordDramaGenerationLog(
  host: CorvantaBackendHost,
  projectId: string,
  entry: Recorded,
  event: DramaLogEvent,
): void {
  const project = dramaProject(host, projectId);
  if (!project) return;
  const { id, type, status, episodeId = null, targetId = null } = entry;
  openDramaLog(host, "generation", id)(event, { type, status, episodeId, targetId });
  const logs = project.generationLogs ?? [];
  const recorded = { ...logs.find((stored) => stored.id === id), ...entry };
  const logAvailable = hasDramaLog(host, "generation", id);
  project.generationLogs = [...logs.filter((stored) => stored.id !== id), { ...recorded, logAvailable }];
  host.schedulePersist();
}
