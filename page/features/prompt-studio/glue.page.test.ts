/*
 * Checks that a change of account empties the studios and that a returning account gets back what
 * it had. The changes go through the hooks that startPromptStudio joins to mediaStudio, and a fake
 * panel keeps one string as the whole content of the studios.
 */
import { expect, test, vi } from "vitest";
import { mediaStudio } from "../../settings/login/account/media-studio.ts";
import { openPage } from "../../shell/fake-bridge.fixture.ts";
import { state } from "../../shell/state.ts";
import type { PageServices } from "../panel.ts";
import { startPromptStudio, studioWindow } from "./glue.ts";
import type { StudioPanel } from "./panel.ts";

test("what a user had in the studios waits for the account, whoever uses them meanwhile", async () => {
  openPage({});
  let owner: string | null = "first";
  const getPromptCorvantaMediaTasks = vi.fn(async () => []);
  const api = { getPromptCorvantaMediaTasks, currentVelmoraOwner: async () => owner };
  startPromptStudio({ api, account: () => state.account } as unknown as PageServices);
  let shown = "first's prompt";
  const resetAccount = () => {
    const replaced = shown;
    shown = "";
    return () => {
      shown = replaced;
    };
  };
  studioWindow.panel = { resetAccount } as Partial<StudioPanel> as StudioPanel;
  async function change(next: string | null): Promise<void> {
    // Suspending reads the owner who is leaving, so it has to come before owner changes below.
    mediaStudio.suspendAccount?.();
    expect(shown).toBe("");
    await studioWindow.mediaAccount.tasks();
    expect(getPromptCorvantaMediaTasks).not.toHaveBeenCalled();
    owner = next;
    mediaStudio.resumeAccount?.();
    // resumeAccount doesn't wait for bringBack, so a timer lets its promises settle first.
    await new Promise((resolve) => setTimeout(resolve));
  }

  // A refused key.
  await change("first");
  expect(shown).toBe("first's prompt");
  await change("second");
  expect(shown).toBe("");
  shown = "second's prompt";
  // Signed out.
  await change(null);
  // null has its own place among the accounts, and nothing was left there.
  expect(shown).toBe("");
  await change("first");
  expect(shown).toBe("first's prompt");
  await change("second");
  expect(shown).toBe("second's prompt");
});
