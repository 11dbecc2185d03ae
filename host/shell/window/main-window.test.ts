import { expect, test, vi } from "vitest";
import type { DesktopRuntime } from "../../../desktop/desktop-runtime.ts";
import { createTestFolder } from "../../test-folder.fixture.ts";
import { MainWindow } from "./main-window.ts";

test("two wishes for the window open one", () => {
  const open = vi.fn(() => new Promise(() => {}));
  const desktop = {
    application: { folders: { resources: "" } },
    appearance: { dark: false },
    windows: { workAreas: () => [], open },
  } as unknown as DesktopRuntime;
  const mainWindow = new MainWindow({
    desktop,
    platform: "darwin",
    bridgeScript: "",
    userStateRoot: createTestFolder(),
    exit: { intent: "normal", settled: false },
    writeDebugLog() {},
  });
  void mainWindow.createWindow();
  void mainWindow.createWindow();
  expect(open).toHaveBeenCalledOnce();
});
