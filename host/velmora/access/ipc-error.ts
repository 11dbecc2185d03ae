import { accountErrorMarker, isAccountErrorCode } from "../../../shared/account/account-errors.ts";
import { safeSupportId } from "../../../shared/account/support-id.ts";
import { isRecord } from "../../../shared/rules.ts";

/** The only form in which a failure of the account reaches the page: its code and request number, nothing else. */
export function safeAccountIpcError(error: unknown): Error {
  const failure = recordOf(error);
  const code = isAccountErrorCode(failure.code) ? failure.code : "persistence_failed";
  const supportId =
    safeSupportId(failure.supportId) ?? safeSupportId(recordOf(recordOf(failure.account).error).supportId);
  return new Error(accountErrorMarker + JSON.stringify({ code, supportId }));
}

function recordOf(value: unknown): Record<string, unknown> {
  return isRecord(value) ? value : {};
}
