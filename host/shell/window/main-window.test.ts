/*
 * Checks two rules of `MainWindow` against a fake desktop: overlapping calls open one window, and
 * a dead page is loaded again only if it had been ready.
 */
import { expect, test, vi } from "vitest";
import type { DesktopRuntime } from "../../../desktop/desktop-runtime.ts";
import { createSignal } from "../../../shared/signal.ts";
import { createTestFolder } from "../../test-folder.fixture.ts";
import { MainWindow } from "./main-window.ts";

function createMainWindow(open: () => Promise<unknown>) {
  // `controlsOverPage` is left undefined, so the macOS chrome is skipped although the platform is
  // darwin.
  const desktop = {
    application: { folders: { resources: "" } },
    appearance: { dark: false },
    screenCapture: { answerRequests() {} },
    windows: { workAreas: () => [], open },
  } as unknown as DesktopRuntime;
  return new MainWindow({
    desktop,
    platform: "darwin",
    bridgeScript: "",
    userStateRoot: createTestFolder(),
    exit: { intent: "normal", settled: false },
    writeDebugLog() {},
  });
}

test("two wishes for the window open one", () => {
  // A promise that never settles keeps the first opening under way when the second call comes.
  const open = vi.fn(() => new Promise(() => {}));
  const mainWindow = createMainWindow(open);
  void mainWindow.createWindow();
  void mainWindow.createWindow();
  expect(open).toHaveBeenCalledOnce();
});

test("a page whose process dies is loaded again, unless it dies before it is ready", async () => {
  const load = vi.fn(async () => {});
  const processGone = createSignal<string>();
  // Any member not given here answers with a fresh signal, so that every `on` call finds something
  // to subscribe to.
  const window = new Proxy<Record<string, unknown>>(
    { load, processGone },
    {
      // "then" would make it a promise.
      get: (own, name) => (name === "then" ? undefined : (own[String(name)] ?? createSignal())),
    },
  );
  const mainWindow = createMainWindow(async () => window);
  await mainWindow.createWindow();
  // The page isn't ready yet, so the one load stays that of `createWindow`.
  processGone.emit("crashed");
  expect(load).toHaveBeenCalledTimes(1);
  mainWindow.markRendererReady();
  processGone.emit("crashed");
  // The crash before this one reset the readiness, so this one loads nothing: two loads in all.
  processGone.emit("crashed");
  expect(load).toHaveBeenCalledTimes(2);
});
