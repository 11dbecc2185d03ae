/*
 * Pins what is derived from a provider's settings: the route fingerprint, the model's
 * compatibility, the request headers and the route description. The first, table-driven and header
 * tests share one provider and lay small changes over copies of it, so each row shows what a
 * single difference does. The description test instead changes one settings object step by step,
 * and its expectations depend on that order.
 */
import { expect, test } from "vitest";
import type { ProviderConfig, ProviderSettings } from "../../../shared/providers/provider-settings.ts";
import { resolveModelCompatibility } from "./model-compatibility.ts";
import { structuredHeaders } from "./provider-headers.ts";
import { createDefaultProviderSettings } from "./provider-settings.ts";
import { describeProviderRoute } from "./route-description.ts";
import { buildProviderRouteFingerprint } from "./route-fingerprint.ts";

/**
 * The mixed case of "Chat" matters: the fingerprint lowercases, trims and sorts the endpoint
 * types, so the pinned hash covers that step too.
 */
const provider: ProviderConfig = {
  id: "own",
  kind: "anthropic",
  name: "Own",
  baseUrl: "https://models.example/v1",
  apiKey: "key",
  model: "own-1",
  enabled: true,
  endpointTypes: ["Chat", "vision"],
};

// A literal hash is compared because stored fingerprints must still match. Reordering or adding a
// member in the serialized identity changes the hash even when no setting changed.
test("a fingerprint is the same in every version of the application", () => {
  expect(buildProviderRouteFingerprint(provider)).toBe(
    "v1:d72b26bbbd049f296ed9fb290dffc3dd1bbb100bb7736d063322569b7ab5706f",
  );
});

// True rows change members outside the identity or spell the same value differently: a blank
// credentialRef and a contextWindow of 0 both become null, and "x-api-key" is the default. False
// rows each change one value that stays different after normalizing.
test.each<[Partial<ProviderConfig>, boolean]>([
  [{ apiKey: "other", name: "Other", model: "other", enabled: false, id: "other" }, true],
  [{ anthropicAuthHeader: "x-api-key", credentialRef: " ", contextWindow: 0 }, true],
  [{ endpointTypes: [" vision ", "chat"] }, true],
  [{ baseUrl: " https://models.example/ " }, true],
  [{ baseUrl: "https://models.example/v2" }, false],
  [{ kind: "anthropic-compatible" }, false],
  [{ anthropicAuthHeader: "bearer" }, false],
  [{ credentialRef: "velmora-primary" }, false],
  [{ contextWindow: 1000 }, false],
  [{ supportsTools: false }, false],
  [{ toolContractVersion: "2" }, false],
])("a provider changed by %j keeps its fingerprint: %s", (change, same) => {
  const changed = buildProviderRouteFingerprint({ ...provider, ...change });
  expect(changed === buildProviderRouteFingerprint(provider)).toBe(same);
});

// Takes facts away step by step. Tool support without a contract version makes the model unknown,
// and the stated window of 200,000 is then withheld as null. Without tool support no version is
// needed, so "none" still counts as known.
test("a model is known only when all that is planned with is stated", () => {
  const facts = { modelId: "m", providerId: "p", endpointTypes: ["responses", "chat"], contextWindow: 200_000 };
  expect(resolveModelCompatibility({ ...facts, supportsTools: true, toolContractVersion: " 2 " })).toEqual({
    modelId: "m",
    providerId: "p",
    protocol: "chat",
    endpointTypes: ["chat", "responses"],
    text: true,
    multimodal: true,
    supportsTools: true,
    toolContractVersion: "2",
    contextWindow: 200_000,
    source: "known",
    compatibilityKey: "chat|chat,responses|true|true|true|2",
  });
  expect(resolveModelCompatibility({ ...facts, supportsTools: true })).toMatchObject({
    protocol: "chat",
    source: "unknown",
    contextWindow: null,
  });
  expect(resolveModelCompatibility({ ...facts, supportsTools: false })).toMatchObject({
    source: "known",
    toolContractVersion: "none",
  });
  // Unstated facts leave their place in the key empty instead of dropping it, so the fields keep
  // their positions.
  expect(resolveModelCompatibility({ modelId: "m", providerId: "p" }).compatibilityKey).toBe(
    "unknown||false|false||unknown",
  );
});

// An explicit protocol wins over the provider's kind, so an anthropic provider asked as "openai"
// sends a bearer key. Without a key even the anthropic-version header is left out.
test.each<[string, Partial<ProviderConfig>, "openai" | "anthropic" | undefined, Record<string, string>]>([
  ["its own protocol", {}, undefined, { "x-api-key": "key", "anthropic-version": "2023-06-01" }],
  [
    "a bearer key",
    { anthropicAuthHeader: "bearer" },
    "anthropic",
    { authorization: "Bearer key", "anthropic-version": "2023-06-01" },
  ],
  ["the other protocol", {}, "openai", { authorization: "Bearer key" }],
  ["no key", { apiKey: "" }, "anthropic", {}],
  [
    "attribution",
    { kind: "openrouter" },
    undefined,
    { authorization: "Bearer key", "http-referer": "http://localhost/corvanta", "x-title": "Corvanta" },
  ],
])("a provider is addressed with %s", (_, change, protocol, expected) => {
  expect(structuredHeaders({ ...provider, ...change }, protocol)).toEqual({
    "content-type": "application/json",
    accept: "application/json",
    ...expected,
  });
});

test("the route description names what serves each kind of call", () => {
  // A provider in the list is not enough: until activeProviderId names it, the route is not
  // configured.
  const settings: ProviderSettings = { ...createDefaultProviderSettings(), providers: [provider] };
  expect(describeProviderRoute(settings).configured).toBe(false);
  settings.activeProviderId = "own";
  settings.modelBindings.vision.model = "own-eyes";
  expect(describeProviderRoute(settings)).toEqual({
    label: "Own routed",
    detail: "Reasoning Own:own-1 | Vision Own:own-eyes | Embedding pending",
    configured: true,
  });
  // An empty key makes the route unconfigured again, and a credentialRef can stand in for the key.
  settings.providers = [{ ...provider, apiKey: "" }];
  expect(describeProviderRoute(settings).configured).toBe(false);
  settings.providers = [{ ...provider, apiKey: "", credentialRef: "velmora-primary" }];
  expect(describeProviderRoute(settings).configured).toBe(true);
});
