/*
 * Sends a typed API key to the host and turns the answer, or the failure, into the page's account
 * state. submitLogin raises a shared generation counter, starts the loading overlay and awaits the
 * host; takeAccount stores a successful answer and failedLogin builds an account that carries the
 * error. After each await the counter is compared again, so a login that was overtaken writes
 * nothing more. The pending flag falls last, after the overlay has finished.
 */
import type { AccountConnectionResult } from "../../../../bridge/channels/account.ts";
import type { AccountErrorCode } from "../../../../shared/account/account-errors.ts";
import type { AccountBootstrap, AccountStatus } from "../../../../shared/account/account-records.ts";
import { type VelmoraSiteId, velmoraSite } from "../../../../shared/account/sites.ts";
import { generations } from "../../../shell/guards.ts";
import { unavailableAccountUsageSnapshot } from "../../../shell/start/account-usage.ts";
import { accountConnectionAllowsWorkbench } from "../gate/login-view.ts";
import type { AccountLoading } from "../loading/loading-overlay.ts";
import { accountConnectionErrorFromUnknown } from "./account-errors.ts";
import type { LoginState } from "./login-state.ts";
import { mediaStudio } from "./media-studio.ts";

/**
 * What a login needs of the page, handed in by the caller. The two refresh promises must not
 * reject: a rejection of refreshWorkbench would land in the catch of submitLogin and turn a good
 * login into a failed one.
 */
export interface LoginPage {
  state: LoginState;
  loading: Pick<AccountLoading, "beginAccountLoading" | "startAccountOpeningVideo" | "finishAccountLoading">;
  render(): void;
  /** Never rejects. */
  refreshWorkbench(): Promise<void>;
  /** Never rejects. */
  refreshUsage(): Promise<void>;
  refreshModels(): void;
}

export interface LoginForm {
  siteId: VelmoraSiteId;
  /** Returns the key and empties its field. */
  takeKey(): string;
}

/** Connects the account of a key. Once the connection has changed otherwise, this changes nothing any more. */
export async function submitLogin(page: LoginPage, { siteId, takeKey }: LoginForm): Promise<void> {
  const { state, loading, render } = page;
  // A second submit while one runs ends here, before takeKey is called, so the text in the field
  // survives.
  if (state.accountConnectPending || state.velmoraLoginScreen !== "api-key") return;
  // Raising the counter overtakes whatever compares itself with an older number. If it was 4, this
  // login holds 5 and is current until something makes it 6.
  const generation = ++generations.accountConnectionGeneration;
  const isCurrent = () => generation === generations.accountConnectionGeneration;
  state.accountRefreshPending = false;
  state.accountUsageRefreshPending = false;
  state.accountSettingsMessage = "";
  mediaStudio.suspendAccount?.();
  loading.beginAccountLoading();
  state.accountConnectPending = true;
  loading.startAccountOpeningVideo();
  render();

  try {
    // The key has no name here, so that nothing holds it while the answer is awaited.
    const answer = await corvantaApi.connectAccount({ apiKey: takeKey(), siteId });
    // Leaves without touching any state, the pending flag included, because that now belongs to
    // whoever raised the counter.
    if (!isCurrent()) return;
    takeAccount(state, answer);
    // The host would answer the refresh with an account that no longer tells what is missing.
    if (!answer.account.error) page.refreshModels();
    // Awaited under the overlay, so that the workbench has been refreshed, or has told its error,
    // before it is uncovered.
    await page.refreshWorkbench();
    if (!isCurrent()) return;
    // Usage isn't worth waiting for: the overlay may finish first, and the extra render shows the
    // numbers when they come.
    void page.refreshUsage().then(render);
  } catch (error) {
    // The failure of an overtaken login must not replace the newer account.
    if (!isCurrent()) return;
    state.account = failedLogin(state.account, siteId, error);
  }

  // Success and failure meet here; only an overtaken login misses it.
  mediaStudio.resumeAccount?.();
  await loading.finishAccountLoading(accountConnectionAllowsWorkbench(state.account?.connection.status));
  if (!isCurrent()) return;
  // Cleared after the overlay is done, since the login gate counts as covered while this is true.
  state.accountConnectPending = false;
  render();
}

function takeAccount(state: LoginState, answer: AccountConnectionResult): void {
  const { account: connection, catalog, defaults, selectedModelIds } = answer;
  // The answer brings no usage, so the earlier numbers stay until refreshUsage replaces them.
  const usage = state.account?.usage ?? unavailableAccountUsageSnapshot();
  state.account = { connection, catalog, defaults, selectedModelIds, usage };
  // A copy, so that editing the draft leaves the account's own list alone.
  state.accountModelSelectionDraft = [...selectedModelIds];
  state.settingsSaveStatus =
    connection.error?.code === "workspace_setup_required"
      ? "Velmora connected; workspace setup is still required."
      : "Velmora connected.";
}

/**
 * Codes that are missing here become "unconfigured". So invalid_api_key after a submit asks the
 * user to check the key, while credential_corrupt leads to "reauth_required".
 */
const statusAfter: Partial<Record<AccountErrorCode, AccountStatus>> = {
  secure_storage_unavailable: "secure_storage_unavailable",
  credential_corrupt: "reauth_required",
};

/** The account as it was, without a connection and with what is wrong. */
function failedLogin(account: AccountBootstrap | null, siteId: VelmoraSiteId, failure: unknown): AccountBootstrap {
  const error = accountConnectionErrorFromUnknown(failure);
  const previous = account?.connection;
  return {
    connection: {
      status: statusAfter[error.code] ?? "unconfigured",
      provider: "velmora",
      displayName: "Velmora",
      authType: "api-key",
      siteId,
      baseUrl: velmoraSite(siteId).origin,
      keyHint: previous?.keyHint ?? null,
      connectedAt: previous?.connectedAt ?? null,
      lastValidatedAt: previous?.lastValidatedAt ?? null,
      lastCatalogRefreshAt: previous?.lastCatalogRefreshAt ?? null,
      catalogSource: previous?.catalogSource ?? "none",
      modelCount: previous?.modelCount ?? 0,
      error,
    },
    catalog: account?.catalog ?? null,
    defaults: account?.defaults ?? null,
    selectedModelIds: account?.selectedModelIds ?? [],
    usage: account?.usage ?? unavailableAccountUsageSnapshot(),
  };
}
