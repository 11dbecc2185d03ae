import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { ProviderSettings } from "../../../shared/providers/provider-settings.ts";
import { createSecretBox, type TextEncryption } from "../../core/storage/secret-box.ts";
import { createDefaultProviderSettings } from "./provider-settings.ts";
import { ProviderStore } from "./provider-store.ts";

let root: string;
let storage: { available: boolean; refuses: boolean };

beforeEach(() => {
  root = mkdtempSync(join(tmpdir(), "provider-store-"));
  storage = { available: true, refuses: false };
  vi.spyOn(console, "warn").mockReturnValue();
});

afterEach(() => {
  vi.restoreAllMocks();
  rmSync(root, { recursive: true });
});

/** Gives another text each time, as a real one does. */
function encryption(): TextEncryption {
  let count = 0;
  return {
    get available() {
      return storage.available;
    },
    encrypt: (text) => Buffer.from(`${count++}|${text}`).reverse(),
    decrypt(bytes) {
      if (storage.refuses) throw new Error("refused");
      return Buffer.from(bytes).reverse().toString().split("|")[1]!;
    },
  };
}

const openStore = () => new ProviderStore(join(root, "state"), join(root, "legacy"), createSecretBox(encryption()));
const file = () => join(root, "state", "provider-settings.json");
const fileText = () => readFileSync(file(), "utf8");

function put(folder: string, text: string) {
  mkdirSync(join(root, folder), { recursive: true });
  writeFileSync(join(root, folder, "provider-settings.json"), text);
}

function withKey(settings: ProviderSettings, apiKey: string): ProviderSettings {
  const [first, ...others] = settings.providers;
  return { ...settings, providers: [{ ...first!, apiKey }, ...others] };
}

const firstKey = (settings: ProviderSettings) => settings.providers[0]!.apiKey;

test("the first start writes the defaults, which later reads find and leave alone", () => {
  const settings = openStore().read();
  expect(settings).toMatchObject({ activeProviderId: null, modelBindings: { reasoning: { providerId: null } } });
  expect(settings.providers.some((provider) => provider.enabled)).toBe(false);
  const written = statSync(file()).ino;
  openStore().read();
  expect(statSync(file()).ino).toBe(written);
});

test("keys are sealed in the file, in the clear for callers, and sealed once", () => {
  const relay = { relayBaseUrl: "https://relay.example", relayToken: "relay-secret", enabled: true };
  const written = openStore().write({ ...withKey(createDefaultProviderSettings(), "key-secret"), webTools: relay });
  const text = fileText();
  expect(text).not.toContain("secret");
  expect(openStore().read()).toEqual(written);
  expect(firstKey(written)).toBe("key-secret");
  openStore().write(written);
  expect(fileText()).toBe(text);
});

test("keys in the clear are read and sealed at once", () => {
  put("state", JSON.stringify(withKey(createDefaultProviderSettings(), "key-secret")));
  expect(firstKey(openStore().read())).toBe("key-secret");
  expect(fileText()).not.toContain("key-secret");
});

test("keys that cannot be opened stay in the file until new ones are entered", () => {
  const store = openStore();
  store.write(withKey(createDefaultProviderSettings(), "key-secret"));
  storage.refuses = true;
  const settings = store.read();
  expect(firstKey(settings)).toBe("");
  store.write({ ...settings, activeProviderId: settings.providers[0]!.id });
  storage.refuses = false;
  expect(firstKey(store.read())).toBe("key-secret");

  storage.refuses = true;
  store.write(withKey(store.read(), "new-secret"));
  storage.refuses = false;
  expect(firstKey(store.read())).toBe("new-secret");
  store.write(withKey(store.read(), ""));
  expect(firstKey(store.read())).toBe("");
});

test("without secure storage a key lasts as long as the store", () => {
  storage.available = false;
  const store = openStore();
  store.write(withKey(createDefaultProviderSettings(), "key-secret"));
  expect(firstKey(store.read())).toBe("key-secret");
  expect(fileText()).not.toContain("key-secret");
  expect(firstKey(openStore().read())).toBe("");
  expect(console.warn).toHaveBeenCalledOnce();
});

test("a provider that names a stored credential never has a key", () => {
  const settings = withKey(createDefaultProviderSettings(), "key-secret");
  settings.providers[0]!.credentialRef = "velmora-primary";
  expect(firstKey(openStore().write(settings))).toBe("");
  put("state", JSON.stringify(settings));
  expect(firstKey(openStore().read())).toBe("");
  expect(fileText()).not.toContain("key-secret");
});

test("a legacy file is taken over once and stays as it is", () => {
  const legacy = JSON.stringify({ ...createDefaultProviderSettings(), activeProviderId: "provider-glm" });
  put("legacy", legacy);
  expect(openStore().read().activeProviderId).toBe("provider-glm");
  put("legacy", "{}");
  expect(openStore().read().activeProviderId).toBe("provider-glm");
  expect(readFileSync(join(root, "legacy", "provider-settings.json"), "utf8")).toBe("{}");
});

test.each([
  ["is cut off", '{"providers":[{"apiKey":"key-se'],
  ["holds a number for a model", JSON.stringify({ providers: [{ name: "", baseUrl: "", apiKey: "", model: 5 }] })],
])("a file that %s makes room for the defaults and is kept", (_, text) => {
  put("state", text);
  expect(openStore().read()).toEqual(createDefaultProviderSettings());
  const kept = readdirSync(join(root, "state")).find((name) => name.includes(".corrupt-"))!;
  expect(readFileSync(join(root, "state", kept), "utf8")).toBe(text);
  expect(JSON.stringify(vi.mocked(console.warn).mock.calls)).not.toContain("key-se");
});

test("settings that cannot be read at the moment are not written over", () => {
  mkdirSync(file(), { recursive: true });
  expect(openStore().read()).toEqual(createDefaultProviderSettings());
  expect(readdirSync(join(root, "state"))).toEqual(["provider-settings.json"]);
  expect(statSync(file()).isDirectory()).toBe(true);
});

test("settings that are not valid are refused and change nothing", () => {
  const store = openStore();
  store.read();
  const text = fileText();
  const settings = createDefaultProviderSettings();
  Object.assign(settings.providers[0]!, { model: 5 });
  expect(() => store.write(settings)).toThrow("model");
  expect(fileText()).toBe(text);
});
