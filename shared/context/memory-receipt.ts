import { z } from "zod";
import { ArtifactKind } from "../agent/execution-record.ts";
import { timestamp } from "../schemas.ts";

const filledText = z.string().min(1);

/** A durable fact of what a task did, recalled by later turns of its workspace. */
export const StructuredMemoryReceipt = z.object({
  receiptId: filledText,
  workspacePath: filledText,
  sessionId: z.string(),
  /** An execution id, or an identity that begins with "skill:" or "approval:". */
  operationId: filledText,
  kind: z.enum(["skill", "artifact", "approval", "verification", "decision_candidate", "recovery"]),
  status: z.enum(["succeeded", "partial", "failed", "cancelled"]),
  title: z.string(),
  summary: z.string(),
  facts: z.array(
    z.object({ key: z.string(), value: z.string(), confidence: z.enum(["observed", "verified", "confirmed"]) }),
  ),
  artifactRefs: z.array(
    z.object({
      path: filledText,
      kind: ArtifactKind,
      /** A follow-up turn needs the file. */
      requiredForFollowUp: z.boolean(),
      contentHash: z.custom<string | null>().optional(),
    }),
  ),
  /** The execution ids and turn message ids behind the fact. */
  evidenceRefs: z.array(z.string()),
  /** The model proposed it as memory, and the user has yet to confirm it. */
  semanticCandidate: z.boolean(),
  confirmedAt: timestamp.nullable(),
  createdAt: timestamp,
});
export type StructuredMemoryReceipt = z.infer<typeof StructuredMemoryReceipt>;

export interface MemoryCandidate extends StructuredMemoryReceipt {
  /** What the user confirmed before and loses by confirming this one. */
  replacedFacts: StructuredMemoryReceipt["facts"];
}

export const isStructuredMemoryReceipt = (value: unknown, sessionId: string): value is StructuredMemoryReceipt =>
  StructuredMemoryReceipt.safeParse(value).data?.sessionId === sessionId;
