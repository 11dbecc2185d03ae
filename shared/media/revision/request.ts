/*
 * Checks a revision request against its context and returns both in normalized form. The context
 * is normalized first, because identity, selection offsets, quick action and role are all judged
 * by it. The faults of the request are then gathered and refused together. The proposal and
 * response checks start with this one, and fullPromptRequest builds the simplest request that has
 * the required shape.
 */
import type { MediaKind } from "../../account/media-models.ts";
import { hasExactKeys, isCount, isNonBlank, isOneOf, isRecord } from "../../rules.ts";
import { isImageReferenceRole } from "../reference-limits.ts";
import { normalizePromptCorvantaRevisionContext } from "./context.ts";
import { IDENTITY_KEYS, identityErrors, identityOf } from "./identity.ts";
import {
  type Checked,
  type PromptCorvantaRevisionContext,
  type PromptCorvantaRevisionRequest,
  type ReferenceSuggestion,
  type RevisionScope,
  refused,
} from "./records.ts";

export const QUICK_ACTIONS = {
  image: [
    ...["change_subject", "change_background", "adjust_composition", "adjust_color", "change_style"],
    ...["add_remove_element", "edit_text", "adjust_lighting", "adjust_camera", "adjust_material"],
    ...["preserve_person_consistency", "refine_from_result"],
  ],
  video: [
    ...["change_subject", "change_scene", "adjust_camera", "adjust_pacing", "adjust_color"],
    ...["strengthen_motion", "edit_opening", "edit_ending", "preserve_character_consistency"],
  ],
} satisfies Record<MediaKind, string[]>;

const REQUEST_KEYS = [...IDENTITY_KEYS, "instruction", "scope", "quickAction", "referenceRole"];

/** A request together with the context that it was checked against. */
export interface CheckedRequest {
  /**
   * The normalized context, not the object that was passed in.
   */
  context: PromptCorvantaRevisionContext;
  request: PromptCorvantaRevisionRequest;
}

export function validatePromptCorvantaRevisionRequest(input: {
  context: unknown;
  request: unknown;
}): Checked<CheckedRequest> {
  const checked = normalizePromptCorvantaRevisionContext(input.context);
  if (!checked.ok) return checked;
  if (!isRecord(input.request)) return refused(["shape_invalid"]);

  const { context } = checked;
  const { instruction, quickAction, referenceRole } = input.request;
  // Offsets are measured against the normalized prompt, so a selection must refer to that text.
  const scope = readScope(input.request.scope, context.prompt);
  const errors = identityErrors(input.request, context);
  if (!hasExactKeys(input.request, REQUEST_KEYS)) errors.unshift("shape_invalid");
  if (!isNonBlank(instruction)) errors.push("context_invalid");
  if (!scope) errors.push("selection_invalid");
  // Only null means no quick action; an empty string is refused. The list depends on the medium,
  // so "edit_ending" fails for an image.
  if (quickAction !== null && !isOneOf(QUICK_ACTIONS[context.mediaType])(quickAction)) {
    errors.push("quick_action_invalid");
  }
  if (referenceRole !== null && !isSuggestedRole(context.mediaType, referenceRole)) {
    errors.push("reference_role_invalid");
  }
  if (errors.length > 0) return refused(errors);

  // The identity comes from the context, which equals the claimed one by now. The cast covers
  // members that are still typed unknown but were checked above.
  const request = { ...identityOf(context), instruction, scope, quickAction, referenceRole };
  return { ok: true, context, request: request as PromptCorvantaRevisionRequest };
}

/** The request to revise a whole prompt by an instruction alone. */
export function fullPromptRequest(
  context: PromptCorvantaRevisionContext,
  instruction: string,
): PromptCorvantaRevisionRequest {
  // The unused members are null because the exact key check refuses a request that lacks them.
  return {
    ...identityOf(context),
    instruction,
    scope: { kind: "full_prompt" },
    quickAction: null,
    referenceRole: null,
  };
}

/**
 * For a video, "smart" is the one role that can be suggested, whatever roles its references have.
 * Proposals use the same rule.
 */
export function isSuggestedRole(mediaType: MediaKind, role: unknown): role is ReferenceSuggestion["role"] {
  return mediaType === "image" ? isImageReferenceRole(role) : role === "smart";
}

function readScope(scope: unknown, prompt: string): RevisionScope | null {
  if (!isRecord(scope)) return null;
  const { kind, start, end } = scope;
  if (kind === "full_prompt" && hasExactKeys(scope, ["kind"])) return { kind };
  if (kind !== "selection" || !hasExactKeys(scope, ["kind", "start", "end"])) return null;
  // An empty selection is refused, and the end may equal the prompt length. In "A cat at noon", 13
  // units long, 2 to 13 passes, while 2 to 2 and 2 to 14 do not.
  return isCount(start) && isCount(end) && start < end && end <= prompt.length ? { kind, start, end } : null;
}
