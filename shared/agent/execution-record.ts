import { z } from "zod";
import { timestamp } from "../schemas.ts";
import type { TaskResultSummary } from "./task-result-summary.ts";

export const ArtifactKind = z.enum(["created", "updated", "moved", "copied", "read", "deleted", "directory"]);
export type ArtifactKind = z.infer<typeof ArtifactKind>;

/** A file, folder or link that a run touched, with the lines added and removed when they are known. */
export const ExecutionArtifact = z.object({
  path: z.string().min(1),
  kind: ArtifactKind,
  label: z.custom<string>().optional(),
  added: z.number().nullable(),
  removed: z.number().nullable(),
  /** What a write changed, as the hunks of a unified diff. */
  diff: z.string().optional(),
  exists: z.custom<boolean | null>().optional(),
  sizeBytes: z.custom<number>().optional(),
});
export type ExecutionArtifact = z.infer<typeof ExecutionArtifact>;

/** One run of a command or of a host-native action. */
export const ExecutionRecord = z.object({
  executionId: z.string().min(1),
  /** The command suggestion that ran. */
  commandId: z.string().min(1),
  turnMessageId: z.string().optional(),
  label: z.string(),
  /** The command line as shown. */
  command: z.string(),
  status: z.enum(["running", "completed", "failed", "timeout"]),
  summary: z.string(),
  stdout: z.string(),
  stderr: z.string(),
  /** Null when the program did not start or gave none. */
  exitCode: z.number().nullable(),
  startedAt: timestamp,
  finishedAt: timestamp,
  artifacts: z.array(ExecutionArtifact),
  resultSummary: z.custom<TaskResultSummary | null>().optional(),
});
export type ExecutionRecord = z.infer<typeof ExecutionRecord>;

/** A session keeps its newest records, newest first. */
export const MAX_EXECUTION_RECORDS = 10;

export const isExecutionRecord = (value: unknown): value is ExecutionRecord => ExecutionRecord.safeParse(value).success;
