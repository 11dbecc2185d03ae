/*
 * Drives the real menu in a browser with the keyboard and follows the focus from level to level.
 */
import { expect, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import { account } from "../login/account/accounts.fixture.ts";
import { createModelMenu } from "./model-menu.ts";

test("the keys walk into a pane, wrap around, pick, and leave one level at a time", async () => {
  const root = document.body.appendChild(document.createElement("div"));
  const pick = vi.fn();
  const current = () => ({ modelId: "two", reasoningEffort: null });
  createModelMenu(root, { account, current, ownRoute: () => null, pick, refresh() {} }).render();
  const focused = () => document.activeElement as HTMLElement;

  await userEvent.click(root.querySelector("button")!);
  await userEvent.keyboard("{Enter}");
  expect(focused().dataset.accountModelId).toBe("two");
  // Two steps down from `two` run past the last choice and come round to `one`.
  await userEvent.keyboard("{ArrowDown}{ArrowDown}{Enter}");
  expect(pick).toHaveBeenCalledExactlyOnceWith({ modelId: "one", reasoningEffort: null });

  // The pick has closed the pane and put the focus on the model row, so one step down reaches the
  // reasoning row.
  await userEvent.keyboard("{ArrowDown}{Enter}{Escape}");
  expect(focused().id).toBe("composer-reasoning-row-trigger");
  await userEvent.keyboard("{Escape}");
  expect(focused().id).toBe("composer-model-trigger");
  expect(root.querySelector("[role=menu]")).toBeNull();
});
