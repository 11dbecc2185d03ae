import { render } from "lit-html";
import { expect, test, vi } from "vitest";
import type { NewDramaAsset } from "../../../../shared/drama/asset-records.ts";
import { closeMenu, openMenu as openAnyMenu } from "../../../controls/floating/menu.ts";
import { createTestImageStudio } from "../revision/image-studio.fixture.ts";
import {
  openPromptCorvantaDramaMaterialCreation,
  PROMPT_CORVANTA_DRAMA_MATERIAL_ORIGIN_KEY,
  readPromptCorvantaDramaMaterialOrigin,
} from "../studio/drama-material.ts";
import type { DramaAsset, DramaStudio } from "../studio/drama-studio.ts";
import type { ImageResultItem } from "../tasks/image-task.ts";
import { ingestAction } from "./ingest-menu.ts";
import { createImageResultsState } from "./results-state.ts";

/**
 * The tests rely on the backslashes and capitals: they expect the name "One.PNG" and the type
 * "image/png" from this path.
 */
const item: ImageResultItem = {
  id: "picture",
  path: "C:\\Pictures\\One.PNG",
  status: "completed",
  sessionId: "thread",
};

const labelOf = ({ textContent }: Element) => textContent?.trim();

const revisionOf = (asset: NewDramaAsset): DramaAsset => ({
  ...asset,
  id: `${asset.assetId}@1`,
  revision: 1,
  createdAt: "2026-01-01T00:00:00.000Z",
});

/** A result's button, and a drama studio that keeps what it is given. */
function openStudio(assets: DramaAsset[] = []) {
  const created: NewDramaAsset[] = [];
  const drama: DramaStudio = {
    loadAssets: async () => assets,
    // The new asset isn't added to `assets`, so loadAssets goes on giving the list that the test
    // began with.
    async createAsset(asset) {
      created.push(asset);
      return revisionOf(asset);
    },
    applyMaterial: vi.fn(async () => true),
    show() {},
  };
  const studio = Object.assign(createTestImageStudio(), createImageResultsState());
  studio.options.drama = drama;
  const place = document.body.appendChild(document.createElement("div"));
  // Set before the first drawing, so that a later studio.render updates this one button in place
  // and `button` stays the element on the page.
  studio.render = () => render(ingestAction(studio, item), place);
  studio.render();
  const button = place.querySelector("button")!;
  const choices = () => [...document.querySelectorAll<HTMLButtonElement>("[role=menuitem]")];
  const openMenu = async () => {
    // The libraries are read first, so the menu comes some time after the click. Only the check is
    // repeated, not the click.
    button.click();
    await vi.waitFor(() => expect(choices()).toHaveLength(2));
    return choices();
  };
  return { studio, drama, created, button, openMenu };
}

test("a result goes into the library that the user chooses, and from there into the drama that asked for it", async () => {
  const { studio, drama, created, button, openMenu } = openStudio();
  openPromptCorvantaDramaMaterialCreation(studio, { draftId: "draft", kind: "character" });
  const [character, scene] = await openMenu();
  expect([character!, scene!].map(labelOf)).toEqual(["入库并用于当前短剧", "加入场景库"]);
  character!.click();
  await vi.waitFor(() => expect(button.ariaLabel).toBe("已入库"));
  expect(created).toMatchObject([{ kind: "character", name: "One.PNG", mimeType: "image/png", uri: item.path }]);
  expect(drama.applyMaterial).toHaveBeenCalledOnce();
  expect(studio.status.content).toBe("已加入角色库并用于当前短剧。");
  expect(readPromptCorvantaDramaMaterialOrigin()).toBeUndefined();
});

test("a second press while the libraries are read opens the menu, and a later scroll closes no other one", async () => {
  const { button, openMenu } = openStudio();
  button.click();
  const [, scene] = await openMenu();
  await new Promise(requestAnimationFrame);
  expect(scene!.isConnected).toBe(true);
  button.click();
  await vi.waitFor(() => expect(scene!.isConnected).toBe(false));
  const other = openAnyMenu({ x: 0, y: 0 }, [{ label: "Other", choose() {} }]);
  // A scroll listener left over from the closed menu would close this one too.
  dispatchEvent(new Event("scroll"));
  expect(other.isConnected).toBe(true);
  closeMenu();
});

test("a library that has the picture already takes it no second time, however its path is written", async () => {
  // The uri differs from the item's path. The link lies in the source: the same image id, and the
  // same path in small letters with forward slashes.
  const held = revisionOf({
    assetId: "a",
    name: "One.PNG",
    kind: "scene",
    uri: "/library/one.png",
    mimeType: "image/png",
    source: { kind: "prompt-image-result", imageId: "picture", path: "c:/pictures/one.png" },
  });
  const { openMenu } = openStudio([held]);
  const [character, scene] = await openMenu();
  expect([character!.disabled, scene!.disabled]).toEqual([false, true]);
  expect(labelOf(scene!)).toBe("已加入场景库");
});

// An unknown kind, a draftId that is a number and broken JSON all have to give undefined, without
// throwing.
test.each([
  [`{"draftId":"d","kind":"scene","projectId":""}`, { draftId: "d", kind: "scene" }],
  [`{"draftId":"d","kind":"prop"}`, undefined],
  [`{"draftId":1,"kind":"scene"}`, undefined],
  ["{", undefined],
])("the stored request %s is read as %j", (stored, origin) => {
  vi.spyOn(console, "error").mockReturnValue();
  localStorage.setItem(PROMPT_CORVANTA_DRAMA_MATERIAL_ORIGIN_KEY, stored);
  expect(readPromptCorvantaDramaMaterialOrigin()).toEqual(origin);
});
