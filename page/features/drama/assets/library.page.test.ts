/*
 * Runs the asset library in a browser over a host kept in memory, and checks what the user sees
 * and which calls reach the host. Each test opens its own library through openLibrary and replaces
 * just the host answers that matter to it. Buttons and messages are found by their Chinese texts,
 * so a changed text can break a test here.
 */
import { afterEach, expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import type { DramaAssetRevision } from "../../../../shared/drama/asset-records.ts";
import type { DramaAssetChangeOrder } from "../../../../shared/drama/requests.ts";
import { createAssetImages } from "../asset-image.ts";
import { quickFilm } from "../quick/quick-film.fixture.ts";
import { bindPromptCorvantaDramaAssets, openPromptCorvantaDramaAssets } from "./library.ts";
import type { DramaAssetsApi } from "./state.ts";
import "../../../styles/page.css";

// The helpers search the whole document, so a panel left over from one test would add its cards to
// the next.
afterEach(() => document.body.replaceChildren());

/**
 * The id names one revision and assetId the asset across its revisions. The given members come
 * last and so win over the defaults.
 */
const asset = (name: string, members: Partial<DramaAssetRevision> = {}): DramaAssetRevision => ({
  id: `${name}@1`,
  assetId: name,
  revision: 1,
  kind: "character",
  name,
  uri: `/assets/${name}.png`,
  mimeType: "image/png",
  createdAt: "2026-01-05T09:00:00.000Z",
  ...members,
});

/**
 * The settings test relies on these two texts: it clears the wardrobe, keeps the style and adds an
 * appearance.
 */
const girl = asset("女孩", { bible: { wardrobe: "红雨衣", style: "胶片" } });
const station = asset("Station", { kind: "scene" });
const picture = "data:image/gif;base64,R0lGODlhAQABAAAAACwAAAAAAQABAAA=";

/** The library over a small host, some of whose answers the test decides. */
async function openLibrary(answers: DramaAssetsApi = {}, projectId: string | undefined = "rain") {
  // Both lists are replaced and never changed in place, so an array that the library already holds
  // doesn't change under it.
  let assets = [girl, station];
  let inProject: DramaAssetRevision[] = [];
  const find = (id: string) => assets.find((one) => one.id === id)!;
  const api = {
    listPromptCorvantaDramaAssets: async () => assets,
    listPromptCorvantaDramaProjectAssets: async () => inProject,
    getPromptCorvantaDramaAssetUsage: async () => ({ projects: [] }),
    attachPromptCorvantaDramaAsset: async ({ assetRevisionId }) => {
      inProject = [...inProject, find(assetRevisionId)];
      return quickFilm();
    },
    detachPromptCorvantaDramaAsset: async ({ assetRevisionId }) => {
      inProject = inProject.filter(({ id }) => id !== assetRevisionId);
    },
    deletePromptCorvantaDramaAsset: async ({ assetRevisionId }) => {
      // The project's list is left alone, so a deleted asset stays in the project.
      assets = assets.filter(({ id }) => id !== assetRevisionId);
    },
    createPromptCorvantaDramaAsset: async ({ assetId, name, kind, uri, mimeType }) => {
      const created = asset(assetId, { name, kind, uri, mimeType });
      assets = [...assets, created];
      return created;
    },
    revisePromptCorvantaDramaAsset: async ({ assetRevisionId, bible }) => {
      // The old revision stays in the list beside the new one. The new id is fixed, so this answer
      // suits only the girl.
      const revised = { ...find(assetRevisionId), id: "女孩@2", revision: 2, bible };
      assets = [...assets, revised];
      return revised;
    },
    ...answers,
  } as DramaAssetsApi;
  const panel = document.body.appendChild(document.createElement("div"));
  const thumbnailAddress = async () => picture;
  const onRestoreView = vi.fn();
  const images = createAssetImages(thumbnailAddress);
  const library = bindPromptCorvantaDramaAssets({ panel, api, images, thumbnailAddress, onRestoreView });
  // Resolves after the first read of the lists, so a test can look at the cards at once. The word
  // "drama" stands for the previous view, which has to come back unchanged.
  await openPromptCorvantaDramaAssets(library, "drama", projectId);
  return { library, panel, onRestoreView };
}

const button = (name: string | RegExp) => page.getByRole("button", { name, exact: true });
const cards = () => [...document.querySelectorAll("[data-drama-asset-card] .title")].map((title) => title.textContent);
/**
 * Reads only the status in the head, since other parts of the page have a status role too.
 */
const status = () => document.querySelector(".drama-assets-head [role=status]")!.textContent!.trim();
const card = (name: string) => page.getByRole("article").filter({ hasText: name });

test("search and filter choose the cards, and the counts follow neither of them", async () => {
  const { panel, onRestoreView } = await openLibrary();
  expect(cards()).toEqual(["女孩", "Station"]);
  // Capitals and the space at the end must not matter: "STAT " still finds "Station".
  await userEvent.type(page.getByRole("searchbox"), "STAT ");
  expect(cards()).toEqual(["Station"]);
  // The filter works together with the search: Station is a scene, so no character matches both.
  await button(/^角色与主体/).click();
  expect(cards()).toEqual([]);
  // Still two assets in all and one of each kind, although no card is left.
  expect([...document.querySelectorAll("[data-drama-count]")].map(({ textContent }) => textContent)).toEqual([
    "2",
    "1",
    "1",
  ]);
  await button("返回").click();
  expect(onRestoreView).toHaveBeenCalledWith("drama");
  expect(panel.hidden).toBe(true);
});

test("of overlapping reads only the newest counts", async () => {
  const answers = [Promise.withResolvers<DramaAssetRevision[]>(), Promise.withResolvers<DramaAssetRevision[]>()];
  const first = Promise.reject(new Error("offline"));
  // The promise is rejected before the library reads it, and this empty handler keeps it from
  // being reported as unhandled.
  first.catch(() => {});
  let reads = 0;
  // The first read fails, and the two after it take the waiting answers in order.
  await openLibrary({ listPromptCorvantaDramaAssets: () => (reads++ === 0 ? first : answers.shift()!.promise) });
  // Has to come before the clicks, because each further read shifts an answer out of the array.
  const [older, newer] = answers;
  const retry = document.querySelector<HTMLButtonElement>(".studio-place button")!;
  expect(document.querySelector(".studio-place")!.textContent).toContain("offline");
  retry.click();
  // The second click starts a third read while the second is still waiting.
  retry.click();
  newer!.resolve([station]);
  await vi.waitFor(() => expect(cards()).toEqual(["Station"]));
  // The older read fails last. Neither its error nor its lateness may disturb the cards of the
  // newer one.
  older!.reject(new Error("too late"));
  await older!.promise.catch(() => {});
  expect(cards()).toEqual(["Station"]);
});

test("whoever adds an asset is told which shots refer to it, and can leave it out of them", async () => {
  const attach = vi.fn(async ({ assetRevisionId }) => {
    const film = quickFilm();
    // All shots but the first refer to the asset, which is why the message below names shots 2 and
    // 3.
    for (const shot of film.shots.slice(1)) shot.assetRevisionIds = [assetRevisionId];
    return film;
  });
  const detach = vi.fn(async () => quickFilm());
  await openLibrary({ attachPromptCorvantaDramaAsset: attach, detachPromptCorvantaDramaAsset: detach });
  await card("女孩").getByRole("button", { name: "添加到当前项目" }).click();
  await expect.element(page.getByText("以后生成这些镜头时会参考「女孩」：2、3")).toBeVisible();
  await button("不用于这些镜头").click();
  // Leaving the asset out takes one detach and a second attach, this time with referenceAllShots
  // false, so the asset itself stays in the project.
  await vi.waitFor(() => expect(attach).toHaveBeenCalledTimes(2));
  expect(detach).toHaveBeenCalledOnce();
  expect(attach.mock.lastCall![0]).toMatchObject({ projectId: "rain", referenceAllShots: false });
});

test("an asset is added to the project, removed from it, and deleted from the library while the project keeps it", async () => {
  await openLibrary();
  await card("女孩").getByRole("button", { name: "添加到当前项目" }).click();
  await vi.waitFor(() => expect(status()).toBe("已将「女孩」加入当前项目，可返回分镜引用。"));

  await card("女孩").getByRole("button", { name: "从素材库删除" }).click();
  // The button on the card and the one that confirms have the same name, so the search is limited
  // to the dialog.
  await page.getByRole("alertdialog").getByRole("button", { name: "从素材库删除" }).click();
  await vi.waitFor(() => expect(status()).toBe("已将「女孩」从素材库删除。已有项目仍可使用。"));
  expect(cards()).toEqual(["Station"]);
  // The card that had the focus is gone, so the focus moves to the search field.
  await vi.waitFor(() => expect(document.activeElement).toBe(page.getByRole("searchbox").element()));

  await page.getByRole("tab", { name: "当前项目" }).click();
  // The project still has the asset, but the card there offers no deletion from the library.
  expect(card("女孩").getByRole("button", { name: "从素材库删除" }).query()).toBeNull();
  await card("女孩").getByRole("button", { name: "移出当前项目" }).click();
  await page.getByRole("alertdialog").getByRole("button", { name: "移出当前项目" }).click();
  await vi.waitFor(() => expect(status()).toBe("已将「女孩」移出当前项目。"));
  expect(cards()).toEqual([]);
});

test("a deletion that worked isn't reported as failed when the lists can't be read afterwards", async () => {
  // Turns true with the deletion itself, so the first read works and the one after it fails.
  let isOffline = false;
  await openLibrary({
    listPromptCorvantaDramaAssets: async () => {
      if (isOffline) throw new Error("offline");
      return [girl, station];
    },
    deletePromptCorvantaDramaAsset: async () => {
      isOffline = true;
    },
  });
  await card("女孩").getByRole("button", { name: "从素材库删除" }).click();
  await page.getByRole("alertdialog").getByRole("button", { name: "从素材库删除" }).click();
  // The message says both things: the asset is deleted, and the lists couldn't be refreshed.
  await vi.waitFor(() => expect(status()).toBe("已删除。列表刷新失败，请重新加载。"));
  await vi.waitFor(() => expect(document.querySelector("dialog")).toBeNull());
});

test("a changed reference isn't reported as failed when the lists can't be read afterwards", async () => {
  let isOffline = false;
  await openLibrary({
    listPromptCorvantaDramaAssets: async () => {
      if (isOffline) throw new Error("offline");
      return [girl];
    },
    // The asset is in the project from the start, so its card offers to remove it.
    listPromptCorvantaDramaProjectAssets: async () => [girl],
    detachPromptCorvantaDramaAsset: async () => {
      isOffline = true;
      return undefined as never;
    },
  });
  await card("女孩").getByRole("button", { name: "移出当前项目" }).click();
  await page.getByRole("alertdialog").getByRole("button", { name: "移出当前项目" }).click();
  // Here the asset is still in the library, and the message says so. In the test where it had been
  // deleted first, that part is absent.
  await vi.waitFor(() => expect(status()).toBe("已将「女孩」移出当前项目，素材仍保留在库中。"));
  await vi.waitFor(() => expect(document.querySelector("dialog")).toBeNull());
});

test("files that were saved aren't reported as failed when the lists can't be read afterwards", async () => {
  let isOffline = false;
  await openLibrary({
    listPromptCorvantaDramaAssets: async () => {
      if (isOffline) throw new Error("offline");
      return [];
    },
    pickPromptCorvantaDramaAssets: async () => ["/in/a.png"],
    createPromptCorvantaDramaAsset: async () => {
      isOffline = true;
      return girl;
    },
    // The host gives no film back here, and saving has to work all the same.
    attachPromptCorvantaDramaAsset: async () => undefined as never,
  });
  await button("上传素材").click();
  await page.getByRole("button", { name: /^选择图片或视频/ }).click();
  await button("保存并加入项目").click();
  await vi.waitFor(() => expect(status()).toBe("已保存 1 个素材并加入当前项目，可返回分镜继续制作。"));
  await vi.waitFor(() => expect(document.querySelector("dialog")).toBeNull());
});

test("of three files the second can't be added to the project: only the third is left to save", async () => {
  const created: string[] = [];
  let attached = 0;
  await openLibrary({
    // The paths also cover an ending in capitals and a Windows path with backslashes.
    pickPromptCorvantaDramaAssets: async () => ["/in/a.PNG", "C:\\in\\b.png", "/in/c.mov"],
    createPromptCorvantaDramaAsset: async ({ assetId, name, mimeType }) => {
      created.push(`${assetId} | ${name} | ${mimeType}`);
      return asset(assetId);
    },
    attachPromptCorvantaDramaAsset: async () => {
      // Only the second attach fails, and by then the second file has been created.
      if (++attached === 2) throw new Error("磁盘已满");
      return undefined as never;
    },
  });
  await button("上传素材").click();
  await page.getByRole("button", { name: /^选择图片或视频/ }).click();
  await userEvent.type(page.getByPlaceholder("不填则使用文件名"), "海边 v1.2");
  await button("保存并加入项目").click();
  // Both created files count as saved, though only the first reached the project.
  await expect.element(page.getByText("已保存 2 个素材。磁盘已满")).toBeVisible();
  // With several files, each name joins the typed title and the file's name. The assetId drops the
  // file's ending, but the name keeps it.
  expect(created).toEqual([
    "海边 v1.2 · a | 海边 v1.2 · a.PNG | image/png",
    "海边 v1.2 · b | 海边 v1.2 · b.png | image/png",
  ]);
  // The second file isn't offered again, since saving it once more would create it twice.
  expect([...document.querySelectorAll("figcaption")].map(({ textContent }) => textContent)).toEqual(["c.mov"]);
  await button("保存并加入项目").click();
  await vi.waitFor(() => expect(status()).toBe("已保存 1 个素材并加入当前项目，可返回分镜继续制作。"));
  // A single file takes the typed title alone, and the ".2" in "v1.2" isn't cut off as if it were
  // a file's ending.
  expect(created.at(-1)).toBe("海边 v1.2 | 海边 v1.2 | video/quicktime");
});

// The cases are no file at all, a good file beside a bad one, and a file called "png" that has no
// ending. One bad file is enough to refuse the whole choice.
test.each([
  [[], "请先选择文件。"],
  [["/in/a.png", "/in/notes.txt"], "暂不支持该素材格式，请选择图片或视频。"],
  [["/in/png"], "暂不支持该素材格式，请选择图片或视频。"],
])("the files %j are refused before anything is saved", async (paths, reason) => {
  const createPromptCorvantaDramaAsset = vi.fn();
  await openLibrary({ pickPromptCorvantaDramaAssets: async () => paths, createPromptCorvantaDramaAsset });
  await button("上传素材").click();
  await page.getByRole("button", { name: /^选择图片或视频/ }).click();
  await button("保存并加入项目").click();
  await expect.element(page.getByText(reason)).toBeVisible();
  expect(createPromptCorvantaDramaAsset).not.toHaveBeenCalled();
});

test("new settings become a new revision, and only the ticked shots move to it", async () => {
  // Only s-1 has a label, so the other shots are numbered within their episode: s-2 becomes number
  // 2 and s-3 number 1.
  const episode = { projectId: "rain", projectTitle: "雨夜", shotLabels: { "s-1": "镜头 01 · 站台" } };
  const preview = {
    fingerprint: "f1",
    targets: [
      { ...episode, episodeId: "e1", episodeTitle: "第一集", shotIds: ["s-1", "s-2"] },
      { ...episode, episodeId: "e2", episodeTitle: "第二集", shotIds: ["s-3"] },
    ],
  };
  const orders: DramaAssetChangeOrder[] = [];
  const revise = vi.fn(async ({ bible }) => ({ ...girl, id: "女孩@2", revision: 2, bible }));
  await openLibrary({
    revisePromptCorvantaDramaAsset: revise,
    previewPromptCorvantaDramaAssetChange: async () => preview,
    applyPromptCorvantaDramaAssetChange: async (order) => {
      orders.push(order);
      // The first order is refused and the second accepted, so the test passes through both
      // outcomes.
      if (orders.length === 1) throw new Error("项目引用已发生变化，请刷新后重新选择");
      return { projects: [], templates: [] };
    },
  });
  await button("查看女孩详情").click();
  await button("角色 / 场景设定").click();
  // A text of spaces counts as empty, so the wardrobe is missing from the saved settings below.
  // The appearance loses its outer spaces.
  await userEvent.fill(page.getByLabelText("服装与道具"), "  ");
  await userEvent.fill(page.getByLabelText("外观特征"), " 短发 ");
  await button("保存设定").click();
  expect(revise).toHaveBeenCalledWith({
    assetRevisionId: "女孩@1",
    bible: { locked: false, appearance: "短发", style: "胶片" },
  });

  const apply = button("更新所选镜头");
  await expect.element(page.getByText("勾选要使用新设定的镜头。未选镜头和旧结果保持不变。")).toBeVisible();
  await expect.element(apply).toBeDisabled();
  // This is s-3, the first shot of the second episode. In the first episode, s-1 shows its own
  // label instead.
  await page.getByLabelText("受影响镜头 1").click();
  await apply.click();
  // The projects have changed, so the ticks no longer count.
  await expect.element(page.getByText("项目引用已发生变化，请刷新后重新选择")).toBeVisible();
  await expect.element(apply).toBeDisabled();
  await button("重新检查影响").click();
  // The new check has cleared the ticks, so the shot must be chosen again.
  await page.getByLabelText("受影响镜头 1").click();
  await apply.click();
  await vi.waitFor(() => expect(status()).toContain("已更新 1 个镜头的设定"));
  const change = { fromRevisionId: "女孩@1", toRevisionId: "女孩@2", fingerprint: "f1" };
  // The first episode has no ticked shot and is left out of the order altogether. The fingerprint
  // is the one from the check.
  expect(orders.at(-1)).toEqual({ ...change, targets: [{ projectId: "rain", episodeId: "e2", shotIds: ["s-3"] }] });
});

test("a large library draws more cards as the user comes near their end", async () => {
  const many = Array.from({ length: 400 }, (_, number) => asset(`a${number}`));
  await openLibrary({ listPromptCorvantaDramaAssets: async () => many });
  const grid = document.querySelector("[data-drama-library]")!;
  // A fixed height makes the grid scroll, so that most cards lie beyond its visible part.
  grid.closest<HTMLElement>(".drama-assets")!.style.height = "600px";
  expect(cards().length).toBeLessThan(200);
  const scrollOn = () => {
    // Far beyond the end, so the browser stops at the last card drawn so far.
    grid.scrollTo(0, 1e6);
    return cards().length;
  };
  // Scrolls again at each try, because one scroll may add only some of the missing cards.
  await expect.poll(scrollOn).toBe(400);
});
