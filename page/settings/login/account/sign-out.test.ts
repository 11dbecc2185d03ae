/*
 * Signs out against a stubbed host, once with success and once with a refusal, and checks the
 * state that the page is left with.
 */
import { expect, test, vi } from "vitest";
import { accountState } from "../../../shell/state/account.ts";
import { account, connection } from "./accounts.fixture.ts";
import { signOut } from "./sign-out.ts";

/**
 * Shared by the tests, so a different answer is set for one call only.
 */
const disconnectAccount = vi.fn(async () => connection({ status: "unconfigured", keyHint: null }));
Object.assign(globalThis, { corvantaApi: { disconnectAccount } });

const signedIn = () => ({
  state: { ...accountState(), account: account(), settingsSaveStatus: "" },
  render: vi.fn(),
  refreshWorkbench: vi.fn(async () => {}),
});

test("nothing of the account stays, and the gate asks for another key", async () => {
  const page = signedIn();
  await signOut(page);
  expect(page.refreshWorkbench).toHaveBeenCalled();
  expect(page.state).toMatchObject({
    accountConnectPending: false,
    velmoraLoginScreen: "api-key",
    account: { connection: { status: "unconfigured" }, catalog: null, selectedModelIds: [] },
  });
});

// The rejection reaches the caller, yet the pending flag is cleared on the way out. The account is
// replaced only after the host has answered, so it still stands as connected.
test("an account that the host keeps is still there", async () => {
  const page = signedIn();
  disconnectAccount.mockRejectedValueOnce(new Error("busy"));
  await expect(signOut(page)).rejects.toThrow("busy");
  expect(page.state).toMatchObject({ accountConnectPending: false, account: { connection: { status: "connected" } } });
});
