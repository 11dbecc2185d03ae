import { type AccountStart, accountConnectionAllowsWorkbench } from "./start.ts";

/** Opens the workbench without asking for an account. The login gate, which isn't built yet, takes this place. */
export const directStart: AccountStart = {
  beginAccountLoading() {},
  async restoreStartupAccount({ readAccount, applyAccount, onReady, refreshWorkbench }) {
    const account = await readAccount();
    applyAccount(account);
    if (accountConnectionAllowsWorkbench(account)) onReady();
    await refreshWorkbench();
  },
  async finishAccountLoading() {},
  startAccountOpeningVideo() {},
  silentlyRefreshLoginModels() {},
};
