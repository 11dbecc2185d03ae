/*
 * Defines the journal of a migration and creates, reads and writes it. A run begins with a new
 * journal or one read back, fills that object in place and saves it whole as it goes on.
 */
import { readFileSync } from "node:fs";
import { z } from "zod";
import { writeFileAtomicSync } from "../../../core/storage/atomic-file.ts";

/** Joined to the target, so it must not lead out of it. */
const relativePath = z.string().refine((path) => !path.split(/[/\\]/).includes(".."));

const ManifestFile = z.object({ path: relativePath, size: z.number(), sha256: z.string() });
export type ManifestFile = z.infer<typeof ManifestFile>;

/**
 * An unknown status reads as "copying" and an unusable manifest flag as false, which has the
 * source listed again. Any other field that doesn't fit fails the whole journal.
 */
const VaultMigrationJournal = z.object({
  schema: z.literal(1),
  source: z.string(),
  target: z.string(),
  status: z.enum(["copying", "completed", "failed"]).catch("copying"),
  manifestComplete: z.boolean().catch(false),
  directories: z.array(relativePath),
  files: z.array(ManifestFile),
  copied: z.array(z.string()),
  failed: z.array(z.object({ path: z.string(), message: z.string() })),
});
export type VaultMigrationJournal = z.infer<typeof VaultMigrationJournal>;

export function createJournal(source: string, target: string): VaultMigrationJournal {
  return {
    schema: 1,
    source,
    target,
    status: "copying",
    manifestComplete: false,
    directories: [],
    files: [],
    copied: [],
    failed: [],
  };
}

export function readJournal(journalPath: string, source: string, target: string): VaultMigrationJournal {
  const { data } = VaultMigrationJournal.safeParse(JSON.parse(readFileSync(journalPath, "utf8")));
  // A journal of the wrong shape leaves `data` undefined, which differs from any source, so it
  // fails with the same error as a journal of other folders.
  if (data?.source !== source || data.target !== target)
    throw new Error("journal does not match the requested migration");
  return data;
}

export function writeJournal(journalPath: string, journal: VaultMigrationJournal): void {
  writeFileAtomicSync(journalPath, `${JSON.stringify(journal, null, 2)}\n`, { mode: 0o600 });
}
