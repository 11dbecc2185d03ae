// The model's answer about a source stays beside it, so that a promotion that was refused or interrupted isn't paid for
// again.
import { readFile } from "node:fs/promises";
import { z } from "zod";
import { writeFileAtomic } from "../../../core/storage/atomic-file.ts";
import { taggingPath } from "../sources/normalized-file.ts";
import { contentDigest } from "../vault/vault-files.ts";
import type { Tagging } from "./tagging.ts";

const KeptTagging = z.object({ contentDigest: z.string(), tags: z.array(z.string()), summary: z.string() });

/** Null if there is none for this text. */
export async function readTagging(vaultDir: string, sourceId: string, text: string): Promise<Tagging | null> {
  const stored = await readFile(taggingPath(vaultDir, sourceId), "utf8")
    .then((json) => KeptTagging.parse(JSON.parse(json)))
    // Missing or damaged: the model is asked.
    .catch(() => null);
  return stored?.contentDigest === contentDigest(text) ? { tags: stored.tags, summary: stored.summary } : null;
}

export function keepTagging(vaultDir: string, sourceId: string, text: string, tagging: Tagging): Promise<void> {
  const kept: z.infer<typeof KeptTagging> = { contentDigest: contentDigest(text), ...tagging };
  return writeFileAtomic(taggingPath(vaultDir, sourceId), `${JSON.stringify(kept)}\n`);
}
