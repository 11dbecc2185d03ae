// The rules by which a restart takes up the records that the workbench state keeps beside the sessions.
import { z } from "zod";
import type { ExecutionRecord } from "../../../shared/agent/execution-record.ts";
import { StructuredMemoryReceipt } from "../../../shared/context/memory-receipt.ts";
import { isRecord } from "../../../shared/rules.ts";
import { nonEmptyText, text } from "../../../shared/schemas.ts";
import {
  promptPauseReasons,
  type RuntimeSnapshot,
  SessionExecutionSnapshot,
} from "../../../shared/session/queue/execution.ts";
import { InferenceAcceptance } from "../../../shared/session/session-requests.ts";
import { isApprovalRequest } from "./approval-request.ts";

const anyRecord = z.custom<Record<string, unknown>>(isRecord, "must be a record");

const StoredRuntime = SessionExecutionSnapshot.extend({
  workspacePath: z.string(),
  runtimeSummary: anyRecord,
  runtimeSteps: z.array(z.unknown()),
  pendingApproval: anyRecord.nullable(),
  toolGroupId: z.string().nullable(),
  workspaceContext: anyRecord.nullable(),
  executionOutline: anyRecord.nullable(),
  taskChain: anyRecord.nullable(),
  pauseReason: z.enum(promptPauseReasons).nullish(),
  pauseOperationId: z.string().nullish(),
  pauseSubmissionId: z.string().nullish(),
  pauseCanRestartPrompt: z.boolean().optional(),
});

export function isRuntimeSnapshot(value: unknown, sessionId: string): value is RuntimeSnapshot {
  const { success, data } = StoredRuntime.safeParse(value);
  if (!success || data.sessionId !== sessionId) return false;
  return data.pendingApproval === null || isApprovalRequest(data.pendingApproval, sessionId);
}

/** A clean copy of the stored answer to a prompt, or null. */
export function sanitizeInferenceAcceptance(value: unknown, sessionId: string): InferenceAcceptance | null {
  const { success, data: acceptance } = InferenceAcceptance.safeParse(value);
  if (!success) return null;
  const { submission, queue, execution } = acceptance;
  const owners = [queue.sessionId, execution.sessionId, submission?.sessionId ?? sessionId];
  if (owners.some((owner) => owner !== sessionId)) return null;
  // The execution may hold more than the rule knows, and keeps it.
  return { ...acceptance, execution: (value as InferenceAcceptance).execution };
}

/** A side effect that must happen once for the same approved work, also across a restart. */
export const DurableSideEffectLedgerEntry = z.object({
  actionId: nonEmptyText,
  fingerprint: nonEmptyText,
  /** "claimed" until the outcome is known. */
  status: z.enum(["claimed", "completed", "recovery_required"]),
  record: z.custom<ExecutionRecord | null>(
    (record) =>
      record === null ||
      (isRecord(record) &&
        [record.executionId, record.commandId, record.label, record.command].every(
          (part) => typeof part === "string",
        ) &&
        Array.isArray(record.artifacts)),
  ),
});
export type DurableSideEffectLedgerEntry = z.infer<typeof DurableSideEffectLedgerEntry>;

export const isDurableSideEffectLedgerEntry = (value: unknown): value is DurableSideEffectLedgerEntry =>
  DurableSideEffectLedgerEntry.safeParse(value).success;

const { facts, artifactRefs } = StructuredMemoryReceipt.shape;
const PersistedMemoryReceipt = StructuredMemoryReceipt.extend({
  receiptId: nonEmptyText.max(256),
  workspacePath: nonEmptyText.max(4096),
  sessionId: nonEmptyText.max(256),
  operationId: nonEmptyText.max(256),
  title: text(512),
  summary: text(2048),
  facts: z.array(facts.element.extend({ key: text(256), value: text(1024) })).max(100),
  artifactRefs: z
    .array(artifactRefs.element.extend({ path: nonEmptyText.max(4096), contentHash: z.string().nullish() }))
    .max(100),
  evidenceRefs: z.array(text(512)).max(100),
});

/** Stricter than the rule of the logs: the state's list holds the receipts of all sessions and must not grow unbounded. */
export const isPersistedMemoryReceipt = (value: unknown): value is StructuredMemoryReceipt =>
  PersistedMemoryReceipt.safeParse(value).success;
