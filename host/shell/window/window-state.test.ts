/*
 * Tests how bounds are fitted to the displays and how the state file is written and read back. The
 * fitting cases share one table with a least size of 1260 by 760. The file tests use a real
 * temporary folder, while fake timers let them step through the delay before a save.
 */
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { Bounds, WindowMode } from "../../../desktop/desktop-runtime.ts";
import { createSignal } from "../../../shared/signal.ts";
import { createMainWindowStatePersistence, loadMainWindowState, normalizeBounds } from "./window-state.ts";

const laptop: Bounds = { x: 0, y: 25, width: 1440, height: 875 };
/**
 * Begins where the laptop's area ends, at x = 1440, so a window can lie across both.
 */
const screen: Bounds = { x: 1440, y: 0, width: 2560, height: 1440 };

// Two cases in numbers. On the display that is gone nothing overlaps the laptop: the width is cut
// to 1440, the height raised to 760, and y is 25 + (875 - 760) / 2 = 82.5, rounded to 83. The
// window at x = 1300 shows 140 columns on the laptop and 1160 on the screen, so it moves to the
// screen, with x raised to 1440 and y to 0.
test.each<[string, Bounds, readonly Bounds[], Bounds | undefined]>([
  [
    "stays",
    { x: 1500, y: 50, width: 1600, height: 1000 },
    [laptop, screen],
    { x: 1500, y: 50, width: 1600, height: 1000 },
  ],
  [
    "grows to the least size",
    { x: 1500, y: 50, width: 300, height: 200 },
    [screen],
    { x: 1500, y: 50, width: 1260, height: 760 },
  ],
  [
    "comes back from a display that is gone",
    { x: 1500, y: 50, width: 1600, height: 700 },
    [laptop],
    { x: 0, y: 83, width: 1440, height: 760 },
  ],
  [
    "moves inside the display that shows most of it",
    { x: 1300, y: -40, width: 1300, height: 800 },
    [laptop, screen],
    { x: 1440, y: 0, width: 1300, height: 800 },
  ],
  [
    "stays with the earlier of two equal displays",
    { x: 0, y: 0, width: 1300, height: 800 },
    [
      { ...screen, x: 0 },
      { ...screen, x: 0, y: -5 },
    ],
    { x: 0, y: 0, width: 1300, height: 800 },
  ],
  ["has nowhere to go", { x: 0, y: 0, width: 1300, height: 800 }, [], undefined],
])("a window %s", (_, bounds, displays, expected) => {
  expect(normalizeBounds(bounds, displays, 1260, 760)).toEqual(expected);
});

let folder: string;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "window-state-"));
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
  rmSync(folder, { recursive: true });
});

test("a burst of moves is written once, and the close at once, even while minimized", () => {
  const file = join(folder, "state", "main-window-state.json");
  const window = {
    normalBounds: { x: 10, y: 30, width: 1300, height: 800 },
    mode: "normal" as WindowMode,
    isMinimized: false,
    resized: createSignal(),
    moved: createSignal(),
    modeChanged: createSignal<WindowMode>(),
    closing: createSignal(),
  };
  const report = vi.fn();
  const sizes = { minWidth: 1260, minHeight: 760 };
  createMainWindowStatePersistence({ file, window, displays: () => [laptop], ...sizes, report });
  const load = () => loadMainWindowState(file, [laptop], 1260, 760, report);

  // Ten moves, 100 ms apart, each restart the 250 ms delay, so a whole second passes without a
  // file.
  for (let x = 0; x < 100; x += 10) {
    window.normalBounds = { ...window.normalBounds, x };
    window.moved.emit();
    vi.advanceTimersByTime(100);
  }
  expect(load()).toBeUndefined();
  // The last move is now 100 + 150 = 250 ms ago, so the one save runs and finds x at 90.
  vi.advanceTimersByTime(150);
  expect(load()).toMatchObject({ bounds: { x: 90 }, mode: "normal" });

  // While minimized, moves schedule nothing; the closing handler saves without asking.
  window.isMinimized = true;
  window.mode = "maximized";
  window.closing.emit();
  expect(load()?.mode).toBe("maximized");
  expect(report).not.toHaveBeenCalled();
});

test("a file of another version is left alone, a damaged one is reported", () => {
  const file = join(folder, "main-window-state.json");
  const report = vi.fn();
  const bounds = { x: 0, y: 0, width: 1300, height: 800 };
  writeFileSync(file, JSON.stringify({ schemaVersion: 2, bounds, mode: "normal" }));
  expect(loadMainWindowState(file, [laptop], 1, 1, report)).toBeUndefined();
  expect(report).not.toHaveBeenCalled();
  // The first 20 characters are no complete JSON, so parsing throws, whereas the other version
  // above was read without an error.
  writeFileSync(file, readFileSync(file, "utf8").slice(0, 20));
  expect(loadMainWindowState(file, [laptop], 1, 1, report)).toBeUndefined();
  expect(report).toHaveBeenCalledOnce();
});
