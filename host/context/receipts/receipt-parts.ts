import { hash } from "node:crypto";
import type { ArtifactKind, ExecutionRecord } from "../../../shared/agent/execution-record.ts";
import type { StructuredMemoryReceipt } from "../../../shared/context/memory-receipt.ts";
import { sanitizeText } from "./sanitize-text.ts";

export type ReceiptFact = StructuredMemoryReceipt["facts"][number];
export type ArtifactReference = StructuredMemoryReceipt["artifactRefs"][number];

/** These describe a receipt, not the workspace: two receipts that differ in them don't contradict each other. */
export const HOST_METADATA_KEYS = [
  "command_id",
  "execution_status",
  "artifact_count",
  "skill_id",
  "skill_status",
  "skill_detail",
  "goal",
  "approval_id",
  "approval_decision",
  "approval_kind",
  "turn_message_id",
] as const;
type HostMetadataKey = (typeof HOST_METADATA_KEYS)[number];

const followUpKinds: readonly ArtifactKind[] = ["created", "updated", "moved", "copied"];

export function isHostMetadataKey(key: string): key is HostMetadataKey {
  return (HOST_METADATA_KEYS as readonly string[]).includes(key);
}

/** The only way in which the host states a fact, so that no key of its own is ever missing from the list. */
export function hostFact(
  key: HostMetadataKey,
  value: string | number,
  confidence: ReceiptFact["confidence"] = "observed",
): ReceiptFact {
  return { key, value: String(value), confidence };
}

/** The same parts give the same id, so work that is settled twice leaves one receipt. */
export function receiptIdOf(...parts: string[]): string {
  return `receipt-${hash("sha256", parts.join("\0"))}`;
}

export const sanitizeIdentifier = (id: string): string => sanitizeText(id, 120);

export function artifactReferences(record: Pick<ExecutionRecord, "artifacts">): ArtifactReference[] {
  return artifactReferencesForRecords([record]);
}

export function artifactReferencesForRecords(
  records: readonly Pick<ExecutionRecord, "artifacts">[],
): ArtifactReference[] {
  const references = new Map<string, ArtifactReference>();
  for (const { path: rawPath, kind } of records.flatMap(({ artifacts }) => artifacts)) {
    const path = rawPath.trim();
    if (!path || references.has(path)) continue;
    references.set(path, { path, kind, requiredForFollowUp: followUpKinds.includes(kind), contentHash: null });
  }
  return [...references.values()];
}

export function receiptFacts(record: ExecutionRecord, references: readonly ArtifactReference[]): ReceiptFact[] {
  return [
    hostFact("command_id", sanitizeIdentifier(record.commandId)),
    hostFact("execution_status", record.status, record.status === "completed" ? "verified" : "observed"),
    hostFact("artifact_count", references.length),
  ];
}
