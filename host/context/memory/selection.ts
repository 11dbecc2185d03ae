// Which receipts a prompt calls to mind, and what they state.
import type { StructuredMemoryReceipt } from "../../../shared/context/memory-receipt.ts";
import { withoutPastedMiddle } from "../../core/cut-text.ts";
import { isHostMetadataKey } from "../receipts/receipt-parts.ts";

export interface MemoryConflict {
  key: string;
  values: string[];
  /** For each value, the receipt that stated it first. */
  receiptIds: string[];
}

export interface MemorySelection {
  receipts: StructuredMemoryReceipt[];
  /** "key: value", for the keys on which the receipts agree. */
  facts: string[];
  conflict: MemoryConflict | null;
}

export interface SelectionRequest {
  prompt: string;
  maxReceipts?: number;
  maxFacts?: number;
}

export const DEFAULT_MAX_RECEIPTS = 20;
const confidenceRanks = { observed: 1, verified: 2, confirmed: 3 };
let segmenter: Intl.Segmenter | undefined;

export function selectReceipts(
  held: readonly StructuredMemoryReceipt[],
  { prompt, maxReceipts = DEFAULT_MAX_RECEIPTS, maxFacts = 50 }: SelectionRequest,
): MemorySelection {
  const settled = held.filter(({ semanticCandidate }) => !semanticCandidate);
  const wanted = settled.length > 0 ? terms(prompt) : [];
  const receipts = settled
    .filter((receipt) => relevant(receipt, wanted))
    .sort(byConfidenceAndAge)
    .slice(0, maxReceipts);
  const statements = statementsOf(receipts);
  const agreed = statements.filter(({ values }) => values.length === 1);
  return {
    receipts,
    facts: agreed.slice(0, maxFacts).map(({ key, values }) => `${key}: ${values[0]}`),
    conflict: statements.find(({ values }) => values.length > 1) ?? null,
  };
}

/** Whatever the prompt is about: how to write to customers matters to a prompt that only says "answer this letter". */
export function confirmedFacts(held: readonly StructuredMemoryReceipt[]): string[] {
  const facts = new Map<string, string>();
  for (const { confirmedAt, summary, facts: stated } of held) {
    const [fact] = confirmedAt ? stated.filter(({ key }) => !isHostMetadataKey(key)) : [];
    if (fact) facts.set(fact.key, `${fact.key}: ${fact.value} (${summary})`);
  }
  return [...facts.values()];
}

/** The words of a prompt, also in scripts that are written without spaces. */
export function terms(prompt: string): string[] {
  const text = withoutPastedMiddle(prompt).toLowerCase();
  const words = text.split(/[^a-z0-9._/\\-]+/);
  segmenter ??= new Intl.Segmenter("zh", { granularity: "word" });
  // Segmenting takes time in the square of a text's length, so it gets one run of letters at a time.
  for (const [run] of text.matchAll(/[\p{L}\p{M}\p{N}]{1,500}/gu)) {
    if (!/\P{ASCII}/u.test(run)) continue;
    for (const { segment, isWordLike } of segmenter.segment(run)) {
      if (isWordLike && /\P{ASCII}/u.test(segment)) words.push(segment);
    }
  }
  return [...new Set(words.filter((word) => word.length > 1))];
}

function relevant(receipt: StructuredMemoryReceipt, wanted: readonly string[]): boolean {
  const { title, summary, kind, evidenceRefs, facts, artifactRefs } = receipt;
  const stated = facts.flatMap(({ key, value }) => [key, value]);
  const text = [title, summary, kind, ...evidenceRefs, ...stated, ...artifactRefs.map(({ path }) => path)]
    .join(" ")
    .toLowerCase();
  return wanted.some((term) => text.includes(term));
}

function byConfidenceAndAge(left: StructuredMemoryReceipt, right: StructuredMemoryReceipt): number {
  return (
    rankOf(right) - rankOf(left) ||
    compareText(right.createdAt, left.createdAt) ||
    compareText(left.receiptId, right.receiptId)
  );
}

/** What the user confirmed comes first, so that no number of commands crowds it out. */
function rankOf({ confirmedAt, facts }: StructuredMemoryReceipt): number {
  if (confirmedAt) return confidenceRanks.confirmed;
  return Math.max(0, ...facts.map(({ confidence }) => confidenceRanks[confidence]));
}

function compareText(left: string, right: string): number {
  return Number(left > right) - Number(left < right);
}

function statementsOf(receipts: readonly StructuredMemoryReceipt[]): MemoryConflict[] {
  const statements = new Map<string, MemoryConflict>();
  for (const { receiptId, facts } of receipts) {
    for (const fact of facts) {
      const key = isHostMetadataKey(fact.key) ? `${receiptId}.${fact.key}` : fact.key;
      const statement = statements.get(key) ?? { key, values: [], receiptIds: [] };
      statements.set(key, statement);
      if (statement.values.includes(fact.value)) continue;
      statement.values.push(fact.value);
      statement.receiptIds.push(receiptId);
    }
  }
  return [...statements.values()];
}
