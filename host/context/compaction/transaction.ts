import type { CompactionReason } from "../../../shared/context/compaction-snapshot.ts";
import type { ContextItem } from "../../../shared/context/context-item.ts";
import { isRecord } from "../../../shared/rules.ts";
import type { CompactionSummary, ContextSurface, LocalCompactionSnapshot } from "./compaction-state.ts";

/** The work of one attempt to compact a history. Its operations are handed copies. */
export interface CompactionTransaction {
  reason: CompactionReason;
  targetModelId: string;
  /** The normalised history to sum up. */
  rawEvents: ContextItem[];
  onStarted?(): void;
  summarize(items: ContextItem[], surface: ContextSurface): Promise<CompactionSummary>;
  /** The commit. When it throws, it has undone what it wrote. */
  persist?(completed: LocalCompactionSnapshot): Promise<void>;
  /** Follows the commit. */
  append?(completed: LocalCompactionSnapshot): Promise<void>;
}

/** How an attempt ended. The surface is the coordinator's own: it is only read. */
export interface CompactionResult extends LocalCompactionSnapshot {
  status: "completed" | "failed";
}

export function validateSummary(summary: unknown): asserts summary is CompactionSummary {
  if (!isRecord(summary)) throw new Error("invalid summary shape");
  const { tokenCount } = summary;
  if (typeof tokenCount === "number" && !(tokenCount >= 0 && tokenCount < Infinity)) {
    throw new Error("invalid summary token count");
  }
}
