/*
 * Runs the page start against a fake bridge and a stub account start, covering the two ways it can
 * fall short: no bridge at all, and a failing host call.
 */
import { beforeAll, expect, test, vi } from "vitest";
import { el } from "../elements.ts";
import { openPage } from "../fake-bridge.fixture.ts";
import { startShell } from "../glue.ts";
import { type AccountStart, loadBootstrap } from "./start.ts";

beforeAll(startShell);

const finishAccountLoading = vi.fn(async () => {});
const accountStart: AccountStart = {
  beginAccountLoading() {},
  restoreStartupAccount: async ({ readAccount }) => void (await readAccount()),
  finishAccountLoading,
  startAccountOpeningVideo() {},
  silentlyRefreshLoginModels() {},
};

test("a page without a bridge says so", async () => {
  openPage({});
  Reflect.deleteProperty(globalThis, "corvantaApi");
  await loadBootstrap(accountStart);
  expect(el.workspaceSignal.textContent).toBe("Renderer bridge is unavailable in this build.");
});

test("a start that fails says why and ends the loading", async () => {
  // The notice must show only the last part, without the remote call's prefix.
  const fail = () => Promise.reject(new Error("Error invoking remote method 'account:get': Error: The disk is full"));
  openPage({
    notifyRendererReady() {},
    onRuntimeEvent: () => () => {},
    getAccountBootstrap: fail,
    getBrandAssets: fail,
  });
  await loadBootstrap(accountStart);
  const texts = [...el.errorNotice.querySelectorAll("strong, span")].map(({ textContent }) => textContent);
  expect(texts).toEqual(["无法启动工作台", "The disk is full"]);
  // No account was applied, so the start ends as unsuccessful; the brand assets' failure is only
  // logged and adds no notice.
  expect(finishAccountLoading).toHaveBeenCalledWith(false);
});
