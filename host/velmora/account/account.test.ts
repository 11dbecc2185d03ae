import { expect, test } from "vitest";
import type { AccountErrorCode } from "../../../shared/account/account-errors.ts";
import { VelmoraAccessError } from "../access/account-errors.ts";
import { VelmoraAccountRemoteError, VelmoraModelCatalogError } from "../catalog/catalog-error.ts";
import { normalizeVelmoraCatalog } from "../catalog/normalize-catalog.ts";
import {
  accountWithError,
  asCoordinatorError,
  classifyFailure,
  projectionForState,
  unavailableUsage,
  unconfiguredAccount,
} from "./account-records.ts";
import {
  isPreferenceAvailable,
  normalizeRequestedModelIds,
  reconcileSelectedModelIds,
  selectInitialModelIds,
} from "./model-selection.ts";

const models = ["gpt-6.1-sol", "gpt-9", "gpt-8", "claude-sonnet-4-5", "a", "b", "c", "d", "e", "f"];
const data = [...models.map((id) => ({ id, supported_endpoint_types: ["anthropic"] })), { id: "gpt-image-2-c" }];
const catalog = normalizeVelmoraCatalog({ success: true, data }, "2026-01-01T00:00:00.000Z");

test.each<[AccountErrorCode, number, string]>([
  ["network_unavailable", 12, "offline_cached"],
  ["network_unavailable", 0, "unconfigured"],
  ["access_denied", 12, "reauth_required"],
  ["secure_storage_unavailable", 12, "secure_storage_unavailable"],
])("%s with %i models leaves the account %s", (code, modelCount, status) => {
  expect(accountWithError({ ...unconfiguredAccount(), modelCount }, code)).toMatchObject({ status, error: { code } });
});

test.each([
  [new VelmoraAccessError("rate_limited"), "rate_limited"],
  [new VelmoraAccountRemoteError("access_denied", ""), "access_denied"],
  [new VelmoraModelCatalogError(""), "catalog_invalid"],
  [Object.assign(new Error(), { code: "credential_invalid" }), "credential_corrupt"],
  [{ code: "secure_storage_unavailable" }, "secure_storage_unavailable"],
  [Object.assign(new Error(), { code: "unavailable" }), "persistence_failed"],
  [undefined, "persistence_failed"],
])("%s counts as %s", (failure, code) => {
  expect(classifyFailure(failure)).toBe(code);
});

test("a coordinator error carries the gateway's request number in the account", () => {
  const error = asCoordinatorError(new VelmoraAccessError("rate_limited", { supportId: "r-1" }), unconfiguredAccount());
  expect(error).toMatchObject({ code: "rate_limited", account: { error: { retryable: true, supportId: "r-1" } } });
});

test("a projection speaks the protocol of the default model, and needs one", () => {
  const state = { version: 1 as const, account: unconfiguredAccount(), catalog };
  const project = (modelId: string) =>
    projectionForState({ ...state, defaults: { modelId, reasoningEffort: null } }, "key");
  expect(project("claude-sonnet-4-5")).toMatchObject({ providerId: "account-velmora", requestProtocol: "anthropic" });
  expect(project("gone")).toMatchObject({ modelId: "gone", requestProtocol: "openai" });
  expect(projectionForState({ ...state, defaults: null }, "key")).toBeNull();
});

test("the placeholder usage tells no hours", () => {
  const usage = unavailableUsage();
  expect(usage).toMatchObject({ source: "none", windowStartedAt: null, windowEndedAt: null });
  expect(usage.hourlyBuckets.map(({ startedAt }) => startedAt)).toEqual(Array(24).fill(""));
});

test("a first selection holds the default, one model of each large family, then the catalogue", () => {
  const expected = ["gpt-9", "gpt-6.1-sol", "claude-sonnet-4-5", "gpt-8", "f", "e", "d", "c"];
  expect(selectInitialModelIds(catalog, "gpt-9")).toEqual(expected);
  expect(selectInitialModelIds(catalog, "gpt-image-2-c")[0]).toBe("gpt-6.1-sol");
});

test("an earlier selection stays while it holds the default", () => {
  expect(reconcileSelectedModelIds(["b", "gone", "b", "a"], catalog, "a")).toEqual(["b", "a"]);
  expect(reconcileSelectedModelIds(["b"], catalog, "a")).toEqual(selectInitialModelIds(catalog, "a"));
});

test.each([
  [
    [" A ", "a", "B"],
    ["a", "b"],
  ],
  [[], "At least one Velmora model must be selected."],
  [models.slice(1), "At most 8 Velmora models can be selected."],
  [["a", "gpt-image-2-c"], "The requested Velmora model is not available."],
  [["b"], "The default Velmora model must remain selected."],
])("a request for %j gives %j", (requested, expected) => {
  const normalize = () => normalizeRequestedModelIds(requested, catalog, "a");
  if (typeof expected === "string") expect(normalize).toThrow(expected);
  else expect(normalize()).toEqual(expected);
});

test.each([
  ["gpt-6.1-sol", "high", undefined, true],
  ["gpt-6.1-sol", "extreme", undefined, false],
  ["gpt-6.1-sol", null, undefined, false],
  ["a", null, undefined, true],
  ["a", null, [], false],
  ["gpt-image-2-c", null, undefined, false],
])("%s with effort %s in the selection %j is available: %s", (modelId, reasoningEffort, selection, expected) => {
  expect(isPreferenceAvailable({ modelId, reasoningEffort }, catalog, selection)).toBe(expected);
});
