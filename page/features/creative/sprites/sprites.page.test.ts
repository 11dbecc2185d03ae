import { expect, test, vi } from "vitest";
import { createSurface } from "../pictures/surface.ts";
import { runGenerate } from "./generate.ts";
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

test("an uploaded character is ordered under the name that the user gave it", async () => {
  const runSpriteAnimate = vi.fn();
  const api = {
    getPathForFile: async () => "",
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
  sprites.clearPreview();
  path.resolve("/sheet.png");
  await late;
  expect(sprites.previewState).toBeUndefined();
});
