/*
 * Ties the account calls to their channels: connecting, changing the credential, refreshing
 * models, reading usage and storing model choices. The two calls that hand over a credential take
 * the same input and give the same result, so a caller can handle both answers in one place.
 * Refreshing, disconnecting and reading usage take no arguments, so nothing in them tells which
 * account is meant.
 */
import type { AccountBootstrap, VelmoraAccountSnapshot } from "../../shared/account/account-records.ts";
import type { VelmoraCatalog } from "../../shared/account/model-catalog.ts";
import type { ModelPreference } from "../../shared/account/model-preference.ts";
import type { VelmoraSiteId } from "../../shared/account/sites.ts";
import type { VelmoraUsageSnapshot } from "../../shared/account/usage.ts";
import { request } from "../members.ts";

/**
 * Key and site travel in one object, and neither may be left out, even when only the key is
 * replaced.
 */
export interface AccountCredential {
  apiKey: string;
  siteId: VelmoraSiteId;
}

export interface AccountConnectionResult {
  /**
   * Disconnecting answers with this type too, so holding a snapshot doesn't prove that an account
   * is connected.
   */
  account: VelmoraAccountSnapshot;
  catalog: VelmoraCatalog;
  /**
   * The field is required and may be null, so test for null, not for a missing key.
   */
  defaults: ModelPreference | null;
  /**
   * Plain strings: the type doesn't hold them to the models in `catalog`.
   */
  selectedModelIds: string[];
  /** The folder that a newly connected account works in. */
  workspace: unknown;
}

/** Failures of the first three carry their code inside the message; see `readAccountError`. */
export const accountMembers = {
  connectAccount: request<[credential: AccountCredential], AccountConnectionResult>("account:connect-account"),
  replaceAccountCredential: request<[credential: AccountCredential], AccountConnectionResult>(
    "account:replace-account-credential",
  ),
  refreshAccountModels: request<[], VelmoraCatalog>("account:refresh-account-models"),
  disconnectAccount: request<[], VelmoraAccountSnapshot>("account:disconnect-account"),
  getAccountBootstrap: request<[], AccountBootstrap>("account:get-account-bootstrap"),
  setAccountModelSelection: request<[selection: { modelIds: string[] }], string[]>(
    "account:set-account-model-selection",
  ),
  getAccountUsage: request<[], VelmoraUsageSnapshot>("account:get-account-usage"),
  setSessionModelPreference: request<[change: { sessionId: string; preference: ModelPreference }], ModelPreference>(
    "account:set-session-model-preference",
  ),
  setDefaultModelPreference: request<[change: { preference: ModelPreference }], ModelPreference>(
    "account:set-default-model-preference",
  ),
};
