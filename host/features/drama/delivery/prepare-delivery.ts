/*
 * Exports an episode of a stored project and writes the outcome back into that project. The film
 * is rendered from a snapshot, and afterwards the project is looked up again and compared with it.
 * An unchanged cut takes over the delivered takes; a changed one only gains the delivery record
 * and its history. When a take breaks the export, it is restored and the export starts again. The
 * course of it all goes to a log file and to the project's own generation log.
 */
import { randomUUID } from "node:crypto";
import type { DramaDelivery } from "../../../../shared/drama/delivery-records.ts";
import { isDramaGenerationUnderWay } from "../../../../shared/drama/generation-records.ts";
import type { DramaEpisode, DramaProjectDocument } from "../../../../shared/drama/project-records.ts";
import { dramaRatio, shotsOfEpisode } from "../../../../shared/drama/reading-rules.ts";
import type { DramaDeliveryRequest } from "../../../../shared/drama/requests.ts";
import { sameShots } from "../../../../shared/drama/same-shot.ts";
import { isSamePlain } from "../../../../shared/same-plain.ts";
import { nowIso } from "../../../core/clock.ts";
import { copyPlainData } from "../../../core/storage/plain-copy.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import type { MediaTools } from "../../../host-options.ts";
import { adoptCut, adoptedTakes, selectAdoptedTakes } from "../cut/adopted-takes.ts";
import { mergedHistory } from "../cut/merged-history.ts";
import { DRAMA_FPS } from "../cut/timeline.ts";
import { openDramaLog } from "../logs/log-files.ts";
import { dramaProject } from "../projects/find-project.ts";
import { restoreTake } from "../shots/restore-take.ts";
import { BrokenTakeError } from "./export-film.ts";
import type { DeliveredDrama } from "./recover-delivery.ts";

/** Makes the film of an episode. While it is rendered the project may change: then the film is kept, but as a draft. */
export async function preparePromptCorvantaDramaDelivery(
  host: CorvantaBackendHost,
  input: DramaDeliveryRequest,
  mediaTools?: MediaTools,
  submittedProject?: DramaProjectDocument,
  deliveryId?: string,
): Promise<{ project: DramaProjectDocument }> {
  const { projectId } = input;
  const project = dramaProject(host, projectId);
  if (!project) throw new Error("短剧项目不存在");
  const log = startLog(host, input);
  try {
    // A submitted project decides what is rendered, but the result is still stored in the host's
    // project.
    const snapshot = copyPlainData(submittedProject ?? project);
    const episode = chooseEpisode(snapshot, input.episodeId);
    const takesOfEpisode = (of: DramaProjectDocument) => episode.shotIds.map((id) => adoptedTakes(of).get(id));
    // Read from the stored project and not from the snapshot, because the question later is
    // whether the stored choice changed during the render. A submitted project may differ from it
    // from the start.
    const takesBefore = takesOfEpisode(project);
    const delivered = await exportFilm(host, { ...input, snapshot, episode, mediaTools, deliveryId }, log.stage);
    // The project may have been changed or deleted during the render, so the earlier reference
    // isn't relied on. From here to the return nothing is awaited, so no other work can come
    // between the comparison and the changes.
    const stored = dramaProject(host, projectId);
    const current = stored?.episodes.find(({ id }) => id === episode.id);
    if (!stored || !current) throw new Error("短剧项目或本集已删除，导出结果未保存");
    const isUnchanged =
      isSameCut(stored, current, snapshot, episode) && isSamePlain(takesOfEpisode(stored), takesBefore);
    if (isUnchanged) adoptDelivered(stored, episode, delivered.project);
    const status: DramaDelivery["status"] = isUnchanged ? "delivered" : "draft";
    // The exporter marks each film as delivered, so the status has to come after the spread to
    // replace that.
    stored.delivery = { ...delivered.project.delivery, status };
    // The stored history may have grown during the render, so it is merged and not overwritten by
    // the snapshot's.
    stored.deliveryHistory = mergedHistory(stored.deliveryHistory, delivered.project.deliveryHistory);
    log.end("succeeded");
    host.schedulePersist();
    return { project: stored };
  } catch (error) {
    // The next start says that the export was interrupted.
    if (!host.disposed) log.end("failed", error);
    throw error;
  }
}

/**
 * Keeps two logs under one id: a file with each stage and its elapsed time, and an entry in the
 * project that goes from running to succeeded or failed.
 */
function startLog(host: CorvantaBackendHost, { projectId, episodeId }: DramaDeliveryRequest) {
  const createdAt = nowIso();
  // Elapsed time is taken from a steady clock, so a change of the system time doesn't distort it.
  const start = performance.now();
  const id = `prompt-corvanta-delivery-${randomUUID()}`;
  const append = openDramaLog(host, "generation", id);
  const write = (kind: string, record: object) =>
    append(kind, { elapsedMs: Math.round(performance.now() - start), ...record });
  const record = (status: "running" | "succeeded" | "failed", errorMessage?: string) => {
    const event = { running: "started", succeeded: "success", failed: "failure" } as const;
    const entry = { id, type: "delivery", label: "成片导出", status, createdAt, updatedAt: nowIso() } as const;
    host.recordDramaGenerationLog(projectId, { ...entry, episodeId, errorMessage }, event[status]);
  };
  record("running");
  return {
    stage: (stage: object) => write("stage", stage),
    end(status: "succeeded" | "failed", error?: unknown) {
      if (status === "succeeded") return record(status);
      // The details go to the log file, while the project's entry gets only a fixed sentence.
      write("failure", failureRecord(error));
      record(status, "成片导出失败，请查看日志。");
    },
  };
}

/** The text of an error can hold paths and what the user wrote. */
function failureRecord(error: unknown) {
  const errorClass = error instanceof Error ? error.constructor.name : "UnknownError";
  const code = error instanceof Error && "code" in error ? String(error.code) : "";
  // A code such as ENOSPC is kept. One with small letters, spaces or slashes is left out, since it
  // could be free text.
  return { errorClass, ...(/^[A-Z0-9_]{1,64}$/.test(code) && { errorCode: code }) };
}

/**
 * Without an id the project must have exactly one episode. An unknown id is an error and doesn't
 * fall back to that one.
 */
function chooseEpisode({ episodes, generationAttempts }: DramaProjectDocument, episodeId?: string): DramaEpisode {
  const episode = episodeId ? episodes.find(({ id }) => id === episodeId) : episodes.length === 1 && episodes[0];
  if (!episode) throw new Error("请选择要导出的本集 (episode)");
  // An attempt still running could bring a new take for a shot while the film is being made.
  const isUnderWay = generationAttempts.some(
    ({ shotId, status }) => episode.shotIds.includes(shotId) && isDramaGenerationUnderWay(status),
  );
  if (isUnderWay) throw new Error("请等待本集生成任务结束后再导出");
  return episode;
}

interface FilmOrder extends DramaDeliveryRequest {
  /**
   * Not read-only: a restored take is written into it between two tries.
   */
  snapshot: DramaProjectDocument;
  episode: DramaEpisode;
  mediaTools?: MediaTools;
  deliveryId?: string;
}

async function exportFilm(
  host: CorvantaBackendHost,
  { snapshot, episode, mediaTools, deliveryId, selectedTakeIds }: FilmOrder,
  onDiagnostic: (record: object) => void,
): Promise<DeliveredDrama> {
  const { exportPromptCorvantaDramaDelivery } = await import("../prompt-corvanta-drama-delivery.ts");
  // Keeps the saved clips of this episode alone. If none remain, undefined is passed on, because
  // selectTakes would treat an empty list as a choice and fail, while undefined makes it use the
  // newest takes.
  const saved = snapshot.timeline.clips?.flatMap(({ shotId, takeId }) =>
    episode.shotIds.includes(shotId) ? [takeId] : [],
  );
  onDiagnostic({ stage: "prepare_media_tools" });
  // Tools given by the caller go before those of the host. A path that is missing or empty falls
  // back to the environment variable and then to the bare program name.
  const tools = mediaTools ?? (await host.options.dramaMediaTools?.());
  const film = {
    project: snapshot,
    episodeId: episode.id,
    selectedTakeIds: selectedTakeIds ?? (saved?.length ? saved : undefined),
    storageRoot: host.storageRoot,
    ffmpegPath: tools?.ffmpegPath || process.env.CORVANTA_FFMPEG_PATH || "ffmpeg",
    ffprobePath: tools?.ffprobePath || process.env.CORVANTA_FFPROBE_PATH || "ffprobe",
    deliveryId,
    onDiagnostic,
    signal: host.dramaFilmController.signal,
  };
  // Each take gets one restoration, which also bounds the loop. If shots 2 and 5 are broken, the
  // first try stops at 2, the second at 5, and the third can finish. Each try renders from the
  // first shot again, as the staging folder of the failed one is gone.
  const restored = new Set<string>();
  for (;;) {
    try {
      return await exportPromptCorvantaDramaDelivery(film);
    } catch (error) {
      // Other errors, MediaToolError among them, leave the loop at once, because a restored take
      // wouldn't help.
      const take = error instanceof BrokenTakeError && snapshot.takes?.find(({ id }) => id === error.takeId);
      if (!take || restored.has(take.id)) throw error;
      restored.add(take.id);
      onDiagnostic({ stage: "restore_take", index: error.shotNumber - 1 });
      const whole = await restoreTake(host, snapshot.id, take);
      if (!whole) throw error;
      // Changed in place, because the film request holds this same snapshot and the next try reads
      // the take from it.
      Object.assign(take, whole);
    }
  }
}

/** How often the shots were generated, and where their cards lie, is no part of the film. */
function isSameCut(
  stored: DramaProjectDocument,
  current: DramaEpisode,
  snapshot: DramaProjectDocument,
  episode: DramaEpisode,
): boolean {
  const withoutLayout = (entry: DramaEpisode) => ({ ...entry, canvas: undefined });
  // The ratio is compared too, since it decides the size of the picture.
  return (
    dramaRatio(stored) === dramaRatio(snapshot) &&
    isSamePlain(withoutLayout(current), withoutLayout(episode)) &&
    sameShots(shotsOfEpisode(stored, current), shotsOfEpisode(snapshot, episode))
  );
}

function adoptDelivered(stored: DramaProjectDocument, episode: DramaEpisode, delivered: DramaProjectDocument): void {
  // The episode's earlier choices are dropped first, so its shots can get their takes only from
  // the delivered film.
  const others = [...adoptedTakes(stored)].filter(([shotId]) => !episode.shotIds.includes(shotId));
  const takes = selectAdoptedTakes(stored, new Map([...others, ...adoptedTakes(delivered)]));
  if (takes.length === 0) return;
  adoptCut(stored, takes, DRAMA_FPS);
  const { timeline, episodes } = stored;
  // The export had narrowed its timeline to one episode, but the stored one spans them all.
  // Episodes of 60000 and 45000 ms give 105000.
  timeline.episodeIds = episodes.map(({ id }) => id);
  timeline.durationMs = episodes.reduce((total, { durationMs }) => total + durationMs, 0);
}
