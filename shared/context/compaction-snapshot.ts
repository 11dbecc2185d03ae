import { z } from "zod";
import { count } from "../schemas.ts";

export const CompactionReason = z.enum(["threshold", "overflow", "model_switch", "manual"]);
export type CompactionReason = z.infer<typeof CompactionReason>;

/** The state of one compaction of a session's context, as the page and the log see it. */
export const CompactionSnapshot = z.object({
  requestId: z.string().min(1),
  state: z.enum([
    "requested",
    "measuring",
    "pruning",
    "summarizing",
    "validating",
    "rebuilding_surface",
    "completed",
    "failed",
  ]),
  reason: CompactionReason,
  attempts: count,
  /** The session's queued work is held back. */
  queuePaused: z.boolean(),
  previousSurfaceRevision: count,
  currentSurfaceRevision: count,
  rawEventsDeleted: z.boolean(),
  error: z.string().nullable(),
});
export type CompactionSnapshot = z.infer<typeof CompactionSnapshot>;

export const isCompactionSnapshot = (value: unknown): value is CompactionSnapshot =>
  CompactionSnapshot.safeParse(value).success;
