/*
 * Checks the limits, the stored values and the input handling of the two resizable panes in a real
 * layout. The rail is tested on a layout of a chosen width, the sidebar against the browser
 * window. Both are read back from the CSS custom properties that they set. Storage is emptied
 * before each test, and the sidebar is disposed afterwards, so that its window listener can't act
 * on the next one.
 */
import { afterEach, beforeEach, expect, test } from "vitest";
import { mountRightRailResize } from "./rail-resize.ts";
import { initializeSidebarWidth, LEGACY_STORAGE_KEY, type SidebarWidth, STORAGE_KEY } from "./sidebar-width.ts";

let sidebar: SidebarWidth | undefined;

beforeEach(() => localStorage.clear());
afterEach(() => {
  sidebar?.dispose();
  document.body.replaceChildren();
});

function mountRail(layoutWidth: number) {
  const layout = document.body.appendChild(document.createElement("div"));
  layout.style.width = `${layoutWidth}px`;
  mountRightRailResize(layout.appendChild(document.createElement("aside")));
  const handle = layout.querySelector<HTMLElement>(".right-rail-resizer")!;
  return {
    layout,
    width: () => Number.parseFloat(layout.style.getPropertyValue("--right-rail-width")),
    press: (key: string) => handle.dispatchEvent(new KeyboardEvent("keydown", { key, cancelable: true })),
  };
}

test("the rail keeps its share of the layout, however narrow that was in between", async () => {
  const { layout, width, press } = mountRail(1200);
  // No share is stored, so the default applies: 1200 × 0.38 = 456.
  expect(width()).toBeCloseTo(456);
  press("End");
  // At 1200 the upper limit is the smaller of 65 % (780) and 1200 − 400 (800). The share becomes
  // 0.65.
  expect(width()).toBeCloseTo(780);
  layout.style.width = "600px";
  // The lower limit is 45 % of 600 = 270, and the upper one, min(390, 200), is raised to it.
  // Polling is needed because a ResizeObserver reports later.
  await expect.poll(width).toBeCloseTo(270);
  layout.style.width = "1200px";
  await expect.poll(width).toBeCloseTo(780);
  press("Home");
  expect(width()).toBe(320);
  // The second rail reads the stored share, 320 / 1200, and arrives at the same width.
  expect(mountRail(1200).width()).toBeCloseTo(320);
});

test("a stored share that no layout could show is not used", () => {
  // 0.75 is above the accepted range and "wide" is not a number, so both give 1000 × 0.38. 0.7 is
  // accepted, but its 700 pixels are cut to 1000 − 400.
  for (const [stored, width] of [
    ["0.75", 380],
    ["wide", 380],
    ["0.7", 600],
  ] as const) {
    localStorage.setItem("corvanta.right-rail-ratio", stored);
    expect(mountRail(1000).width()).toBeCloseTo(width);
  }
});

const sidebarWidth = () => document.documentElement.style.getPropertyValue("--corvanta-sidebar-width");

function mountSidebar(minimumWorkbenchWidth = 0): HTMLElement {
  sidebar?.dispose();
  const handle = document.body.appendChild(document.createElement("hr"));
  sidebar = initializeSidebarWidth(
    handle,
    () => false,
    () => minimumWorkbenchWidth,
  );
  return handle;
}

test("the sidebar takes over the width of an older layout once", () => {
  localStorage.setItem(LEGACY_STORAGE_KEY, "600");
  mountSidebar();
  expect(localStorage.getItem(STORAGE_KEY)).toBe(String(Math.round(600 / devicePixelRatio)));
  // A stored value, even "auto", keeps the older key from being read again.
  localStorage.setItem(STORAGE_KEY, "auto");
  mountSidebar();
  expect(localStorage.getItem(STORAGE_KEY)).toBe("auto");
});

test("the workbench keeps its least width, the sidebar too", () => {
  localStorage.setItem(STORAGE_KEY, "500");
  // Leaves the sidebar 300 pixels, fewer than the 500 stored. With the whole window claimed, as
  // below, the sidebar's own minimum of 240 wins.
  mountSidebar(innerWidth - 300);
  expect(sidebarWidth()).toBe("300px");
  mountSidebar(innerWidth);
  expect(sidebarWidth()).toBe("240px");
  // Squeezing changes only the shown width, not the stored wish.
  expect(localStorage.getItem(STORAGE_KEY)).toBe("500");
});

test("only a drag that moved the handle and ended on it is kept", () => {
  const handle = mountSidebar();
  // A made-up pointer can't be captured.
  handle.setPointerCapture = () => {};
  const send = (kind: string, clientX: number) =>
    handle.dispatchEvent(new PointerEvent(kind, { pointerId: 1, button: 0, clientX }));
  const before = sidebarWidth();

  // A press without movement must not turn "auto" into a fixed width.
  send("pointerdown", 250);
  send("pointerup", 250);
  expect(localStorage.getItem(STORAGE_KEY)).toBe("auto");

  send("pointerdown", 250);
  send("pointermove", 350);
  expect(sidebarWidth()).not.toBe(before);
  send("pointercancel", 350);
  expect(sidebarWidth()).toBe(before);

  send("pointerdown", 250);
  send("pointermove", 350);
  send("pointerup", 350);
  expect(`${localStorage.getItem(STORAGE_KEY)}px`).toBe(sidebarWidth());
  expect(sidebarWidth()).toBe(`${Number.parseInt(before, 10) + 100}px`);
});
