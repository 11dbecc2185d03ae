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

/** Not written yet: it finds nothing. */
export function parsePromptCustomizationTokens(_text: string): FieldToken[] {
  return [];
}

export function groupPromptCustomizationTokens(_tokens: readonly FieldToken[]): FieldGroup[] {
  return [];
}
