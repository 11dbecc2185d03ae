// How a sub-agent ended, with what it made and what proves it.
import { z } from "zod";
import { ArtifactKind } from "../../../shared/agent/execution-record.ts";
import { canonicalJson } from "../../../shared/canonical-json.ts";
import { isRecord } from "../../../shared/rules.ts";
import { nonEmptyText, timestamp } from "../../../shared/schemas.ts";
import type { SubagentStatus } from "./graph-records.ts";

export const StructuredArtifactReference = z.strictObject({
  path: nonEmptyText.max(4096),
  kind: ArtifactKind,
  /** A follow-up turn needs the file. */
  requiredForFollowUp: z.boolean(),
  contentHash: z.string().nullish(),
});
export type StructuredArtifactReference = z.infer<typeof StructuredArtifactReference>;

const terminalFields = {
  status: z.enum(["succeeded", "partial", "failed", "cancelled"]),
  summary: z.string(),
  typedPayload: z.custom<Record<string, unknown>>(isRecord).nullable(),
  artifacts: z.array(StructuredArtifactReference).max(100),
  evidenceRefs: z.array(nonEmptyText.max(512)).max(100),
};

/** What the caller says of the end; members beyond these are left out of the receipt. */
export const TerminalFields = z.object(terminalFields);
export type TerminalFields = z.infer<typeof TerminalFields>;

export const TerminalReceipt = z.strictObject({
  terminalReceiptId: nonEmptyText,
  executionId: nonEmptyText,
  parentExecutionId: nonEmptyText,
  ...terminalFields,
  completedAt: timestamp,
});
export type TerminalReceipt = z.infer<typeof TerminalReceipt>;

export const isStructuredArtifactReference = (value: unknown): value is StructuredArtifactReference =>
  StructuredArtifactReference.safeParse(value).success;

export const isValidTerminalFields = (value: unknown): value is TerminalFields =>
  TerminalFields.safeParse(value).success;

export const isValidTerminalReceipt = (value: unknown): value is TerminalReceipt =>
  TerminalReceipt.safeParse(value).success;

/** The same for two ends that say the same, whatever the order of their members. */
export function receiptFingerprint(fields: TerminalFields): string {
  return canonicalJson(TerminalFields.parse(fields));
}

export function statusAfter({ status }: TerminalFields): SubagentStatus {
  return status === "succeeded" || status === "partial" ? "completed" : status;
}
