/*
 * Takes the page from its first render to a loaded workbench. It subscribes to runtime events,
 * lets the given account start restore the account and refresh the workbench while the brand
 * assets load, then reads diagnostics and asks for a new file listing. The account start decides
 * when the workbench opens and gets its steps as callbacks, so a login gate can be swapped in
 * without changing this sequence. Success and failure both end by closing the loading state.
 */
import type { AccountBootstrap } from "../../../shared/account/account-records.ts";
import { accountConnectionAllowsWorkbench } from "../../settings/login/gate/login-view.ts";
import { t } from "../../texts/shell-texts.ts";
import { el } from "../elements.ts";
import { generations } from "../guards.ts";
import { clearRuntimeError, setRuntimeError, setStatusChip } from "../notices.ts";
import { render } from "../render.ts";
import { workspaceTreeOutdated } from "../signals.ts";
import { state } from "../state.ts";
import { refreshBootstrap } from "../threads/bootstrap-refresh.ts";
import { handleRuntimeEvent } from "../turns/event-intake.ts";
import { refreshAccountUsage } from "./account-usage.ts";
import { refreshDiagnostics } from "./diagnostics.ts";

/** How the account is brought back when the page starts: the login gate's part of the start. */
export interface AccountStart {
  beginAccountLoading(): void;
  /** Reads and applies the account, calls `onReady` when it opens the workbench, and refreshes the workbench. */
  restoreStartupAccount(steps: AccountRestoreSteps): Promise<void>;
  /** Resolves when the loading overlay has been up long enough. */
  finishAccountLoading(success: boolean): Promise<void>;
  startAccountOpeningVideo(): void;
  silentlyRefreshLoginModels(): void;
}

export interface AccountRestoreSteps {
  readAccount(): Promise<AccountBootstrap>;
  applyAccount(account: AccountBootstrap): void;
  /**
   * Call it after `applyAccount`: the usage refresh that it starts returns at once while no
   * account is set.
   */
  onReady(): void;
  refreshWorkbench(): Promise<unknown>;
}

/** Starts the page, once. */
export async function loadBootstrap(accountStart: AccountStart): Promise<void> {
  // Without the bridge, the first use of `corvantaApi` would throw, so the start ends here and the
  // account start is never called.
  if (!("corvantaApi" in globalThis)) {
    render();
    el.workspaceSignal.textContent = "Renderer bridge is unavailable in this build.";
    setStatusChip(t("bridgeError"));
    return;
  }
  accountStart.beginAccountLoading();
  state.accountBootstrapPending = true;
  render();
  try {
    corvantaApi.notifyRendererReady();
    corvantaApi.onRuntimeEvent(handleRuntimeEvent);
    const restored = accountStart.restoreStartupAccount({
      readAccount: () => corvantaApi.getAccountBootstrap(),
      applyAccount(account) {
        state.account = account;
      },
      onReady() {
        performance.mark("opening-clip-requested");
        accountStart.startAccountOpeningVideo();
        accountStart.silentlyRefreshLoginModels();
        // Not awaited, so a slow usage answer doesn't hold up the workbench.
        void loadAccountUsage();
      },
      refreshWorkbench: () => refreshBootstrap(false, false),
    });
    // Only the account's restore can reject here, as the brand assets catch their own failure. A
    // rejection skips the diagnostics and the file listing.
    await Promise.all([restored, loadBrandAssets()]);
    clearRuntimeError();
    render();
    await refreshDiagnostics();
    workspaceTreeOutdated.emit();
    performance.mark("workbench-loaded");
  } catch (error) {
    setRuntimeError("Failed to boot the desktop workbench", error);
  }
  // Stands after the catch so that a failed start also ends the loading; without an account the
  // status is undefined.
  await accountStart.finishAccountLoading(accountConnectionAllowsWorkbench(state.account?.connection.status));
  state.accountBootstrapPending = false;
  state.accountUsageRefreshPending = false;
  render();
}

/** A window without its pictures is better than none. */
async function loadBrandAssets(): Promise<void> {
  try {
    state.brandAssets = await corvantaApi.getBrandAssets();
  } catch (error) {
    console.error("The brand assets could not be read:", error);
  }
}

async function loadAccountUsage(): Promise<void> {
  const generation = generations.accountConnectionGeneration;
  state.accountUsageRefreshPending = true;
  render();
  await refreshAccountUsage();
  // If the generation was 3 at the request and is 4 now, the flag belongs to whoever changed the
  // connection and is left alone.
  if (generation !== generations.accountConnectionGeneration) return;
  state.accountUsageRefreshPending = false;
  render();
}
