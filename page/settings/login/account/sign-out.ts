import { generations } from "../../../shell/guards.ts";
import { unavailableAccountUsageSnapshot } from "../../../shell/start/account-usage.ts";
import { mediaStudio } from "./media-studio.ts";
import type { LoginPage } from "./submit-login.ts";

/**
 * Has the host forget the account and its key; the gate then asks for another one. Rejects when the host keeps them. Once
 * the connection has changed otherwise, this changes nothing any more.
 */
export async function signOut(page: Pick<LoginPage, "state" | "render" | "refreshWorkbench">): Promise<void> {
  const { state, render } = page;
  if (state.accountConnectPending) return;
  const generation = ++generations.accountConnectionGeneration;
  const isCurrent = () => generation === generations.accountConnectionGeneration;
  mediaStudio.suspendAccount?.();
  state.accountUsageRefreshPending = false;
  state.accountRefreshPending = false;
  state.accountConnectPending = true;
  render();

  try {
    const connection = await corvantaApi.disconnectAccount();
    if (!isCurrent()) return;
    const usage = unavailableAccountUsageSnapshot();
    state.account = { connection, catalog: null, defaults: null, selectedModelIds: [], usage };
    state.accountModelSelectionDraft = null;
    state.accountSettingsMessage = "";
    state.settingsSaveStatus = "Velmora disconnected.";
    state.velmoraLoginScreen = "api-key";
    await page.refreshWorkbench();
  } finally {
    if (isCurrent()) {
      mediaStudio.resumeAccount?.();
      state.accountConnectPending = false;
      render();
    }
  }
}
