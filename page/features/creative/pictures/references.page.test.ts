/*
 * Checks how a chosen reference picture gets into an order, for the sprites and for the game UI. A
 * damaged file is refused, no order leaves while a reference is still being read, and an order
 * carries the reference chosen last even if an older one arrives later. A stub takes the place of
 * the host and can hold back its answer for one file, so a test decides itself when the slow read
 * ends.
 */
import { expect, test, vi } from "vitest";
import type { GameUi } from "../game-ui/game-ui.ts";
import { runGameUiGenerate } from "../game-ui/generation/generate.ts";
import { selectReferenceFromFiles } from "../game-ui/generation/reference.ts";
import { runGenerate } from "../sprites/generate.ts";
import { Sprites, type SpritesPage } from "../sprites/sprites.ts";
import { createSurface } from "./surface.ts";

/** The file "slow.png" is read only when `arrive` is called. */
function createFiles() {
  const slow = Promise.withResolvers<void>();
  const api = {
    async getPathForFile({ name }: File) {
      if (name === "slow.png") await slow.promise;
      return name;
    },
    // Each path comes back unchanged, and the path is the file's name, so `source` can be compared
    // with that name.
    resolveComposerAttachments: async (paths: string[]) => paths.map((path) => ({ path })),
  };
  return { api, arrive: slow.resolve, slow: [new File([], "slow.png")], quick: [new File([], "quick.png")] };
}

test("a picture that was cut short is refused by name", async () => {
  const { api } = createFiles();
  const { surface } = createSurface(64, 64);
  // A real picture is needed here: the empty files of `createFiles` have no contents that could be
  // cut short.
  const whole = await new Promise<Blob>((resolve) => surface.toBlob((blob) => resolve(blob!)));
  // A share of 0.5 keeps the first half of the bytes, and 1 keeps them all. Name and type are the
  // same both times, so only the contents can decide.
  const files = (share: number) => [new File([whole.slice(0, whole.size * share)], "hero.png", { type: "image/png" })];
  const sprites = new Sprites({ api } as unknown as SpritesPage, vi.fn(), vi.fn());
  await sprites.selectReferenceFromFiles(files(0.5));
  expect([sprites.source, sprites.status()]).toEqual(["", expect.stringContaining("“hero.png”已损坏")]);
  await sprites.selectReferenceFromFiles(files(1));
  expect(sprites.source).toBe("hero.png");
});

test("a sprite is ordered only with the reference that was chosen last", async () => {
  const { api, arrive, slow, quick } = createFiles();
  const runSpriteAnimate = vi.fn();
  const sprites = new Sprites({ api: { ...api, runSpriteAnimate } } as unknown as SpritesPage, vi.fn(), vi.fn());
  await sprites.selectReferenceFromFiles(quick);
  // Not awaited, so the reference is still on its way when the next line tries to order.
  const late = sprites.selectReferenceFromFiles(slow);
  await runGenerate(sprites);
  expect(runSpriteAnimate).not.toHaveBeenCalled();
  // The newer choice is complete before the older one arrives, which must then change nothing.
  await sprites.selectReferenceFromFiles(quick);
  arrive();
  await late;
  expect(sprites.source).toBe("quick.png");
  await runGenerate(sprites);
  expect(runSpriteAnimate).toHaveBeenCalledOnce();
});

test("an edit waits for its reference", async () => {
  const { api, arrive, slow, quick } = createFiles();
  // The rejection ends the run at once; only the arguments of the call matter.
  const runFigmaImageGen = vi.fn().mockRejectedValue(new Error("offline"));
  const gameUi = {
    page: { api: { ...api, runFigmaImageGen } },
    form: { mode: "edit", prompt: "Blue", count: "1" },
    source: "",
    render() {},
    fail() {},
    say() {},
    setPanelView() {},
  } as unknown as GameUi;
  await selectReferenceFromFiles(gameUi, quick);
  const late = selectReferenceFromFiles(gameUi, slow);
  await runGameUiGenerate(gameUi);
  expect(runFigmaImageGen).not.toHaveBeenCalled();
  arrive();
  await late;
  await runGameUiGenerate(gameUi);
  // The first attempt made no call, so call 0 belongs to the second. Its path also shows that the
  // slow file took the place of "quick.png".
  expect(runFigmaImageGen.mock.calls[0]?.[0]).toMatchObject({ sourceImagePath: "slow.png" });
});
