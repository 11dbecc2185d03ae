/*
 * Checks a proposed revision against the context and request that it answers, and returns a
 * rebuilt copy. The request check runs first and supplies the normalized context. The proposal's
 * own members are then checked, and its prompt and settings are put into that context and
 * normalized again. Faults from both steps are reported together, and a proposal is returned only
 * when neither found any.
 */
import { hasExactKeys, isNonBlank, isRecord, isTextList } from "../../rules.ts";
import { isSafeIdentifier } from "../identifiers.ts";
import { MAX_PROMPT_CORVANTA_REFERENCE_IMAGES } from "../reference-limits.ts";
import { normalizePromptCorvantaRevisionContext } from "./context.ts";
import { IDENTITY_KEYS, identityErrors, identityOf } from "./identity.ts";
import {
  type Checked,
  type PromptCorvantaRevisionContext,
  type PromptCorvantaRevisionProposal,
  type ReferenceSuggestion,
  type RevisionValidationCode,
  refused,
} from "./records.ts";
import { isSuggestedRole, validatePromptCorvantaRevisionRequest } from "./request.ts";

export const MAX_CHANGE_SUMMARY_ITEMS = 12;

const PROPOSAL_KEYS = [
  ...IDENTITY_KEYS,
  ...["prompt", "changeSummary", "preservedConstraints", "assumptions", "referenceSuggestions"],
  ...["constraintConflicts", "highImpactWarnings", "validationSummary", "settings"],
];

export function validatePromptCorvantaRevisionProposal(input: {
  context: unknown;
  request: unknown;
  proposal: unknown;
}): Checked<{ proposal: PromptCorvantaRevisionProposal }> {
  // The context and request must pass before the proposal is looked at, so their errors are
  // returned alone.
  const checked = validatePromptCorvantaRevisionRequest(input);
  if (!checked.ok) return checked;
  if (!isRecord(input.proposal)) return refused(["shape_invalid"]);

  const { context } = checked;
  const errors = memberErrors(input.proposal, context);
  // The cast proves nothing yet. Until the errors are known to be empty, only prompt and settings
  // are read, and they go straight into a check.
  const proposed = input.proposal as unknown as PromptCorvantaRevisionProposal;
  // A proposal may change settings, within the rules of any context.
  const revised = normalizePromptCorvantaRevisionContext({
    ...context,
    prompt: proposed.prompt,
    settings: proposed.settings,
  });
  // An empty change summary with the ratio "7:1" gives both codes, the member error first. A code
  // found by both steps is reported once, since refused removes duplicates.
  if (!revised.ok) return refused([...errors, ...revised.errors]);
  // This must stay ahead of the copying below, which would throw on a list that is null.
  if (errors.length > 0) return refused(errors);

  const { contextVersion, mediaType, sessionId, taskId, jobId } = identityOf(revised.context);
  const proposal: PromptCorvantaRevisionProposal = {
    contextVersion,
    sessionId,
    prompt: revised.context.prompt,
    changeSummary: [...proposed.changeSummary],
    preservedConstraints: [...proposed.preservedConstraints],
    assumptions: [...proposed.assumptions],
    constraintConflicts: [...proposed.constraintConflicts],
    highImpactWarnings: [...proposed.highImpactWarnings],
    validationSummary: proposed.validationSummary,
    mediaType,
    taskId,
    jobId,
    referenceSuggestions: proposed.referenceSuggestions.map(({ referenceId, role }) => ({ referenceId, role })),
    settings: revised.context.settings,
  };
  return { ok: true, proposal };
}

function memberErrors(
  proposal: Record<string, unknown>,
  context: PromptCorvantaRevisionContext,
): RevisionValidationCode[] {
  const { prompt, changeSummary, preservedConstraints, assumptions, validationSummary } = proposal;
  const errors = identityErrors(proposal, context);
  // The shape error goes to the front, ahead of the identity errors already collected.
  if (!hasExactKeys(proposal, PROPOSAL_KEYS)) errors.unshift("shape_invalid");
  if (!isNonBlank(prompt)) errors.push("context_invalid");
  // A missing, malformed or empty summary gets the first code. With 12 items it passes, with 13 it
  // gets the second.
  if (!isTextList(changeSummary) || changeSummary.length === 0) errors.push("proposal_change_summary_required");
  else if (changeSummary.length > MAX_CHANGE_SUMMARY_ITEMS) errors.push("proposal_change_summary_limit_exceeded");
  if (!isTextList(preservedConstraints)) errors.push("proposal_preserved_constraints_required");
  if (!isTextList(assumptions)) errors.push("proposal_assumptions_required");
  errors.push(...validateReferenceSuggestions(proposal.referenceSuggestions, context));

  // If the summary is no record, messages becomes false, which fails the list check below and
  // gives shape_invalid.
  const messages = isRecord(validationSummary) && validationSummary.messages;
  if (![proposal.constraintConflicts, proposal.highImpactWarnings, messages].every(isTextList)) {
    errors.push("shape_invalid");
  }
  return errors;
}

function validateReferenceSuggestions(
  suggestions: unknown,
  { mediaType, references }: PromptCorvantaRevisionContext,
): RevisionValidationCode[] {
  // A video takes one suggestion at most, an image as many as it may have references.
  const most = mediaType === "image" ? MAX_PROMPT_CORVANTA_REFERENCE_IMAGES : 1;
  if (!Array.isArray(suggestions) || suggestions.length > most) return ["shape_invalid"];
  const isSuggestion = (item: unknown): item is ReferenceSuggestion =>
    isRecord(item) &&
    hasExactKeys(item, ["referenceId", "role"]) &&
    isSafeIdentifier(item.referenceId) &&
    isSuggestedRole(mediaType, item.role);
  // Each item yields one code at most: a malformed one is not looked up, and a well-formed one
  // must name a reference that the context already has.
  return suggestions.flatMap((item): RevisionValidationCode[] => {
    if (!isSuggestion(item)) return ["shape_invalid"];
    return references.some(({ id }) => id === item.referenceId) ? [] : ["reference_suggestion_unavailable"];
  });
}
