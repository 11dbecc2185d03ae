// How far the compaction of a session's context got, as it is stored.
import { z } from "zod";
import { CompactionReason } from "../../../shared/context/compaction-snapshot.ts";
import { FrozenProviderRoute } from "../../../shared/providers/frozen-provider-route.ts";
import { count, nonEmptyText } from "../../../shared/schemas.ts";

/** What the model wrote in place of the history before it. */
export interface CompactionSummary {
  text: string;
  source: string;
  /** The items that were summed up. */
  itemCount: number;
  tokenCount?: number;
}

/** The revisioned description of a session's context; each completed compaction raises the revision by one. */
export const ContextSurface = z.object({
  revision: count,
  sessionId: z.string().optional(),
  modelId: z.string().nullish(),
  providerId: z.string().nullish(),
  /** Null when the model's window is not known. */
  contextWindow: z.number().nullish(),
  updatedAt: z.string(),
  summary: z.custom<CompactionSummary | null>().optional(),
  tokenCount: z.number().nullish(),
  compatibilityKey: z.custom<string | null>().optional(),
  compatibilitySource: z.custom<"known" | "unknown">().optional(),
  supportsTools: z.custom<boolean | null>().optional(),
  toolContractVersion: z.custom<string | null>().optional(),
});
export type ContextSurface = z.infer<typeof ContextSurface>;

/** The host's own view of a compaction; the page sees a `CompactionSnapshot`, without the surface. */
export const LocalCompactionSnapshot = z.object({
  surface: ContextSurface,
  requestId: nonEmptyText,
  state: z.enum([
    "requested",
    "waiting",
    "measuring",
    "pruning",
    "summarizing",
    "validating",
    "rebuilding_surface",
    "completed",
    "failed",
  ]),
  reason: CompactionReason.nullable(),
  attempts: count,
  queuePaused: z.boolean(),
  previousSurfaceRevision: count,
  currentSurfaceRevision: count,
  rawEventsDeleted: z.boolean(),
  error: z.string().nullable(),
});
export type LocalCompactionSnapshot = z.infer<typeof LocalCompactionSnapshot>;

export const DurableCompactionState = z.object({
  snapshot: LocalCompactionSnapshot,
  /** The number of the last request. */
  requestSequence: count,
  /** The model for which the history is prepared. */
  targetModelId: nonEmptyText.optional(),
  /** The route on which the summary is requested. */
  frozenRoute: FrozenProviderRoute.nullish(),
});
export type DurableCompactionState = z.infer<typeof DurableCompactionState>;

export const isLocalCompactionSnapshot = (value: unknown): value is LocalCompactionSnapshot =>
  LocalCompactionSnapshot.safeParse(value).success;

export function isDurableCompactionState(value: unknown, sessionId: string): value is DurableCompactionState {
  const { success, data } = DurableCompactionState.safeParse(value);
  return success && (data.snapshot.surface.sessionId ?? sessionId) === sessionId;
}
