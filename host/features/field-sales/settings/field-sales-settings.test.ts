/*
 * Saves settings with one test host and reads them with another on the same folder, so that what
 * counts is on disk and not in memory. The first test covers partial saves, the second the move of
 * keys from the document into the sealed file.
 */
import { readFileSync, writeFileSync } from "node:fs";
import { expect, test } from "vitest";
import { createSecretBox } from "../../../core/storage/secret-box.ts";
import { createTestFolder } from "../../../test-folder.fixture.ts";
import { createTestHost } from "../../../test-host.fixture.ts";

const keys = { amapJsApiKey: "my-key", amapSecurityCode: "my-code" };
const company = { id: "company", label: "公司", address: "上海市", lat: null, lng: null };
const secretBox = createSecretBox({
  available: true,
  // Reversing the bytes is enough to tell sealed text from clear text.
  encrypt: (text) => Buffer.from(text).reverse(),
  decrypt: (bytes) => Buffer.from(bytes).reverse().toString(),
});

test("the keys are sealed, and each setting changes alone", async () => {
  const folder = createTestFolder();
  const host = createTestHost(folder, { secretBox });
  await host.saveFieldSalesConfig({ ...keys, amapJsApiKey: " my-key ", defaultOriginId: "company" });
  // Names neither keys nor default origin, so both must survive from the save before.
  await host.saveFieldSalesConfig({ origins: [company] });
  const next = createTestHost(folder, { secretBox });
  const saved = { ...keys, origins: [company], defaultOriginId: "company" };
  expect(await next.getFieldSalesConfig()).toEqual({ ...saved, amapKeySource: "user" });
  expect(readFileSync(host.storageFile, "utf8")).not.toContain("my-");
  // An empty text or `null` clears a setting, whereas a field left out keeps its value.
  expect(await next.saveFieldSalesConfig({ amapJsApiKey: "", defaultOriginId: null })).toEqual({
    ...saved,
    amapJsApiKey: "",
    defaultOriginId: null,
  });
});

test("keys that an older document holds in the clear move to secure storage, once there is one", async () => {
  const folder = createTestFolder();
  const host = createTestHost(folder);
  await host.saveFieldSalesConfig({ origins: [company] });
  const document = JSON.parse(readFileSync(host.storageFile, "utf8"));
  // Writes the document as an older release left it, with the keys beside the origins.
  writeFileSync(host.storageFile, JSON.stringify({ ...document, fieldSalesConfig: { ...keys, origins: [company] } }));

  const without = createTestHost(folder);
  expect(await without.getFieldSalesConfig()).toMatchObject({ ...keys, amapKeySource: "user" });
  // Works without secure storage because the keys don't change; the next save changes one and is
  // refused.
  await without.saveFieldSalesConfig({ defaultOriginId: "company" });
  await expect(without.saveFieldSalesConfig({ amapJsApiKey: "other" })).rejects.toThrow("地图 Key 未保存");
  const sealed = createTestHost(folder, { secretBox });
  // This save writes the document anew, now without the keys.
  await sealed.saveFieldSalesConfig({ defaultOriginId: null });
  expect(readFileSync(sealed.storageFile, "utf8")).not.toContain("my-key");
  expect(await createTestHost(folder, { secretBox }).getFieldSalesConfig()).toMatchObject(keys);
});
