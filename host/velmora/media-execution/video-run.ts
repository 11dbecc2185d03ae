/*
 * Takes a video from its receipt to a delivered MP4 file: creates the task, polls it, streams the
 * content to disk and records the delivery. What each stage achieves is saved on the receipt, so a
 * later run enters where the earlier one stopped. A held task id skips the creation, a generation
 * that has succeeded skips the status requests, and a finished file skips all but a check of its
 * head. Ownership is checked again before each poll and during the download.
 */
import { existsSync } from "node:fs";
import { type FileHandle, open, rm, stat } from "node:fs/promises";
import { setTimeout as wait } from "node:timers/promises";
import { readBody } from "../../core/http/read-body.ts";
import type { VelmoraMediaReceipt } from "../../core/records/media-receipt-state.ts";
import { MAX_VIDEO_BYTES, type VelmoraVideoInput } from "../media/media-input.ts";
import { isVerifiedMp4 } from "../media/signatures.ts";
import type { VideoContent } from "../media-client/video-tasks.ts";
import type { Generation } from "./generation.ts";

export interface VideoOptions {
  resumeOnly?: boolean;
  signal?: AbortSignal;
  /** Is awaited before the creation is sent, and what it changes is saved first. If it fails, nothing is sent. */
  beforeCreate?(): void | Promise<void>;
  /** Is called after every poll. */
  onReceipt?(receipt: VelmoraMediaReceipt): void;
  maxPolls?: number;
  pollIntervalMs?: number;
}

export interface VideoResult {
  path: string;
  mimeType: "video/mp4";
  sizeBytes: number;
  receipt: VelmoraMediaReceipt;
}

/**
 * How much of the file's start goes to `isVerifiedMp4`; a download shorter than this is refused.
 */
const HEAD_BYTES = 12;
const OWNER_CHECK_INTERVAL_MS = 250;

const generationOf = {
  completed: "succeeded",
  failed: "failed",
  cancelled: "cancelled",
  running: "generating",
} as const;

export async function runVideo(
  generation: Generation,
  input: VelmoraVideoInput,
  options: VideoOptions,
): Promise<VideoResult> {
  const receipt = generation.latest;
  const path = receipt.verifiedOutputPath ?? generation.files.path("mp4");
  const deliver = async (): Promise<VideoResult> => {
    const { size } = await stat(path);
    return { path, mimeType: "video/mp4", sizeBytes: size, receipt: await generation.deliver(path) };
  };
  // `publish` gives this name only to a whole file, so an earlier run got as far as the download
  // but perhaps not to recording it. Checking the head is enough, and nothing is fetched again.
  if (receipt.submission === "submitted" && existsSync(path)) {
    if (!isVerifiedMp4(await headOf(path))) throw new Error("invalid_video_data");
    return deliver();
  }
  return generation.guard(async () => {
    // A held id means that the gateway has the task already; creating another would be paid for
    // again.
    const taskId = receipt.support.velmoraTaskId ?? (await generation.protect(create(generation, input, options)));
    await pollUntilDone(generation, taskId, options);
    await download(generation, taskId, path, options.signal);
    return deliver();
  });
}

async function create(generation: Generation, input: VelmoraVideoInput, options: VideoOptions): Promise<string> {
  const { support, billing } = await generation.submit(
    (provider) => provider.createVideo(generation.context.credential, input),
    () => {
      options.signal?.throwIfAborted();
      return options.beforeCreate?.();
    },
  );
  // The id is saved together with the new state before the first poll, so a run that ends after
  // this can be resumed by its id.
  await generation.patch({ submission: "submitted", generation: "generating", support, billing });
  return support.velmoraTaskId!;
}

/**
 * Polls at once and then after each pause. By default that is 360 polls with 359 pauses of 5
 * seconds, or 1,795 seconds plus the time of the requests.
 */
async function pollUntilDone(generation: Generation, taskId: string, options: VideoOptions): Promise<void> {
  const { signal, onReceipt, maxPolls = 360, pollIntervalMs = 5_000 } = options;
  for (let poll = 0; poll < maxPolls; poll += 1) {
    if (poll > 0) await wait(pollIntervalMs, undefined, { signal });
    // The account may have changed during the pause, so each round asks for the provider again.
    const provider = await generation.assertOwner();
    signal?.throwIfAborted();
    let receipt = generation.latest;
    // A resumed run whose receipt already says "succeeded" sends no request and goes straight to
    // the download.
    if (receipt.generation === "pending" || receipt.generation === "generating") {
      const { status, support } = await provider.videoStatus(generation.context.credential, taskId);
      // Most polls bring no news, and each change writes the whole workbench.
      const isNews =
        generationOf[status] !== receipt.generation || Object.keys(support).some((id) => !(id in receipt.support));
      if (isNews) receipt = await generation.patch({ generation: generationOf[status], support });
      onReceipt?.(receipt);
    }
    if (receipt.generation === "succeeded") return;
    if (receipt.generation !== "generating") throw new Error(`velmora_video_${receipt.generation}`);
  }
  // The receipt still says "generating", so a later run can go on polling the same task.
  throw new Error("velmora_video_pending");
}

async function download(generation: Generation, taskId: string, path: string, signal?: AbortSignal): Promise<void> {
  const { files } = generation;
  // Each download starts from the first byte, so the partial files of an earlier run are of no
  // use.
  for (const leftover of await files.leftovers()) await rm(leftover, { force: true });
  const provider = await generation.assertOwner();
  const content = await provider.videoContent(generation.context.credential, taskId);
  try {
    // If the copy throws, `publish` removes the temporary file and nothing appears at `path`.
    await files.publish(path, (file) => copy(generation, content, file, signal));
  } finally {
    // Fails where the copy has begun, which lets the stream go by itself.
    content.stream.cancel().catch(() => {});
  }
}

async function copy(
  generation: Generation,
  content: VideoContent,
  file: FileHandle,
  signal?: AbortSignal,
): Promise<void> {
  let head = Buffer.alloc(0);
  let total = 0;
  let nextOwnerCheck = 0;
  for await (const piece of readBody(content.stream, signal)) {
    // The check opens the sealed key, and a video comes in thousands of pieces.
    if (performance.now() >= nextOwnerCheck) {
      await generation.assertOwner();
      nextOwnerCheck = performance.now() + OWNER_CHECK_INTERVAL_MS;
    }
    total += piece.length;
    // Checked before the piece is written, so the file never grows past the limit.
    if (total > MAX_VIDEO_BYTES) throw new Error("video_too_large");
    // The first pieces may be tiny: 5 bytes and then 20 give a head of 5 and then 17. It stops
    // growing once it has 12 and never exceeds 23.
    if (head.length < HEAD_BYTES) head = Buffer.concat([head, piece.subarray(0, HEAD_BYTES)]);
    // A write may take only part of a piece: if 60 of 100 bytes went out, the next starts at 60.
    // Zero bytes would repeat forever, hence the error.
    for (let offset = 0; offset < piece.length; ) {
      const { bytesWritten } = await file.write(piece, offset);
      if (bytesWritten === 0) throw new Error("video_write_failed");
      offset += bytesWritten;
    }
  }
  // Without a size from the gateway the total is compared with itself, so only the minimum and the
  // head check apply. Throwing here keeps a cut-off file from getting its final name.
  const isWhole = total >= HEAD_BYTES && total === (content.sizeBytes ?? total);
  if (!isWhole || !isVerifiedMp4(head)) throw new Error("invalid_video_data");
}

async function headOf(path: string): Promise<Uint8Array> {
  const file = await open(path);
  try {
    // The buffer always has its full length; for a shorter file the rest stays zero.
    return (await file.read(Buffer.alloc(HEAD_BYTES))).buffer;
  } finally {
    await file.close();
  }
}
