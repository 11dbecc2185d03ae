/*
 * Tries the sidebar's order of projects and threads on a page with a fake host. A test fills
 * state.bootstrap with what the host lists and sets marks through the marks store, then reads the
 * order that comes out. Marks decide over the host's order, and reading the projects may itself
 * save new places, so the sequence of the steps within a test matters.
 */
import { beforeEach, expect, test } from "vitest";
import { commandPaletteEntries } from "../../chrome/palette/entries.ts";
import { renderPrimaryState } from "../../chrome/primary-state.ts";
import { el } from "../../elements.ts";
import { bootstrapData, openPage, recentSession, storedSession } from "../../fake-bridge.fixture.ts";
import { state } from "../../state.ts";
import { loadMarks, projectMeta, threadMeta, updateProjectMeta, updateThreadMeta } from "../marks-store.ts";
import { sidebarProjects } from "./projects.ts";
import { promoteSidebarSessionToWorkspaceTop, sortedThreadSessions, threadsInDropOrder } from "./thread-order.ts";

beforeEach(() => {
  // Marks are kept in localStorage and would otherwise pass from one test to the next.
  localStorage.clear();
  openPage({});
});

/**
 * Without the argument this also writes: projects that have no place yet are given one and saved.
 */
const paths = (includeUnstarted?: boolean) => sidebarProjects(includeUnstarted).map(({ path }) => path);

test("the projects are the host's and those of the threads, each once", () => {
  state.bootstrap = bootstrapData({
    recentProjects: [
      { name: "new", path: "/projects/new", hasSession: false },
      { name: "begun", path: "/projects/begun", hasSession: false },
      { name: "site", path: "/projects/site" },
      { name: "removed", path: "/projects/removed" },
      { name: "corvanta_workspace", path: "/projects/corvanta_workspace" },
    ],
    recentSessions: [
      recentSession("a", { workspacePath: "/projects/begun/" }),
      recentSession("b", { workspacePath: "/projects/unlisted", workspaceName: "" }),
      recentSession("c", { workspacePath: " " }),
    ],
  });
  updateProjectMeta("/projects/removed", { removed: true });
  // Nothing has a place yet, so the host's order stands and the folder known only from a thread
  // follows at the end. The blank path of thread c adds nothing.
  expect(paths(true)).toEqual(["/projects/new", "/projects/begun", "/projects/site", "/projects/unlisted"]);
  // Asking for the unstarted projects too must not hand out places.
  expect(state.projectMeta["/projects/new"]).toBeUndefined();
  // The project "begun" counts as started although the host denies it, because thread a lies in
  // it; the trailing slash makes no difference. An empty workspace name is replaced by the
  // folder's.
  expect(sidebarProjects()).toMatchObject([
    { path: "/projects/begun" },
    { path: "/projects/site" },
    { name: "unlisted" },
  ]);
});

test("projects of one name are told apart by the folders above", () => {
  const folders = ["/2025/invoices", "/2026/invoices", "/a/web/site", "/b/web/site", "/notes"];
  const recentProjects = folders.map((path) => ({ name: path.split("/").at(-1)!, path }));
  state.bootstrap = bootstrapData({ recentProjects });
  const names = sidebarProjects().map(({ name }) => name);
  // Only as many folders are put in front as are needed: "web/site" would still fit two of them.
  expect(names).toEqual(["2025/invoices", "2026/invoices", "a/web/site", "b/web/site", "notes"]);

  const thread = recentSession("a", { workspacePath: "/2026/invoices", workspaceName: "invoices" });
  state.bootstrap.recentSessions = [thread];
  state.session = storedSession("a", { workspacePath: thread.workspacePath });
  renderPrimaryState();
  // The header and the palette take the name from the project list, not the thread's own
  // "invoices", which would fit two folders.
  expect(el.viewSubtitle.textContent).toBe("2026/invoices");
  expect(commandPaletteEntries().find(({ key }) => key === "session-a")?.detail).toContain("2026/invoices");
});

test("a project that is new comes first, and then keeps its place", () => {
  const site = { name: "site", path: "/site" };
  const shop = { name: "shop", path: "/shop" };
  updateProjectMeta("/site", { order: 3 });
  updateProjectMeta("/old", { order: 7 });
  state.bootstrap = bootstrapData({ recentProjects: [site, shop] });
  expect(paths()).toEqual(["/shop", "/site"]);
  // The new place is the lowest one, at most 0, less the number of newcomers: min(0, 3, 7) - 1 =
  // -1. The saved place of "/old" counts too, though the host doesn't list it.
  expect(projectMeta("/shop").order).toBe(-1);

  // The host now puts "app" between the others, yet it gets -1 - 1 = -2 and leads, while "shop"
  // keeps -1.
  state.bootstrap = bootstrapData({ recentProjects: [site, { name: "app", path: "/app" }, shop] });
  expect(paths()).toEqual(["/app", "/shop", "/site"]);
  updateProjectMeta("/site", { pinned: true });
  // A pin outweighs places: "site" leads with its 3.
  expect(paths()).toEqual(["/site", "/app", "/shop"]);
});

test("threads stand by their marks, then by the order that the user gave them", () => {
  const threads = ["new", "second", "first", "archived", "pinned"].map((id) => recentSession(id));
  state.bootstrap = bootstrapData({ recentSessions: threads });
  updateThreadMeta("pinned", { pinned: true });
  updateThreadMeta("archived", { archived: true });
  updateThreadMeta("first", { order: 0 });
  updateThreadMeta("second", { order: 1 });
  const shown = () => sortedThreadSessions(threads).map(({ id }) => id);
  expect(shown()).toEqual(["pinned", "new", "first", "second", "archived"]);
  // A drop looks at places alone: 0 and 1 lead, and the three threads without one follow in the
  // host's order, whether pinned or archived.
  expect(threadsInDropOrder("/projects/project")).toEqual(["first", "second", "new", "archived", "pinned"]);

  promoteSidebarSessionToWorkspaceTop("/projects/project/", "second");
  // All five got places from 0 to 4, with "second" at 0 and "pinned" at 1; the pin still puts the
  // latter on top.
  expect(shown()).toEqual(["pinned", "second", "new", "first", "archived"]);
});

test("marks outlive the page, and unreadable ones don't keep it from starting", () => {
  updateThreadMeta("a", { pinned: true });
  updateProjectMeta("/site", { order: 2 });
  // Emptied so that the marks can only come back from storage.
  state.threadMeta = {};
  state.projectMeta = {};
  loadMarks();
  expect([threadMeta("a"), projectMeta("/site")]).toEqual([{ pinned: true }, { order: 2 }]);

  localStorage.setItem("corvanta.thread-meta", "{");
  loadMarks();
  expect(threadMeta("a")).toEqual({});
});
