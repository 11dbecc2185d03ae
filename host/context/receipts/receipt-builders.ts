// The lasting records of settled work, which later turns of the same workspace recall.
import type { ExecutionRecord } from "../../../shared/agent/execution-record.ts";
import type { SkillTaskInvocation } from "../../../shared/agent/skill-task-invocation.ts";
import type { StructuredMemoryReceipt } from "../../../shared/context/memory-receipt.ts";
import {
  artifactReferences,
  artifactReferencesForRecords,
  hostFact,
  receiptFacts,
  receiptIdOf,
  sanitizeIdentifier,
} from "./receipt-parts.ts";
import { resultStatusOf } from "./result-summary.ts";
import { sanitizeText } from "./sanitize-text.ts";

interface Owner {
  sessionId: string;
  workspacePath: string;
}

/**
 * What a builder has to supply. The owner, the receipt id and the unconfirmed state are filled in
 * by createReceipt.
 */
type ReceiptBody = Omit<StructuredMemoryReceipt, keyof Owner | "receiptId" | "semanticCandidate" | "confirmedAt">;

/** A stored receipt with more references, or a longer path, is refused at the next start. */
const mostReferences = 100;
const longestPath = 4096;

/**
 * Without a given kind, a completed run becomes an "artifact" receipt and one with any other
 * status a "recovery" receipt. The execution id is the identity, so settling the same run again in
 * a session gives the same receipt id, and the workspace memory keeps the first.
 */
export function buildStructuredReceiptFromSettlement(
  input: Owner & { record: ExecutionRecord; kind?: StructuredMemoryReceipt["kind"]; title?: string },
): StructuredMemoryReceipt {
  const { record, title = record.label } = input;
  const kind = input.kind ?? (record.status === "completed" ? "artifact" : "recovery");
  // The kind and title have to follow the spread, or the record's label would replace a title that
  // the caller gave.
  return createReceipt(input, record.executionId, { ...describeRun(record), kind, title });
}

/**
 * The operation id replaces the execution id both as identity and as field. A verification
 * therefore doesn't collide with the run's own receipt as long as the two ids differ, and
 * evidenceRefs still leads back to the run.
 */
export function buildStructuredReceiptFromVerificationSettlement(
  input: Owner & { record: ExecutionRecord; operationId: string },
): StructuredMemoryReceipt {
  const { record, operationId } = input;
  return createReceipt(input, operationId, { ...describeRun(record), operationId, kind: "verification" });
}

/**
 * "succeeded" here means that the skill was activated, not that its work is done; the outcome is
 * recorded by the skill's settlement. The message id is part of the identity, so activating the
 * skill again from another message leaves a second receipt.
 */
export function buildStructuredReceiptFromSkillExecution(
  input: Owner & {
    skillId: string;
    messageId: string;
    title: string;
    summary: string;
    detail: string;
    createdAt: string;
  },
): StructuredMemoryReceipt {
  const { messageId, title, summary, detail, createdAt } = input;
  const skillId = sanitizeIdentifier(input.skillId);
  const operationId = `skill:${skillId}:${messageId}`;
  return createReceipt(input, operationId, {
    operationId,
    kind: "skill",
    status: "succeeded",
    title,
    summary,
    facts: [
      hostFact("skill_id", skillId),
      hostFact("skill_status", "activated"),
      hostFact("skill_detail", sanitizeText(detail)),
    ],
    artifactRefs: [],
    evidenceRefs: [messageId],
    createdAt,
  });
}

/**
 * The status comes from the invocation and isn't derived from the runs. The identity also holds
 * the skill and the turn, while the operationId field keeps the bare operation id.
 */
export function buildStructuredReceiptFromSkillSettlement(
  input: Owner & {
    invocation: Omit<SkillTaskInvocation, "status"> & { status: StructuredMemoryReceipt["status"] };
    records: readonly ExecutionRecord[];
    relatedTurnMessageIds?: readonly string[];
    createdAt: string;
  },
): StructuredMemoryReceipt {
  const { skillId, title, operationId, turnMessageId, goal, status } = input.invocation;
  // The skill's own turn comes first and duplicates vanish: "turn-1" with the related "turn-2" and
  // "turn-1" gives two turns.
  const turns = new Set([turnMessageId, ...(input.relatedTurnMessageIds ?? [])]);
  const records = input.records.filter((record) => turns.has(record.turnMessageId ?? ""));
  // Two runs that touched the same path count once. The summary and artifact_count use this full
  // list, so they stay right when createReceipt shortens the stored one.
  const artifactRefs = artifactReferencesForRecords(records);
  return createReceipt(input, `skill:${skillId}:${operationId}:${turnMessageId}`, {
    operationId,
    kind: "skill",
    status,
    title,
    summary: `Skill ${status} with ${artifactRefs.length} ${artifactRefs.length === 1 ? "artifact" : "artifacts"}.`,
    facts: [
      hostFact("skill_id", sanitizeIdentifier(skillId)),
      hostFact("skill_status", status),
      hostFact("turn_message_id", sanitizeIdentifier(turnMessageId)),
      hostFact("goal", sanitizeText(goal)),
      hostFact("artifact_count", artifactRefs.length),
    ],
    artifactRefs,
    evidenceRefs: [...turns, ...records.map(({ executionId }) => executionId)],
    createdAt: input.createdAt,
  });
}

/**
 * The status is "succeeded" for every decision, since it is the resolving that succeeded. What was
 * decided stands in the summary and in the approval_decision fact.
 */
export function buildStructuredReceiptFromApprovalResolution(
  input: Owner & { approval: { id: string; title: string; kind: string }; decision: string; resolvedAt: string },
): StructuredMemoryReceipt {
  const { approval, decision, resolvedAt } = input;
  const operationId = `approval:${approval.id}`;
  return createReceipt(input, operationId, {
    operationId,
    kind: "approval",
    status: "succeeded",
    title: approval.title,
    summary: `${approval.title} ${decision}.`,
    facts: [
      hostFact("approval_id", sanitizeIdentifier(approval.id)),
      hostFact("approval_decision", decision, "verified"),
      hostFact("approval_kind", approval.kind),
    ],
    artifactRefs: [],
    evidenceRefs: [],
    createdAt: resolvedAt,
  });
}

function describeRun(record: ExecutionRecord): Omit<ReceiptBody, "kind"> {
  // The facts are built from the uncut references, so artifact_count tells the full number even
  // where fewer are stored.
  const artifactRefs = artifactReferences(record);
  return {
    operationId: record.executionId,
    status: resultStatusOf(record),
    title: record.label,
    summary: record.summary,
    facts: receiptFacts(record, artifactRefs),
    artifactRefs,
    evidenceRefs: [record.executionId],
    createdAt: record.finishedAt,
  };
}

/**
 * Every builder ends here, so the bounds hold for all receipts. Overlong paths are dropped before
 * the cut and take up none of the 100 places: 151 references with one of 5000 characters leave
 * 150, of which 100 are stored. Facts pass through unchanged, so free text in them has to be
 * sanitized by the builder.
 */
function createReceipt(
  { sessionId, workspacePath }: Owner,
  identity: string,
  body: ReceiptBody,
): StructuredMemoryReceipt {
  return {
    receiptId: receiptIdOf(sessionId, identity),
    workspacePath,
    sessionId,
    operationId: body.operationId,
    kind: body.kind,
    status: body.status,
    title: sanitizeText(body.title, 160),
    summary: sanitizeText(body.summary),
    facts: body.facts,
    artifactRefs: body.artifactRefs.filter(({ path }) => path.length <= longestPath).slice(0, mostReferences),
    evidenceRefs: body.evidenceRefs.slice(0, mostReferences),
    semanticCandidate: false,
    confirmedAt: null,
    createdAt: body.createdAt,
  };
}
