import type { AccountRestoreSteps } from "../../../shell/start/start.ts";
import { accountConnectionAllowsWorkbench } from "../gate/login-view.ts";

export async function restoreStartupAccount(steps: AccountRestoreSteps): Promise<void> {
  try {
    const account = await steps.readAccount();
    steps.applyAccount(account);
    if (accountConnectionAllowsWorkbench(account.connection.status)) steps.onReady();
  } finally {
    // The login gate, too, is drawn only once the workbench has been read.
    await steps.refreshWorkbench();
  }
}
