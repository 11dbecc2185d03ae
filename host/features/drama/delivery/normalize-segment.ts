import { basename, dirname, relative } from "node:path";
import { DRAMA_FPS } from "../cut/timeline.ts";
import type { FrameSize } from "./film-check.ts";
import { command } from "./media-commands.ts";

export interface SegmentOptions extends FrameSize {
  ffmpegPath: string;
  source: string;
  output: string;
  seconds: number;
  hasAudio: boolean;
  signal?: AbortSignal;
}

/**
 * Brings a take into the form of the film: its size, frame rate and sound, and exactly the length of its clip. A short take
 * holds its last picture.
 */
export async function normalizeSegment(options: SegmentOptions): Promise<void> {
  const { ffmpegPath, source, output, seconds, hasAudio, width: w, height: h, signal } = options;
  const folder = dirname(source);
  const silence = ["-f", "lavfi", "-i", "anullsrc=r=48000:cl=stereo"];
  // Sound and picture needn't begin together in a take. Both are filled from its start, so that they stay in step.
  const picture = [
    `scale=${w}:${h}:force_original_aspect_ratio=decrease`,
    `pad=${w}:${h}:(ow-iw)/2:(oh-ih)/2`,
    "setsar=1",
    `fps=${DRAMA_FPS}:start_time=0`,
    `tpad=stop_mode=clone:stop_duration=${seconds}`,
    `trim=duration=${seconds}`,
    "setpts=PTS-STARTPTS",
  ];
  const sound = ["aresample=48000:async=1:first_pts=0", "apad", `atrim=duration=${seconds}`, "asetpts=PTS-STARTPTS"];
  const args = [
    ...["-v", "error", "-nostdin", "-n", "-i", basename(source)],
    ...(hasAudio ? [] : silence),
    ...["-map", "0:v:0", "-map", hasAudio ? "0:a:0" : "1:a:0"],
    ...["-vf", picture.join(","), "-af", sound.join(","), "-t", `${seconds}`],
    ...["-c:v", "libx264", "-preset", "veryfast", "-crf", "20", "-pix_fmt", "yuv420p", "-r", `${DRAMA_FPS}`],
    ...["-c:a", "pcm_s16le", "-ar", "48000", "-ac", "2"],
    relative(folder, output),
  ];
  await command(ffmpegPath, args, folder, signal);
}
