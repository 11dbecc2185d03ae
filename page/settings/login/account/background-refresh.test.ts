/*
 * Runs the silent refresh of the models against a stubbed host and checks what it leaves in the
 * login state. `answer` sets what the host says, separately for the refresh and for the snapshot
 * read after it, since a refresh can fail while the snapshot still tells something new.
 */
import { beforeEach, expect, test, vi } from "vitest";
import type { AccountBootstrap } from "../../../../shared/account/account-records.ts";
import { accountState } from "../../../shell/state/account.ts";
import { account, catalog, connection } from "./accounts.fixture.ts";
import { silentlyRefreshLoginModels } from "./background-refresh.ts";
import { changeSite } from "./change-site.ts";
import type { LoginState } from "./login-state.ts";

let state: LoginState;
beforeEach(() => {
  state = { ...accountState(), settingsSaveStatus: "", account: account() };
});

/**
 * The refresh succeeds unless a test passes its own; the snapshot is read in either case.
 */
function answer(refreshed: Partial<AccountBootstrap>, refreshAccountModels = async () => {}): void {
  const getAccountBootstrap = async () => account(refreshed);
  Object.assign(globalThis, { corvantaApi: { refreshAccountModels, getAccountBootstrap } });
}

const refreshed = { catalog: catalog("two", "three"), selectedModelIds: ["two"] };

// The account starts with "one" and "two" saved, and the new catalog holds "two" and "three". The
// first draft equals the saved list, so it counts as untouched and becomes the new one. The second
// differs: "three" stays although it isn't saved, and "one" goes because the catalog lacks it.
test.each([
  ["an untouched list follows the saved one", ["one", "two"], ["two"]],
  ["a changed list keeps what still exists", ["three", "one"], ["three"]],
  ["no list follows the saved one", null, ["two"]],
])("%s", async (_, draft, expected) => {
  answer(refreshed);
  state.accountModelSelectionDraft = draft;
  await silentlyRefreshLoginModels(state, vi.fn());
  expect(state.account).toMatchObject(refreshed);
  expect(state).toMatchObject({ accountModelSelectionDraft: expected, accountRefreshPending: false });
});

test("a failed refresh leaves the account as it was", async () => {
  answer(refreshed, () => Promise.reject(new Error("offline")));
  const before = state.account;
  await silentlyRefreshLoginModels(state, vi.fn());
  // `toBe` asks for the same object: a snapshot with equal content would fail here.
  expect(state.account).toBe(before);
  expect(state.accountRefreshPending).toBe(false);
});

// The refresh fails here as well, but the snapshot's status no longer opens the workbench, so it
// is applied all the same.
test("a key that was revoked meanwhile is told at once", async () => {
  const revoked = connection({ status: "reauth_required" });
  answer({ connection: revoked }, () => Promise.reject(new Error("invalid_api_key")));
  await silentlyRefreshLoginModels(state, vi.fn());
  expect(state.account?.connection).toEqual(revoked);
});

test("a refresh of an account that the user has left changes nothing, not even the pending flag", async () => {
  const asked = Promise.withResolvers<void>();
  answer(refreshed, () => asked.promise);
  const refresh = silentlyRefreshLoginModels(state, vi.fn());
  // Raises the connection generation while the refresh still waits, which makes its answer
  // outdated.
  changeSite(state, "test");
  // Stands for a newer operation that has set the flag; the outdated refresh must not clear it.
  state.accountRefreshPending = true;
  const left = state.account;
  asked.resolve();
  await refresh;
  expect(state.account).toBe(left);
  expect(state.accountRefreshPending).toBe(true);
});

test("an account that doesn't open the workbench isn't refreshed", async () => {
  const ask = vi.fn(async () => {});
  answer(refreshed, ask);
  state.account = account({ connection: connection({ status: "reauth_required" }) });
  await silentlyRefreshLoginModels(state, vi.fn());
  expect(ask).not.toHaveBeenCalled();
});
