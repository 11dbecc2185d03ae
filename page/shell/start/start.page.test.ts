import { beforeAll, expect, test } from "vitest";
import { el } from "../elements.ts";
import { openPage } from "../fake-bridge.fixture.ts";
import { startShell } from "../glue.ts";
import { directStart } from "./direct-start.ts";
import { loadBootstrap } from "./start.ts";

beforeAll(startShell);

test("a page without a bridge says so", async () => {
  openPage({});
  Reflect.deleteProperty(globalThis, "corvantaApi");
  await loadBootstrap(directStart);
  expect(el.workspaceSignal.textContent).toBe("Renderer bridge is unavailable in this build.");
});

test("a start that fails says why and ends the loading", async () => {
  const fail = () => Promise.reject(new Error("Error invoking remote method 'account:get': Error: The disk is full"));
  openPage({ notifyRendererReady() {}, getAccountBootstrap: fail, getBrandAssets: fail });
  await loadBootstrap(directStart);
  const texts = [...el.errorNotice.querySelectorAll("strong, span")].map(({ textContent }) => textContent);
  expect(texts).toEqual(["Failed to boot the desktop workbench", "The disk is full"]);
});
