import {
  type AccountConnectionError,
  type AccountErrorCode,
  accountErrorMarker,
  isAccountErrorCode,
} from "../../../../shared/account/account-errors.ts";
import { safeSupportId } from "../../../../shared/account/support-id.ts";
import { errorMessage } from "../../../../shared/text/error-message.ts";

const longestTransported = 1_024;
const lastingCodes: readonly AccountErrorCode[] = [
  "invalid_api_key",
  "secure_storage_unavailable",
  "credential_corrupt",
];

/** What the words of a failure that carries no code tell, the first that fits. */
const wordings: readonly (readonly [RegExp, AccountErrorCode])[] = [
  [/rejected.*api key|invalid api key/s, "invalid_api_key"],
  [/could not be reached|network|timed? out|socket|dns/, "network_unavailable"],
  [/service.*unavailable|temporarily unavailable|\b5\d\d\b/s, "service_unavailable"],
  [/catalog|model list|invalid json/, "catalog_invalid"],
  [/secure storage/, "secure_storage_unavailable"],
  [/credential.*(?:corrupt|cannot be read|can't be read)/s, "credential_corrupt"],
  [/workspace/, "workspace_setup_required"],
];

/** The account error that the host has put into the message of a failure, or null when there is none. */
export function readAccountIpcError(error: unknown): AccountConnectionError | null {
  if (!(error instanceof Error) || error.message.length > longestTransported) return null;
  const start = error.message.indexOf(accountErrorMarker);
  if (start < 0) return null;
  try {
    const { code, supportId } = JSON.parse(error.message.slice(start + accountErrorMarker.length));
    return isAccountErrorCode(code) ? connectionError(code, safeSupportId(supportId)) : null;
  } catch {
    return null;
  }
}

/** Any failure as an account error. Words without a code only decide the code, since they can hold the key. */
export function accountConnectionErrorFromUnknown(error: unknown): AccountConnectionError {
  const transported = readAccountIpcError(error);
  if (transported) return transported;
  const words = errorMessage(error).toLowerCase();
  return connectionError(wordings.find(([wording]) => wording.test(words))?.[1] ?? "persistence_failed");
}

function connectionError(code: AccountErrorCode, supportId?: string): AccountConnectionError {
  return {
    code,
    message: "Corvanta could not complete the Velmora connection.",
    retryable: !lastingCodes.includes(code),
    ...(supportId && { supportId }),
  };
}
