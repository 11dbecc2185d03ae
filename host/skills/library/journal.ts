import { join } from "node:path";
import { z } from "zod";
import { SkillSlug } from "../../../shared/skills/skill-package.ts";
import { type SkillReceipt, SkillRegistrySnapshot, SkillRequestId } from "../../../shared/skills/skill-receipts.ts";
import { libraryPath } from "./library-files.ts";

export const TransactionIds = z
  .object({ slug: SkillSlug, skillId: z.string(), operationId: SkillRequestId, requestId: SkillRequestId })
  .refine(({ slug, skillId }) => [`personal-skill:${slug}`, `workspace-skill:${slug}`].includes(skillId));

/** How far a change of a package's folder has come. It exists from before the first step until after the last. */
export const SkillTransactionJournal = TransactionIds.safeExtend({
  schemaVersion: z.literal(1),
  root: z.string(),
  phase: z.enum(["prepared", "backed-up", "promoted", "committed"]),
  hadTarget: z.boolean(),
  beforeRegistry: SkillRegistrySnapshot,
  /** Of an install: the SHA-256 of each file by its path. Checked where it is used, like the receipt. */
  promotedFiles: z.custom<Record<string, string>>().optional(),
  receipt: z.custom<SkillReceipt>().optional(),
});
export type SkillTransactionJournal = z.infer<typeof SkillTransactionJournal>;

export function transactionPaths(root: string, { slug, operationId }: { slug: string; operationId: string }) {
  return {
    target: join(root, slug),
    staging: libraryPath(root, "staging", operationId),
    trash: libraryPath(root, "trash", operationId),
    journal: libraryPath(root, "transactions", `${operationId}.json`),
  };
}
