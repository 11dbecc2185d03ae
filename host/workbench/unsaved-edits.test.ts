/*
 * Checks with a test desktop that unsaved edits make a quit ask first and are listed among the
 * tasks that hold up an update.
 */
import { expect, test } from "vitest";
import { createTestDesktop } from "../test-desktop.fixture.ts";
import { createTestFolder } from "../test-folder.fixture.ts";
import { createTestHost } from "../test-host.fixture.ts";

test("while the page holds unsaved edits, a quit asks and an update waits", async () => {
  const desktop = createTestDesktop();
  const host = createTestHost(createTestFolder(), { desktop });
  host.reportUnsavedEdits("html-studio", true);
  host.reportUnsavedEdits("agenda", true);
  expect(host.getDesktopUpdateInstallActivity().unsafeBackgroundTasks).toEqual(["未保存的修改"]);
  // Answers are button numbers: 1 goes back and 0 quits, hence false and then true.
  desktop.answers.push(1, 0);
  expect([await desktop.tryQuitting(), await desktop.tryQuitting()]).toEqual([false, true]);
  expect(desktop.dialogs[0]).toMatchObject({
    message: "HTML Studio 和日程助手里的修改还没有保存。现在退出，它们会丢失。",
  });

  // A paid result on its way is another question, which one answer doesn't settle.
  const paid = Promise.withResolvers<void>();
  const tracked = host.paidWork.track(paid.promise);
  // The first question is answered with quitting and the next with going back, so the quit is
  // refused.
  desktop.answers.push(0, 1);
  expect(await desktop.tryQuitting()).toBe(false);
  const { ask } = desktop;
  // This dialog closes only when its signal aborts, and then answers 1. The quit must succeed all
  // the same, because the paid work has ended.
  desktop.ask = ({ signal }) => new Promise((resolve) => signal?.addEventListener("abort", () => resolve(1)));
  host.reportUnsavedEdits("agenda", false);
  host.reportUnsavedEdits("html-studio", false);
  const quitting = desktop.tryQuitting();
  paid.resolve();
  await tracked;
  expect(await quitting).toBe(true);
  desktop.ask = ask;
  host.reportUnsavedEdits("html-studio", true);

  expect(await desktop.tryQuitting()).toBe(false);
  host.forgetUnsavedEdits();
  expect(await desktop.tryQuitting()).toBe(true);
});
