/*
 * Runs a canvas on which pictures are selected, moved, scaled, cropped, renamed and stacked. The
 * state lives in the closure of createWorkbench; pointer and key handlers alter it and schedule a
 * drawing, and draw paints from it and places the floating controls. Additions, removals and new
 * stacking go through change, which brings selection, pictures and crop into line. Edits that keep
 * the same ids go through replace. A board has to be destroyed after use, since it also listens on
 * the document and the window.
 */
import { closeMenu, openMenu } from "../../../../controls/floating/menu.ts";
import { coloursOf } from "../../canvas/canvas-colours.ts";
import { isKeyForCanvas } from "../../canvas/canvas-keys.ts";
import { createDrawingFrame } from "../../canvas/drawing-frame.ts";
import { centreOf, isPointInside, type Point, type Rectangle, spannedBy, within } from "../raster/rectangle.ts";
import { t } from "../texts.ts";
import { cropped, partOf, suggestedCrop } from "./crop-item.ts";
import { drawBoard, overlap } from "./draw-board.ts";
import { createFloatingControls, drawCropControls, drawRenameControls } from "./floating-controls.ts";
import { createItemPictures } from "./item-pictures.ts";
import {
  duplicated,
  hitItem,
  itemRect,
  nextZ,
  sendToBottom,
  sendToTop,
  sortItems,
  type WorkbenchItem,
} from "./items.ts";
import { type Corner, hitHandle, scaleItem } from "./scale-item.ts";
import { Viewport } from "./viewport.ts";

/**
 * All callbacks may be left out. Moving, scaling and renaming don't call onChange, so a host that
 * needs those results has to read getItems. The board saves no file itself; it hands the item to
 * onDownload.
 */
export interface WorkbenchOptions {
  onStatus?(text: string): void;
  onDownload?(item: WorkbenchItem): void;
  /** Called after an item was added or removed, or the zoom changed. */
  onChange?(): void;
}

export interface Workbench {
  readonly zoom: number;
  /**
   * Gives a new array, sorted as the board stacks its items, but the items in it are the board's
   * own objects.
   */
  getItems(): WorkbenchItem[];
  /**
   * Replaces the whole list. Items that were selected stay so if their ids are still there.
   */
  setItems(items: readonly WorkbenchItem[]): void;
  /** Brings every item into view. */
  showAll(): void;
  /** Does so unless these items are in view. */
  reveal(added: readonly WorkbenchItem[]): void;
  /**
   * Of use when something outside the items has changed, such as the colours, which each drawing
   * reads from the canvas again.
   */
  redraw(): void;
  destroy(): void;
}

/** What the pressed pointer does. Every step starts from what was there when it began, except for a pan. */
type Gesture = { pointerId: number; start: Point; last: Point } & (
  | { mode: "pan" }
  | { mode: "drag"; snapshots: readonly WorkbenchItem[] }
  | { mode: "scale"; snapshot: WorkbenchItem; handle: Corner }
  | { mode: "marquee"; rect: Rectangle }
  | { mode: "crop" }
);

const ARROWS: Record<string, Point> = {
  ArrowLeft: { x: -1, y: 0 },
  ArrowRight: { x: 1, y: 0 },
  ArrowUp: { x: 0, y: -1 },
  ArrowDown: { x: 0, y: 1 },
};

/** Makes a canvas a board on which pictures are laid out. */
export function createWorkbench(canvas: HTMLCanvasElement, options: WorkbenchOptions = {}): Workbench {
  const context = canvas.getContext("2d")!;
  const viewport = new Viewport();
  // One signal is shared by all listeners, so a single abort in destroy removes them.
  const listening = new AbortController();
  const { schedule: scheduleDraw, end: endDrawing } = createDrawingFrame(canvas, draw);
  const pictures = createItemPictures(scheduleDraw, ({ name }) => options.onStatus?.(t("pictureFailed", { name })));
  const cropControls = createFloatingControls(canvas, "crop-controls");
  const renameControls = createFloatingControls(canvas, "rename-controls");
  drawCropControls(cropControls.dom, confirmCrop, cancelCrop);

  let items: WorkbenchItem[] = [];
  // Holds ids and not items, because replace puts new objects in the place of the old ones.
  let selected: ReadonlySet<string> = new Set();
  let gesture: Gesture | undefined;
  // The frame is in board units, so it stays on its picture when the view is panned or zoomed.
  let crop: { itemId: string; rect: Rectangle } | undefined;
  // While this is set, the board's key handler ignores every key, and typing a name can't delete
  // or move an item.
  let renamedId: string | undefined;
  let isSpaceHeld = false;

  const isSelected = ({ id }: WorkbenchItem) => selected.has(id);
  const selectedItems = () => items.filter(isSelected);
  const cropItem = () => items.find(({ id }) => id === crop?.itemId);

  // The items are set first, as the rest is derived from them. Chosen ids without an item are
  // dropped: with a and b selected, removing a leaves b. A crop whose item has gone is closed.
  function change(changed: readonly WorkbenchItem[], chosen: Iterable<string> = selected): void {
    items = sortItems(changed);
    const ids = new Set(items.map(({ id }) => id));
    selected = new Set([...chosen].filter((id) => ids.has(id)));
    pictures.keepOnly(items);
    if (crop && !ids.has(crop.itemId)) cancelCrop();
    options.onChange?.();
    scheduleDraw();
  }

  // Goes through the current items, so order and ids stay, and a snapshot of an item deleted
  // meanwhile doesn't bring it back. The caller schedules the drawing.
  const replace = (changed: readonly WorkbenchItem[]) => {
    const byId = new Map(changed.map((item) => [item.id, item]));
    items = items.map((item) => byId.get(item.id) ?? item);
  };

  function draw(): void {
    const ratio = window.devicePixelRatio || 1;
    const { width: shownWidth, height: shownHeight } = canvas.getBoundingClientRect();
    // The canvas gets as many pixels as the screen shows: 800 by 500 at a ratio of 2 becomes 1600
    // by 1000. A shown height of 0 counts as 420, and neither side falls below 1.
    const width = Math.max(1, Math.floor(shownWidth * ratio));
    const height = Math.max(1, Math.floor((shownHeight || 420) * ratio));
    // Setting a canvas size clears it and resets its context even when the value is the same, so
    // it is set only when it differs.
    if (canvas.width !== width) canvas.width = width;
    if (canvas.height !== height) canvas.height = height;
    const item = cropItem();
    const marquee = gesture?.mode === "marquee" ? gesture.rect : undefined;
    const shownCrop = item && crop && { item, rect: crop.rect };
    drawBoard(context, coloursOf(canvas), { items, selected, pictures, viewport, marquee, crop: shownCrop });
    placeControls();
  }

  function placeControls(): void {
    const cropCorner = crop && { x: crop.rect.x, y: crop.rect.y + crop.rect.height };
    // The controls are placed in canvas pixels, so their gaps of 8 below the frame and 38 above
    // the item stay the same at any zoom.
    const below = cropCorner && viewport.canvasToScreen(cropCorner);
    cropControls.place(below && { x: below.x, y: below.y + 8 });
    // They follow the frame, and so come under the pointer that draws it.
    cropControls.dom.inert = gesture !== undefined;
    // The name field has a place only while its item exists and is selected.
    const renamed = items.find((item) => item.id === renamedId && isSelected(item));
    const above = renamed && viewport.canvasToScreen(renamed);
    renameControls.place(above && { x: above.x, y: above.y - 38 });
  }

  // Gives CSS pixels from the canvas's corner, without the device pixel ratio. Board units need
  // screenToCanvas on top.
  function eventPoint({ clientX, clientY }: MouseEvent): Point {
    const { left, top } = canvas.getBoundingClientRect();
    return { x: clientX - left, y: clientY - top };
  }

  // With a modifier key, a press toggles the item and a press on empty board keeps the selection.
  // Without one, a press on a selected item changes nothing, so that a whole group can be dragged
  // by one of its members.
  function setSelection(item: WorkbenchItem | undefined, adds: boolean): void {
    if (!item) {
      if (!adds) selected = new Set();
    } else if (adds)
      selected = new Set(isSelected(item) ? [...selected].filter((id) => id !== item.id) : [...selected, item.id]);
    else if (!isSelected(item)) selected = new Set([item.id]);
  }

  function press(event: PointerEvent): void {
    closeMenu();
    // Moves and the release then reach the canvas even when the pointer leaves it.
    canvas.setPointerCapture(event.pointerId);
    const last = eventPoint(event);
    const start = viewport.screenToCanvas(last);
    // start is in board units, last in canvas pixels. A pan shifts the board under the pointer, so
    // it has to be measured in pixels.
    const begun = { pointerId: event.pointerId, start, last };
    const beingCropped = cropItem();
    // Comes before the other gestures: with a crop open, a press on its picture begins a new
    // frame. A press elsewhere goes on to pan, select or drag as usual.
    if (crop && beingCropped && isPointInside(start, itemRect(beingCropped))) {
      crop.rect = spannedBy(start, start);
      gesture = { ...begun, mode: "crop" };
      scheduleDraw();
      return;
    }
    if (event.button === 1 || (event.button === 0 && isSpaceHeld)) {
      // The browser would begin to scroll.
      event.preventDefault();
      gesture = { ...begun, mode: "pan" };
      return;
    }
    const adds = event.shiftKey || event.ctrlKey || event.metaKey;
    const handle = hitHandle(selectedItems(), start, viewport.zoom);
    // A handle wins over the items, so a selected picture can be scaled even where another one
    // lies over its corner.
    const item = handle?.item ?? hitItem(items, start);
    // Must come before the gesture is made, since a drag takes its snapshots from the selection.
    setSelection(item, adds);
    if (handle) gesture = { ...begun, mode: "scale", snapshot: handle.item, handle: handle.handle };
    else if (item) gesture = { ...begun, mode: "drag", snapshots: selectedItems() };
    else gesture = { ...begun, mode: "marquee", rect: spannedBy(start, start) };
    scheduleDraw();
  }

  function move(event: PointerEvent): void {
    if (!gesture) return;
    const screen = eventPoint(event);
    const point = viewport.screenToCanvas(screen);
    const { start, last } = gesture;
    if (gesture.mode === "pan") {
      // Adds only the step since the last move: with pan.x at 10, going from 100 to 105 gives 15.
      viewport.pan = { x: viewport.pan.x + screen.x - last.x, y: viewport.pan.y + screen.y - last.y };
    } else if (gesture.mode === "drag") {
      const offset = { x: point.x - start.x, y: point.y - start.y };
      // Adds the whole way from the start to the snapshots, so rounding doesn't build up over many
      // moves.
      replace(gesture.snapshots.map((item) => ({ ...item, x: item.x + offset.x, y: item.y + offset.y })));
    } else if (gesture.mode === "scale") {
      replace([scaleItem(gesture.snapshot, gesture.handle, point)]);
    } else if (gesture.mode === "marquee") {
      const rect = spannedBy(start, point);
      gesture.rect = rect;
      // The selection is worked out afresh on each move, so items are let go again when the frame
      // shrinks away from them.
      selected = new Set(items.filter((item) => overlap(itemRect(item), rect)).map(({ id }) => id));
    } else dragCrop(start, point);
    gesture.last = screen;
    scheduleDraw();
  }

  function dragCrop(start: Point, point: Point): void {
    const item = cropItem();
    // The crop may have been cancelled by a key while the pointer was still down.
    if (!item || !crop) return;
    const { x, y, width, height } = itemRect(item);
    // Keeps the frame inside the picture: for an item from x 100 to 200, a pointer at 250 counts
    // as 200. The start needs no such limit, as press checked it.
    crop.rect = spannedBy(start, { x: within(point.x, x, x + width), y: within(point.y, y, y + height) });
  }

  function release({ pointerId }: PointerEvent): void {
    // Another pointer, such as a second finger, doesn't end the gesture.
    if (gesture?.pointerId !== pointerId) return;
    if (canvas.hasPointerCapture(pointerId)) canvas.releasePointerCapture(pointerId);
    gesture = undefined;
    scheduleDraw();
  }

  function onWheel(event: WheelEvent): void {
    event.preventDefault();
    // The two factors don't cancel out: one step in and one step out give 1.1 * 0.9 = 0.99.
    viewport.zoomAt(eventPoint(event), event.deltaY < 0 ? 1.1 : 0.9);
    options.onChange?.();
    scheduleDraw();
  }

  function pressKey(event: KeyboardEvent): void {
    // Keys are heard on the whole document, so those meant for other places have to be turned away
    // here.
    if (renamedId !== undefined || !isKeyForCanvas(event, canvas)) return;
    if (event.code === "Space") isSpaceHeld = true;
    else if (event.key === "Escape" && crop) {
      // Marks the key as taken, so that a listener further out can tell that Escape closed only
      // the crop.
      event.preventDefault();
      cancelCrop();
    } else if (event.key === "Enter" && crop) void confirmCrop();
    else if ((event.key === "Delete" || event.key === "Backspace") && selected.size > 0 && !crop) deleteSelected();
    else if (event.key.toLowerCase() === "f" && !event.ctrlKey && !event.metaKey && !event.altKey) showAll();
    else if (ARROWS[event.key] && selected.size > 0 && !crop && event.target === canvas) {
      const step = event.shiftKey ? 10 : 1;
      const { x, y } = ARROWS[event.key]!;
      replace(selectedItems().map((item) => ({ ...item, x: item.x + step * x, y: item.y + step * y })));
      event.preventDefault();
    } else return;
    scheduleDraw();
  }

  const forgetSpace = () => {
    isSpaceHeld = false;
  };
  const onKeyUp = ({ code }: KeyboardEvent) => {
    if (code === "Space") forgetSpace();
  };

  function showMenu(event: MouseEvent): void {
    closeMenu();
    const item = hitItem(items, viewport.screenToCanvas(eventPoint(event)));
    // A click on an item outside the selection selects it alone; on a selected item the group
    // stays, and the menu acts on all of it.
    if (item && !isSelected(item)) selected = new Set([item.id]);
    scheduleDraw();
    // With nothing selected, preventDefault isn't reached and the browser shows its own menu.
    if (selected.size === 0) return;
    event.preventDefault();
    const isOne = selected.size === 1;
    openMenu({ x: event.clientX, y: event.clientY }, [
      { label: t("duplicate"), icon: "ti ti-copy", choose: duplicateSelected },
      { label: t("delete"), icon: "ti ti-trash", choose: deleteSelected },
      { label: t("rename"), icon: "ti ti-pencil", disabled: !isOne, choose: renameSelected },
      { label: t("crop"), icon: "ti ti-crop", disabled: !isOne, choose: beginCrop },
      { label: t("download"), icon: "ti ti-download", choose: () => selectedItems().forEach(download) },
      { label: t("toTop"), icon: "ti ti-stack-front", choose: () => change(sendToTop(items, isSelected)) },
      { label: t("toBottom"), icon: "ti ti-stack-back", choose: () => change(sendToBottom(items, isSelected)) },
    ]);
  }

  const download = (item: WorkbenchItem) => options.onDownload?.(item);

  function duplicateSelected(): void {
    const copies = duplicated(items, isSelected);
    // The copies become the selection, so that the next drag moves them and not the originals.
    change(
      [...items, ...copies],
      copies.map(({ id }) => id),
    );
  }

  const deleteSelected = () => change(items.filter((item) => !isSelected(item)));

  function beginCrop(): void {
    const [item] = selectedItems();
    if (!item) return;
    crop = { itemId: item.id, rect: suggestedCrop(item) };
    // Ends any gesture still open, so that later pointer moves don't drag the item.
    gesture = undefined;
    options.onStatus?.(t("cropHint"));
    scheduleDraw();
  }

  // The frame stays open until a part could be cut out. When the picture isn't loaded yet, a
  // message says so and the user can confirm again.
  async function confirmCrop(): Promise<void> {
    const item = cropItem();
    if (!item || !crop) return;
    const picture = pictures.of(item);
    if (!picture) options.onStatus?.(t("cropLoading"));
    const part = picture && partOf(item, picture, crop.rect);
    if (!part) return;
    // Closed before the wait, so that a second Enter finds no crop and can't add the part twice.
    cancelCrop();
    const added = await cropped(item, part);
    // items and the top z are read after the wait, which keeps whatever changed on the board in
    // the meantime.
    change([...items, { ...added, z: nextZ(items) }], [added.id]);
    options.onStatus?.(t("cropDone", { name: added.name }));
  }

  // Closes the frame without touching the items, and so serves a confirmed crop and a deleted item
  // too.
  function cancelCrop(): void {
    crop = undefined;
    // The buttons had the focus, and the board takes the keys again.
    if (cropControls.dom.contains(document.activeElement)) canvas.focus({ preventScroll: true });
    scheduleDraw();
  }

  function renameSelected(): void {
    const [item] = selectedItems();
    if (!item) return;
    renamedId = item.id;
    drawRenameControls(renameControls.dom, item.name, endRename);
    // Placed at once instead of with the next drawing, so the field is in position when its text
    // is selected.
    placeControls();
    renameControls.dom.querySelector("input")?.select();
  }

  // A null or blank name keeps the old one. renamedId is cleared before the field is taken away,
  // so a further call during that step returns at the top.
  function endRename(name: string | null): void {
    if (renamedId === undefined) return;
    const renamed = items.find(({ id }) => id === renamedId);
    renamedId = undefined;
    // Has to be read before the controls are drawn again, since that takes away the field that
    // held the focus.
    const heldFocus = renameControls.dom.contains(document.activeElement);
    if (renamed && name?.trim()) replace([{ ...renamed, name: name.trim() }]);
    drawRenameControls(renameControls.dom, undefined, endRename);
    if (heldFocus) canvas.focus({ preventScroll: true });
    scheduleDraw();
  }

  function showAll(): void {
    viewport.show(items.map(itemRect), canvas.getBoundingClientRect());
    options.onChange?.();
    scheduleDraw();
  }

  function reveal(added: readonly WorkbenchItem[]): void {
    const { width, height } = canvas.getBoundingClientRect();
    // The visible part of the board, in board units. An item counts as in view when its centre
    // lies inside, even if its edges are cut off; an empty list changes nothing.
    const view = spannedBy(viewport.screenToCanvas({ x: 0, y: 0 }), viewport.screenToCanvas({ x: width, y: height }));
    if (!added.every((item) => isPointInside(centreOf(itemRect(item)), view))) showAll();
  }

  const { signal } = listening;
  canvas.addEventListener("pointerdown", press, { signal });
  canvas.addEventListener("pointermove", move, { signal });
  canvas.addEventListener("pointerup", release, { signal });
  canvas.addEventListener("pointercancel", release, { signal });
  // A passive listener could not call preventDefault, and the page would scroll along with the
  // zoom.
  canvas.addEventListener("wheel", onWheel, { signal, passive: false });
  canvas.addEventListener("contextmenu", showMenu, { signal });
  document.addEventListener("keydown", pressKey, { signal });
  document.addEventListener("keyup", onKeyUp, { signal });
  // The key may be let go in another window.
  addEventListener("blur", forgetSpace, { signal });
  addEventListener("resize", scheduleDraw, { signal });

  return {
    // A getter, so that the host reads the present zoom and not the one at creation.
    get zoom() {
      return viewport.zoom;
    },
    getItems: () => [...items],
    setItems: (given) => change(given),
    showAll,
    reveal,
    redraw: scheduleDraw,
    // Leaves the canvas in the page, but removes the controls that were made for it, along with
    // the listeners and an open menu.
    destroy() {
      listening.abort();
      endDrawing();
      closeMenu();
      cropControls.dom.remove();
      renameControls.dom.remove();
    },
  };
}
