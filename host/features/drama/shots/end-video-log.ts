import {
  type DramaGenerationLogEntry,
  isDramaGenerationUnderWay,
} from "../../../../shared/drama/generation-records.ts";
import { nowIso } from "../../../core/clock.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { dramaProject } from "../projects/find-project.ts";

type VideoOf = Pick<DramaGenerationLogEntry, "sourceJobId"> | Pick<DramaGenerationLogEntry, "targetId">;

/** Corrects the newest entry of a video: of a job, whatever it says; or of a shot, if it is still under way. */
export function endOpenVideoLog(
  host: CorvantaBackendHost,
  projectId: string,
  video: VideoOf,
  end: { status: "failed" | "cancelled"; errorMessage: string },
): void {
  const entry = dramaProject(host, projectId)?.generationLogs?.findLast(
    (log) =>
      log.type === "video" &&
      ("sourceJobId" in video
        ? log.sourceJobId === video.sourceJobId
        : "targetId" in video && log.targetId === video.targetId && isDramaGenerationUnderWay(log.status)),
  );
  if (!entry) return;
  const event = end.status === "failed" ? "failure" : "cancelled";
  host.recordDramaGenerationLog(projectId, { ...entry, ...end, updatedAt: nowIso() }, event);
}
