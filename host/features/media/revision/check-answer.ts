// What a model's answer has to be beyond its form. The message of a failure is what the model reads when it may repair it.
import type {
  PromptCorvantaRevisionProposal,
  PromptCorvantaRevisionResponse,
  RevisionValidationCode,
} from "../../../../shared/media/revision/records.ts";
import type { CheckedRequest } from "../../../../shared/media/revision/request.ts";
import { validatePromptCorvantaRevisionResponse } from "../../../../shared/media/revision/response.ts";
import { isRecord } from "../../../../shared/rules.ts";

/**
 * A code without an entry is shown bare. The texts use the names that the instruction gives its
 * parts, such as Context and the schema, so a rename there has to be followed here.
 */
const ADVICE: Partial<Record<RevisionValidationCode, string>> = {
  shape_invalid: "use exactly the members of the schema, with lists of strings where it shows them",
  context_version_stale: "copy contextVersion from the schema",
  proposal_change_summary_required: "name at least one change in changeSummary",
  locked_constraint_missing: "copy every item of Context.preservedConstraints into preservedConstraints, unchanged",
  selection_changed_outside_range: "return the whole prompt, with the text before and after the selection unchanged",
  reference_suggestion_unavailable: "suggest only ids of Context.references",
};

/**
 * Carries the codes beside the message: the message is for the model, the codes are for code that
 * has to tell one failure from another.
 */
export class RevisionValidationError extends Error {
  readonly codes: readonly RevisionValidationCode[];

  constructor(codes: readonly RevisionValidationCode[], message?: string) {
    // A code with advice reads "shape_invalid: use exactly…", and several are joined by "; ". A
    // message passed in replaces all of this, so it has to make sense without the codes.
    super(message ?? codes.map((code) => (ADVICE[code] ? `${code}: ${ADVICE[code]}` : code)).join("; "));
    this.codes = codes;
  }
}

/**
 * As a subclass it is also caught wherever RevisionValidationError is. describeFailure knows it by
 * its class and reports "stale_context".
 */
export class StaleProviderResponseError extends RevisionValidationError {}

/**
 * Checks form first and meaning second, and throws at the first stage that fails. What returns is
 * the validated response, not the raw answer.
 */
export function validateProviderResponse(
  answer: unknown,
  asked: CheckedRequest,
  language: string,
): PromptCorvantaRevisionResponse {
  // The host reports its own failures with this kind, so one written by a model would pass for the
  // host's.
  if (isRecord(answer) && answer.kind === "recoverable_error") {
    throw new RevisionValidationError(["host_error_reserved"], "recoverable_error is reserved for the host");
  }
  const checked = validatePromptCorvantaRevisionResponse({ ...asked, response: answer });
  if (!checked.ok) {
    // One stale code is enough to make the whole failure stale, whatever else is wrong. The error
    // still carries all the codes.
    const isStale = checked.errors.includes("context_version_stale");
    throw new (isStale ? StaleProviderResponseError : RevisionValidationError)(checked.errors);
  }
  // A clarification revises nothing, so the rules about the prompt and its constraints do not
  // apply to it.
  if (checked.response.kind === "proposal") checkProposal(checked.response.proposal, asked, language);
  return checked.response;
}

function checkProposal(proposal: PromptCorvantaRevisionProposal, asked: CheckedRequest, language: string): void {
  const locked = asked.context.preservedConstraints;
  if (proposal.constraintConflicts.length > 0 && locked.length === 0) {
    throw new RevisionValidationError(
      ["invented_constraint_conflict"],
      "constraintConflicts must be [] when Context.preservedConstraints is empty. Original prompt text is editable, not locked; follow the latest request or ask a clarification.",
    );
  }
  // The strings must match exactly. Their order is free and additional items pass.
  if (!locked.every((constraint) => proposal.preservedConstraints.includes(constraint))) {
    throw new RevisionValidationError(["locked_constraint_missing"]);
  }
  if (!keepsTextOutsideScope(proposal.prompt, asked)) {
    throw new RevisionValidationError(["selection_changed_outside_range"]);
  }
  // Each item needs at least one Han character, so a Chinese summary may still quote English
  // words. Other languages are not checked.
  if (language === "zh-CN" && !proposal.changeSummary.every((change) => /\p{Script=Han}/u.test(change))) {
    throw new RevisionValidationError(
      ["summary_language_invalid"],
      "changeSummary must describe the edits in concise Simplified Chinese, not English. Keep the prompt itself in its original language.",
    );
  }
}

/**
 * With the prompt "A cat at noon" and a scope from 2 to 5, "A dog at noon" passes, while "A dog at
 * dusk" fails because " at noon" is gone.
 */
function keepsTextOutsideScope(revised: string, { context, request: { scope } }: CheckedRequest): boolean {
  if (scope.kind === "full_prompt") return true;
  const before = context.prompt.slice(0, scope.start);
  const after = context.prompt.slice(scope.end);
  // The start is cut off before the end is compared, so the two cannot share characters. If "aXa"
  // with X selected came back as "a", that one letter would otherwise count as both sides.
  return revised.startsWith(before) && revised.slice(before.length).endsWith(after);
}
