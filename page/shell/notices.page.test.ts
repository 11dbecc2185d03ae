/*
 * Follows one unsent text through a series of notices in the shared `state.lastError`. Each step
 * builds on the one before, so their order is part of the test.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import { page } from "vitest/browser";
import { openPage } from "./fake-bridge.fixture.ts";
import { clearRuntimeError, drawErrorNotice, setRuntimeError } from "./notices.ts";
import { state } from "./state.ts";

test("an unsent text outlives what clears or follows its notice, until the user dismisses it", async () => {
  const error = vi.spyOn(console, "error").mockImplementation(() => {});
  onTestFinished(() => error.mockRestore());
  openPage({});
  setRuntimeError("Not sent", new Error("offline"), "one");
  clearRuntimeError();
  setRuntimeError("Not refreshed", new Error("offline"));
  clearRuntimeError("Not refreshed");
  setRuntimeError("Not sent", new Error("offline"), "two");
  // Both clears matched the current lead, yet "one" survived them and was joined with "two".
  expect(state.lastError?.unsentText).toBe("one\n\ntwo");
  drawErrorNotice();
  await page.getByRole("button", { name: "知道了" }).click();
  expect(state.lastError).toBeNull();
  // With no unsent text, the same clear empties the state.
  setRuntimeError("Not refreshed", new Error("offline"));
  clearRuntimeError();
  expect(state.lastError).toBeNull();
});
