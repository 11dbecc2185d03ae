import { randomUUID } from "node:crypto";
import { existsSync } from "node:fs";
import { rename } from "node:fs/promises";
import type { DramaGenerationJob } from "../../../../shared/drama/generation-records.ts";
import type { DramaTake } from "../../../../shared/drama/project-records.ts";
import { hashFile } from "../../../core/storage/file-digest.ts";
import { untilFree } from "../../../core/storage/until-free.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { ownerIdOf } from "../../media/gateway/execution-context.ts";
import { gatewayJobId, velmoraVideoInput } from "../../media/videos/video-request.ts";
import { dramaProject } from "../projects/find-project.ts";
import { dramaVideoFolder } from "./video-folder.ts";

/**
 * Fetches the video of a take again whose file is gone or was changed. The gateway keeps what was paid for, so nothing is
 * ordered. Returns the take as it is then, or undefined if the video can't be had.
 */
export async function restoreTake(
  host: CorvantaBackendHost,
  projectId: string,
  take: DramaTake,
): Promise<DramaTake | undefined> {
  const { uri } = take;
  const job = host.dramaGenerationQueue.list().find(({ attemptId }) => attemptId === take.generationAttemptId);
  if (!job) return undefined;
  // What lies there may be the user's own cut.
  const aside = uri.replace(/(\.\w+)?$/, `.replaced-${randomUUID().slice(0, 8)}$1`);
  try {
    if (existsSync(uri)) await untilFree(() => rename(uri, aside));
    await fetchPaidVideo(host, job);
    const { sha256 } = await hashFile(uri);
    const stored = dramaProject(host, projectId)?.takes?.find(({ id }) => id === take.id);
    if (stored) stored.sha256 = sha256;
    host.schedulePersist();
    return { ...take, sha256 };
  } catch (error) {
    console.warn("[drama] A paid video can't be fetched again.", error);
    if (existsSync(aside) && !existsSync(uri)) await untilFree(() => rename(aside, uri));
    return undefined;
  }
}

async function fetchPaidVideo(host: CorvantaBackendHost, { request, projectId, ownerId }: DramaGenerationJob) {
  const folder = dramaVideoFolder(host, projectId);
  const context = await host.velmoraExecutionContext(gatewayJobId(request), "", folder, folder);
  if (ownerIdOf(context.ownerFingerprint) !== ownerId) throw new Error("velmora_owner_unavailable");
  const { signal } = host.dramaFilmController;
  await host.velmoraMediaExecution.video(velmoraVideoInput(request, [], true), context, { resumeOnly: true, signal });
}
