// The file from which a restart learns which chains were cut off.
import { readFileSync, statSync } from "node:fs";
import { z } from "zod";
import { text } from "../../../shared/schemas.ts";
import type { TaskChain } from "../../../shared/session/progress/task-chain.ts";
import { writeFileAtomicSync } from "../../core/storage/atomic-file.ts";

export const SNAPSHOT_SCHEMA_VERSION = 1;
export const SNAPSHOT_MAX_CHAINS = 200;
export const SNAPSHOT_MAX_TURNS = 200;
export const SNAPSHOT_MAX_BYTES = 1024 * 1024;

const StoredChain: z.ZodType<TaskChain> = z
  .object({
    chainId: text(1024),
    kind: text(128),
    rootTurnMessageId: text(1024),
    turnMessageIds: z.array(text(1024)).max(SNAPSHOT_MAX_TURNS),
    phase: text(256),
    progress: z.object({ percent: z.number().min(0).max(100) }),
    state: z.enum(["active", "awaiting_approval", "completed", "failed"]),
    version: z.int().min(1),
    updatedAt: text(128),
  })
  .refine(({ turnMessageIds, rootTurnMessageId }) => turnMessageIds.includes(rootTurnMessageId));

const ChainEntry = z.object({ sessionId: text(512), sequence: z.int().min(1), chain: StoredChain });
export type ChainEntry = z.infer<typeof ChainEntry>;

const TaskChainSnapshot = z.object({
  schemaVersion: z.literal(SNAPSHOT_SCHEMA_VERSION),
  chains: z
    .array(ChainEntry)
    .max(SNAPSHOT_MAX_CHAINS)
    .refine((entries) => new Set(entries.map(({ sessionId }) => sessionId)).size === entries.length),
});

export function readChainSnapshot(file: string): ChainEntry[] {
  try {
    if (statSync(file).size > SNAPSHOT_MAX_BYTES) return [];
    return TaskChainSnapshot.parse(JSON.parse(readFileSync(file, "utf8"))).chains;
  } catch {
    // A missing or damaged file only costs the notice that a chain was interrupted.
    return [];
  }
}

/** One entry that the reader refuses would void the file, so such entries are left out; the oldest go when it is full. */
export function writeChainSnapshot(file: string, entries: readonly ChainEntry[]): void {
  const chains = entries
    .slice(-SNAPSHOT_MAX_CHAINS)
    .flatMap((entry) => ChainEntry.safeParse({ ...entry, chain: withBoundedTurns(entry.chain) }).data ?? []);
  const serialize = () => `${JSON.stringify({ schemaVersion: SNAPSHOT_SCHEMA_VERSION, chains }, null, 2)}\n`;
  let content = serialize();
  while (Buffer.byteLength(content) > SNAPSHOT_MAX_BYTES && chains.shift()) content = serialize();
  try {
    writeFileAtomicSync(file, content);
  } catch {
    // The chains go on in memory, and the next change writes them again.
  }
}

function withBoundedTurns(chain: TaskChain): TaskChain {
  const later = chain.turnMessageIds.filter((id) => id !== chain.rootTurnMessageId);
  return { ...chain, turnMessageIds: [chain.rootTurnMessageId, ...later.slice(1 - SNAPSHOT_MAX_TURNS)] };
}
