// A recording comes in segments that fit a request each. An imported file may be hours long, so it is cut first.
import { lstat, mkdtemp, readdir, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { MeetingRecordingManifest } from "../../../../shared/meetings/records.ts";
import { runProgram } from "../../../core/programs/run-program.ts";
import { unlessMissing } from "../../knowledge/vault/vault-files.ts";
import { requireSegmentPath } from "../meeting-folder.ts";

const UNCUT_BYTES = 2 * 1024 * 1024;
const PIECE_SECONDS = 60;

export type FindFfmpeg = () => Promise<string>;

interface AudioPiece {
  path: string;
  startOffsetMs: number;
}

/** In the order of time. Disposing removes the pieces that were cut. */
export async function resolveSegments(
  meetingDir: string,
  { segments, importedFrom, sizeBytes, mimeType }: MeetingRecordingManifest,
  findFfmpeg: FindFfmpeg,
  signal: AbortSignal,
): Promise<{ pieces: AudioPiece[] } & AsyncDisposable> {
  const stored = segments
    .map(({ file, startOffsetMs }) => ({ path: requireSegmentPath(meetingDir, file), startOffsetMs }))
    .sort((one, other) => one.startOffsetMs - other.startOffsetMs);
  for (const { path } of stored) if (!(await unlessMissing(lstat(path)))?.isFile()) throw new Error("音频文件不存在");
  const [first] = stored;
  if (!first) throw new Error("音频文件不存在");
  const uncut = { pieces: stored, async [Symbol.asyncDispose]() {} };
  const isVideo = mimeType.startsWith("video/");
  if (!isVideo && (!importedFrom || stored.length > 1 || sizeBytes <= UNCUT_BYTES)) return uncut;

  const folder = await mkdtemp(join(tmpdir(), "corvanta-meeting-"));
  const remove = () => rm(folder, { recursive: true, force: true });
  const pieces = await cut(first.path, folder, findFfmpeg, signal).catch(() => []);
  if (pieces.length > 0) return { pieces, [Symbol.asyncDispose]: remove };
  await remove();
  // The user has agreed to send the sound, not the picture.
  if (isVideo) throw new Error("无法从视频中提取声音：它可能没有音轨或已损坏，也可能是本机没有 ffmpeg。");
  // Without ffmpeg, or for a file that it can't read, the service gets the whole file and gives its own verdict.
  return uncut;
}

async function cut(path: string, folder: string, findFfmpeg: FindFfmpeg, signal: AbortSignal): Promise<AudioPiece[]> {
  const { exitCode } = await runProgram(
    await findFfmpeg(),
    [
      // A playlist under an audio file's name must not make ffmpeg read other files.
      ...["-nostdin", "-v", "fatal", "-format_whitelist", "matroska,mp3,wav,mov,ogg,flac", "-i", `file:${path}`],
      ...["-vn", "-ac", "1", "-ar", "16000", "-f", "segment", "-segment_time", String(PIECE_SECONDS), "%05d.wav"],
    ],
    { cwd: folder, timeoutMs: 10 * 60_000, signal },
  );
  if (exitCode !== 0) return [];
  const names = (await readdir(folder)).sort();
  return names.map((name, index) => ({ path: join(folder, name), startOffsetMs: index * PIECE_SECONDS * 1000 }));
}
