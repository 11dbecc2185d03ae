/*
 * Checks that restoring the account at startup ends with reading the workbench, both when the
 * account can't be read and when it is logged out.
 */
import { expect, test, vi } from "vitest";
import { account, connection } from "./accounts.fixture.ts";
import { restoreStartupAccount } from "./startup-restore.ts";

const steps = (readAccount: () => Promise<ReturnType<typeof account>>) => ({
  readAccount,
  applyAccount: vi.fn(),
  onReady: vi.fn(),
  refreshWorkbench: vi.fn(async () => {}),
});

test("the workbench is read whatever becomes of the account, since the login gate needs it too", async () => {
  const failing = steps(() => Promise.reject(new Error("The disk is full")));
  // The error has to come through, too: reading the workbench must not swallow it.
  await expect(restoreStartupAccount(failing)).rejects.toThrow("The disk is full");
  expect(failing.refreshWorkbench).toHaveBeenCalled();

  const loggedOut = steps(async () => account({ connection: connection({ status: "unconfigured" }) }));
  await restoreStartupAccount(loggedOut);
  expect(loggedOut.refreshWorkbench).toHaveBeenCalled();
  // An unconfigured account doesn't open the workbench, so nothing is reported as ready.
  expect(loggedOut.onReady).not.toHaveBeenCalled();
});
