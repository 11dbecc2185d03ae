/*
 * Checks what came back for a revision request and builds the error responses. Context and request
 * are validated first, then the kind of the response picks the path. A proposal goes through the
 * full proposal check, while a clarification or error needs the right identity, exact keys and
 * texts within the limits. The error builders take their identity from the caller or salvage it
 * from an unchecked request.
 */
import { hasExactKeys, isNonBlank, isOneOf, isRecord } from "../../rules.ts";
import { claimedIdentity, IDENTITY_KEYS, identityErrors } from "./identity.ts";
import { validatePromptCorvantaRevisionProposal } from "./proposal.ts";
import {
  type Checked,
  type PromptCorvantaRevisionResponse,
  type RevisionError,
  type RevisionErrorCode,
  type RevisionIdentity,
  refused,
} from "./records.ts";
import { validatePromptCorvantaRevisionRequest } from "./request.ts";

export const MAX_MESSAGE_LENGTH = 500;
export const MAX_OPTIONS = 3;
export const MAX_OPTION_LENGTH = 120;

/**
 * The keys also serve isError as the list of allowed codes, so a new code needs its message here.
 */
const DEFAULT_MESSAGES: Record<RevisionErrorCode, string> = {
  invalid_request: "这次调整请求无效，原 Prompt 未改动，请检查后重试。",
  provider_unavailable: "AI 修订暂时不可用，原 Prompt 未改动，请稍后重试。",
  provider_invalid: "AI 没有给出可用的修订，原 Prompt 未改动，请重试或换一种说法。",
  stale_context: "Prompt 已发生变化，请基于当前版本重新调整。",
};

export function revisionError(
  identity: RevisionIdentity,
  code: RevisionErrorCode,
  message = DEFAULT_MESSAGES[code],
): RevisionError {
  // The identity is spread whole. Passing an object with further members would carry them along,
  // and isError would refuse the result for its extra keys.
  return { kind: "recoverable_error", ...identity, code, message };
}

/** The response to a request that failed in a way that nobody foresaw. */
export function promptCorvantaRevisionRecoverableError(request: unknown): RevisionError {
  // The request may be malformed here, so its identity is salvaged rather than checked.
  return revisionError(claimedIdentity(request), "provider_unavailable", "AI 调整暂时不可用，请稍后重试。");
}

export function validatePromptCorvantaRevisionResponse(input: {
  context: unknown;
  request: unknown;
  response: unknown;
}): Checked<{ response: PromptCorvantaRevisionResponse }> {
  const checked = validatePromptCorvantaRevisionRequest(input);
  if (!checked.ok) return checked;
  const { response } = input;
  if (!isRecord(response)) return refused(["shape_invalid"]);

  if (response.kind === "proposal") {
    if (!hasExactKeys(response, ["kind", "proposal"])) return refused(["shape_invalid"]);
    // This hands on the normalized context and request, which the proposal check validates once
    // more.
    const result = validatePromptCorvantaRevisionProposal({ ...checked, proposal: response.proposal });
    return result.ok ? { ok: true, response: { kind: "proposal", proposal: result.proposal } } : result;
  }
  if (response.kind !== "clarification" && response.kind !== "recoverable_error") return refused(["shape_invalid"]);

  const errors = identityErrors(response, checked.context);
  // Both checks demand the identity keys, so a missing one gives shape_invalid as well as its
  // mismatch code.
  if (!(response.kind === "clarification" ? isClarification : isError)(response)) errors.unshift("shape_invalid");
  if (errors.length > 0) return refused(errors);
  return { ok: true, response: response as unknown as PromptCorvantaRevisionResponse };
}

function isClarification(response: Record<string, unknown>): boolean {
  // An empty option list passes. The arrow function around isProductMessage matters: passed
  // directly to every, it would receive the index of the option as its length limit.
  const { question, options } = response;
  return (
    hasExactKeys(response, ["kind", ...IDENTITY_KEYS, "question", "options"]) &&
    isProductMessage(question) &&
    Array.isArray(options) &&
    options.length <= MAX_OPTIONS &&
    options.every((option) => isProductMessage(option, MAX_OPTION_LENGTH))
  );
}

function isError(response: Record<string, unknown>): boolean {
  return (
    hasExactKeys(response, ["kind", ...IDENTITY_KEYS, "code", "message"]) &&
    isOneOf(Object.keys(DEFAULT_MESSAGES))(response.code) &&
    isProductMessage(response.message)
  );
}

/**
 * Length counts UTF-16 units and the limit is inclusive: an option of 120 letters passes, one of
 * 121 does not.
 */
const isProductMessage = (value: unknown, most = MAX_MESSAGE_LENGTH) => isNonBlank(value) && value.length <= most;
