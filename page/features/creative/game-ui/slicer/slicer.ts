/*
 * Lets the user draw, move, resize, copy and delete boxes over a picture, and cuts each box out as
 * a PNG. Pointer and key handlers share the variables inside createSlicer: they put a new array in
 * boxes, keep the current gesture in drag and schedule a frame, in which draw sizes the canvas and
 * paints it. Boxes are kept in pixels of the whole picture, while a drag's start and end are in
 * canvas pixels; place converts between the two. Cutting reads the whole bitmap, not the one that
 * is drawn.
 */
import { coloursOf } from "../../canvas/canvas-colours.ts";
import { isKeyForCanvas } from "../../canvas/canvas-keys.ts";
import { createDrawingFrame } from "../../canvas/drawing-frame.ts";
import { cropRectToNatural, type Point, spannedBy } from "../raster/rectangle.ts";
import { workOnPicture } from "../raster/work-on-picture.ts";
import { askForBoxValues } from "./box-values.ts";
import { newBox, type SlicerBox, visibleSize } from "./boxes.ts";
import { applyResize, type Drag, moveBoxes } from "./drag.ts";
import { drawSlicer } from "./draw-slicer.ts";
import { cursorAt, hitBox, hitHandle } from "./hit-test.ts";
import { PicturePlace } from "./picture-place.ts";

export interface ExportedSlice {
  box: SlicerBox;
  /** A PNG of the picture's own pixels. */
  dataUrl: string;
  /** A small copy for a list. */
  preview: string;
}

export interface Slicer {
  /** Shows another picture, without any box. */
  loadImage(dataUrl: string): Promise<void>;
  getBoxes(): SlicerBox[];
  addBox(): void;
  /** Cuts out every box, selected or not, one after another. */
  exportAll(): Promise<void>;
  /**
   * A listener stays until destroy. The same function added twice is still called once per slice.
   */
  onExport(listener: (slice: ExportedSlice) => void): void;
  redraw(): void;
  destroy(): void;
}

/** A drag on the canvas has to be longer than this to make a box, so that a click makes none. */
const LEAST_DRAG = 6;
/**
 * In pixels of the picture, unlike LEAST_DRAG, which is measured on the canvas.
 */
const PASTE_OFFSET = 12;

/** Makes a canvas a tool that cuts one picture into boxes. */
export function createSlicer(canvas: HTMLCanvasElement): Slicer {
  const context = canvas.getContext("2d");
  if (!context) throw new Error("Unable to create slicer canvas context");
  const listeners = new Set<(slice: ExportedSlice) => void>();
  const listening = new AbortController();
  // draw reads variables that are declared further down, so it must not run before they are set.
  // The first frame is scheduled at the end of the setup.
  const frame = createDrawingFrame(canvas, draw);
  let picture: ImageBitmap | undefined;
  let shown: ImageBitmap | undefined;
  let place = new PicturePlace({ width: 1, height: 1 }, { width: 1, height: 1 });
  let boxes: SlicerBox[] = [];
  let drag: Drag | undefined;
  // Outlives loadImage, so boxes copied on one picture can be pasted on the next, where they are
  // cut to its size.
  let copied: SlicerBox[] = [];

  const selectOnly = (isSelected: (box: SlicerBox) => boolean) => {
    boxes = boxes.map((box) => ({ ...box, selected: isSelected(box) }));
  };
  const addSelected = (...added: SlicerBox[]) => {
    selectOnly(() => false);
    boxes = [...boxes, ...added];
  };
  // Starts at the count plus one and skips names in use. With slice-1, slice-3 and slice-4 left,
  // it tries slice-4 and returns slice-5.
  function nextName(): string {
    const taken = new Set(boxes.map(({ name }) => name));
    let number = boxes.length + 1;
    while (taken.has(`slice-${number}`)) number++;
    return `slice-${number}`;
  }
  const cut = (rect: { x: number; y: number; width: number; height: number }) =>
    cropRectToNatural(rect, place.picture.width, place.picture.height);

  function sizeCanvas(): void {
    const shown = Math.round(canvas.getBoundingClientRect().width || canvas.clientWidth || 520);
    const width = Math.max(360, shown);
    const height = Math.max(260, Math.round(width * 0.58));
    // Setting the width or height clears a canvas and resets its context even if the value is the
    // same, so both are set only on a change. An element 300 wide gets the least size, 360 × 260;
    // one that is 500 wide gets 500 × 290.
    if (canvas.width !== width) canvas.width = width;
    if (canvas.height !== height) canvas.height = height;
    if (picture) place = new PicturePlace(canvas, picture);
  }

  function draw(): void {
    sizeCanvas();
    // Drags that create and drags that select both have an end, so both show the frame.
    const marquee = drag && "end" in drag ? spannedBy(drag.start, drag.end) : undefined;
    drawSlicer(context!, coloursOf(canvas), shown && { picture: shown, place, boxes, marquee });
  }

  // The canvas can have more pixels than its element is wide. At 300 on the page and 360 inside, a
  // pointer 150 from the left is at 180. The least divisor of 1 covers a hidden canvas, whose
  // rectangle is empty.
  function eventPoint({ clientX, clientY }: MouseEvent): Point {
    const { left, top, width, height } = canvas.getBoundingClientRect();
    return {
      x: ((clientX - left) / Math.max(1, width)) * canvas.width,
      y: ((clientY - top) / Math.max(1, height)) * canvas.height,
    };
  }

  function press(event: PointerEvent): void {
    if (!picture) return;
    canvas.setPointerCapture(event.pointerId);
    const start = eventPoint(event);
    const adds = event.shiftKey || event.ctrlKey || event.metaKey;
    // A handle goes before the box beneath it, and pressing one leaves the selection as it is.
    const handle = hitHandle(boxes, place, start);
    const box = handle ? undefined : hitBox(boxes, place, start);
    if (box && adds) selectOnly(({ id, selected }) => (id === box.id ? !selected : selected));
    else if (box && !box.selected) selectOnly(({ id }) => id === box.id);
    else if (!handle && !box && !adds) selectOnly(() => false);

    // Taken after the selection has changed. Later steps replace box objects instead of writing to
    // them, so these keep the places from the start of the drag.
    const snapshot = new Map(boxes.map((each) => [each.id, each]));
    const begun = { pointerId: event.pointerId, start, pictureStart: place.inPicture(start), snapshot };
    if (handle) drag = { ...begun, mode: "resize", boxId: handle.box.id, handle: handle.handle };
    else if (box) drag = { ...begun, mode: "move" };
    else drag = { ...begun, mode: event.altKey ? "marquee" : "create", end: start };
    frame.schedule();
  }

  function move(event: PointerEvent): void {
    if (!picture) return;
    const point = eventPoint(event);
    if (!drag) {
      canvas.style.cursor = cursorAt(boxes, place, point);
      return;
    }
    const target = place.inPicture(point);
    if (drag.mode === "move") boxes = moveBoxes(boxes, drag, target, place.picture);
    else if (drag.mode === "resize") {
      const { boxId, handle, snapshot } = drag;
      // Works from the box as it was when pressed, so the steps of one drag don't add up.
      const resized = applyResize(snapshot.get(boxId)!, handle, target, event.shiftKey, place.picture);
      boxes = boxes.map((box) => (box.id === boxId ? { ...box, ...resized } : box));
    } else drag.end = point;
    frame.schedule();
  }

  function release(): void {
    if (!drag) return;
    // Releasing a pointer that is no longer known would throw.
    if (canvas.hasPointerCapture(drag.pointerId)) canvas.releasePointerCapture(drag.pointerId);
    if (drag.mode === "create") createDrawnBox(drag.start, drag.end);
    if (drag.mode === "marquee") {
      const { x, y, width, height } = spannedBy(drag.start, drag.end);
      // Selects only boxes that lie wholly inside the frame, compared in canvas pixels. At a scale
      // of 0.5 a box of 100,100,200,200 covers 50 to 150 both ways: a frame from 40 to 160 takes
      // it, one from 40 to 140 doesn't. Boxes selected before are dropped unless they are inside
      // too.
      selectOnly((box) => {
        const rect = place.onCanvas(box);
        const isInside = rect.x >= x && rect.y >= y;
        return isInside && rect.x + rect.width <= x + width && rect.y + rect.height <= y + height;
      });
    }
    drag = undefined;
    frame.schedule();
  }

  function createDrawnBox(from: Point, to: Point): void {
    const { width, height } = spannedBy(from, to);
    // Measured on the canvas, so the least drag feels the same for a picture of any size. A side
    // of exactly 6 is still too short. Only then are the ends brought into the picture, so a drag
    // may begin or end in the margin.
    if (width <= LEAST_DRAG || height <= LEAST_DRAG) return;
    const rect = spannedBy(place.inPicture(from), place.inPicture(to));
    addSelected(newBox(nextName(), visibleSize(rect)));
  }

  async function editValues(event: MouseEvent): Promise<void> {
    const box = picture && hitBox(boxes, place, eventPoint(event));
    if (!box) return;
    const values = await askForBoxValues(box);
    // Meanwhile the box may have gone with its picture.
    if (!values || !boxes.some(({ id }) => id === box.id)) return;
    // Spreads the values over the box as it is now, not as it was when the dialog opened, so its
    // name and selection are current.
    boxes = boxes.map((each) => (each.id === box.id ? { ...each, ...cut(values) } : each));
    frame.schedule();
  }

  function pressKey(event: KeyboardEvent): void {
    if (!isKeyForCanvas(event, canvas)) return;
    // Empty without Ctrl or Meta, so a plain "c" copies nothing. Lower case also covers Shift and
    // Caps Lock.
    const command = event.ctrlKey || event.metaKey ? event.key.toLowerCase() : "";
    const selected = boxes.filter((box) => box.selected);
    if (command === "c") {
      copied = selected;
      // Without a box the key still copies a text that is selected beside the canvas.
      if (selected.length > 0) event.preventDefault();
    } else if (command === "v" && copied.length > 0) {
      // The pasted boxes become the next ones to copy, so a box at 100 is pasted at 112, then at
      // 124.
      copied = copied.map((box, index) => {
        const moved = { ...box, x: box.x + PASTE_OFFSET, y: box.y + PASTE_OFFSET };
        return newBox(`${box.name}-copy-${index + 1}`, cut(moved));
      });
      addSelected(...copied);
      event.preventDefault();
    } else if (event.key === "Delete" || event.key === "Backspace") {
      boxes = boxes.filter((box) => !box.selected);
      event.preventDefault();
    } else return;
    frame.schedule();
  }

  async function exportBox(from: ImageBitmap, box: SlicerBox): Promise<void> {
    const { x, y, width, height } = cut(box);
    const [outputWidth, outputHeight] = [width, height].map((side) => Math.max(1, Math.round(side))) as [
      number,
      number,
    ];
    // A bitmap without width or height can't be made, hence the least side of 1: a width of 0.3
    // rounds to 0 and becomes 1.
    const part = await createImageBitmap(from, Math.round(x), Math.round(y), outputWidth, outputHeight);
    const { dataUrl, preview } = await workOnPicture("encode", part);
    for (const listener of listeners) listener({ box: { ...box }, dataUrl, preview });
  }

  const { signal } = listening;
  canvas.addEventListener("pointerdown", press, { signal });
  canvas.addEventListener("pointermove", move, { signal });
  canvas.addEventListener("pointerup", release, { signal });
  canvas.addEventListener("dblclick", (event) => void editValues(event), { signal });
  document.addEventListener("keydown", pressKey, { signal });
  frame.schedule();

  return {
    async loadImage(dataUrl) {
      ({ whole: picture, shown } = await workOnPicture("open", dataUrl));
      boxes = [];
      drag = undefined;
      // Sets place for the new picture at once. Until the next frame, cut would otherwise limit
      // boxes to the size of the one before.
      sizeCanvas();
      frame.schedule();
    },
    getBoxes: () => boxes.map((box) => ({ ...box })),
    addBox() {
      if (!picture) return;
      const { width: naturalWidth, height: naturalHeight } = picture;
      const width = Math.max(24, Math.round(naturalWidth * 0.28));
      const height = Math.max(24, Math.round(naturalHeight * 0.28));
      const x = Math.round((naturalWidth - width) / 2);
      const y = Math.round((naturalHeight - height) / 2);
      // For a picture of 1,000 × 580 this is a box of 280 × 162 at 360,209.
      addSelected(newBox(nextName(), { x, y, width, height }));
      frame.schedule();
    },
    async exportAll() {
      const from = picture;
      for (const box of from ? boxes : []) {
        // Another picture may have been opened meanwhile.
        if (signal.aborted) return;
        // Waits for each box, so slices arrive in the order of the boxes. If one fails, the
        // promise rejects and the boxes after it aren't cut.
        await exportBox(from!, box);
      }
    },
    onExport: (listener) => void listeners.add(listener),
    redraw: frame.schedule,
    destroy() {
      // Ends the pointer listeners and the one on the document together, and stops exportAll
      // before its next box. A box still being encoded finishes, but no listener is left to
      // receive it.
      listening.abort();
      frame.end();
      listeners.clear();
    },
  };
}
