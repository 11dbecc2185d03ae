import { expect, test } from "vitest";
import type { ProviderConfig } from "../../../shared/providers/provider-settings.ts";
import { structuredHeaders } from "./provider-headers.ts";
import { createDefaultProviderSettings, normalizeProviderSettings } from "./provider-settings.ts";

const provider = (members: Partial<ProviderConfig>): ProviderConfig => ({
  id: "own",
  kind: "openai-compatible",
  name: "Own",
  baseUrl: "https://models.example",
  apiKey: "",
  model: "own-1",
  enabled: true,
  ...members,
});

test("blank members take the values of the kind, and the rest of a provider stays", () => {
  const own = { ...provider({ kind: "deepseek", name: " ", baseUrl: "", model: "", apiKey: " key " }), note: 1 };
  const [first] = normalizeProviderSettings({ providers: [{ ...own, credentialRef: " " }] }).providers;
  expect(first).toEqual({
    ...own,
    name: "DeepSeek",
    baseUrl: "https://api.deepseek.com/v1",
    apiKey: "key",
    model: "deepseek-chat",
    anthropicAuthHeader: "x-api-key",
  });
});

test.each([
  ["localhost:1234/v1", "http://localhost:1234/v1"],
  ["192.168.1.5", "http://192.168.1.5"],
  ["studio.local/v1", "http://studio.local/v1"],
  ["api.models.example/v1", "https://api.models.example/v1"],
  ["HTTP://localhost", "HTTP://localhost"],
])("the address %s is completed to %s", (baseUrl, completed) => {
  expect(normalizeProviderSettings({ providers: [provider({ baseUrl })] }).providers[0]?.baseUrl).toBe(completed);
});

test.each<[Partial<ProviderConfig>, string]>([
  [{ baseUrl: "http://me:w%40rd@box.lan/v1" }, "me:w@rd"],
  [{ baseUrl: "me@box.lan/v1", kind: "anthropic-compatible", apiKey: "old" }, "me:"],
])("the login in the address of %j is kept as its key, and sent as a login", (given, login) => {
  const [own] = normalizeProviderSettings({ providers: [provider(given)] }).providers;
  const authorization = `Basic ${Buffer.from(login).toString("base64")}`;
  expect(own).toMatchObject({ baseUrl: "http://box.lan/v1", apiKey: authorization });
  expect(structuredHeaders(own!)).toMatchObject({ authorization });
});

test("a missing seed comes back, disabled and last, unless there is another provider of its kind", () => {
  const { providers } = normalizeProviderSettings({ providers: [provider({ kind: "glm" })] });
  expect(providers.filter(({ kind }) => kind === "glm")).toHaveLength(1);
  expect(providers.at(-1)).toMatchObject({ id: "provider-anthropic-compatible", enabled: false });
  expect(providers).toHaveLength(createDefaultProviderSettings().providers.length);
});

test.each([
  [null, null],
  ["own", "own"],
  ["off", "off"],
  ["gone", "own"],
  [undefined, "own"],
])("with %j as the active provider, %j is", (given, expected) => {
  const providers = [provider({ id: "off", enabled: false }), provider({})];
  expect(normalizeProviderSettings({ providers, activeProviderId: given }).activeProviderId).toBe(expected);
});

test("without an enabled provider none takes the place of a missing active one", () => {
  const settings = normalizeProviderSettings({ providers: [provider({ enabled: false })], activeProviderId: "gone" });
  expect(settings.activeProviderId).toBeNull();
  expect(settings.modelBindings.reasoning.providerId).toBe("own");
});

test("each binding treats null, a missing provider and a missing model in its own way", () => {
  const providers = [provider({}), provider({ id: "glm", kind: "glm", model: "glm-4-plus" })];
  const normalize = (bindings: object) =>
    normalizeProviderSettings({ providers, activeProviderId: "own", ...bindings });
  const lost = { providerId: "gone", model: " m " };

  expect(normalize({ modelBindings: { reasoning: lost, vision: lost, embedding: lost } }).modelBindings).toEqual({
    reasoning: { providerId: "own", model: "m" },
    vision: { providerId: "own", model: "m" },
    embedding: { providerId: null, model: "m" },
  });
  expect(
    normalize({ modelBindings: { reasoning: { providerId: "glm" }, vision: { providerId: "glm", model: "" } } })
      .modelBindings,
  ).toEqual({
    reasoning: { providerId: "glm", model: "glm-5.1" },
    vision: { providerId: "glm", model: "glm-4.5v" },
    embedding: { providerId: null, model: "" },
  });
  const unbound = normalize({
    modelBindings: { reasoning: { providerId: null, model: "m" } },
    toolBindings: { webSearch: { providerId: null, enabled: false } },
  });
  expect(unbound.modelBindings.reasoning).toEqual({ providerId: null, model: "m" });
  expect(unbound.toolBindings.webSearch).toEqual({ providerId: "own", backend: "zai-web-tools", enabled: false });
});

test.each([
  [
    { relayBaseUrl: " ", relayToken: "t", enabled: false },
    { relayBaseUrl: "", enabled: true },
  ],
  [
    { relayBaseUrl: " https://relay.example ", relayToken: " t " },
    { relayBaseUrl: "https://relay.example", relayToken: "t", enabled: false },
  ],
  [
    { relayBaseUrl: "https://relay.example", relayToken: " ", enabled: true },
    { relayBaseUrl: "https://relay.example", enabled: true },
  ],
])("web tools %j become %j", (given, expected) => {
  expect(normalizeProviderSettings({ webTools: given }).webTools).toEqual(expected);
});
