/*
 * Lays each row's members over a minimal valid route and checks whether the result still passes.
 */
import { expect, test } from "vitest";
import { isFrozenProviderRoute } from "./frozen-provider-route.ts";

// 2 ** 53 is the first whole number beyond the safe integers, which `z.int()` refuses.
test.each([
  [{}, true],
  [{ endpointTypes: [], contextWindow: 1, supportsTools: false, toolContractVersion: "1" }, true],
  [{ configurationFingerprint: `v1:${"0a".repeat(32)}` }, true],
  [{ configurationFingerprint: `v1:${"0A".repeat(32)}` }, false],
  [{ configurationFingerprint: `v1:${"0".repeat(63)}` }, false],
  [{ apiKey: "secret" }, false],
  [{ model: " " }, false],
  [{ requestProtocol: "responses" }, false],
  [{ endpointTypes: [" "] }, false],
  [{ contextWindow: 0 }, false],
  [{ contextWindow: 1.5 }, false],
  [{ contextWindow: 2 ** 53 }, false],
])("a route with %j: %s", (members, valid) => {
  // The spread comes last so that a row can replace a required member, as `model` does.
  expect(isFrozenProviderRoute({ providerId: "p", model: "m", requestProtocol: "openai", ...members })).toBe(valid);
});
