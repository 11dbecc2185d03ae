import { collectBracketCandidates } from "./bracket-fields.ts";
import type { Candidate } from "./candidates.ts";
import { collectExplicitInputBlockCandidates } from "./input-blocks.ts";
import {
  collectBlankAssignmentCandidates,
  collectDoubleBraceCandidates,
  collectReferenceCandidates,
  collectSentinelCandidates,
} from "./marker-fields.ts";

export type FieldKind = "replacement" | "reference" | "setting" | "linked-reference";

/** A place of the prompt that is meant to be filled in. Its range counts UTF-16 units, as text fields do. */
export interface FieldToken {
  id: string;
  semanticKey: string;
  label: string;
  start: number;
  end: number;
  confidence: "high" | "medium";
  /** A linked reference only repeats a field that is defined elsewhere. */
  kind: FieldKind;
  groupId: string;
}

/** All places of one field. */
export interface FieldGroup extends Pick<FieldToken, "groupId" | "semanticKey" | "label" | "confidence" | "kind"> {
  occurrenceCount: number;
  /** In the order of the text. */
  tokens: FieldToken[];
}

const SCANNERS = [
  collectBracketCandidates,
  collectReferenceCandidates,
  collectDoubleBraceCandidates,
  collectSentinelCandidates,
  collectBlankAssignmentCandidates,
  collectExplicitInputBlockCandidates,
];

/** In the order of the text. */
export function parsePromptCustomizationTokens(text: string): FieldToken[] {
  if (text.trim() === "") return [];
  return resolveCandidates(SCANNERS.flatMap((collect) => collect(text)));
}

function resolveCandidates(candidates: readonly Candidate[]): FieldToken[] {
  const best = candidates.toSorted(
    (left, right) =>
      right.priority - left.priority || left.start - right.start || left.end - left.start - (right.end - right.start),
  );
  const accepted: Candidate[] = [];
  for (const one of best) {
    const isFree = accepted.every((other) => other.end <= one.start || one.end <= other.start);
    if (one.end > one.start && isFree) accepted.push(one);
  }
  return accepted
    .sort((left, right) => left.start - right.start)
    .map(({ priority: _, ...found }) => ({
      id: [found.semanticKey, found.kind, found.start, found.end].join(":"),
      ...found,
      groupId: found.semanticKey,
    }));
}

/** In the order of each group's first place. */
export function groupPromptCustomizationTokens(tokens: readonly FieldToken[]): FieldGroup[] {
  const groups = Map.groupBy(tokens, ({ groupId }) => groupId);
  return [...groups.values()].map((all) => {
    const [{ groupId, semanticKey, label, confidence, kind }] = all as [FieldToken];
    const defining = all.find((token) => token.kind !== "linked-reference");
    return {
      groupId,
      semanticKey,
      label,
      confidence: all.some((token) => token.confidence === "high") ? "high" : confidence,
      kind: kind === "linked-reference" ? (defining?.kind ?? kind) : kind,
      occurrenceCount: all.length,
      tokens: all,
    };
  });
}
