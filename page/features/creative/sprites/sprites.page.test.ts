import { expect, test, vi } from "vitest";
import { createSurface } from "../pictures/surface.ts";
import { Sprites, type SpritesPage } from "./sprites.ts";

test("a large sheet that arrives late doesn't take the place of the one opened since", async () => {
  const sheet = createSurface(8, 8).surface.toDataURL();
  const large = Promise.withResolvers<string>();
  const readImageDataUrl = async (path: string) => (path === "large.png" ? large.promise : sheet);
  const sprites = new Sprites({ api: { readImageDataUrl } } as unknown as SpritesPage, vi.fn(), vi.fn());
  const late = sprites.openPreview("large.png", "large");
  await sprites.openPreview("small.png", "small");
  large.resolve(sheet);
  expect(await late).toBe(false);
  expect(sprites.previewState?.label).toBe("small");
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
  sprites.clearPreview();
  path.resolve("/sheet.png");
  await late;
  expect(sprites.previewState).toBeUndefined();
});
