import type { AccountConnectionError, AccountErrorCode } from "../../../shared/account/account-errors.ts";
import type { AccountStatus, VelmoraAccountSnapshot } from "../../../shared/account/account-records.ts";
import type { VelmoraCatalog } from "../../../shared/account/model-catalog.ts";
import type { ModelPreference } from "../../../shared/account/model-preference.ts";
import { velmoraSite } from "../../../shared/account/sites.ts";
import type { VelmoraUsageSnapshot } from "../../../shared/account/usage.ts";
import { emptyHour } from "../../../shared/account/usage.ts";
import type { ProviderStyle } from "../../../shared/providers/provider-definitions.ts";
import { isRecord } from "../../../shared/rules.ts";
import { MESSAGES, VelmoraAccessError } from "../access/account-errors.ts";
import { VelmoraAccountRemoteError, VelmoraModelCatalogError } from "../catalog/catalog-error.ts";
import { resolveVelmoraModelRequestProtocol } from "../catalog/model-policy.ts";
import { unavailable } from "../usage/usage-client.ts";

/** What is stored of a connected account; never its key. */
export interface VelmoraAccountState {
  version: 1;
  /** Proves which key and site the state belongs to; absent in older states. */
  credentialFingerprint?: string;
  account: VelmoraAccountSnapshot;
  catalog: VelmoraCatalog;
  /** Null when the catalogue has no model for the composer. */
  defaults: ModelPreference | null;
  selectedModelIds?: string[];
}

export function unconfiguredAccount(): VelmoraAccountSnapshot {
  return {
    status: "unconfigured",
    provider: "velmora",
    displayName: "Velmora",
    authType: "api-key",
    keyHint: null,
    baseUrl: velmoraSite().origin,
    connectedAt: null,
    lastValidatedAt: null,
    lastCatalogRefreshAt: null,
    catalogSource: "none",
    modelCount: 0,
    error: null,
  };
}

const retryable: ReadonlySet<AccountErrorCode> = new Set([
  "rate_limited",
  "network_unavailable",
  "service_unavailable",
  "catalog_invalid",
  "persistence_failed",
  "workspace_setup_required",
]);

/** After any other error the account goes on with the models that it knows. */
const statusAfter: Partial<Record<AccountErrorCode, AccountStatus>> = {
  access_denied: "reauth_required",
  no_usable_models: "reauth_required",
  invalid_api_key: "reauth_required",
  credential_corrupt: "reauth_required",
  secure_storage_unavailable: "secure_storage_unavailable",
};

export function errorForCode(code: AccountErrorCode): AccountConnectionError {
  return { code, message: MESSAGES[code], retryable: retryable.has(code) };
}

export function accountWithError(account: VelmoraAccountSnapshot, code: AccountErrorCode): VelmoraAccountSnapshot {
  const status = statusAfter[code] ?? (account.modelCount > 0 ? "offline_cached" : "unconfigured");
  return { ...account, status, error: errorForCode(code) };
}

const storeFailures: ReadonlyMap<unknown, AccountErrorCode> = new Map([
  ["secure_storage_unavailable", "secure_storage_unavailable"],
  ["credential_invalid", "credential_corrupt"],
]);

export function classifyFailure(failure: unknown): AccountErrorCode {
  if (failure instanceof VelmoraAccessError || failure instanceof VelmoraAccountRemoteError) return failure.code;
  if (failure instanceof VelmoraModelCatalogError) return "catalog_invalid";
  return (isRecord(failure) && storeFailures.get(failure.code)) || "persistence_failed";
}

/** A failed account operation, with the account as it looks after it. */
export class VelmoraAccountCoordinatorError extends Error {
  override readonly name = "VelmoraAccountCoordinatorError";
  readonly code: AccountErrorCode;
  readonly account: VelmoraAccountSnapshot;

  constructor(code: AccountErrorCode, account: VelmoraAccountSnapshot, cause?: unknown) {
    super(MESSAGES[code], { cause });
    this.code = code;
    this.account = account;
  }
}

export function asCoordinatorError(failure: unknown, account: VelmoraAccountSnapshot): VelmoraAccountCoordinatorError {
  const code = classifyFailure(failure);
  const failed = accountWithError(account, code);
  if (failed.error && failure instanceof VelmoraAccessError && failure.supportId) {
    failed.error.supportId = failure.supportId;
  }
  return new VelmoraAccountCoordinatorError(code, failed, failure);
}

/** The provider that stands for the account in the provider settings. */
export const accountProviderId = "account-velmora";

/** The account as that provider needs it. The settings never hold its key. */
export interface VelmoraProviderProjection {
  providerId: typeof accountProviderId;
  providerName: "Velmora";
  baseUrl: string;
  apiKey: string;
  modelId: string;
  requestProtocol: ProviderStyle;
  reasoningEffort: string | null;
}

/** Null for an account without a language model. */
export function projectionForState(state: VelmoraAccountState, apiKey: string): VelmoraProviderProjection | null {
  if (!state.defaults) return null;
  const { modelId, reasoningEffort } = state.defaults;
  const entry = state.catalog.entries.find(({ id }) => id === modelId);
  return {
    providerId: accountProviderId,
    providerName: "Velmora",
    baseUrl: velmoraSite(state.account.siteId).origin,
    apiKey,
    modelId,
    requestProtocol: entry ? resolveVelmoraModelRequestProtocol(entry.id, entry.endpointTypes) : "openai",
    reasoningEffort,
  };
}

/** Stands for the usage before the gateway was asked for it. */
export function unavailableUsage(
  message = "Velmora usage data is not available yet.",
  source: VelmoraUsageSnapshot["source"] = "none",
): VelmoraUsageSnapshot {
  return {
    ...unavailable(message, source),
    windowStartedAt: null,
    windowEndedAt: null,
    hourlyBuckets: Array.from({ length: 24 }, () => emptyHour("")),
  };
}
