// What a meeting's folder and the files in it are called.
import { existsSync, mkdirSync } from "node:fs";
import { readFile, rename, rm, writeFile } from "node:fs/promises";
import { basename, dirname, extname, join, resolve } from "node:path";
import { AUDIO_MIME_TYPES } from "../../../shared/meetings/audio-formats.ts";
import { twoDigits } from "../../../shared/meetings/elapsed.ts";
import { MeetingRecordingManifest, type MeetingWork, meetingWorks } from "../../../shared/meetings/records.ts";
import { writeFileAtomicSync } from "../../core/storage/atomic-file.ts";
import { untilFree } from "../../core/storage/until-free.ts";
import { firstFreeName } from "../knowledge/vault/article-id.ts";
import { Refusal } from "./results.ts";

const FILE_NAME_PATTERN = /^[A-Za-z0-9._-]+$/;

export const manifestPath = (meetingDir: string): string => join(meetingDir, "recording.json");

export const transcriptPath = (meetingDir: string, extension: ".md" | ".vtt"): string =>
  join(meetingDir, basename(meetingDir) + extension);

export const segmentFileName = (index: number, extension = ".webm"): string =>
  `segment-${String(index).padStart(3, "0")}${extension}`;

/** In local time, as the user remembers it. */
export function buildMeetingDirName(time: Date): string {
  const date = [time.getMonth() + 1, time.getDate()].map(twoDigits).join("");
  const clock = [time.getHours(), time.getMinutes(), time.getSeconds()].map(twoDigits).join("");
  return `meeting-${time.getFullYear()}${date}-${clock}`;
}

export function startOfMeetingDirName(name: string): Date | null {
  const [, ...fields] = /^meeting-(\d{4})(\d\d)(\d\d)-(\d\d)(\d\d)(\d\d)(?:-\d+)?$/.exec(name) ?? [];
  const start = new Date(`${fields.slice(0, 3).join("-")}T${fields.slice(3).join(":")}`);
  return Number.isNaN(start.getTime()) ? null : start;
}

/** Creates the folder, and never returns that of another meeting: a name that is taken gets "-2", "-3" and so on. */
export function resolveMeetingDir(root: string, name: string): string {
  const meetingDir = join(
    root,
    firstFreeName(name, (candidate) => existsSync(join(root, candidate))),
  );
  mkdirSync(meetingDir, { recursive: true });
  return meetingDir;
}

export function requireMeetingDir(root: string, meetingDir: string): string {
  const path = resolve(meetingDir);
  if (dirname(path) !== resolve(root)) throw new Refusal("非法的会议目录路径");
  return path;
}

export function requireAudioType(fileName: string): string {
  const mimeType = AUDIO_MIME_TYPES.get(extname(fileName).toLowerCase());
  if (!mimeType) throw new Refusal("不支持的音频格式（支持 webm / mp3 / wav / m4a / ogg / flac / mp4）");
  return mimeType;
}

/** Also for the names in a manifest: anybody can edit one, and a segment's bytes leave the machine. */
export function requireSegmentPath(meetingDir: string, file: string): string {
  if (!FILE_NAME_PATTERN.test(file) || file.includes("..")) throw new Refusal("非法的文件名");
  requireAudioType(file);
  return join(meetingDir, file);
}

export async function readRecordingSidecar(meetingDir: string): Promise<MeetingRecordingManifest> {
  if (!existsSync(manifestPath(meetingDir))) throw new Refusal("会议元数据不存在");
  const text = await readFile(manifestPath(meetingDir), "utf8");
  try {
    return MeetingRecordingManifest.parse(JSON.parse(text));
  } catch {
    throw new Refusal("会议元数据已损坏");
  }
}

/** Synchronous, since a recording is also finalized while the process ends. */
export function writeManifest(meetingDir: string, manifest: MeetingRecordingManifest): void {
  writeFileAtomicSync(manifestPath(meetingDir), JSON.stringify(manifest, null, 2));
}

/**
 * Returns the file's path. Not `writeFileAtomic`: a long meeting name leaves no room for its suffix, and it would bring
 * back the folder of a deleted meeting.
 */
export async function writeTranscript(meetingDir: string, extension: ".md" | ".vtt", text: string): Promise<string> {
  const [temporary, path] = [join(meetingDir, `transcript${extension}.tmp`), transcriptPath(meetingDir, extension)];
  await writeFile(temporary, text, { flush: true });
  await untilFree(() => rename(temporary, path));
  return path;
}

/** Lies in the folder while something is made of the meeting, so that the next start can tell that a kill has ended it. */
const workMark = (meetingDir: string, work: MeetingWork) => join(meetingDir, `.${work}`);

export async function noteWork(meetingDir: string, work: MeetingWork, isRunning: boolean): Promise<void> {
  if (isRunning) await writeFile(workMark(meetingDir, work), "");
  else await rm(workMark(meetingDir, work), { force: true });
}

export const notedWork = (meetingDir: string): MeetingWork | undefined =>
  meetingWorks.find((work) => existsSync(workMark(meetingDir, work)));
