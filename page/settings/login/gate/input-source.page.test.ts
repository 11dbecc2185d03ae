/*
 * Checks in a real browser when the input source is captured and restored around a key field. A
 * list of steps records the calls and where the focus was at that moment, first for the Tab key in
 * both directions, then after uninstalling. A second test expects no capture on another platform.
 */
import { expect, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import { installProviderApiKeyInputSourceRestoration } from "./input-source.ts";

test("the input source is captured before the key field gets the focus and restored after", async () => {
  // The key field sits in a label, which serves as the pointer target that encloses it.
  document.body.innerHTML = "<input><label><input type='password'></label><input>";
  const [previousInput, apiKeyInput, nextInput] = document.querySelectorAll("input") as unknown as HTMLInputElement[];
  const steps: string[] = [];
  const uninstall = installProviderApiKeyInputSourceRestoration({
    platform: "darwin",
    capture: () => steps.push(`capture, focus ${document.activeElement === apiKeyInput}`),
    restore: () => steps.push("restore"),
    // Runs at once instead of after the default delay, so the order of steps is fixed.
    scheduleRestore: (restore) => restore(),
    pointerTarget: apiKeyInput!.parentElement!,
    previousInput: previousInput!,
    nextInput: nextInput!,
    apiKeyInput: apiKeyInput!,
  });
  previousInput!.focus();
  // The first Tab captures and enters the key field; the second leaves it, and the blur restores.
  await userEvent.keyboard("{Tab}{Tab}");
  // Coming back from the next input takes Shift+Tab, the only Tab that input listens for.
  await userEvent.keyboard("{Shift>}{Tab}{/Shift}");
  expect(steps).toEqual(["capture, focus false", "restore", "capture, focus false"]);

  // The key field has the focus now, so the next two clicks would add a restore and a capture if
  // listeners were left.
  uninstall();
  await userEvent.click(nextInput!);
  await userEvent.click(apiKeyInput!);
  expect(steps).toHaveLength(3);
});

test("other systems need none of this", async () => {
  const field = document.createElement("input");
  document.body.replaceChildren(field);
  const capture = vi.fn();
  // One field plays all the roles, so a single click would reach every listener.
  const fields = { pointerTarget: field, previousInput: field, nextInput: field, apiKeyInput: field };
  installProviderApiKeyInputSourceRestoration({ platform: "win32", capture, restore: vi.fn(), ...fields });
  await userEvent.click(field);
  expect(capture).not.toHaveBeenCalled();
});
