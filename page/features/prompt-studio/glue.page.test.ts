import { expect, test, vi } from "vitest";
import type { AccountBootstrap } from "../../../shared/account/account-records.ts";
import { mediaStudio } from "../../settings/login/account/media-studio.ts";
import { openPage } from "../../shell/fake-bridge.fixture.ts";
import { state } from "../../shell/state.ts";
import type { PageServices } from "../panel.ts";
import { startPromptStudio, studioWindow } from "./glue.ts";
import type { StudioPanel } from "./panel.ts";

const account = (keyHint: string) => ({ connection: { siteId: "production", keyHint } }) as AccountBootstrap;

test("a refused key leaves the user's work in the studios, and an accepted one doesn't", async () => {
  openPage({});
  const getPromptCorvantaMediaTasks = vi.fn(async () => []);
  startPromptStudio({ api: { getPromptCorvantaMediaTasks }, account: () => state.account } as unknown as PageServices);
  const restore = vi.fn();
  const resetAccount = vi.fn(() => restore);
  studioWindow.panel = { resetAccount } as Partial<StudioPanel> as StudioPanel;
  state.account = account("old");

  mediaStudio.suspendAccount?.();
  expect(resetAccount).toHaveBeenCalledOnce();
  await studioWindow.mediaAccount.tasks();
  expect(getPromptCorvantaMediaTasks).not.toHaveBeenCalled();
  mediaStudio.resumeAccount?.();
  expect(restore).toHaveBeenCalledOnce();

  mediaStudio.suspendAccount?.();
  state.account = account("new");
  mediaStudio.resumeAccount?.();
  expect(resetAccount).toHaveBeenCalledTimes(2);
  expect(restore).toHaveBeenCalledOnce();
});
