/*
 * Drives the slicer in a browser with pointer and key events and checks the boxes and pixels that
 * result. Three tests open it on a canvas half as wide as its picture, so a mix-up of canvas and
 * picture coordinates shows in the numbers; the last goes through GameUi instead. Within a test
 * each step builds on the boxes that the steps before it left, so their order matters. The slicer
 * in use sits in one shared variable, from which it is destroyed after the test.
 */
import { afterEach, expect, test } from "vitest";
import { userEvent } from "vitest/browser";
import "../../../../styles/base.css";
import { GameUi, type GameUiPage } from "../game-ui.ts";
import { createSlicer, type ExportedSlice, type Slicer } from "./slicer.ts";

let slicer: Slicer;
afterEach(() => {
  // The slicer listens for keys on the document, so taking the canvas away would not be enough to
  // end it.
  slicer.destroy();
  document.body.replaceChildren();
});

/** A picture of 1,000 × 580 on a canvas half as large. Places and sizes are those of the picture. */
async function openSlicer() {
  const picture = Object.assign(document.createElement("canvas"), { width: 1_000, height: 580 });
  const context = picture.getContext("2d")!;
  context.fillStyle = "red";
  context.fillRect(100, 100, 200, 200);
  // The tabIndex lets the canvas take the focus, which canvas.focus() relies on further down.
  const canvas = Object.assign(document.createElement("canvas"), { tabIndex: 0 });
  canvas.style.cssText = "display: block; width: 500px";
  document.body.append(canvas);
  slicer = createSlicer(canvas);
  await slicer.loadImage(picture.toDataURL());
  const drag = (from: [number, number], to: [number, number]) => {
    // At 500 pixels the canvas is 290 high (500 × 0.58), so the scale is 0.5 both ways and the
    // picture leaves no margin: picture place 300,300 is canvas place 150,150.
    const [sourcePosition, targetPosition] = [from, to].map(([x, y]) => ({ x: x / 2, y: y / 2 }));
    return userEvent.dragAndDrop(canvas, canvas, { sourcePosition: sourcePosition!, targetPosition: targetPosition! });
  };
  return { canvas, drag };
}

const boxes = () =>
  slicer.getBoxes().map(({ name, selected, ...rect }) => {
    // Pointer places can come back as fractions, so whole pixels are compared.
    const sizes = [rect.x, rect.y, rect.width, rect.height].map(Math.round).join();
    return `${name} ${sizes}${selected ? " selected" : ""}`;
  });

test("boxes are drawn, moved to an edge that cuts them, resized past themselves and cut out", async () => {
  const { drag } = await openSlicer();
  // On the canvas this drag is 2 wide and 100 high. One side that is too short is enough to make
  // no box.
  await drag([100, 100], [104, 300]);
  expect(boxes()).toEqual([]);
  await drag([100, 100], [300, 300]);
  expect(boxes()).toEqual(["slice-1 100,100,200,200 selected"]);

  const slices: ExportedSlice[] = [];
  slicer.onExport((slice) => slices.push(slice));
  await slicer.exportAll();
  const cut = new Image();
  cut.src = slices[0]!.dataUrl;
  await cut.decode();
  const context = document.createElement("canvas").getContext("2d")!;
  context.drawImage(cut, 0, 0);
  expect([cut.naturalWidth, cut.naturalHeight, ...context.getImageData(0, 0, 1, 1).data]).toEqual([
    200, 200, 255, 0, 0, 255,
  ]);

  // Moves the box by 750, from 100 to 850. Its right edge would be at 1,050, so 50 of its 200
  // pixels are cut off at the picture's edge.
  await drag([200, 200], [950, 200]);
  expect(boxes()).toEqual(["slice-1 850,100,150,200 selected"]);
  // The handle in the middle of the right edge.
  await drag([998, 200], [750, 200]);
  expect(boxes()).toEqual(["slice-1 750,100,100,200 selected"]);
});

test("copies move on with each paste, and a key that belongs elsewhere leaves the boxes alone", async () => {
  const { canvas, drag } = await openSlicer();
  const field = document.body.appendChild(document.createElement("div"));
  field.contentEditable = "true";
  field.textContent = "Text";
  await drag([100, 100], [300, 300]);
  // The second paste starts from the first copy, not from slice-1, hence 112 and then 124, and a
  // name with two endings.
  await userEvent.keyboard("{Control>}cvv{/Control}");
  const all = [
    "slice-1 100,100,200,200",
    "slice-1-copy-1 112,112,200,200",
    "slice-1-copy-1-copy-1 124,124,200,200 selected",
  ];
  expect(boxes()).toEqual(all);

  await userEvent.click(field);
  await userEvent.keyboard("{End}{Backspace}");
  expect([field.textContent, boxes()]).toEqual(["Tex", all]);
  field.remove();
  canvas.style.display = "none";
  const key = new KeyboardEvent("keydown", { key: "Delete", bubbles: true, cancelable: true });
  // dispatchEvent returns true only if no listener called preventDefault, so the hidden canvas has
  // left the key to the page.
  expect([document.body.dispatchEvent(key), boxes()]).toEqual([true, all]);
  canvas.style.display = "block";
  canvas.focus();
  await userEvent.keyboard("{Delete}");
  expect(boxes()).toEqual(all.slice(0, 2));
  slicer.addBox();
  slicer.addBox();
  // Selects one of the two older boxes, since slice-4 was selected by addBox. After the deletion
  // three boxes remain and slice-4 is still taken, so a name made from the count alone would be a
  // duplicate.
  await drag([200, 200], [210, 210]);
  await userEvent.keyboard("{Delete}");
  slicer.addBox();
  const names = slicer.getBoxes().map(({ name }) => name);
  expect(new Set(names).size).toBe(names.length);
});

test("the place and size of a box can be typed, if the box is still there", async () => {
  const { canvas, drag } = await openSlicer();
  await drag([100, 100], [300, 300]);
  const type = async (values: string) => {
    await userEvent.dblClick(canvas, { position: { x: 100, y: 100 } });
    await userEvent.fill(document.querySelector("dialog input")!, values);
    await userEvent.keyboard("{Enter}");
  };
  await type("1,2,3");
  expect(document.querySelector("dialog .dialog-failure")?.textContent).toContain("四个数字");
  // The dialog has stayed open after the wrong entry. The size typed now is far too large and is
  // cut to the whole picture, 1,000 × 580.
  await userEvent.fill(document.querySelector("dialog input")!, "0, 0, 5000, 5000");
  await userEvent.keyboard("{Enter}");
  await expect.poll(boxes).toEqual(["slice-1 0,0,1000,580 selected"]);
});

test("a picture that can't be read leaves none of the one before it", async () => {
  const red = Object.assign(document.createElement("canvas"), { width: 600, height: 348 });
  const context = red.getContext("2d")!;
  context.fillStyle = "red";
  context.fillRect(0, 0, 600, 348);
  const readImageDataUrl = async (path: string) => {
    if (path === "/damaged.png") throw new Error("damaged");
    return red.toDataURL();
  };
  const game = new GameUi({ api: { readImageDataUrl } } as unknown as GameUiPage, () => {});
  game.slicerCanvas.style.setProperty("--canvas-ground", "white");
  document.body.append(game.slicerCanvas);
  const middle = () => {
    const { width, height } = game.slicerCanvas;
    return [...game.slicerCanvas.getContext("2d")!.getImageData(width / 2, height / 2, 1, 1).data].join();
  };
  await game.openSliceCanvas("/whole.png");
  await expect.poll(middle).toBe("255,0,0,255");
  await game.openSliceCanvas("/damaged.png");
  // Hands GameUi's own slicer to the clean-up after the test, which would otherwise destroy the
  // one from the test before.
  slicer = game.slicer!;
  await expect.poll(middle).not.toBe("255,0,0,255");
  expect(game.slicerHint()).toContain("damaged");
});
