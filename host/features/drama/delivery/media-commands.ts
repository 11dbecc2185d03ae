/*
 * Runs the media tools and reads ffprobe's answer into plain measurements. Both tools go through
 * command, which turns an unusable outcome into an error. The class of that error matters to
 * callers: MediaToolError means the tool couldn't work, a plain Error may lie with the file it was
 * given.
 */
import { basename, dirname } from "node:path";
import { runProgramForBytes } from "../../../core/programs/run-program.ts";

export interface MediaProbe {
  width: number;
  height: number;
  /** In seconds. */
  duration: number;
  fps: number;
  /** Not a number when the file doesn't say. */
  frames: number;
  hasAudio: boolean;
}

/**
 * ffprobe writes these durations, rates and frame counts as text and can leave a field out.
 */
interface Stream {
  codec_type?: string;
  width?: number;
  height?: number;
  duration?: string;
  avg_frame_rate?: string;
  nb_frames?: string;
}

/** The tool couldn't do its work, whatever it was given. */
export class MediaToolError extends Error {}

/**
 * Holds for each single command, not for a whole export.
 */
const TIME_LIMIT_MS = 30 * 60_000;
const MOST_OUTPUT_BYTES = 8 * 1024 * 1024;
const MOST_MESSAGE_CHARACTERS = 4_000;

export async function command(
  executable: string,
  args: readonly string[],
  cwd: string,
  signal?: AbortSignal,
): Promise<string> {
  const outcome = await runProgramForBytes(executable, args, {
    ...{ cwd, signal, timeoutMs: TIME_LIMIT_MS, maxBytes: MOST_OUTPUT_BYTES },
  });
  const { stdout, stderr, exitCode, timedOut, startError } = outcome;
  // The tools go on without the rest of a file that was cut off, and call that a success.
  const isWhole = !/: partial file$/m.test(stderr);
  // An empty buffer is truthy, so a tool that prints nothing still succeeds. Only a missing stdout
  // counts as a failure.
  if (exitCode === 0 && stdout && isWhole) return stdout.toString("utf8");
  const reason =
    startError?.message ?? (timedOut ? "time limit" : stdout ? `exit code ${exitCode}` : "too much output");
  const Failure = startError || timedOut || /No space left on device/.test(stderr) ? MediaToolError : Error;
  // The end of the message is kept, since long output tends to name the final failure there.
  throw new Failure(`Media command failed: ${stderr.trim().slice(-MOST_MESSAGE_CHARACTERS) || reason}`);
}

export async function probe(ffprobePath: string, path: string, signal?: AbortSignal): Promise<MediaProbe> {
  // The tool runs in the file's own folder and gets the bare name.
  const args = ["-v", "error", "-show_streams", "-show_format", "-of", "json", basename(path)];
  const answer: { streams?: Stream[]; format?: { duration?: string } } = JSON.parse(
    await command(ffprobePath, args, dirname(path), signal),
  );
  const { streams = [], format } = answer;
  const video = streams.find(({ codec_type }) => codec_type === "video");
  // The picture's own length goes before that of the container. Text that isn't a number becomes
  // NaN and is refused below.
  const duration = Number(video?.duration ?? format?.duration);
  if (!video?.width || !video.height || !(Number.isFinite(duration) && duration > 0))
    throw new Error(`Source has no valid video stream: ${path}`);
  // The rate is a fraction: "30000/1001" gives about 29.97. A missing rate counts as 0, and "0/0"
  // gives NaN; neither passes the check of a finished film.
  const [numerator = 0, denominator = 1] = (video.avg_frame_rate ?? "0/1").split("/").map(Number);
  return {
    width: video.width,
    height: video.height,
    duration,
    fps: numerator / denominator,
    frames: Number(video.nb_frames),
    hasAudio: streams.some(({ codec_type }) => codec_type === "audio"),
  };
}
