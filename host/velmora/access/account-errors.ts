import type { AccountErrorCode } from "../../../shared/account/account-errors.ts";
import { safeSupportId } from "../../../shared/account/support-id.ts";

export const MESSAGES: Readonly<Record<AccountErrorCode, string>> = {
  access_denied: "This Velmora Key does not have access to the selected site or group.",
  rate_limited: "Velmora requests are temporarily rate limited. Try again shortly.",
  no_usable_models: "This Velmora Key has no usable models.",
  no_media_models: "This Velmora Key has no supported media models.",
  invalid_api_key: "Velmora rejected this API Key.",
  network_unavailable: "Velmora could not be reached. Check your connection and try again.",
  service_unavailable: "Velmora is temporarily unavailable.",
  catalog_invalid: "Velmora returned an invalid model catalog.",
  secure_storage_unavailable: "System secure storage is unavailable.",
  credential_corrupt: "The saved Velmora credential cannot be read. Enter the Key again.",
  persistence_failed: "Corvanta could not save the Velmora connection.",
  workspace_setup_required: "Velmora is connected, but the default workspace could not be prepared.",
};

export class VelmoraAccessError extends Error {
  override readonly name = "VelmoraAccessError";
  readonly code: AccountErrorCode;
  readonly httpStatus: number | undefined;
  readonly supportId: string | undefined;

  /** Takes no cause: the HTTP client names the key in its complaint about a header that it refuses. */
  constructor(code: AccountErrorCode, answer: { httpStatus?: number; supportId?: unknown } = {}) {
    super(MESSAGES[code]);
    this.code = code;
    this.httpStatus = answer.httpStatus;
    this.supportId = safeSupportId(answer.supportId);
  }
}

/** What a failed HTTP status says of the key. */
export type RefusalCode = "invalid_api_key" | "access_denied" | "rate_limited" | "service_unavailable";

export function statusCode(httpStatus: number): RefusalCode {
  if (httpStatus === 401) return "invalid_api_key";
  if (httpStatus === 403) return "access_denied";
  return httpStatus === 429 ? "rate_limited" : "service_unavailable";
}
