import { expect, test, vi } from "vitest";
import { page } from "vitest/browser";
import { openPluginPanel } from "../shell/chrome/panels/plugin-panels.ts";
import { setSecondarySurface } from "../shell/chrome/surfaces.ts";
import { openPage } from "../shell/fake-bridge.fixture.ts";
import { startPanels } from "./glue.ts";

test("a panel is loaded at its first opening, mounted once, told when it goes out of sight, and says if it can't open", async () => {
  openPage({});
  const panel = { render: vi.fn(), hide: vi.fn() };
  const load = vi.fn(async () => ({ mount: () => panel }));
  startPanels({ "plugin-trial": load, "plugin-broken": () => Promise.reject(new Error("no such module")) });
  expect(await openPluginPanel("plugin-unknown")).toBe(false);
  expect(load).not.toHaveBeenCalled();

  const isShown = () => document.querySelector("#trial-plugin-panel:not(.hidden)") !== null;
  const leftEarly = openPluginPanel("plugin-trial");
  setSecondarySurface("none");
  await leftEarly;
  expect(isShown()).toBe(false);

  await openPluginPanel("plugin-trial");
  expect(isShown()).toBe(true);
  setSecondarySurface("none");
  expect([isShown(), panel.hide.mock.calls.length, load.mock.calls.length]).toEqual([false, 1, 1]);

  await openPluginPanel("plugin-broken");
  await expect.element(page.getByText("无法打开面板: no such module")).toBeVisible();
});
