/*
 * Sends changes of the account's models to the host and brings the answers into the page state.
 * Each operation sets its pending flag and renders, awaits the host, then stores the result and a
 * message and renders again. The selection and the default share `changeAccount`, while the
 * refresh has its own course because it replaces the whole account. All of them compare the
 * connection generation before storing an answer, since the connection can change during the wait.
 */
import type { AccountBootstrap } from "../../../shared/account/account-records.ts";
import type { ModelPreference } from "../../../shared/account/model-preference.ts";
import { generations } from "../../shell/guards.ts";
import { refreshAccountUsage } from "../../shell/start/account-usage.ts";
import type { SettingsPage } from "../settings-page.ts";
import { accountSettingsErrorMessage } from "./error-message.ts";
import { t } from "./texts.ts";

export async function handleAccountModelSelection(page: SettingsPage, modelIds: string[]): Promise<void> {
  await changeAccount(page, "accountModelSelectionPending", t("list.saved"), async () => {
    const selectedModelIds = await corvantaApi.setAccountModelSelection({ modelIds });
    page.clearRuntimeError();
    return { selectedModelIds };
  });
}

export async function handleDefaultModelPreference(page: SettingsPage, preference: ModelPreference): Promise<void> {
  await changeAccount(page, "accountDefaultPending", t("default.saved"), async () => {
    const defaults = await corvantaApi.setDefaultModelPreference({ preference });
    page.clearRuntimeError();
    // The host has just given the old default to the threads that followed it, the viewed one among them.
    await page.refreshWorkbench();
    return { defaults };
  });
}

function untilConnectionChanges(): () => boolean {
  // The number is captured at the call, so this has to run before the first await; later it would
  // accept a connection that is already the new one.
  const generation = generations.accountConnectionGeneration;
  return () => generation === generations.accountConnectionGeneration;
}

async function changeAccount(
  page: SettingsPage,
  pending: "accountModelSelectionPending" | "accountDefaultPending",
  done: string,
  send: () => Promise<Partial<AccountBootstrap>>,
): Promise<void> {
  const { state } = page;
  // A second call during a running one is dropped, not queued.
  if (state[pending]) return;
  const isCurrent = untilConnectionChanges();
  state[pending] = true;
  state.accountSettingsMessage = "";
  page.render();
  try {
    const change = await send();
    if (isCurrent()) {
      // Merges into the account as it is now, not as it was when the request began, and leaves a
      // null account null.
      state.account &&= { ...state.account, ...change };
      // The draft gets its own copy of the stored ids, so the ticks match what the host accepted.
      if (change.selectedModelIds) state.accountModelSelectionDraft = [...change.selectedModelIds];
      state.accountSettingsMessage = done;
    }
  } catch (error) {
    if (isCurrent()) state.accountSettingsMessage = accountSettingsErrorMessage(error);
  }
  state[pending] = false;
  page.render();
}

const siteOf = (account: AccountBootstrap | null) => account?.connection.siteId ?? "production";

/** Once the connection has changed, this changes nothing any more: whoever changed it owns the state. */
export async function handleRefreshAccountModels(page: SettingsPage): Promise<void> {
  const { state } = page;
  if (state.accountRefreshPending) return;
  const site = siteOf(state.account);
  const isCurrent = untilConnectionChanges();
  // Besides the generation, the site has to match, so an account read for another site is not
  // stored.
  const isOwn = (account: AccountBootstrap) => isCurrent() && siteOf(account) === site;

  /** Returns the section's message. */
  async function refresh(): Promise<string> {
    await corvantaApi.refreshAccountModels();
    const account = await corvantaApi.getAccountBootstrap();
    if (!isOwn(account)) return "";
    state.account = account;
    state.accountModelSelectionDraft = [...account.selectedModelIds];
    page.clearRuntimeError();
    // The host has also routed prompts to the account again, which the composer must show.
    await Promise.all([refreshAccountUsage(), page.refreshWorkbench()]);
    return t("catalog.refreshed");
  }

  /** The host's account carries the failure, for example that the key is no longer valid. */
  async function takeFailure(error: unknown): Promise<string> {
    // If this read fails too, the account stays as it was, and the message still describes the
    // first error.
    const account = await corvantaApi.getAccountBootstrap().catch(() => null);
    if (account && isOwn(account)) state.account = account;
    return accountSettingsErrorMessage(error);
  }

  state.accountRefreshPending = true;
  state.accountSettingsMessage = "";
  page.render();
  // Covers failures after the account was stored as well, such as one while the workbench is
  // refreshed.
  const message = await refresh().catch(takeFailure);
  // The pending flag is left alone here; `openReplaceKeyDialog`, for one, leads to code that
  // clears it when it raises the generation.
  if (!isCurrent()) return;
  state.accountSettingsMessage = message;
  state.accountRefreshPending = false;
  page.render();
}
