import type { AccountBootstrap } from "../../../../shared/account/account-records.ts";
import { createLatestOnlyGuard } from "../../../controls/latest-only.ts";
import { generations } from "../../../shell/guards.ts";
import { accountConnectionAllowsWorkbench } from "../gate/login-view.ts";
import type { LoginState } from "./login-state.ts";

interface RefreshSteps {
  refresh(): Promise<unknown>;
  snapshot(): Promise<AccountBootstrap>;
  isCurrent(): boolean;
  apply(account: AccountBootstrap): void;
}

const refreshGuard = createLatestOnlyGuard();

/** Brings the models of a restored or newly connected account up to date, while the user works. */
export async function silentlyRefreshLoginModels(state: LoginState, render: () => void): Promise<void> {
  if (!state.account || !accountConnectionAllowsWorkbench(state.account.connection.status)) return;
  const isLatest = refreshGuard.begin();
  const generation = generations.accountConnectionGeneration;
  const site = siteOf(state.account);
  const isSameConnection = () => isLatest() && generation === generations.accountConnectionGeneration;
  state.accountRefreshPending = true;
  await refreshAccountModelsInBackground({
    refresh: () => corvantaApi.refreshAccountModels(),
    snapshot: () => corvantaApi.getAccountBootstrap(),
    isCurrent: () => isSameConnection() && state.account !== null && siteOf(state.account) === site,
    apply(account) {
      if (siteOf(account) !== site) return;
      state.accountModelSelectionDraft = draftAfter(state, account);
      state.account = account;
      render();
    },
  });
  if (!isSameConnection()) return;
  state.accountRefreshPending = false;
  render();
}

/** Never rejects. */
export async function refreshAccountModelsInBackground(steps: RefreshSteps): Promise<void> {
  try {
    const isRefreshed = await steps.refresh().then(
      () => true,
      () => false,
    );
    const account = await steps.snapshot();
    // A key that is no longer accepted closes the workbench, which says why and asks for another. After any other failure
    // the account stays as it was; its settings offer the refresh again and say what is wrong.
    const isOver = !accountConnectionAllowsWorkbench(account.connection.status);
    if ((isRefreshed || isOver) && steps.isCurrent()) steps.apply(account);
  } catch {
    // Nothing is known about the account then.
  }
}

const siteOf = ({ connection }: AccountBootstrap) => connection.siteId ?? "production";

/** A list that the user has changed stays, without the models that are gone; any other follows the saved one. */
function draftAfter({ account, accountModelSelectionDraft: draft }: LoginState, next: AccountBootstrap): string[] {
  const isChanged = draft && JSON.stringify(draft) !== JSON.stringify(account?.selectedModelIds);
  if (!isChanged) return [...next.selectedModelIds];
  return draft.filter((id) => next.catalog?.entries.some((entry) => entry.id === id && entry.composerEligible));
}
