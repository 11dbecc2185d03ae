import { expect, test, vi } from "vitest";
import type { GameUi } from "../game-ui/game-ui.ts";
import { runGameUiGenerate } from "../game-ui/generation/generate.ts";
import { selectReferenceFromFiles } from "../game-ui/generation/reference.ts";
import { runGenerate } from "../sprites/generate.ts";
import { Sprites, type SpritesPage } from "../sprites/sprites.ts";

/** The file "slow.png" is read only when `arrive` is called. */
function createFiles() {
  const slow = Promise.withResolvers<void>();
  const api = {
    async getPathForFile({ name }: File) {
      if (name === "slow.png") await slow.promise;
      return name;
    },
    resolveComposerAttachments: async (paths: string[]) => paths.map((path) => ({ path })),
  };
  return { api, arrive: slow.resolve, slow: [new File([], "slow.png")], quick: [new File([], "quick.png")] };
}

test("a sprite is ordered only with the reference that was chosen last", async () => {
  const { api, arrive, slow, quick } = createFiles();
  const runSpriteAnimate = vi.fn();
  const sprites = new Sprites({ api: { ...api, runSpriteAnimate } } as unknown as SpritesPage, vi.fn(), vi.fn());
  await sprites.selectReferenceFromFiles(quick);
  const late = sprites.selectReferenceFromFiles(slow);
  await runGenerate(sprites);
  expect(runSpriteAnimate).not.toHaveBeenCalled();
  await sprites.selectReferenceFromFiles(quick);
  arrive();
  await late;
  expect(sprites.source).toBe("quick.png");
  await runGenerate(sprites);
  expect(runSpriteAnimate).toHaveBeenCalledOnce();
});

test("an edit waits for its reference", async () => {
  const { api, arrive, slow, quick } = createFiles();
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
  expect(runFigmaImageGen.mock.calls[0]?.[0]).toMatchObject({ sourceImagePath: "slow.png" });
});
