export const accountErrorCodes = [
  "access_denied",
  "rate_limited",
  "no_usable_models",
  "no_media_models",
  "invalid_api_key",
  "network_unavailable",
  "service_unavailable",
  "catalog_invalid",
  "secure_storage_unavailable",
  "credential_corrupt",
  "persistence_failed",
  "workspace_setup_required",
] as const;
export type AccountErrorCode = (typeof accountErrorCodes)[number];

export interface AccountConnectionError {
  code: AccountErrorCode;
  message: string;
  retryable: boolean;
  /** The gateway's number of the failed request. */
  supportId?: string;
}

/** Stands in the message of an error that crosses the bridge, before the JSON of its code and support id. */
export const accountErrorMarker = "CORVANTA_ACCOUNT_ERROR:";

export function isAccountErrorCode(value: unknown): value is AccountErrorCode {
  return accountErrorCodes.some((code) => code === value);
}
