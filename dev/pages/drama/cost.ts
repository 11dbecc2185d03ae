// What a frame of dragging costs on the board of the professional canvas.
import { createAssetImages } from "../../../page/features/drama/asset-image.ts";
import { dramaOf, shotOf } from "../../../page/features/drama/professional/drama.fixture.ts";
import { InnerCanvas } from "../../../page/features/drama/professional/inner-canvas.ts";

const FRAMES = 120;

/** Opens an episode of so many shots, each of which refers to all the assets. */
async function open(shotCount: number, assetCount: number): Promise<void> {
  const assets = Array.from({ length: assetCount }, (_, index) => `asset-${index}`);
  const shotIds = Array.from({ length: shotCount }, (_, index) => `shot-${index}`);
  const project = dramaOf(
    "film",
    { "episode-1": shotIds },
    {
      shots: shotIds.map((id) =>
        shotOf(id, { assetRevisionIds: assets, prompt: "雨水顺着站台的铁棚滴下来。".repeat(6) }),
      ),
      assetRevisions: assets.map((id) => ({
        ...{ id, assetId: id, revision: 1, kind: "scene", name: id, uri: id, mimeType: "image/png", createdAt: "" },
      })),
    },
  );
  const answer = async () => project;
  new InnerCanvas({
    container: document.querySelector("main")!,
    projects: [project],
    project,
    images: createAssetImages(async () => picture()),
    onSave: answer,
    onRefine: answer,
    onCreateProject: answer,
  });
  await document.fonts.ready;
}

function picture(): string {
  const canvas = Object.assign(document.createElement("canvas"), { width: 480, height: 270 });
  const context = canvas.getContext("2d")!;
  for (let at = 0; at < 200; at++) {
    context.fillStyle = `hsl(${at * 7} 60% 50%)`;
    context.fillRect((at * 97) % 480, (at * 61) % 270, 60, 40);
  }
  return canvas.toDataURL();
}

/** Moves the pointer, which drags if it is pressed. Returns the time of each frame until it has been laid out and painted. */
async function measureFrames(): Promise<number[]> {
  const head = document.querySelector("[data-professional-shot] > header")!;
  const { left, top } = head.getBoundingClientRect();
  const { port1, port2 } = new MessageChannel();
  const times: number[] = [];
  for (let frame = 1; frame <= FRAMES; frame++) {
    await new Promise<void>((painted) => {
      requestAnimationFrame(() => {
        const start = performance.now();
        const place = { clientX: left + 20 + 5 * frame, clientY: top + 10 + 3 * frame };
        head.dispatchEvent(new PointerEvent("pointermove", place));
        // Arrives after the frame.
        port2.onmessage = () => {
          times.push(performance.now() - start);
          painted();
        };
        port1.postMessage(null);
      });
    });
  }
  return times;
}

declare global {
  var storyboard: { open: typeof open; measureFrames: typeof measureFrames };
}
globalThis.storyboard = { open, measureFrames };
