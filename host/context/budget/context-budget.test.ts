/*
 * Checks the context budget on two levels: the pure snapshot builder with plain numbers, and a
 * host's getSessionContextBudget with replaced session state. The host cases settle which count is
 * used for a session and which limit applies to it. Their sums rest on messages of 100 tokens
 * each, so a change to the token estimate shifts the expected results.
 */
import { expect, test } from "vitest";
import type { ContextItem } from "../../../shared/context/context-item.ts";
import { createDefaultDesktopPreferences } from "../../../shared/preferences/desktop-preferences.ts";
import type { ModelContextLimit } from "../../../shared/preferences/model-context-limits.ts";
import type { FrozenProviderRoute } from "../../../shared/providers/frozen-provider-route.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { openHost } from "../../sessions/admission/working-host.fixture.ts";
import { buildContextBudgetSnapshot, type ContextBudgetInput } from "./budget-snapshot.ts";

const fingerprint = (digit: string) => `v1:${digit.repeat(64)}`;
const route: FrozenProviderRoute = {
  providerId: "own",
  model: "large",
  requestProtocol: "openai",
  configurationFingerprint: fingerprint("a"),
};

/** Each message counts 100 tokens. */
const messages = (count: number, role: "user" | "assistant" = "user"): ContextItem[] =>
  Array.from({ length: count }, (_, index) => ({
    type: "message",
    id: `${role}-${index}`,
    role,
    content: [{ type: "text", text: "x".repeat(384) }],
  }));

/**
 * The members are assigned last, so a test can add counts and preferences or replace the default
 * route of session "s".
 */
function budget(items: ContextItem[], members: Partial<CorvantaBackendHost> = {}) {
  const contextManager = { has: () => true, normalizedItems: () => items };
  const host = Object.assign(
    openHost().host,
    { contextManager, frozenRouteBySession: new Map([["s", route]]) },
    members,
  );
  return host.getSessionContextBudget({ id: "s" });
}

const userLimit = (large: ModelContextLimit) => ({
  preferences: { ...createDefaultDesktopPreferences(), modelContextLimits: { large } },
});

// By default compaction starts at 90% of the window: 80,000 of 100,000 stays below, but reaches a
// ratio of 0.8 exactly. The warning needs more than 75 after rounding, so 750 of 1000 is healthy
// while 755 gives 75.5, thus 76. A count above the window is capped at 100%. An estimate can
// trigger compaction but leaves the used share null, and a window of 0 counts as unknown.
test.each<[input: ContextBudgetInput, status: string, source: string, used: number | null, shouldCompact: boolean]>([
  [{ contextWindow: 100_000, providerUsageTokens: 80_000 }, "near_limit", "provider_usage", 80, false],
  [
    { contextWindow: 100_000, providerUsageTokens: 80_000, autoCompactRatio: 0.8 },
    "near_limit",
    "provider_usage",
    80,
    true,
  ],
  [{ contextWindow: 100_000, providerUsageTokens: 250_000 }, "near_limit", "provider_usage", 100, true],
  [{ contextWindow: 1000, countTokens: 750 }, "healthy", "count_tokens", 75, false],
  [{ contextWindow: 1000, countTokens: 755 }, "near_limit", "count_tokens", 76, false],
  [{ contextWindow: 1000, estimatedTokens: 900 }, "near_limit", "estimate", null, true],
  [{ contextWindow: 0, estimatedTokens: 900 }, "unknown", "unknown", null, false],
  [{ providerUsageTokens: 80_000 }, "unknown", "provider_usage", null, false],
  [{ contextWindow: 1000, compactionState: "paused" }, "paused", "estimate", null, false],
])("%o is %s", (input, status, source, usedPercent, shouldCompact) => {
  expect(buildContextBudgetSnapshot(input)).toMatchObject({ status, source, usedPercent, shouldCompact });
});

test("the provider's count holds only for the very configuration that it came from", () => {
  // The provider's count reaches up to the assistant's message. The two user messages after it add
  // 100 each, so 20,000 becomes 20,200. With another fingerprint the count is discarded and only
  // an estimate is left, which shows no used tokens.
  const reportedOn = (configurationFingerprint: string) =>
    budget([...messages(5), ...messages(1, "assistant"), ...messages(2)], {
      providerUsageTokensBySession: new Map([["s", 20_000]]),
      providerUsageRouteBySession: new Map([["s", { ...route, configurationFingerprint }]]),
    });
  // The count covers everything up to the model's last words.
  expect(reportedOn(fingerprint("a"))).toMatchObject({
    source: "provider_usage",
    usedTokens: 20_200,
    totalTokens: 272_000,
  });
  expect(reportedOn(fingerprint("b"))).toMatchObject({ source: "estimate", usedTokens: null });
});

test.each([
  ["covers the first 40 of 50 items", 50, true],
  ["is outdated once a compaction left fewer", 30, false],
])("the estimate of the last request %s", (_, items, shouldCompact) => {
  // The estimate of 9,000 covers 40 items. With 50 items the ten new ones bring it to 10,000,
  // above the limit of 9,900, which is 90% of 11,000. With 30 items it no longer fits the context,
  // and the messages that are left count just 3,000.
  const last = { tokens: 9_000, itemCount: 40, route };
  // The ten later items lift the estimate to the limit.
  const host = userLimit({ contextWindow: 11_000 });
  expect(
    budget(messages(items), { ...host, providerRequestEstimateBySession: new Map([["s", last]]) }).shouldCompact,
  ).toBe(shouldCompact);
});

test("the user's own limit wins over the route's window", () => {
  const withWindow = new Map([["s", { ...route, contextWindow: 2_000 }]]);
  const limit = userLimit({ contextWindow: 10_000, autoCompactPercent: 50 });
  // On the route's window of 2,000, 18 messages make 1,800 tokens and reach the default 90%
  // exactly.
  expect(budget(messages(18), { frozenRouteBySession: withWindow }).shouldCompact).toBe(true);
  const limited = (count: number) => budget(messages(count), { frozenRouteBySession: withWindow, ...limit });
  // Half of the user's 10,000 is 5,000: 49 messages stay at 4,900 and the fiftieth reaches the
  // limit. Under the route's window both would have been compacted.
  expect([limited(49).shouldCompact, limited(50).shouldCompact]).toEqual([false, true]);
});
