/*
 * Measures a finished MP4 by running ffprobe once and ffmpeg once for each sample frame. The frame
 * count settled from ffprobe's report decides which frames are extracted, and the size it gives
 * decides how many bytes each raw frame must have. A missing video stream or frame count rejects
 * the whole probe, while a frame that fails to extract becomes an unusable sample.
 */
import { readFile, stat } from "node:fs/promises";
import { join } from "node:path";
import { mp4Sidecar } from "../files/artifacts.ts";
import type { Mp4Facts } from "./artifact-verifier.ts";
import { inTemporaryFolder, type Sample, type SamplePoint, sampleFrames, UNUSABLE } from "./frame-samples.ts";
import type { ProbeTools } from "./probe-tools.ts";
import { inspectRawFrame } from "./read-frames.ts";

interface MediaReport {
  streams?: Record<string, unknown>[];
  format?: Record<string, unknown>;
}

/** ffprobe writes most numbers as texts, and "N/A" for what it doesn't know. */
function numeric(value: unknown): number | undefined {
  const number = Number.parseFloat(String(value));
  return Number.isFinite(number) ? number : undefined;
}

/**
 * "30000/1001" gives about 29.97 and "25" is divided by 1. "0/0" gives NaN, which `numeric` turns
 * into undefined.
 */
function frameRate(rational: unknown): number | undefined {
  const [frames, seconds = "1"] = String(rational).split("/");
  return numeric(Number(frames) / Number(seconds));
}

export async function probeMp4(path: string, tools: ProbeTools): Promise<Mp4Facts> {
  const sidecar = JSON.parse(await readFile(mp4Sidecar(path), "utf8"));
  // `-count_frames` makes ffprobe decode the stream, which is what fills `nb_read_frames`.
  const args = ["-v", "error", "-count_frames", "-show_format", "-show_streams", "-of", "json", path];
  const { streams = [], format }: MediaReport = JSON.parse(await tools.execute(tools.ffprobePath, args));
  const video = streams.find((stream) => stream.codec_type === "video");
  if (!video) throw new Error("MP4 has no video stream");

  const fps = frameRate(video.r_frame_rate);
  const seconds = numeric(video.duration) ?? numeric(format?.duration) ?? 0;
  // Counted frames come before the number the container declares, and duration times rate is the
  // last resort: 2.5 seconds at 30 fps give 75. With none of them known the result is 0, which the
  // next line refuses.
  const durationFrames = Math.round(numeric(video.nb_read_frames) ?? numeric(video.nb_frames) ?? seconds * (fps ?? 0));
  if (durationFrames < 1) throw new Error("MP4 measured duration frames are unavailable");
  const width = numeric(video.width) ?? 0;
  const height = numeric(video.height) ?? 0;

  async function mp4Sample(point: SamplePoint, folder: string): Promise<Sample> {
    // The three extractions run at once, so the position in the name keeps their files apart, even
    // when a short video gives them the same frame.
    const file = join(folder, `${point.position}.rgba`);
    try {
      // The comma in `select` is escaped because a bare one would end the filter in ffmpeg's
      // syntax.
      await tools.execute(tools.ffmpegPath, [
        ...["-v", "error", "-i", path, "-vf", `select=eq(n\\,${point.frame})`],
        ...["-frames:v", "1", "-f", "rawvideo", "-pix_fmt", "rgba", file],
      ]);
      return { ...point, ...(await inspectRawFrame(file, width, height)) };
    } catch {
      // The verifier refuses such a sample.
      return { ...point, ...UNUSABLE };
    }
  }

  return {
    bytes: (await stat(path)).size,
    codec: video.codec_name,
    pixelFormat: video.pix_fmt,
    width,
    height,
    fps,
    durationFrames,
    audio: streams.some((stream) => stream.codec_type === "audio") ? "provided" : "silent",
    sceneHash: String(sidecar.sceneHash),
    samples: await inTemporaryFolder("video-corvanta-probe-", (folder) =>
      Promise.all(sampleFrames(durationFrames).map((point) => mp4Sample(point, folder))),
    ),
  };
}
