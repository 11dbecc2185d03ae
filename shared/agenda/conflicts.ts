import type { AgendaStatus } from "./item.ts";
import type { AgendaPatch } from "./mutations.ts";

/** The part of a task that is compared with Feishu's. The order of the members is part of a version's hash. */
export interface AgendaTaskVersion {
  revision: string | null;
  title: string;
  body: string;
  agendaStatus: AgendaStatus;
  scheduledStart: string | null;
  scheduledEnd: string | null;
  dueAt: string | null;
  updatedAt: string;
  deleted: boolean;
}

export const COMPARED_FIELDS = [
  "title",
  "body",
  "agendaStatus",
  "scheduledStart",
  "scheduledEnd",
  "dueAt",
  "deleted",
] as const;
export type AgendaComparedField = (typeof COMPARED_FIELDS)[number];

export interface AgendaSyncConflict {
  conflictId: string;
  itemId: string;
  source: "feishu_task";
  base: AgendaTaskVersion;
  local: AgendaTaskVersion;
  remote: AgendaTaskVersion;
  /** Changed on either side. */
  changedFields: AgendaComparedField[];
  detectedAt: string;
}

export const RESOLUTION_KINDS = ["keep_local", "accept_remote", "merge", "recreate_remote"] as const;

export interface AgendaConflictResolution {
  /** "merge" is only for a changed task, "recreate_remote" only for a deleted one. */
  kind: (typeof RESOLUTION_KINDS)[number];
  expectedLocalRevision: string;
  /** For "merge". */
  patch?: AgendaPatch;
}
