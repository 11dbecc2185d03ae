import type { AccountBootstrap } from "../../../shared/account/account-records.ts";

export const accountState = () => ({
  account: null as AccountBootstrap | null,
  /** While the account is being restored at the start; the loading overlay covers the window. */
  accountBootstrapPending: false,
  /** While a login or a disconnect runs. */
  accountConnectPending: false,
  accountLoadingStartedAt: null as number | null,
  velmoraLoginScreen: "methods" as "methods" | "api-key",
  accountRefreshPending: false,
  accountUsageRefreshPending: false,
  accountDefaultPending: false,
  accountModelSelectionPending: false,
  /** The line of the account settings that says what the last action came to. */
  accountSettingsMessage: "",
  /** The models that the user has ticked and not saved yet. */
  accountModelSelectionDraft: null as string[] | null,
});
