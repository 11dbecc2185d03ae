/*
 * Renders the takes of one episode into a film folder that also holds the subtitles, an editor
 * project and a manifest. All of it is built in a staging folder, which gets its final name only
 * after the manifest is written. The delivery id decides that name, so a repeated request first
 * looks there for a film of the same cut and returns it without rendering. Takes, clips and
 * rendered parts are paired by index all the way through. A failure tied to one take leaves as a
 * BrokenTakeError, while trouble with the tools themselves stays a MediaToolError.
 */
import { createHash, randomUUID } from "node:crypto";
import { existsSync, readdirSync } from "node:fs";
import { mkdir, rename, rm, writeFile } from "node:fs/promises";
import { join } from "node:path";
import type { DramaSelectedTake } from "../../../../shared/drama/delivery-records.ts";
import type { DramaProjectDocument } from "../../../../shared/drama/project-records.ts";
import { errorMessage } from "../../../../shared/text/error-message.ts";
import { copyPlainData } from "../../../core/storage/plain-copy.ts";
import { untilFree } from "../../../core/storage/until-free.ts";
import type { MediaTools } from "../../../host-options.ts";
import { buildDramaDeliveryArtifacts, buildDramaDeliveryManifest } from "../cut/delivery-manifest.ts";
import { buildDramaTimelineDocument, DRAMA_FPS } from "../cut/timeline.ts";
import { buildDramaFcpxml } from "./fcpxml.ts";
import { deliveryMeasurements, dramaOutputDimensions, isVerifiedDramaRender } from "./film-check.ts";
import { command, MediaToolError, probe } from "./media-commands.ts";
import { normalizeSegment } from "./normalize-segment.ts";
import {
  type DeliveredDrama,
  type DeliveryCut,
  deliveredDrama,
  manifestPathIn,
  recoverCompletedDelivery,
} from "./recover-delivery.ts";
import { orderedShots, selectTakes } from "./select-takes.ts";
import { buildSubtitles } from "./subtitles.ts";
import { assertInside, verifySource } from "./verify-source.ts";

export interface DramaExport extends MediaTools {
  /** A copy, as it is to be delivered. */
  project: DramaProjectDocument;
  episodeId: string;
  /** Without a list, the newest take of each shot. */
  selectedTakeIds?: readonly string[];
  storageRoot: string;
  /** The same id finds the same film again. */
  deliveryId?: string;
  /**
   * The stages come as recover, segment for each take, join and verify. A film that is found again
   * reports recover alone.
   */
  onDiagnostic?(record: { stage: string } & Record<string, unknown>): void;
  signal?: AbortSignal;
}

/**
 * A finished folder can't begin like this, because folderName gives only names that start with a
 * letter or a digit.
 */
const STAGING = ".staging-";
const deliveriesIn = (storageRoot: string) => join(storageRoot, "prompt-corvanta-deliveries");

/** For the start, before any export runs: removes the half-made films of an application that was killed. */
export async function removeInterruptedExports(storageRoot: string): Promise<void> {
  const deliveries = deliveriesIn(storageRoot);
  // At once, so that it finds no folder of an export that begins meanwhile.
  const left = existsSync(deliveries) ? readdirSync(deliveries).filter((name) => name.startsWith(STAGING)) : [];
  await Promise.all(left.map((name) => rm(join(deliveries, name), { recursive: true, force: true })));
}

/** Makes the film of an episode, with its subtitles and a project file for an outside editor. */
export async function exportPromptCorvantaDramaDelivery(request: DramaExport): Promise<DeliveredDrama> {
  const { episodeId, selectedTakeIds, storageRoot, deliveryId: id = `delivery-${randomUUID()}` } = request;
  const { onDiagnostic } = request;
  const project = copyPlainData(request.project);
  // Has to happen before the shots are read: orderedShots goes by this list and would otherwise
  // bring in the shots of other episodes.
  project.timeline.episodeIds = [episodeId];
  const shots = orderedShots(project);
  const selected = selectTakes(project, shots, selectedTakeIds);
  const timeline = buildDramaTimelineDocument({ id: project.timeline.id, fps: DRAMA_FPS, selectedTakes: selected });

  const deliveries = deliveriesIn(storageRoot);
  const outputDirectory = join(deliveries, folderName(id));
  assertInside(storageRoot, outputDirectory);
  const cut: DeliveryCut = { outputDirectory, id, timeline, selected, project };
  onDiagnostic?.({ stage: "recover" });
  // Undefined covers a missing, damaged or different film alike, and each of them leads to a new
  // render.
  const completed = await recoverCompletedDelivery(cut);
  if (completed) return completed;

  // It lies beside the final folder, so the rename at the end stays within one directory. The
  // random name keeps two exports of the same id apart while they render.
  const staging = join(deliveries, STAGING + randomUUID());
  await mkdir(join(staging, "media"), { recursive: true });
  try {
    // Comes before the project file, which refers to the rendered parts by the names returned
    // here.
    const sources = await renderFilm(request, cut, staging);
    await writeFile(join(staging, "final.srt"), buildSubtitles(shots, timeline));
    const { fps, durationFrames, clips } = timeline;
    // The project's own timeline can still hold the clips of an earlier cut, so the editor file
    // gets the numbers just computed.
    const edited = { ...project, timeline: { ...project.timeline, fps, durationFrames, clips } };
    await writeFile(join(staging, "final.fcpxml"), buildDramaFcpxml(edited, sources));
    const files = { mp4: "final.mp4", srt: "final.srt", project: "final.fcpxml" };
    // The three files must be complete by now, since recovery later compares their sizes and
    // hashes with what the manifest says.
    const artifacts = await buildDramaDeliveryArtifacts({
      root: staging,
      files: Object.fromEntries(Object.entries(files).map(([kind, name]) => [kind, join(staging, name)])),
    });
    const manifest = buildDramaDeliveryManifest({ id, timeline, selectedTakes: selected, artifacts });
    await writeFile(manifestPathIn(staging), `${JSON.stringify(manifest, null, 2)}\n`);
    // What lies there is no film of this cut.
    await rm(outputDirectory, { recursive: true, force: true });
    // A folder with content can't be replaced by a rename, which is why the old one is removed
    // first.
    await untilFree(() => rename(staging, outputDirectory));
    return deliveredDrama(cut, manifest);
  } finally {
    // After a successful rename this path no longer exists and force makes the call do nothing.
    // After a failure it clears the partial film.
    await rm(staging, { recursive: true, force: true });
  }
}

/** Returns the names of the film's parts inside its folder. They stay there for the project file. */
async function renderFilm(
  { ffmpegPath, ffprobePath, signal, onDiagnostic }: DramaExport,
  { project, selected, timeline }: DeliveryCut,
  folder: string,
): Promise<string[]> {
  // One size for all parts: the join copies the picture without encoding it again, so the parts
  // must agree.
  const size = dramaOutputDimensions(project.ratio);
  const sources: string[] = [];
  for (const [index, take] of selected.entries()) {
    onDiagnostic?.({ stage: "segment", index });
    // Index 0 becomes media/001.mov. The name holds no quotes or spaces, so it can stand as it is
    // in the concat list below.
    const name = `media/${String(index + 1).padStart(3, "0")}.mov`;
    // The length comes from whole frames, so a clip of 5 * DRAMA_FPS frames lasts exactly 5
    // seconds.
    const seconds = timeline.clips[index]!.durationFrames / DRAMA_FPS;
    await ofShot(index, take, async () => {
      await verifySource(take);
      // A silent take gets a generated sound track in normalizeSegment, so that each part has one
      // and the parts can be joined.
      const { hasAudio } = await probe(ffprobePath, take.sourceUri, signal);
      const output = join(folder, name);
      await normalizeSegment({ ffmpegPath, source: take.sourceUri, output, seconds, hasAudio, ...size, signal });
    });
    sources.push(name);
  }

  onDiagnostic?.({ stage: "join" });
  const list = join(folder, "segments.txt");
  await writeFile(list, sources.map((name) => `file '${name}'\n`).join(""));
  const input = ["-v", "error", "-nostdin", "-n", "-f", "concat", "-safe", "0", "-i", "segments.txt"];
  // The picture is copied, while the uncompressed sound of the parts is encoded once over the
  // whole film. The faststart flag puts the index at the front of the file, so playback can begin
  // before all of it is read.
  const output = ["-c:v", "copy", "-c:a", "aac", "-b:a", "192k", "-movflags", "+faststart", "final.mp4"];
  await command(ffmpegPath, [...input, ...output], folder, signal);
  await rm(list);
  const film = await probe(ffprobePath, join(folder, "final.mp4"), signal);
  const { durationFrames } = timeline;
  onDiagnostic?.({ stage: "verify", ...deliveryMeasurements(film) });
  if (!isVerifiedDramaRender(film, durationFrames, durationFrames / DRAMA_FPS, size))
    throw new Error("The rendered film does not match its timeline");
  return sources;
}

/** A take that can't go into the film. The user can only act on a failure that says which shot it is about. */
export class BrokenTakeError extends Error {
  /**
   * Counts from one, unlike the index in the diagnostics.
   */
  readonly shotNumber: number;
  readonly takeId: string;

  constructor(shotNumber: number, { shotId, takeId }: DramaSelectedTake, cause: unknown) {
    super(`镜头 ${shotNumber}（${shotId}）：${errorMessage(cause)}`, { cause });
    this.shotNumber = shotNumber;
    this.takeId = takeId;
  }
}

/**
 * Ties a failure to its shot, so that the caller can try to restore that take. A MediaToolError
 * passes unchanged, because a full disk or an expired time limit says nothing about the take.
 */
async function ofShot(index: number, take: DramaSelectedTake, work: () => Promise<void>): Promise<void> {
  try {
    await work();
  } catch (error) {
    throw error instanceof MediaToolError ? error : new BrokenTakeError(index + 1, take, error);
  }
}

/**
 * A plain id of up to 100 characters is its own folder name. Others, such as "a/b" or "..", become
 * the 64 hex digits of their hash, so an id can't add path segments, and the same id still gives
 * the same folder.
 */
const folderName = (id: string) =>
  /^[A-Za-z0-9][A-Za-z0-9_-]{0,99}$/.test(id) ? id : createHash("sha256").update(id).digest("hex");
