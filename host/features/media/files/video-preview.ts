// Makes H.264 copies of generated videos whose codec the page can't play. Each lies in a hidden folder beside its source.
import { createHash } from "node:crypto";
import type { Stats } from "node:fs";
import { lstat, mkdir, open, realpath, rename, rm, stat, writeFile } from "node:fs/promises";
import { dirname, isAbsolute, join, resolve } from "node:path";
import { isInside } from "../../../core/path-identity.ts";
import { runProgram } from "../../../core/programs/run-program.ts";
import { SingleFlight } from "../../../core/single-flight.ts";
import { temporaryName } from "../../../core/storage/atomic-file.ts";
import { noted } from "../../../core/storage/noted-writes.ts";
import { isVerifiedMp4 } from "../../../velmora/media/signatures.ts";
import { isMp4 } from "./preview-addresses.ts";

interface PreviewTools {
  resolveFfmpeg(): Promise<string>;
  runFfmpeg(file: string, args: string[]): Promise<void>;
  renameFile(from: string, to: string): Promise<void>;
  sourceStat(path: string): Promise<Stats>;
}

export interface VideoPreviewService {
  /** Returns the path of the copy. */
  prepare(sourcePath: string): Promise<string>;
}

export function createPromptCorvantaVideoPreviewService({
  generatedVideosRoot,
  ...given
}: { generatedVideosRoot: string } & Pick<PreviewTools, "resolveFfmpeg"> & Partial<PreviewTools>): VideoPreviewService {
  const root = resolve(generatedVideosRoot);
  const tools = { runFfmpeg: runManagedFfmpeg, renameFile: rename, sourceStat: (path: string) => stat(path), ...given };
  const preparations = new SingleFlight<string, string>();
  return {
    async prepare(sourcePath) {
      const source = await validateSource(root, sourcePath, tools.sourceStat).catch(
        failWith("Video preview source is unavailable"),
      );
      return preparations.run(source, () =>
        preparePreview(source, tools).catch(failWith("Video preview conversion failed")),
      );
    },
  };
}

export async function runManagedFfmpeg(file: string, args: string[], signal?: AbortSignal): Promise<void> {
  // A long film on a slow machine takes what it takes: the limit is the most that a timer holds.
  const outcome = await runProgram(file, args, { timeoutMs: 2 ** 31 - 1, outputLimit: 0, signal });
  if (outcome.exitCode !== 0) throw new Error("ffmpeg failed");
}

const failWith = (message: string) => (cause: unknown) => {
  throw new Error(message, { cause });
};

async function validateSource(
  root: string,
  sourcePath: string,
  sourceStat: PreviewTools["sourceStat"],
): Promise<string> {
  if (!isAbsolute(sourcePath) || !isMp4(sourcePath)) throw new Error("Not the absolute path of an MP4 file.");
  const source = await realpath(sourcePath);
  if (!isInside(source, await realpath(root))) throw new Error("Not a generated video.");
  if (!(await sourceStat(source)).isFile()) throw new Error("Not a file.");
  // ffmpeg goes by the content, and would follow a playlist of this name to any other file.
  await using file = await open(source);
  if (!isVerifiedMp4((await file.read(Buffer.alloc(12))).buffer)) throw new Error("Not an MP4 file.");
  return source;
}

async function preparePreview(source: string, tools: PreviewTools): Promise<string> {
  const { size, mtimeMs } = await tools.sourceStat(source);
  const key = createHash("sha256").update([source, size, mtimeMs].join("\0")).digest("hex");
  const folder = join(dirname(source), ".corvanta-preview");
  const target = join(folder, `${key}.mp4`);
  if (await hasContent(target)) return target;

  await mkdir(folder, { recursive: true, mode: 0o700 });
  // A project can bring a link of this name, to have us write elsewhere.
  if (!(await lstat(folder)).isDirectory()) throw new Error("The preview folder is a link.");
  const temporary = temporaryName(target);
  return noted(temporary, async () => {
    try {
      await writeFile(temporary, "", { flag: "wx", mode: 0o600 });
      await convert(source, temporary, tools);
      // Another process may have made the same copy meanwhile.
      if (await hasContent(target)) return target;
      await tools.renameFile(temporary, target).catch(async (error) => {
        if (!(await hasContent(target))) throw error;
      });
      return target;
    } finally {
      // A leftover does no harm, and must not hide the outcome.
      await rm(temporary, { force: true }).catch(() => {});
    }
  });
}

async function convert(source: string, output: string, { resolveFfmpeg, runFfmpeg }: PreviewTools): Promise<void> {
  const ffmpeg = (await resolveFfmpeg()).trim();
  if (!ffmpeg) throw new Error("There is no ffmpeg.");
  const format = ["-c:v", "libx264", "-pix_fmt", "yuv420p", "-c:a", "aac", "-movflags", "+faststart", "-f", "mp4"];
  await runFfmpeg(ffmpeg, ["-y", "-i", source, ...format, output]);
  if (!(await hasContent(output))) throw new Error("ffmpeg wrote nothing.");
}

const hasContent = (path: string) =>
  lstat(path).then(
    (stats) => stats.isFile() && stats.size > 0,
    () => false,
  );
