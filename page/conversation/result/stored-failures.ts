// For stored threads alone: before failures had codes, a pause was known by the title of its note, and its cause only from
// the English sentence of a step.
import type { TaskRuntimeStep } from "../../../shared/session/progress/runtime-step.ts";
import type { SessionMessage } from "../../../shared/session/session.ts";
import type { FailureCode, TurnFailure } from "../../../shared/session/turn-failure.ts";
import { isProviderPauseNote, isStoragePauseNote } from "../messages/feed-filter.ts";

const causes: readonly [FailureCode, RegExp][] = [
  ["limited", /\bfailed: (429\b.*)/],
  ["refused", /\bfailed: (4(?!08)\d\d\b.*)/],
  ["broken", /\bfailed: (5(?!04)\d\d\b.*)/],
  ["unanswered", /^Provider response failed: (.+)/],
];

export function storedPauseFailure(note: SessionMessage, steps: readonly TaskRuntimeStep[]): TurnFailure | null {
  if (isStoragePauseNote(note)) return { code: "not_saved" };
  if (!isProviderPauseNote(note)) return null;
  const detail = steps.find(({ title }) => title === "Provider request failed")?.detail ?? "";
  for (const [code, sentence] of causes) {
    const reason = sentence.exec(detail)?.[1];
    if (reason) return { code, reason };
  }
  return { code: "interrupted", reason: detail };
}
