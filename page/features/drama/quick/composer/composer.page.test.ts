/*
 * These browser tests work the quick composer as a user would, finding its controls by their
 * Chinese wording. Each test opens a screen with openQuick and its own options, clicks through it,
 * then checks the returned state or what the page shows. The two reference tests share one set of
 * assets, while the last brings its own films and drafts.
 */
import { afterEach, expect, test } from "vitest";
import { page, userEvent } from "vitest/browser";
import type { DramaAssetRevision } from "../../../../../shared/drama/asset-records.ts";
import { readQuickDraft } from "../draft.ts";
import { quickFilm } from "../quick-film.fixture.ts";
import { openQuick } from "../quick-screen.fixture.ts";
import "../../../../styles/page.css";

afterEach(() => {
  document.body.replaceChildren();
  localStorage.clear();
});

/**
 * Indexes 0 to 9 are characters, one more than the limit of nine, and index 10 is the only scene.
 */
const assets = Array.from(
  { length: 11 },
  (_, index): DramaAssetRevision => ({
    ...{ id: `a${index}@1`, assetId: `a${index}`, revision: 1, kind: index === 10 ? "scene" : "character" },
    ...{ name: `人物 ${index}`, uri: `/a${index}.png`, mimeType: "image/png", createdAt: "2026-01-01T00:00:00.000Z" },
  }),
);
/**
 * A text must match the whole name, so that "人物 1" finds neither "人物 10" nor the chip "移除 人物 1".
 */
const button = (name: string | RegExp) => page.getByRole("button", { name, exact: typeof name === "string" });
const card = (index: number) => button(`人物 ${index}`);

test("nine references at the most, and only an applied choice changes the draft", async () => {
  const { state } = openQuick({ assets });
  await userEvent.click(button(/^角色/));
  await userEvent.click(card(3));
  await userEvent.click(button("取消"));
  expect(state.draft.assetRevisionIds).toEqual([]);

  await userEvent.click(button(/^角色/));
  // The last click, on card 9, finds nine already chosen, so it is refused with the notice.
  for (let index = 0; index < 10; index++) await userEvent.click(card(index));
  await expect.element(page.getByText("最多选择 9 张参考图，请先取消一项。")).toBeVisible();
  await expect.element(card(9)).toHaveAttribute("aria-pressed", "false");
  // Taking out card 0 leaves characters 1 to 8 and frees one place, which the scene then fills.
  await userEvent.click(card(0));
  await userEvent.click(page.getByRole("tab", { name: "场景" }));
  await userEvent.click(card(10));
  await expect.element(page.getByText("已选 8 个角色 · 1 个场景")).toBeVisible();
  await userEvent.click(button("使用素材 · 9"));
  expect(state.draft.assetRevisionIds).toEqual([1, 2, 3, 4, 5, 6, 7, 8, 10].map((index) => `a${index}@1`));

  await userEvent.click(button("移除 人物 1"));
  expect(state.draft.assetRevisionIds).toHaveLength(8);
});

test("an uploaded picture is chosen at once, or waits in a full library", async () => {
  const uploaded = { ...assets[0]!, id: "new@1", name: "新图" };
  // Eight of the nine places are taken, so the first upload still fits.
  const draft = { ...readQuickDraft(), assetRevisionIds: assets.slice(0, 8).map(({ id }) => id) };
  openQuick({ assets, draft, onUploadAsset: async () => uploaded });
  await userEvent.click(button(/^角色/));
  await userEvent.click(button("上传图片"));
  await expect.element(button("新图")).toHaveAttribute("aria-pressed", "true");
  // Card 8 takes the place given up here. The second upload returns the same id, which replaces
  // the picture in the library but finds no room in the choice.
  await userEvent.click(button("新图"));
  await userEvent.click(card(8));
  await userEvent.click(button("上传图片"));
  await expect.element(page.getByText(/^图片已入库/)).toBeVisible();
  await expect.element(button("新图")).toHaveAttribute("aria-pressed", "false");
});

test("the three newest films and drafts come first, the newest before all", async () => {
  const projects = ["一", "二", "三", "四"].map((title) => quickFilm({ id: title, title }));
  const { state } = openQuick({ projects, drafts: [readQuickDraft("雨夜"), readQuickDraft("雪夜")] });
  const titles = () => [...document.querySelectorAll(".drama-film b")].map(({ textContent }) => textContent);
  // Films stand before drafts. The oldest of the four films is cut off and can be reached only
  // through the dialog.
  expect(titles()).toEqual(["四", "三", "二", "雪夜", "雨夜"]);
  await userEvent.click(button("查看全部"));
  await userEvent.click(page.getByRole("dialog").getByRole("button", { name: /^一/ }));
  expect(state.currentProjectId).toBe("一");
});
