/*
 * Checks the usage client against a gateway started for each test, and the parsers directly with
 * plain records. scriptAnswers sets the gateway's answer for one path, and the tests rely on its
 * own answers for the others. The clock is fixed, so the window and its hours are known in
 * advance.
 */
import { afterEach, beforeEach, expect, test } from "vitest";
import type { Answer } from "../../../dev/gateway/answer.ts";
import { practiceKey, type StandInGateway, startStandInGateway } from "../../../dev/gateway/stand-in-gateway.ts";
import { balanceData, parseBalance, parseUsageStatus } from "./balance.ts";
import { logTimestamp, parseLogs } from "./log-analysis.ts";
import { createVelmoraUsageClient } from "./usage-client.ts";

/**
 * At 10:20 the current hour counts as a whole: the 24 hours run from 11:00 the day before to 11:00
 * today.
 */
const now = "2026-03-02T10:20:00.000Z";
const windowStart = Date.parse("2026-03-01T11:00:00.000Z");

let gateway: StandInGateway;
beforeEach(async () => {
  gateway = await startStandInGateway();
});
afterEach(() => gateway.close());
/**
 * The base has a path of its own, which must not get into the request addresses: the scripted
 * paths start at the root.
 */
const readUsage = () =>
  createVelmoraUsageClient({ baseUrl: `${gateway.origin}/console/`, now: () => now })(practiceKey);

test("shows balance and consumption", async () => {
  // 250,000 quota come to 0.5, so the gateway's ratio is 500,000 to the unit. The entry's time,
  // 10:20, puts it into the last bucket, with 10 and 5 tokens making 15.
  const entry = { model_name: "gpt-5", quota: 250_000, prompt_tokens: 10, completion_tokens: 5, type: 2 };
  gateway.scriptAnswers("/api/log/token", { status: 200, body: { data: [{ ...entry, created_at: now }] } });
  const usage = await readUsage();
  expect(usage).toMatchObject({
    status: "available",
    displaySource: "account",
    displayRemainingAmount: 20,
    currency: "USD",
    consumedAmount: 0.5,
    requestCount: 1,
    coverage: "complete",
    windowEndedAt: "2026-03-02T11:00:00.000Z",
  });
  expect(usage.hourlyBuckets).toHaveLength(24);
  expect(usage.hourlyBuckets[23]).toMatchObject({ startedAt: "2026-03-02T10:00:00.000Z", tokens: 15, amount: 0.5 });
});

// The rows follow the client's checks: no complete answer, a refused status, a body of the wrong
// form, and one with used quota but no remaining one.
test.each<[Answer, string]>([
  [{ status: 200, cut: true }, "Velmora usage data could not be reached."],
  [{ status: 401 }, "Velmora rejected this API Key."],
  [{ status: 403 }, "This Velmora Key does not have permission to access usage for this site."],
  [{ status: 500 }, "Velmora usage service is temporarily unavailable."],
  [{ status: 200, body: "usage" }, "Velmora returned invalid usage data."],
  [{ status: 200, body: { data: { total_used: 3 } } }, "Velmora returned invalid usage data."],
])("%j leaves the usage unavailable", async (answer, message) => {
  gateway.scriptAnswers("/api/usage/token/", answer);
  expect(await readUsage()).toMatchObject({
    status: "unavailable",
    message,
    windowStartedAt: "2026-03-01T11:00:00.000Z",
    windowEndedAt: "2026-03-02T10:00:00.000Z",
  });
});

// Without a status there is no ratio and so no amount, while the quota still shows. The 0 tokens
// come from the balance, since missing logs would give null.
test("the balance shows without status and logs", async () => {
  gateway.scriptAnswers("/api/status", { status: 500 });
  gateway.scriptAnswers("/api/log/token", { status: 403 });
  expect(await readUsage()).toMatchObject({
    status: "available",
    displayRemainingQuota: 10_000_000,
    displayRemainingAmount: null,
    coverage: "unavailable",
    consumedAmount: null,
    totalUsedTokens: 0,
  });
});

const noStatus = { quotaPerUnit: null, currency: null };

// 1,000 quota for 2 is a ratio of 500, so 250 used make 0.5. With an amount of 0 no ratio is
// found, and both amounts stay null.
test.each([
  [
    "an older account",
    { token_unlimited: true, total_available: 500 },
    { displaySource: "account", displayRemainingQuota: 500 },
  ],
  ["an older key", { unlimited_quota: false, total_available: 5 }, { displaySource: "token", tokenRemainingQuota: 5 }],
  ["only what to show", { display_remaining_quota: 1 }, { displaySource: null, displayRemainingQuota: 1 }],
  [
    "a ratio from the balance itself",
    { token_remaining_quota: 1_000, token_remaining_amount: 2, total_used: 250 },
    { displayRemainingAmount: 2, totalUsedAmount: 0.5 },
  ],
  [
    "no ratio from an empty amount",
    { token_remaining_quota: 1_000, token_remaining_amount: 0, total_used: 250 },
    { displayRemainingAmount: null, totalUsedAmount: null },
  ],
  [
    "the balance record before its surroundings",
    { currency: "EUR", token_remaining_quota: 1, balance: { currency: "CNY" } },
    { currency: "CNY" },
  ],
])("reads %s", (_, data, expected) => {
  expect(parseBalance(balanceData({ data }) ?? {}, noStatus)?.balance).toMatchObject(expected);
});

// A list in place of the record reads like no status at all.
test.each([
  [
    { quota_display_type: "usd", quota_per_unit: 5 },
    { quotaPerUnit: 5, currency: "USD" },
  ],
  [{ quota_display_type: "USD", display_in_currency: false }, noStatus],
  [[], noStatus],
])("the status %j reads %j", (data, expected) => {
  expect(parseUsageStatus({ data })).toEqual(expected);
});

test.each([
  [1_767_225_600, 1_767_225_600_000],
  ["1767225600", 1_767_225_600_000],
  [1_767_225_600_000, 1_767_225_600_000],
  ["2026-01-01T00:00:00Z", 1_767_225_600_000],
  [" ", null],
  ["soon", null],
])("the log time %j is %j", (value, expected) => {
  expect(logTimestamp(value)).toBe(expected);
});

const logEntry = (at: number, more: object = {}) => ({
  created_at: at,
  model_name: "a",
  quota: 10,
  prompt_tokens: 1,
  completion_tokens: 1,
  type: 2,
  ...more,
});

test("the window holds its start and not its end; older entries count only as tokens", () => {
  const day = 24 * 3_600_000;
  const logs = parseLogs(
    { data: [windowStart - 1, windowStart, windowStart + day].map((at) => logEntry(at)) },
    null,
    now,
  );
  // Three entries of 2 tokens make 6 in all, but the first lies 1 ms too early and the last
  // exactly on the end.
  expect(logs).toMatchObject({ requestCount: 1, consumedQuota: 10, consumedAmount: null, totalTokens: 6 });
  expect(logs?.hourlyBuckets[0]?.requests).toBe(1);
});

test("an hour lists its models, the largest first, and tells successes apart", () => {
  // The second entry has another type, so it is a request without success; the third has no model
  // name and is dropped.
  const data = [
    logEntry(windowStart),
    logEntry(windowStart, { model_name: "b", quota: 30, type: 5 }),
    { created_at: 1 },
  ];
  expect(parseLogs({ data }, null, now)?.hourlyBuckets[0]).toMatchObject({
    requests: 2,
    successfulRequests: 1,
    models: [{ modelId: "b" }, { modelId: "a" }],
  });
});

// Partial needs both 1,000 entries and an oldest one after the start. Entries from an hour before
// the start fall outside the window, so no gap shows in it and it counts as complete.
test.each([
  [1_000, 3_600_000, "partial"],
  [999, 3_600_000, "complete"],
  [1_000, 0, "complete"],
  [1_000, -3_600_000, "complete"],
])("%i entries from %i ms after the start cover the window: %s", (length, after, coverage) => {
  const data = Array.from({ length }, () => logEntry(windowStart + after));
  expect(parseLogs({ data }, 1, now)?.coverage).toBe(coverage);
});
