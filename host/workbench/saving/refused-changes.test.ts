/*
 * Makes changes to a test host whose writer fails as on a full disk, and checks that each is
 * refused and leaves the stored state as it was. `openUsedHost` prepares a thread and two
 * projects, `pageOf` gathers the request handlers, and `changes` holds the change that each run of
 * the first test makes. `shownTo` gives the state that is compared before and after.
 */
import { expect, test } from "vitest";
import type { CorvantaApi } from "../../../bridge/bridge-api.ts";
import type { RequestDoor } from "../../core/request-door.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { createTestFolder } from "../../test-folder.fixture.ts";
import { addTestSession, createTestHost } from "../../test-host.fixture.ts";

const diskFull = Object.assign(new Error("ENOSPC: no space left on device, write"), { code: "ENOSPC" });

/** The requests that a page can make of the host's subjects. */
function pageOf(host: CorvantaBackendHost): CorvantaApi {
  const page = {};
  // Puts the handlers of all subjects on one object, so that a test calls them directly, with no
  // transport between.
  const door: RequestDoor = { answer: (_members, handlers) => void Object.assign(page, handlers), expectAnswered() {} };
  for (const subject of host.subjects) subject.answer?.(door, host);
  return page as CorvantaApi;
}

async function openUsedHost() {
  const host = createTestHost(createTestFolder());
  const page = pageOf(host);
  const thread = addTestSession(host, "thread", createTestFolder());
  thread.messages = [{ id: "question", role: "user", title: "You", content: "Hello", timestampLabel: "" }];
  host.upsertRecentSession(thread, "2026-01-01T10:00:00.000Z");
  const drama = await page.createPromptCorvantaDramaProject({ brief: "一个故事", durationMs: 5_000 });
  // This project remains when a test deletes the first one, whose ids are returned.
  await page.createPromptCorvantaDramaProject({ brief: "另一个故事", durationMs: 5_000 });
  return { host, page, projectId: drama.id, episodeId: drama.episodes[0]!.id };
}

type UsedHost = Awaited<ReturnType<typeof openUsedHost>>;

/**
 * The key becomes part of the test's title. Each change must alter something that `shownTo`
 * returns, or the last check of the first test fails.
 */
const changes: Record<string, (used: UsedHost) => unknown> = {
  renameSession: ({ page }) => page.renameSession({ sessionId: "thread", title: "New" }),
  deleteSession: ({ page }) => page.deleteSession({ sessionId: "thread" }),
  updateDesktopPreferences: ({ host }) => host.updateDesktopPreferences({ theme: "light" }),
  updateSkillRegistry: ({ page, host }) =>
    page.updateSkillRegistry({ skills: host.skillRegistry.skills.map((skill) => ({ ...skill, status: "disabled" })) }),
  updateMcpRegistry: ({ page }) => page.updateMcpRegistry({ servers: [] }),
  updatePluginRegistry: ({ page }) => page.updatePluginRegistry({ plugins: [] }),
  fsSaveConfig: ({ page }) => page.fsSaveConfig({ defaultOriginId: "home" }),
  cfSaveConfig: ({ page }) => page.cfSaveConfig({ projectName: "shop", d1DatabaseName: "", r2BucketName: "" }),
  createPromptCorvantaDramaProject: ({ page }) =>
    page.createPromptCorvantaDramaProject({ brief: "第三个", durationMs: 5_000 }),
  deletePromptCorvantaDramaProject: ({ page, projectId }) =>
    page.deletePromptCorvantaDramaProject({ projectId, confirmed: true }),
  deletePromptCorvantaDramaEpisode: ({ page, projectId, episodeId }) =>
    page.deletePromptCorvantaDramaEpisode({ projectId, episodeId, confirmed: true }),
  savePromptCorvantaDramaSettlement: ({ page, projectId }) =>
    page.savePromptCorvantaDramaSettlement({ projectId, notes: { lighting: "Dark" }, templateName: "Mine" }),
  savePromptCorvantaDramaCanvas: ({ page, projectId }) =>
    page.savePromptCorvantaDramaCanvas({
      projectId,
      canvas: { schemaVersion: 1, nodes: [], viewport: { x: 0, y: 0, zoom: 1 } },
    }),
};

/**
 * The round trip through JSON makes a copy, so a later change in place can't alter the state taken
 * before it. The two members removed here are not compared, so the tests prove nothing about them.
 */
const shownTo = (host: CorvantaBackendHost) => {
  const {
    signals: _signals,
    runtimeSummary: _summary,
    ...state
  } = JSON.parse(JSON.stringify(host.buildPersistedState()));
  return state;
};

test.for(Object.keys(changes))("on a full disk %s is refused and changes nothing", async (name) => {
  const used = await openUsedHost();
  const { host } = used;
  host.refreshMcpHealth();
  // The prepared state is on disk before the writer is replaced, so the refusal that follows
  // belongs to the change.
  await host.saved();
  const before = shownTo(host);
  const { writeAsync, write } = host.workbenchStateWriter;
  Object.assign(host.workbenchStateWriter, {
    writeAsync: () => Promise.reject(diskFull),
    // Throws with the same message, so a change that saves synchronously is refused with ENOSPC as
    // well.
    write: () => expect.fail(diskFull.message),
  });
  // Calling the change inside `then` turns an error that it throws at once into a rejection too.
  await expect(Promise.resolve().then(() => changes[name]!(used))).rejects.toThrow("ENOSPC");
  expect(shownTo(host)).toEqual(before);
  Object.assign(host.workbenchStateWriter, { writeAsync, write });
  // The same change goes through once the writer works again, which shows that it does have an
  // effect and that the refusal left nothing in its way.
  await changes[name]!(used);
  expect(shownTo(host)).not.toEqual(before);
});

test("a disk that fills up while a thread is renamed leaves it its title", async () => {
  const { host, page } = await openUsedHost();
  await host.saved();
  const before = shownTo(host);
  const { writeAsync } = host.workbenchStateWriter;
  let saves = 0;
  Object.assign(host.workbenchStateWriter, {
    // The first write reaches the disk and each later one is refused. `call` is needed because the
    // method was taken off its writer.
    writeAsync: (text: Parameters<typeof writeAsync>[0]) =>
      ++saves === 1 ? writeAsync.call(host.workbenchStateWriter, text) : Promise.reject(diskFull),
  });
  await expect(page.renameSession({ sessionId: "thread", title: "New" })).rejects.toThrow("ENOSPC");
  expect(saves).toBeGreaterThan(1);
  expect(shownTo(host)).toEqual(before);
});
