// What a frame of dragging costs on the canvases of the game-UI panel.
import { createWorkbench } from "../../../page/features/creative/game-ui/board/board.ts";
import type { WorkbenchItem } from "../../../page/features/creative/game-ui/board/items.ts";
import { createSlicer } from "../../../page/features/creative/game-ui/slicer/slicer.ts";

const [table, board] = document.querySelectorAll("canvas") as unknown as [HTMLCanvasElement, HTMLCanvasElement];
const FRAMES = 60;

/** Shows a 4K picture with so many boxes, and on the board the picture with as many cut-outs. */
async function prepareCanvases(count: number): Promise<void> {
  const picture = Object.assign(document.createElement("canvas"), { width: 3_840, height: 2_160 });
  const context = picture.getContext("2d")!;
  for (let at = 0; at < 2_000; at++) {
    context.fillStyle = `hsl(${at * 7} 60% 50%)`;
    context.fillRect((at * 977) % 3_840, (at * 613) % 2_160, 300, 200);
  }
  const dataUrl = picture.toDataURL();
  const slicer = createSlicer(table);
  await slicer.loadImage(dataUrl);
  for (let at = 0; at < count; at++) slicer.addBox();

  const cutOut = Object.assign(document.createElement("canvas"), { width: 384, height: 216 });
  cutOut.getContext("2d")!.drawImage(picture, 0, 0);
  const small = cutOut.toDataURL();
  const item = { source: "slice", downloadExtension: "png" } as const;
  const whole = { ...item, id: "4K", name: "4K", x: 0, y: 0, scaleX: 0.2, scaleY: 0.2, z: 0, dataUrl };
  const items = Array.from({ length: count }, (_, at): WorkbenchItem => {
    const place = { x: 70 * (at % 10), y: 35 * Math.floor(at / 10), scaleX: 0.5, scaleY: 0.5, z: 1 + at };
    return { ...item, ...place, id: String(at), name: "cut-out", width: 384, height: 216, dataUrl: small };
  });
  createWorkbench(board).setItems([{ ...whole, width: 3_840, height: 2_160 }, ...items]);
}

/** Follows a pointer that is pressed on a canvas. Returns the time of each frame, with its pixels drawn. */
async function measureDrag(index: number): Promise<number[]> {
  const canvas = [table, board][index]!;
  const { left, top, width, height } = canvas.getBoundingClientRect();
  const times: number[] = [];
  for (let frame = 0; frame < FRAMES; frame++) {
    const clientX = left + width / 2 + 2 * frame;
    let start = 0;
    await new Promise<void>((drawn) => {
      requestAnimationFrame(() => {
        start = performance.now();
      });
      canvas.dispatchEvent(new PointerEvent("pointermove", { clientX, clientY: top + height / 2 + frame }));
      requestAnimationFrame(() => {
        // Reading a pixel waits for all that has been drawn.
        canvas.getContext("2d")!.getImageData(0, 0, 1, 1);
        times.push(performance.now() - start);
        drawn();
      });
    });
  }
  return times;
}

declare global {
  var canvases: { prepareCanvases: typeof prepareCanvases; measureDrag: typeof measureDrag };
}
globalThis.canvases = { prepareCanvases, measureDrag };
