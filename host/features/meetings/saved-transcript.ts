import { existsSync } from "node:fs";
import { open, readFile, rename, rm } from "node:fs/promises";
import { basename, join } from "node:path";
import { uniqueMoment } from "../../core/clock.ts";
import { keepAs, reportDamaged } from "../../core/storage/damaged-files.ts";
import { isRefusedWrite, warnUnwritten } from "../../core/storage/storage-failure.ts";
import { untilFree } from "../../core/storage/until-free.ts";
import { transcriptPath, writeTranscript } from "./meeting-folder.ts";
import { notePartlyTranscribed } from "./transcription/kept-speech.ts";

/** What a power failure leaves of text that had not reached the disk. Single zeros may be another program's encoding. */
const lostText = /\0{8,}/g;

export const olderTranscriptPath = (meetingDir: string): string => join(meetingDir, "transcript.md");

export const resolveTranscriptPath = (meetingDir: string): string | undefined =>
  [transcriptPath(meetingDir, ".md"), olderTranscriptPath(meetingDir)].find((path) => existsSync(path));

/** Reads no more than the first bytes of a sound one. */
export async function hasTranscript(meetingDir: string): Promise<boolean> {
  const path = resolveTranscriptPath(meetingDir);
  if (!path) return false;
  // Whoever opens one that can't be read is told why.
  const isSound = await beginsWithText(path).catch(() => true);
  return isSound || (await readTranscript(meetingDir).catch(() => null)) !== null;
}

/** Null when there is none. Of a damaged one it returns what is whole, keeps the file aside and lets the user know. */
export async function readTranscript(meetingDir: string): Promise<string | null> {
  const path = resolveTranscriptPath(meetingDir);
  if (!path) return null;
  const text = await readFile(path, "utf8");
  const rest = text.replace(lostText, "");
  const whole = rest.trim();
  if (whole && rest === text) return text;
  try {
    await setDamagedAside(meetingDir, path, whole);
  } catch (error) {
    if (!isRefusedWrite(error)) throw error;
    warnUnwritten(`The damaged transcript ${path} could not be set aside.`, error);
  }
  return whole || null;
}

async function setDamagedAside(meetingDir: string, path: string, whole: string): Promise<void> {
  // Beside the name of a long meeting there would be no room for the ending.
  const keptAt = `${olderTranscriptPath(meetingDir)}.corrupt-${uniqueMoment()}`;
  if (whole) {
    keepAs(path, keptAt);
    await writeTranscript(meetingDir, ".md", `${whole}\n`).catch(async (error) => {
      await rm(keptAt, { force: true });
      throw error;
    });
    await notePartlyTranscribed(meetingDir);
  } else await untilFree(() => rename(path, keptAt));
  const name = basename(meetingDir);
  const holds = { "zh-CN": `会议“${name}”的转写文本`, "en-US": `The transcript of the meeting “${name}”` };
  reportDamaged({ holds, keptAt, restored: whole ? "part" : "nothing" });
}

async function beginsWithText(path: string): Promise<boolean> {
  const file = await open(path);
  try {
    const { buffer, bytesRead } = await file.read({ buffer: Buffer.alloc(8) });
    return buffer.subarray(0, bytesRead).some((byte) => byte !== 0);
  } finally {
    await file.close();
  }
}
