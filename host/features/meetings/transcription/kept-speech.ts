// Every piece of a recording is paid for, so what has been heard of it stays beside it until all of it is written.
import { createHash } from "node:crypto";
import { readFile, rm } from "node:fs/promises";
import { join } from "node:path";
import { z } from "zod";
import { writeFileAtomic } from "../../../core/storage/atomic-file.ts";
import type { Speech } from "./speech-to-text.ts";

const KeptSpeech = z.object({ text: z.string().min(1), vtt: z.string() });

export function openKeptSpeech(meetingDir: string, language = "auto") {
  const folder = join(meetingDir, ".transcribed");
  return {
    async obtain(index: number, audio: Uint8Array, transcribe: () => Promise<Speech>): Promise<Speech> {
      const digest = createHash("sha256").update(`${language}\n`).update(audio).digest("hex");
      const path = join(folder, `${index}-${digest}.json`);
      const kept = await readFile(path, "utf8")
        .then((text) => KeptSpeech.parse(JSON.parse(text)))
        // Missing, silent or damaged: the piece is sent.
        .catch(() => null);
      if (kept) return kept;
      const speech = await transcribe();
      await writeFileAtomic(path, JSON.stringify(speech)).catch((error) => {
        // The transcript can still be written.
        console.warn("[meetings] A transcribed piece could not be kept:", error);
      });
      return speech;
    },
    forget: () => rm(folder, { recursive: true, force: true }),
  };
}
