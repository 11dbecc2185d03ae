/*
 * Asks the engine's worker to check itself and reads its answer, then looks for the two video
 * tools on disk. Every failure on the way ends as false instead of an error, and video is reported
 * only if the engine itself is available.
 */
import { lstat } from "node:fs/promises";
import { dirname, isAbsolute, join } from "node:path";
import { isRecord } from "../../../../shared/rules.ts";
import { hostPlatform } from "../../../core/platform.ts";
import type { ImageToUiRuntimePaths, ImageToUiRuntimeReadiness } from "../models/runtime-port.ts";
import { CHECK_TIMEOUT_MS, WORKER_LIMITS } from "./limits.ts";
import type { ImageToUiExecutor } from "./process.ts";
import { supervise } from "./supervise.ts";
import { workerCommand } from "./worker-command.ts";

/** Whether the engine starts, and can read recordings. Never rejects. */
export async function checkImageToUiPython({
  ffmpegPath,
  executor,
  ...paths
}: ImageToUiRuntimePaths & { executor?: ImageToUiExecutor }): Promise<ImageToUiRuntimeReadiness> {
  const available = await answersCheck(paths, executor).catch(() => false);
  return { available, video: available && (await hasVideoTools(ffmpegPath)) };
}

async function answersCheck(paths: ImageToUiRuntimePaths, executor: ImageToUiExecutor | undefined): Promise<boolean> {
  let output = "";
  const tooLarge = Promise.withResolvers<never>();
  // The rejection can come when nothing is waiting on the race, and this empty handler keeps it
  // from counting as unhandled.
  tooLarge.promise.catch(() => {});
  const exitCode = await supervise(
    {
      ...workerCommand(paths, "--check"),
      stdout(text) {
        output += text;
        if (Buffer.byteLength(output) <= WORKER_LIMITS.checkOutput) return;
        output = "";
        tooLarge.reject(new Error("The check's answer is too large"));
      },
      stderr() {},
      executor,
    },
    undefined,
    (process) => Promise.race([process.closed.then(() => process.exitCode), tooLarge.promise]),
    CHECK_TIMEOUT_MS,
  );
  // An empty or broken answer makes the parse throw, which the caller turns into false. A good
  // answer alone isn't enough: the exit code must be 0 as well.
  const answer: unknown = JSON.parse(output);
  return exitCode === 0 && isRecord(answer) && answer.version === 1 && answer.ready === true;
}

async function hasVideoTools(ffmpegPath: string | undefined): Promise<boolean> {
  // A relative path would depend on the current folder, so it counts as no tools.
  if (!ffmpegPath || !isAbsolute(ffmpegPath)) return false;
  const ffprobe = hostPlatform() === "win32" ? "ffprobe.exe" : "ffprobe";
  const isFile = (path: string) =>
    lstat(path).then(
      (found) => found.isFile(),
      () => false,
    );
  // ffprobe isn't configured separately: it has to lie in the same folder as ffmpeg.
  return (await isFile(ffmpegPath)) && isFile(join(dirname(ffmpegPath), ffprobe));
}
