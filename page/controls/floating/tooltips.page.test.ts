/*
 * Drives the tooltip with synthetic pointer events and fake timers, to check that a press silences
 * it until the pointer has left.
 */
import { afterEach, expect, test, vi } from "vitest";
import { installTooltips } from "./tooltips.ts";

afterEach(() => vi.useRealTimers());

test("a tooltip stays away from what a press has opened, until the pointer comes back", () => {
  vi.useFakeTimers();
  document.body.innerHTML = `<button data-tooltip="Projects"><i></i></button><p>Elsewhere</p>`;
  const remove = installTooltips();
  const shown = () => document.querySelector(".tooltip:popover-open")?.textContent;
  const pointer = (type: string, selector: string) => {
    document.querySelector(selector)!.dispatchEvent(new PointerEvent(type, { bubbles: true }));
    // Longer than the 400 ms delay, so a pending tooltip shows.
    vi.advanceTimersByTime(1_000);
  };
  pointer("pointerover", "button");
  expect(shown()).toBe("Projects");
  pointer("pointerdown", "i");
  // The press keeps the button as owner, so a move within it starts no timer.
  pointer("pointerover", "i");
  expect(shown()).toBeUndefined();
  pointer("pointerover", "p");
  pointer("pointerover", "i");
  expect(shown()).toBe("Projects");
  remove();
});
