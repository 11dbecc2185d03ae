/*
 * Tests the preview, the order and the exports of the sprite panel with stubs for the host.
 * Promises that are resolved by hand put slow answers after later actions, to show that an
 * outdated one changes nothing. The last test makes real files from a small sheet and decodes them
 * again, to compare their pixels and timing.
 */
import { expect, test, vi } from "vitest";
import { createSurface } from "../pictures/surface.ts";
import { exportGif } from "./export-gif.ts";
import { exportFrameStrip } from "./export-strip.ts";
import { runGenerate } from "./generate.ts";
import { Sprites, type SpritesPage } from "./sprites.ts";

test("a large sheet that arrives late doesn't take the place of the one opened since", async () => {
  const sheet = createSurface(8, 8).surface.toDataURL();
  const large = Promise.withResolvers<string>();
  const readImageDataUrl = async (path: string) => (path === "large.png" ? large.promise : sheet);
  const sprites = new Sprites({ api: { readImageDataUrl } } as unknown as SpritesPage, vi.fn(), vi.fn());
  // Not awaited: the large sheet is asked for first but answered last.
  const late = sprites.openPreview("large.png", "large");
  await sprites.openPreview("small.png", "small");
  large.resolve(sheet);
  // False tells the caller that this sheet wasn't shown.
  expect(await late).toBe(false);
  expect(sprites.previewState?.label).toBe("small");
});

test("an uploaded character is ordered under the name that the user gave it", async () => {
  const runSpriteAnimate = vi.fn();
  const api = {
    getPathForFile: async () => "",
    // The stub has no `resolveComposerAttachments`, so the reference has to come from here. The
    // path holds a longer file name than the user's, which shows which of the two is ordered.
    materializeComposerAttachments: async () => [{ path: "/uploads/hero-1798494586060-95991d.png", name: "hero.png" }],
    runSpriteAnimate,
  };
  const sprites = new Sprites({ api } as unknown as SpritesPage, vi.fn(), vi.fn());
  await sprites.selectReferenceFromFiles([new File(["x"], "hero.png")]);
  await runGenerate(sprites);
  expect(runSpriteAnimate.mock.calls[0]?.[0]).toMatchObject({ sourceName: "hero.png" });
});

test("a sheet that was still being read when the preview was cleared stays away", async () => {
  const path = Promise.withResolvers<string>();
  const api = {
    getPathForFile: () => path.promise,
    resolveComposerAttachments: async (paths: string[]) => paths.map((path) => ({ path })),
    readImageDataUrl: async () => createSurface(8, 8).surface.toDataURL(),
  };
  const sprites = new Sprites({ api } as unknown as SpritesPage, vi.fn(), vi.fn());
  const late = sprites.openPreviewFromFiles([new File([], "sheet.png")]);
  // No preview is open yet, so clearing has to call off the sheet that is still being read.
  sprites.clearPreview();
  path.resolve("/sheet.png");
  await late;
  expect(sprites.previewState).toBeUndefined();
});

test("what is see-through on the checkerboard is so in the files, sharp and at the speed of the preview", async () => {
  // Frames of 8.5 pixels: a red square on nothing, but the second frame is red all over.
  const { surface, context } = createSurface(34, 34);
  context.fillStyle = "#ff0000";
  // Each square starts 2 pixels inside its frame, so the frame's corner stays see-through and its
  // pixel at 3, 3 is red.
  for (let frame = 0; frame < 16; frame++)
    context.fillRect(8.5 * (frame % 4) + 2, 8.5 * Math.floor(frame / 4) + 2, 4, 4);
  // Covers the second frame, which runs from 8.5 to 17, and its edge within pixel 8.
  context.fillRect(8, 0, 9, 9);
  const sheet = await createImageBitmap(surface);
  // Takes the defaults of a new `Sprites`, so the test covers what a user gets without changing a
  // setting.
  const { background, fps } = new Sprites({} as SpritesPage, vi.fn(), vi.fn());
  const frames = Array.from({ length: 16 }, (_, frame) => frame);

  const strip = await createImageBitmap(await exportFrameStrip(sheet, { frames, background }));
  const drawn = createSurface(strip.width, strip.height).context;
  drawn.drawImage(strip, 0, 0);
  const alphaAt = (x: number, y: number) => drawn.getImageData(x, y, 1, 1).data[3];
  // 8.5 is cut to 8, so 16 frames make 128 pixels. The points are the corner and the square of the
  // first frame, then the corners of the second, at 8, and the third, at 16.
  expect([strip.width, alphaAt(0, 0), alphaAt(3, 3), alphaAt(8, 0), alphaAt(16, 0)]).toEqual([128, 0, 255, 255, 0]);

  const data = await exportGif(sheet, { frames, background, fps }).arrayBuffer();
  const decoder = new ImageDecoder({ data, type: "image/gif" });
  let duration = 0;
  const corners: (number | undefined)[] = [];
  for (const frameIndex of frames) {
    const { image } = await decoder.decode({ frameIndex });
    duration += image.duration!;
    // A new surface for each frame, or the red of the second would still lie under the third.
    const shown = createSurface(8, 8).context;
    shown.drawImage(image, 0, 0);
    corners.push(shown.getImageData(0, 0, 1, 1).data[3]);
    image.close();
  }
  // The decoder counts in microseconds: at 8 frames a second, 16 frames would last 2,000,000.
  expect(duration).toBe((16 / fps) * 1_000_000);
  // The third corner being see-through again shows that the red frame doesn't stay behind the next
  // one.
  expect(corners).toEqual(frames.map((frame) => (frame === 1 ? 255 : 0)));
});
