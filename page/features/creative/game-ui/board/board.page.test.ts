/*
 * Drives the board in a real browser with mouse, wheel and keys, and checks the items, the zoom
 * and the callbacks that result. openBoard lays out the same two pictures for the tests that need
 * a board, and afterEach destroys it and empties the page. At zoom 1 the canvas sits in the page's
 * corner, so pointer positions and item positions are the same numbers.
 */
import { afterEach, expect, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import "../../../../styles/page.css";
import "../panel.css";
import { createSurface } from "../../pictures/surface.ts";
import { createWorkbench, type Workbench, type WorkbenchOptions } from "./board.ts";
import { partOf } from "./crop-item.ts";
import type { WorkbenchItem } from "./items.ts";

let board: Workbench;
afterEach(() => {
  board.destroy();
  document.body.replaceChildren();
});

/**
 * A picture filled with black, so that a test can recognise it by its pixels.
 */
const png = () => {
  const picture = Object.assign(document.createElement("canvas"), { width: 100, height: 50 });
  picture.getContext("2d")!.fillRect(0, 0, 100, 50);
  return picture.toDataURL();
};
const item = (name: string, x: number, z: number): WorkbenchItem => {
  const size = { y: 100, width: 100, height: 50, scaleX: 1, scaleY: 1 };
  return { ...size, id: name, name, source: "slice", x, z, dataUrl: png(), downloadExtension: "png" };
};

async function openBoard(options: WorkbenchOptions = {}) {
  const canvas = Object.assign(document.createElement("canvas"), { tabIndex: 0 });
  canvas.style.cssText = "position: absolute; inset: 0; width: 800px; height: 500px";
  document.body.append(canvas);
  board = createWorkbench(canvas, options);
  // Handed over in the wrong order on purpose of z: a has 1 and b has 2, and getItems is expected
  // to give a first.
  board.setItems([item("b", 300, 2), item("a", 100, 1)]);
  const at = ([x, y]: [number, number]) => ({ x, y });
  const drag = (from: [number, number], to: [number, number]) =>
    userEvent.dragAndDrop(canvas, canvas, { sourcePosition: at(from), targetPosition: at(to) });
  const openMenu = (x: number, y: number) => userEvent.click(canvas, { button: "right", position: { x, y } });
  return { canvas, drag, openMenu };
}

/**
 * Writes each item as its name, corner and size after scaling, so a scale shows up as a changed
 * width and height.
 */
const shown = () =>
  board.getItems().map(({ name, x, y, width, height, scaleX, scaleY }) => {
    return `${name} ${[x, y, width * scaleX, height * scaleY].map(Math.round).join()}`;
  });
const entry = (label: string) =>
  [...document.querySelectorAll<HTMLButtonElement>(".menu button")].find((each) => each.textContent?.trim() === label)!;

// The frame from 150,200 to 350,120 cuts through both pictures and selects them. Dragging a by
// 10,20 then moves b as well. The last drag takes a's lower right corner, 110 + 100 and 120 + 50,
// far past the opposite one: the size stops at 8 by 8 and the corner at 110,120 stays.
test("items are moved together, and scaled to a least size without moving the opposite corner", async () => {
  const { drag } = await openBoard();
  expect(shown()).toEqual(["a 100,100,100,50", "b 300,100,100,50"]);
  // Both are touched only in part.
  await drag([150, 200], [350, 120]);
  await drag([120, 110], [130, 130]);
  expect(shown()).toEqual(["a 110,120,100,50", "b 310,120,100,50"]);
  await drag([210, 170], [20, 20]);
  expect(shown()).toEqual(["a 110,120,8,8", "b 310,120,100,50"]);
});

test("pictures that land out of sight are brought into view, and others leave the view as it is", async () => {
  const { canvas } = await openBoard();
  // Its centre, x 2050, lies far outside the 800 pixel wide canvas, while the centres of a and b,
  // at 150 and 350, lie inside.
  const added = item("c", 2_000, 3);
  board.setItems([...board.getItems(), added]);
  board.reveal(board.getItems().slice(0, 2));
  expect(board.zoom).toBe(1);
  board.reveal([added]);
  expect(board.zoom).toBeLessThan(1);
  // Polled because pictures load and drawings happen later. Three zeros are black, the colour of
  // the test picture.
  await expect
    .poll(() => canvas.getContext("2d")!.getImageData(750, 250, 1, 1).data.slice(0, 3))
    .toEqual(new Uint8ClampedArray(3));
});

test("a crop waits for its frame, makes an item of its own, and leaves the keys of other places alone", async () => {
  const onStatus = vi.fn();
  const { drag, openMenu } = await openBoard({ onStatus });
  const field = document.body.appendChild(document.createElement("textarea"));
  field.style.cssText = "position: absolute; top: 600px";
  await openMenu(150, 120);
  expect([entry("重命名").disabled, entry("裁剪").disabled]).toEqual([false, false]);
  await userEvent.click(entry("裁剪"));
  // Moves the focus to a text field, where Enter must not confirm the crop and Backspace must not
  // delete the item.
  await userEvent.click(field);
  await userEvent.keyboard("{Enter}{Backspace}");
  expect(shown()).toHaveLength(2);
  // The frame is 50 by 20, which becomes the size of the new item.
  await drag([110, 110], [160, 130]);
  await userEvent.keyboard("{Enter}");
  await expect.poll(shown).toEqual(["a 100,100,100,50", "b 300,100,100,50", "a-crop 132,132,50,20"]);
  expect(onStatus.mock.lastCall).toEqual(["已创建裁剪资产: a-crop"]);
  // The new item is the only one selected, so Delete takes it away and leaves a and b.
  await userEvent.keyboard("{Delete}");
  expect(shown()).toEqual(["a 100,100,100,50", "b 300,100,100,50"]);

  // The window, which hears the key last, would close the whole panel.
  const takenKeys = vi.fn(({ defaultPrevented }: KeyboardEvent) => defaultPrevented);
  // The board listens on the document, which a bubbling key reaches before the window, so its
  // preventDefault is visible here. With once, only Escape is recorded; the Enter after it finds
  // no crop to confirm.
  addEventListener("keydown", takenKeys, { once: true });
  await openMenu(150, 120);
  await userEvent.click(entry("裁剪"));
  await userEvent.keyboard("{Escape}{Enter}");
  expect([takenKeys.mock.results[0]?.value, shown().length]).toEqual([true, 2]);
});

test("a crop keeps the picture's pixels, wherever its frame lies between them", async () => {
  const { context, surface } = createSurface(100, 50);
  // Paints every second column, so any blending between pixels would give an alpha other than 255
  // or 0.
  for (let x = 0; x < 100; x += 2) context.fillRect(x, 0, 1, 50);
  const picture = new Image();
  picture.src = surface.toDataURL();
  await picture.decode();
  // The frame begins and ends between pixels: 20.5 by 20.5 has to come out as 21 by 21 whole ones.
  const part = partOf(item("a", 0, 1), picture, { x: 10.4, y: 100.3, width: 20.5, height: 20.5 })!;
  const alphas = part
    .getContext("2d")!
    .getImageData(0, 0, part.width, part.height)
    .data.filter((_, at) => at % 4 === 3);
  expect([part.width, part.height, new Set(alphas)]).toEqual([21, 21, new Set([255, 0])]);
});

test("the wheel keeps the point under the pointer, and a name that is typed reaches the file", async () => {
  const onDownload = vi.fn();
  const { canvas, openMenu } = await openBoard({ onDownload });
  // 1.1 to the power of 30 is about 17, so the zoom has to stop at its limit of 6. The menu then
  // opens on a at the same position, which shows that the point stayed under the pointer.
  for (let step = 0; step < 30; step++) {
    canvas.dispatchEvent(new WheelEvent("wheel", { clientX: 150, clientY: 120, deltaY: -1, cancelable: true }));
  }
  expect(board.zoom).toBe(6);
  await openMenu(150, 120);
  await userEvent.click(entry("重命名"));
  // The old name is selected when the field opens, so typing replaces it.
  await userEvent.keyboard("按钮{Enter}");
  await openMenu(150, 120);
  await userEvent.click(entry("下载"));
  expect(onDownload.mock.calls.map(([{ name }]) => name)).toEqual(["按钮"]);
});
