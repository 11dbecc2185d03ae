// A fact that the model proposes to remember. It counts only once the user has confirmed it.

import type { StructuredMemoryReceipt } from "../../../shared/context/memory-receipt.ts";
import { hasExactKeys, isRecord, isText, isTimestamp } from "../../../shared/rules.ts";
import { hostFact, isHostMetadataKey, receiptIdOf } from "../receipts/receipt-parts.ts";

/**
 * The names double as the list of fields a proposal may have, so a new entry also widens the type
 * and the check of its keys. Lengths count UTF-16 units after trimming.
 */
const maxLengths = { key: 120, value: 1024, title: 160, summary: 1024 };
const ownerFields = ["sessionId", "workspacePath", "operationId", "turnMessageId", "toolUseId", "createdAt"] as const;

export type SemanticMemoryProposal = Record<keyof typeof maxLengths, string>;
export type MemoryOwner = Record<(typeof ownerFields)[number], string>;

/** The id comes from the owner alone, so that handling the same tool call again finds the same receipt. */
export function buildSemanticMemoryCandidate(proposal: unknown, owner: MemoryOwner): StructuredMemoryReceipt {
  const { key, value, title, summary } = validateSemanticMemoryProposal(proposal);
  const { sessionId, workspacePath, operationId, turnMessageId, toolUseId, createdAt } = validateOwner(owner);
  // As a candidate without `confirmedAt`, the receipt is held but left out of recall until it is
  // confirmed. The turn's message id goes in as a host fact beside the proposed one and also
  // serves as evidence.
  return {
    receiptId: receiptIdOf(sessionId, operationId, turnMessageId, toolUseId),
    workspacePath,
    sessionId,
    operationId,
    kind: "decision_candidate",
    status: "succeeded",
    title,
    summary,
    facts: [{ key, value, confidence: "observed" }, hostFact("turn_message_id", turnMessageId)],
    artifactRefs: [],
    evidenceRefs: [turnMessageId],
    semanticCandidate: true,
    confirmedAt: null,
    createdAt,
  };
}

export function validateSemanticMemoryProposal(input: unknown): SemanticMemoryProposal {
  if (!isRecord(input)) throw new TypeError("proposal must be an object");
  if (!hasExactKeys(input, Object.keys(maxLengths))) throw new TypeError("proposal contains unsupported fields");
  const field = (name: keyof SemanticMemoryProposal) => {
    // The limit applies to the trimmed text, so a title of 160 letters with spaces around it
    // passes.
    const text = requiredText(input[name], name);
    if (text.length > maxLengths[name]) throw new TypeError(`${name} exceeds its maximum length`);
    return text;
  };
  const proposal = { key: field("key"), value: field("value"), title: field("title"), summary: field("summary") };
  // Lower case serves only this comparison; the stored key keeps its spelling.
  if (isHostMetadataKey(proposal.key.toLowerCase())) throw new TypeError("proposal key is reserved for Host metadata");
  return proposal;
}

/**
 * A missing owner fails at the first field with "owner.sessionId must be a string". The result
 * holds just the listed fields, trimmed.
 */
export function validateOwner(owner: Partial<MemoryOwner> | undefined): MemoryOwner {
  const fields = ownerFields.map((name) => [name, requiredText(owner?.[name], `owner.${name}`)]);
  if (!isTimestamp(owner?.createdAt)) throw new TypeError("owner.createdAt must be a valid timestamp");
  return Object.fromEntries(fields);
}

function requiredText(value: unknown, name: string): string {
  if (!isText(value)) throw new TypeError(`${name} must be a string`);
  // Trimming comes first, so a newline at the end is dropped while one inside the text is refused.
  const text = value.trim();
  if (!text) throw new TypeError(`${name} must not be empty`);
  if (/\p{Cc}/u.test(text)) throw new TypeError(`${name} must not contain control characters`);
  return text;
}
