import type { AgendaErrorEnvelope } from "./errors.ts";
import type { AgendaMutationResult } from "./mutations.ts";
import type { AgendaCard } from "./snapshot.ts";

export const CLOSEOUT_ACTION_KINDS = [
  "roll_forward",
  "reschedule",
  "complete",
  "complete_with_memory",
  "archive",
] as const;
export type AgendaCloseoutActionKind = (typeof CLOSEOUT_ACTION_KINDS)[number];

/** The items of a day that are still open, and those overdue from earlier days. */
export interface AgendaCloseoutPreview {
  date: string;
  timezone: string;
  generatedAt: string;
  candidates: { item: AgendaCard; recommendedAction: "roll_forward" }[];
}

export interface AgendaCloseoutAction {
  itemId: string;
  expectedRevision: string;
  kind: AgendaCloseoutActionKind;
  /** Required for "reschedule", where null moves the item to the backlog. */
  scheduledStart?: string | null;
  scheduledEnd?: string | null;
}

export interface AgendaCloseoutRow {
  itemId: string;
  status: "applied" | "failed";
  mutation: AgendaMutationResult | null;
  error: AgendaErrorEnvelope | null;
}

export interface AgendaCloseoutResult {
  applied: number;
  failed: number;
  /** In the order of the actions. */
  results: AgendaCloseoutRow[];
}
