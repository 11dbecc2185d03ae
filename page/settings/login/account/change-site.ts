/*
 * Switches the page to another site and leaves an unconfigured account in the state, with no
 * catalog, defaults or selected models.
 */
import { type VelmoraSiteId, velmoraSite } from "../../../../shared/account/sites.ts";
import { generations } from "../../../shell/guards.ts";
import { unavailableAccountUsageSnapshot } from "../../../shell/start/account-usage.ts";
import type { LoginState } from "./login-state.ts";

/** The page forgets the account of the site that the user leaves; the host keeps it until the next login. */
export function changeSite(state: LoginState, siteId: VelmoraSiteId): void {
  // A refresh or sign-out under way compares its own generation with this one and, once they
  // differ, leaves the state alone. So the pending flags have to be cleared here.
  generations.accountConnectionGeneration++;
  state.accountConnectPending = false;
  state.accountRefreshPending = false;
  state.accountUsageRefreshPending = false;
  state.accountSettingsMessage = "";
  if (!state.account) return;
  // Takes `capabilities` out of the copy, which keeps the remaining members.
  const { capabilities: _, ...connection } = state.account.connection;
  state.account = {
    connection: {
      ...connection,
      status: "unconfigured",
      siteId,
      baseUrl: velmoraSite(siteId).origin,
      keyHint: null,
      connectedAt: null,
      lastValidatedAt: null,
      lastCatalogRefreshAt: null,
      catalogSource: "none",
      modelCount: 0,
      error: null,
    },
    catalog: null,
    defaults: null,
    selectedModelIds: [],
    usage: unavailableAccountUsageSnapshot(),
  };
}
