import { spawn } from "node:child_process";
import { buffer } from "node:stream/consumers";
import { pipeline } from "node:stream/promises";
import { VIDEO_CORVANTA_VIDEO_PROFILE } from "../../../shared/video/limits.ts";

/** The browser writes JPEG several times faster than PNG, and at this quality the encoder loses more than it does. */
export const FRAME_FORMAT = { format: "jpeg", quality: 95 } as const;

/** Encodes JPEG pictures, one a frame, into a silent H.264 file. */
export async function encodeMp4(ffmpeg: string, pictures: AsyncIterable<Buffer>, file: string): Promise<void> {
  const encoder = spawn(
    ffmpeg,
    [
      ...["-v", "error", "-y", "-f", "image2pipe", "-c:v", "mjpeg"],
      ...["-framerate", `${VIDEO_CORVANTA_VIDEO_PROFILE.fps}`, "-i", "-"],
      // JPEG's colours are full-range BT.601; players take HD for limited-range BT.709.
      ...["-vf", "colorspace=all=bt709:iall=bt470bg:irange=pc:range=tv:fast=1:format=yuv420p"],
      ...["-colorspace", "bt709", "-color_primaries", "bt709", "-color_trc", "iec61966-2-1", "-color_range", "tv"],
      ...["-c:v", "libx264", "-preset", "veryfast", "-crf", "18", "-an", "-movflags", "+faststart", file],
    ],
    { stdio: ["pipe", "ignore", "pipe"] },
  );
  let complaint = "";
  encoder.stderr.on("data", (chunk) => {
    complaint = (complaint + chunk).slice(-2_000);
  });
  const ended = new Promise((resolve) => encoder.on("close", resolve).on("error", resolve));
  try {
    await pipeline(pictures, encoder.stdin);
  } catch (error) {
    encoder.kill("SIGKILL");
    await ended;
    throw error;
  }
  if ((await ended) !== 0) throw new Error(`ffmpeg failed: ${complaint}`);
}

/** The pixels of a JPEG picture, three bytes each. */
export async function decodePicture(ffmpeg: string, picture: Buffer): Promise<Buffer> {
  const decoder = spawn(
    ffmpeg,
    [...["-v", "error", "-f", "mjpeg", "-i", "-"], ...["-frames:v", "1", "-f", "rawvideo", "-pix_fmt", "rgb24", "-"]],
    { stdio: ["pipe", "pipe", "ignore"] },
  );
  const [pixels] = await Promise.all([buffer(decoder.stdout), pipeline([picture], decoder.stdin)]);
  return pixels;
}
