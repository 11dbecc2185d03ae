/*
 * Runs the settings tab in a browser page against faked bridge calls. The tests check that typed
 * text outlives late keys and repeated loads, and that a failed read blocks saving.
 */
import { expect, test, vi } from "vitest";
import { page } from "vitest/browser";
import type { CorvantaApi } from "../../../../bridge/bridge-api.ts";
import type { FieldSales } from "../field-sales.ts";
import { SettingsTab } from "./settings-tab.ts";

const company = { id: "company", label: "公司", address: "中山路1号", lat: 1, lng: 2 };
/**
 * No home origin is stored, so its input starts empty and can only appear in a save through
 * typing.
 */
const stored = { amapJsApiKey: "", amapSecurityCode: "", origins: [company], defaultOriginId: "company" };

function open(members: Partial<CorvantaApi>): SettingsTab {
  // draw renders at once, so state changes reach the page without a frame around the tab. The
  // closure uses settings before it is assigned, which works only while the constructor doesn't
  // draw.
  const settings = new SettingsTab({ api: members, draw: () => settings.render() } as unknown as FieldSales);
  document.body.replaceChildren(settings.dom);
  return settings;
}

test("an address that is typed while the relay is slow to lend its keys stays, beside what was stored", async () => {
  // Left unresolved until the typing is done, which holds the load between its first and second
  // draw.
  const lent = Promise.withResolvers<Awaited<ReturnType<CorvantaApi["amapGetJsConfig"]>>>();
  const fsSaveConfig = vi.fn<CorvantaApi["fsSaveConfig"]>(async (saved) => saved as never);
  const read = open({
    fsGetConfig: async () => ({ ...stored, amapKeySource: "none" }),
    amapGetJsConfig: () => lent.promise,
    fsSaveConfig,
  }).loadFieldSalesSettings();
  const home = page.getByRole("textbox", { name: "家地址" });
  await home.fill("人民路2号");
  lent.resolve({ ok: true, jsApiKey: "lent", securityJsCode: "lent" });
  await read;
  await expect.element(home).toHaveValue("人民路2号");
  await page.getByRole("button", { name: "保存" }).click();
  // The key goes out empty although one was lent: lent keys reach the config, never the draft.
  expect(fsSaveConfig.mock.lastCall?.[0]).toMatchObject({
    amapJsApiKey: "",
    origins: [company, { id: "home", address: "人民路2号" }],
  });
});

test("what is typed stays when the user looks at another tab", async () => {
  const fsGetConfig = async () => ({ ...stored, amapKeySource: "none" as const });
  const settings = open({ fsGetConfig, amapGetJsConfig: async () => ({ ok: false }) as never });
  const home = page.getByRole("textbox", { name: "家地址" });
  await settings.loadFieldSalesSettings();
  await home.fill("人民路2号");
  // The draft now differs from the snapshot of the first load, so this call returns before
  // reading.
  await settings.loadFieldSalesSettings();
  await expect.element(home).toHaveValue("人民路2号");
});

test("settings that can't be read can't be overwritten either", async () => {
  // The rejected read leaves the config null, and that disables the button.
  await open({ fsGetConfig: () => Promise.reject(new Error("busy")) }).loadFieldSalesSettings();
  await expect.element(page.getByRole("button", { name: "保存" })).toBeDisabled();
});
