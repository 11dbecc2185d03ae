/*
 * These tests cover what keeps one account's data from being mixed with another's or overwritten
 * unseen. The favourites tests run the library's functions through a real sync against a small
 * imitation of the site, which counts revisions as it saves. The last test checks the media reads,
 * where suspending and resuming mark a change of account.
 */
import { expect, test, vi } from "vitest";
import type { VidoraAccountFavorites, VidoraFavoritesChange } from "../../../../shared/media/vidora.ts";
import { refreshPromptCorvantaFavorites, togglePromptCorvantaFavorite } from "../library/favourites.ts";
import { createPicturesStudio } from "../references/pictures.fixture.ts";
import { createPromptCorvantaAccountSync } from "./account-sync.ts";
import { createPromptCorvantaMediaAccountAccess } from "./media-account.ts";

/** An account of the media site, as the host tells of it. */
function createSite() {
  // The tests change this object directly to play a change on the site, such as another account.
  const site = { accountId: "7", slugs: ["old"], revision: 3 };
  // Copies the slugs, so that a page never holds the site's own array.
  const answer = (): VidoraAccountFavorites => ({ ok: true, siteId: "production", ...site, slugs: [...site.slugs] });
  const api = {
    getVidoraAccountFavorites: vi.fn(async () => answer()),
    setVidoraAccountFavorites: vi.fn(async ({ slugs, expectedRevision }: VidoraFavoritesChange) => {
      // A save made from an outdated revision changes nothing. Each accepted one raises the
      // revision by one.
      if (expectedRevision !== site.revision) return { ok: false, code: "conflict" } as const;
      Object.assign(site, { slugs, revision: site.revision + 1 });
      return answer();
    }),
    getVidoraSharedMediaHistory: async () => ({ ok: false, code: "unavailable" }) as const,
    getVidoraSharedMediaJobs: async () => ({ ok: false, code: "unavailable" }) as const,
  };
  return { site, api };
}

/**
 * Every page gets a sync of its own, and so its own idea of the revision, while the site behind
 * `api` can be shared.
 */
function openPage(api: ReturnType<typeof createSite>["api"]) {
  const studio = createPicturesStudio();
  const sync = createPromptCorvantaAccountSync(api, { isAvailable: () => true, notify: studio.options.notify });
  Object.assign(studio.options, { loadFavorites: sync.loadFavorites, saveFavorites: sync.saveFavorites });
  return Object.assign(studio, { sync, favorites: () => studio.panelState.library.favoriteSlugs });
}

test("of two pages on one account, the second to save sees the first one's favourites instead", async () => {
  const { site, api } = createSite();
  const [first, second] = [openPage(api), openPage(api)];
  // Before the first read there is nothing to change, so the page only shows a notice.
  await togglePromptCorvantaFavorite(first, "new");
  expect(first.notices).toEqual(["请等待账号收藏载入或保存完成后重试。"]);

  // Both pages now hold revision 3. The two saves of the first raise the site to 5, so the
  // second's save, still expecting 3, conflicts and reloads the list.
  await Promise.all([refreshPromptCorvantaFavorites(first), refreshPromptCorvantaFavorites(second)]);
  await togglePromptCorvantaFavorite(first, "new");
  await togglePromptCorvantaFavorite(first, "newer");
  await togglePromptCorvantaFavorite(second, "old");
  expect([second.favorites(), second.notices, second.favoritesStatus]).toEqual([
    ["old", "new", "newer"],
    ["收藏已在其他设备更新，已重新载入，请重新选择。"],
    "ready",
  ]);
  // The reload also brought revision 5, so the same choice goes through now and removes "old".
  await togglePromptCorvantaFavorite(second, "old");
  expect([second.favorites(), site.slugs]).toEqual([
    ["new", "newer"],
    ["new", "newer"],
  ]);
});

test("after a failed save the favourites have to be read again", async () => {
  const { api } = createSite();
  const page = openPage(api);
  await refreshPromptCorvantaFavorites(page);
  api.setVidoraAccountFavorites.mockRejectedValueOnce(new Error("offline"));
  await togglePromptCorvantaFavorite(page, "new");
  expect([page.favorites(), page.favoritesStatus, page.notices]).toEqual([
    [],
    "unavailable",
    ["收藏未保存，请重新读取账号收藏后重试。"],
  ]);
  await refreshPromptCorvantaFavorites(page);
  expect(page.favorites()).toEqual(["old"]);
});

test("another account is refused until the sync has forgotten the first", async () => {
  const { site, api } = createSite();
  const { sync } = openPage(api);
  // No favourites have been read, so there is no revision to save under.
  await expect(sync.saveFavorites([])).rejects.toThrow("favorites_not_loaded");
  await sync.loadFavorites();
  site.accountId = "8";
  // The mismatch also clears the revision, which is why the save after it is refused as not
  // loaded.
  await expect(sync.loadFavorites()).rejects.toThrow("identity_mismatch");
  await expect(sync.saveFavorites([])).rejects.toThrow("favorites_not_loaded");
  // This call belongs to the generation before the reset, so it rejects although the site would
  // answer.
  const queued = sync.loadFavorites();
  sync.reset();
  await expect(queued).rejects.toThrow("account_changed");
  // With the first identity forgotten, account "8" is accepted as a new one.
  expect(await sync.loadFavorites()).toEqual(["old"]);
});

test("what was read for an account that has changed since comes back empty", async () => {
  const reading = Promise.withResolvers<[]>();
  const resetView = vi.fn();
  const getPromptCorvantaMediaTasks = vi.fn(() => reading.promise);
  const api = {
    getPromptCorvantaMediaTasks,
    readPromptCorvantaMediaSessions: vi.fn(),
    recoverPromptCorvantaImageTask: vi.fn(),
  };
  const access = createPromptCorvantaMediaAccountAccess(api, resetView);
  // Starts in epoch 0 and waits for `reading` across the whole change of account.
  const early = access.tasks();
  access.suspend();
  // While suspended the reads give their empty value without asking the API.
  expect([await access.sessions(["a"]), await access.recoverImage("a"), resetView.mock.calls.length]).toEqual([
    [],
    null,
    1,
  ]);
  access.resume();
  reading.resolve([{ logicalTaskId: "of the old account" }] as never);
  // Both reads get the same answer from the API. The early one belongs to epoch 0, so it comes
  // back empty even after `resume`; the later one started in epoch 1 and keeps its task.
  expect([await early, (await access.tasks()).length, access.isCurrent(0)]).toEqual([[], 1, false]);
});
