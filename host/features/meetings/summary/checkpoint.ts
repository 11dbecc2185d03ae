/*
 * Keeps the answers of a summary run in one JSON file, so that a later run with the same facts can
 * continue from them. The file is named after a digest of those facts and two version numbers, so
 * a change in any of them leads to another file and a fresh start.
 */
import { readFile, rm } from "node:fs/promises";
import { join } from "node:path";
import { z } from "zod";
import { writeFileAtomic } from "../../../core/storage/atomic-file.ts";
import { contentDigest } from "../../knowledge/vault/vault-files.ts";
import { MEETING_SUMMARY_PROMPT_VERSION } from "./prompts.ts";

const MEETING_SUMMARY_CHECKPOINT_VERSION = 1;

/**
 * A damaged `parts` or `summary` is dropped alone; a bad identity or count rejects the whole file.
 */
const MeetingSummaryCheckpoint = z.object({
  identity: z.string(),
  chunkCount: z.number(),
  parts: z.array(z.string()).optional().catch(undefined),
  summary: z.string().optional().catch(undefined),
});
type Reached = Pick<z.infer<typeof MeetingSummaryCheckpoint>, "parts" | "summary">;

interface Identity {
  meetingName: string;
  startedAt: string;
  transcriptSha256: string;
  chunkChars: number;
  checkpointKey: string;
}

export type Checkpoint = ReturnType<typeof openCheckpoint>;

/** The answers that a summary has got so far, so that a second run doesn't pay for them again. */
export function openCheckpoint(folder: string, facts: Identity, chunkCount: number) {
  const versions = { version: MEETING_SUMMARY_CHECKPOINT_VERSION, promptVersion: MEETING_SUMMARY_PROMPT_VERSION };
  const identity = JSON.stringify({ ...versions, ...facts });
  const path = join(folder, `meeting-summary-${contentDigest(identity)}.checkpoint.json`);
  return {
    async read(): Promise<Reached> {
      const stored = await readFile(path, "utf8")
        .then((text) => MeetingSummaryCheckpoint.parse(JSON.parse(text)))
        // Missing or damaged: the run starts afresh.
        .catch(() => null);
      // chunkCount isn't part of the identity, so it is compared on its own: parts stored for 3
      // chunks are ignored when there are 4.
      return stored?.identity === identity && stored.chunkCount === chunkCount ? stored : {};
    },
    write: (reached: Reached) => writeFileAtomic(path, `${JSON.stringify({ identity, chunkCount, ...reached })}\n`),
    remove: () => rm(path, { force: true }),
  };
}
