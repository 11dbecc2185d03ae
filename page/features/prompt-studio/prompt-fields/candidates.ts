import type { FieldDefinition } from "./field-definitions.ts";
import type { FieldToken } from "./find-fields.ts";

/** A place that may be a field. Of two that overlap, the one of higher priority is. */
export interface Candidate extends Omit<FieldToken, "id" | "groupId"> {
  priority: number;
}

export function candidateOf(
  { semanticKey, label, kind }: FieldDefinition,
  { start, end }: { start: number; end: number },
  priority: number,
  given: Partial<Pick<Candidate, "kind" | "confidence">> = {},
): Candidate {
  return { semanticKey, label, start, end, kind: kind ?? "replacement", confidence: "high", ...given, priority };
}
