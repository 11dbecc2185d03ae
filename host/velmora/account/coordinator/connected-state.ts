/*
 * Builds the record that is stored after a successful inspection. Status, error and catalogue
 * fields are set after the given account is spread, so they replace its old values, while its
 * other fields, such as the connection time, stay. The fingerprint ties the state to this key and
 * site, which lets a later start notice a mismatch.
 */
import type { VelmoraAccountSnapshot } from "../../../../shared/account/account-records.ts";
import { type VelmoraCredential, velmoraCredentialFingerprint } from "../../stores/velmora-credential.ts";
import type { VelmoraAccountState } from "../account-records.ts";
import type { ChosenModels } from "../model-selection.ts";
import type { InspectedKey } from "./inspect-key.ts";

/** The account once the gateway has accepted its key at the given time. */
export function connectedState(
  account: VelmoraAccountSnapshot,
  { apiKey, keyHint, siteId }: Omit<VelmoraCredential, "secretRef">,
  { catalog, capabilities }: InspectedKey,
  chosen: ChosenModels,
  lastValidatedAt: string,
): VelmoraAccountState & ChosenModels {
  return {
    version: 1,
    credentialFingerprint: velmoraCredentialFingerprint(apiKey, siteId),
    account: {
      ...account,
      siteId,
      capabilities,
      status: "connected",
      keyHint,
      lastValidatedAt,
      lastCatalogRefreshAt: catalog.fetchedAt,
      catalogSource: "remote",
      modelCount: catalog.entries.length,
      error: null,
    },
    catalog,
    ...chosen,
  };
}
