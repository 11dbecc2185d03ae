// Every piece of a recording is paid for, so what has been heard of it stays beside it until all of it is written.
import { createHash } from "node:crypto";
import { existsSync } from "node:fs";
import { mkdir, readdir, readFile, rm, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { z } from "zod";
import { SingleFlight } from "../../../core/single-flight.ts";
import { writeFileAtomic } from "../../../core/storage/atomic-file.ts";
import type { Speech } from "./speech-to-text.ts";

const KeptSpeech = z.object({ text: z.string().min(1), vtt: z.string() });

const folderOf = (meetingDir: string) => join(meetingDir, ".transcribed");

/** A transcript may be there all the same, with gaps or without its end. */
export const isPartlyTranscribed = (meetingDir: string): boolean => existsSync(folderOf(meetingDir));

/** Pieces alone may be of a later try, which left a whole transcript as it was. */
const gapsMark = (meetingDir: string) => join(folderOf(meetingDir), "gaps");

/** Whether the transcript that is there lacks some of the sound. */
export const hasTranscriptGaps = (meetingDir: string): boolean => existsSync(gapsMark(meetingDir));

export async function notePartlyTranscribed(meetingDir: string): Promise<void> {
  await mkdir(folderOf(meetingDir), { recursive: true });
  await writeFile(gapsMark(meetingDir), "");
}

/** How many pieces are there of a transcription that didn't get to its end. */
export async function countKeptSpeech(meetingDir: string): Promise<number> {
  const names = await readdir(folderOf(meetingDir)).catch(() => []);
  return names.filter((name) => name.endsWith(".json")).length;
}

/** What stays must not make a failure of a transcript that is written. */
export const forgetKeptSpeech = (meetingDir: string): Promise<void> =>
  rm(folderOf(meetingDir), { recursive: true, force: true, maxRetries: 3 }).catch((error) =>
    console.warn("[meetings] Transcribed pieces could not be removed:", error),
  );

/** Asked for again, as after a reload of the window, while the first answer is still on its way. */
const underWay = new SingleFlight<Speech, string>();

export function openKeptSpeech(meetingDir: string, language = "auto") {
  const folder = folderOf(meetingDir);
  return {
    /** `index` tells pieces apart that sound the same. */
    async obtain(index: number, audio: Uint8Array, transcribe: () => Promise<Speech>): Promise<Speech> {
      const digest = createHash("sha256").update(`${language}\n`).update(audio).digest("hex");
      const path = join(folder, `${index}-${digest}.json`);
      const kept = await readFile(path, "utf8")
        .then((text) => KeptSpeech.parse(JSON.parse(text)))
        // Missing, silent or damaged: the piece is sent.
        .catch(() => null);
      if (kept) return kept;
      const speech = await underWay.run(path, transcribe);
      // The meeting may have been deleted meanwhile.
      if (!speech.text || !existsSync(meetingDir)) return speech;
      await writeFileAtomic(path, JSON.stringify(speech)).catch((error) => {
        // The transcript can still be written.
        console.warn("[meetings] A transcribed piece could not be kept:", error);
      });
      return speech;
    },
    forget: () => forgetKeptSpeech(meetingDir),
  };
}
