/*
 * Checks the account screen's usage refresh against a fake bridge: a late answer must not touch a
 * changed connection, and a finished refresh must report its result and lower its flag.
 */
import { expect, test } from "vitest";
import type { AccountBootstrap } from "../../../shared/account/account-records.ts";
import type { VelmoraUsageSnapshot } from "../../../shared/account/usage.ts";
import { openPage } from "../fake-bridge.fixture.ts";
import { generations } from "../guards.ts";
import { state } from "../state.ts";
import { handleRefreshAccountUsage, unavailableAccountUsageSnapshot } from "./account-usage.ts";

const account = { connection: { siteId: "production" }, usage: unavailableAccountUsageSnapshot() } as AccountBootstrap;

// The promise stays open until the generation has moved on, which puts the connection change in
// the middle of the request.
test("the usage of an account that the user has left is dropped", async () => {
  const answer = Promise.withResolvers<VelmoraUsageSnapshot>();
  openPage({ getAccountUsage: () => answer.promise });
  state.account = account;
  const refresh = handleRefreshAccountUsage();
  generations.accountConnectionGeneration++;
  answer.resolve({ ...account.usage, status: "available" });
  await refresh;
  // Identity matters here: an accepted answer would have put a changed copy in place of this
  // object.
  expect(state.account).toBe(account);
  expect(state.accountSettingsMessage).toBe("");
});

test("a refresh says what it came to", async () => {
  for (const [usage, message] of [
    [async () => ({ ...account.usage, status: "available" as const }), "用量已刷新。"],
    [() => Promise.reject(new Error("offline")), "暂时无法同步用量。"],
  ] as const) {
    openPage({ getAccountUsage: usage });
    state.account = account;
    await handleRefreshAccountUsage();
    expect(state).toMatchObject({ accountSettingsMessage: message, accountUsageRefreshPending: false });
  }
});
