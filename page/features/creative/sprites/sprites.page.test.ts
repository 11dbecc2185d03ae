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
