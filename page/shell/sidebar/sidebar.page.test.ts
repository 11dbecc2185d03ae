/*
 * Drives the whole sidebar in a browser page against a fake host and reads the result from the
 * DOM. `threads` is the host's list: the fake deletions shorten it and the next bootstrap returns
 * what is left, so a refresh agrees with the deletion before it. Before each test the state, the
 * storage and the list are set up anew, while the page and its listeners stay. Tests set state and
 * render, or send real events, and then compare the rows.
 */
import { beforeAll, beforeEach, expect, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import type { CorvantaApi } from "../../../bridge/bridge-api.ts";
import { eventually } from "../../../shared/eventually.fixture.ts";
import type { RecentSessionSummary } from "../../../shared/session/recent-session.ts";
import { closeMenu } from "../../controls/floating/menu.ts";
import { editIdIn, keepEdit, withKeptEdit } from "../../controls/kept-edits.ts";
import { el } from "../elements.ts";
import { bootstrapData, openPage, recentSession, storedSession } from "../fake-bridge.fixture.ts";
import { render } from "../render.ts";
import { createState, state } from "../state.ts";
import { sessionProcessVizStore } from "../stores.ts";
import { startSidebar } from "./glue.ts";
import { projectMeta, threadMeta, updateProjectMeta, updateThreadMeta } from "./marks-store.ts";

let threads: RecentSessionSummary[];

/**
 * `satisfies` checks the fakes against the real API and keeps their mock types, so tests can still
 * replace single answers.
 */
const host = {
  getBootstrapData: vi.fn(async (viewed?: string) =>
    bootstrapData({ recentSessions: threads, starterSession: viewed ? storedSession(viewed) : null }),
  ),
  getSession: vi.fn(async (id: string) => storedSession(id)),
  renameSession: vi.fn<CorvantaApi["renameSession"]>(),
  deleteSession: vi.fn<CorvantaApi["deleteSession"]>(async ({ sessionId }) => {
    // The list itself changes, so that later refreshes don't bring the thread back.
    threads = threads.filter(({ id }) => id !== sessionId);
    // The host answers with the thread in which it worked last, wherever the user is.
    const starterSession = storedSession("worked-last");
    const bootstrap = bootstrapData({ recentSessions: threads, starterSession });
    return { deleted: true, activeSessionId: starterSession.id, starterSession, bootstrap };
  }),
  forgetWorkspaceMemory: vi.fn(async () => {}),
  searchSessions: vi.fn(async (query: string) => (query === "weber" ? ["c"] : [])),
  deleteSessions: vi.fn<CorvantaApi["deleteSessions"]>(async (deleted) => {
    threads = threads.filter(({ id }) => !deleted.includes(id));
    // By default all requested ids count as deleted. Tests override this to play a failure or a
    // partial success.
    return deleted;
  }),
} satisfies Partial<CorvantaApi>;

// Done once, since listeners that were bound again for each test would answer one event several
// times.
beforeAll(() => {
  openPage(host);
  startSidebar();
});

beforeEach(() => {
  // Drops the recorded calls but keeps the implementations, on which the page depends.
  vi.clearAllMocks();
  localStorage.clear();
  // Copied into the existing object, because the modules hold a reference to this very `state`.
  Object.assign(state, createState());
  // Six threads, one more than a group shows at first.
  show(["a", "b", "c", "d", "e", "f"].map((id) => recentSession(id)));
});

/**
 * Gives the host and the page the same list, so that a refresh on its own changes no rows.
 */
function show(recentSessions: RecentSessionSummary[]): void {
  threads = recentSessions;
  state.bootstrap = bootstrapData({ recentSessions });
  render();
}

/**
 * The ids in document order, so comparisons also check the sorting.
 */
const rows = () => [...document.querySelectorAll<HTMLElement>(".thread-row")].map(({ dataset }) => dataset.threadId);
const row = (id: string) => document.querySelector<HTMLElement>(`[data-thread-id="${id}"] > .row-main`)!;
/**
 * The `!` only quiets the compiler. A control that isn't there yields null, which a test below
 * relies on.
 */
const control = (name: string) => document.querySelector<HTMLElement>(`[data-control="${name}"]`)!;

test("what waits in a studio to be sent has no row until something is said in its thread", () => {
  const draft = { lifecycleState: "draft" } as const;
  // All four are drafts, and only the third has a prompt. It gets a row, and so does `d`, whose id
  // isn't one of a studio, although nothing was said in it.
  const ids = ["prompt-corvanta-draft-a", "prompt-corvanta-video-draft-b", "prompt-corvanta-draft-c", "d"];
  show(ids.map((id, index) => recentSession(id, { ...draft, lastPrompt: index === 2 ? "A cat" : "" })));
  expect(rows()).toEqual(ids.slice(2));

  // A drama lists its shots itself.
  const shot = recentSession("prompt-corvanta-video-job-drama-a", { title: "Prompt Corvanta · Rain on the" });
  // In the first, the prompt begins like the end of the title once its line break is read as a
  // space, so it is still the shot itself. The second has another prompt and gets a row.
  show([
    { ...shot, lastPrompt: "Rain\non the platform" },
    { ...shot, id: `${shot.id}b`, lastPrompt: "Who is she?" },
  ]);
  expect(rows()).toEqual([`${shot.id}b`]);
});

test("a workspace lists its first threads, all of them on demand, and the first ones again once it was folded", () => {
  expect(rows()).toHaveLength(5);
  control("show-more").click();
  expect(rows()).toHaveLength(6);
  expect(control("show-more")).toBeNull();
  control("fold-workspace").click();
  expect(rows()).toHaveLength(0);
  control("fold-workspace").click();
  // Five and not six: folding also took back the expansion.
  expect(rows()).toHaveLength(5);
});

test("a search unfolds what it finds and leaves the folds as they were", async () => {
  control("fold-workspace").click();
  el.threadSearchButton.click();
  expect(document.activeElement).toBe(el.threadSearchInput);
  // The words match in any case. All six rows appear, so a search isn't held to the first five
  // either.
  await userEvent.keyboard("thread PROJECT");
  expect(rows()).toHaveLength(6);
  await userEvent.keyboard("{Escape}");
  expect(state).toMatchObject({ threadSearchQuery: "", threadSearchVisible: false });
  // The fold made before the search holds again.
  expect(rows()).toHaveLength(0);
});

test("Enter opens the first match, but not while a word is being composed", async () => {
  show([recentSession("a"), recentSession("b", { title: "整理会议纪要" })]);
  el.threadSearchButton.click();
  el.threadSearchInput.value = "会议";
  // While a word is being composed, the input must not filter yet and Enter only confirms the
  // word. The render in between must also leave the half-written text in the field.
  el.threadSearchInput.dispatchEvent(new InputEvent("input", { isComposing: true }));
  press("Enter", true);
  render();
  expect([el.threadSearchInput.value, rows()]).toEqual(["会议", ["a", "b"]]);

  // The end of the composition applies the query without another input event.
  el.threadSearchInput.dispatchEvent(new CompositionEvent("compositionend"));
  expect(rows()).toEqual(["b"]);
  press("Enter");
  await eventually(() => expect(state.activeSessionId).toBe("b"));
});

test("a search also finds what was said in a thread, and Enter without a result leaves the user where they are", async () => {
  el.threadSearchButton.click();
  await userEvent.keyboard("weber");
  // No title contains the word. The row comes from the host's search, whose answer arrives later,
  // hence the polling.
  await expect.poll(rows).toEqual(["c"]);
  const { session } = state;
  // Enter follows at once on a query that finds nothing, so the viewed session has to remain the
  // same object.
  await userEvent.keyboard("s{Enter}");
  await eventually(() => expect(host.searchSessions).toHaveBeenLastCalledWith("webers"));
  expect([rows(), state.session]).toEqual([[], session]);
});

/**
 * Cancelable, so that a handler can prevent the default as it could with a real key.
 */
function press(key: string, isComposing = false): void {
  el.threadSearchInput.dispatchEvent(new KeyboardEvent("keydown", { key, isComposing, cancelable: true }));
}

test("a click marks a thread at once and opens it a moment later; a double click renames it instead", async () => {
  await userEvent.click(row("b"));
  // Checked before the thread is opened: the mark doesn't wait for the host.
  expect(row("b").ariaCurrent).toBe("true");
  await eventually(() => expect(state.activeSessionId).toBe("b"));

  // Forgets the loading of `b`, so that the last line can prove that the double click never loaded
  // `c`.
  host.getSession.mockClear();
  host.renameSession.mockResolvedValueOnce(undefined);
  await userEvent.dblClick(row("c"));
  expect(el.threadRenameModal.open).toBe(true);
  // The title is selected a frame after the dialog opens. Typing before that would add to the old
  // title instead of replacing it.
  await eventually(() => expect(getSelection()?.toString()).toBe("Thread c"));
  await userEvent.keyboard("更好的名字{Enter}");
  expect(host.renameSession).toHaveBeenCalledWith({ sessionId: "c", title: "更好的名字" });
  // The host no longer knows the thread.
  expect(el.threadRenameModal.open).toBe(true);

  host.renameSession.mockResolvedValueOnce(storedSession("c"));
  // The field still holds the new title, so Enter alone sends it again.
  await userEvent.keyboard("{Enter}");
  await eventually(() => expect(el.threadRenameModal.open).toBe(false));
  expect(host.getSession).not.toHaveBeenCalled();
});

test("whoever types right after a click writes to the thread that they clicked", async () => {
  el.composer.contentEditable = "true";
  await userEvent.click(row("b"));
  // No wait stands between the click and the key, so the key itself has to bring the opening
  // forward. The letter must then land in the composer of `b`.
  await userEvent.keyboard("k");
  expect([state.session?.id, el.composer.textContent]).toEqual(["b", "k"]);
});

test("a new thread that is started right after a click on another one stays", () => {
  vi.useFakeTimers();
  // Sent as an event with a click count of 1, like a single click. The fake clock holds the
  // delayed opening back until the new thread has been started.
  row("b").dispatchEvent(new MouseEvent("click", { bubbles: true, detail: 1 }));
  el.sidebarNewThreadButton.click();
  vi.advanceTimersByTime(1_000);
  vi.useRealTimers();
  // A full second later the clicked thread still wasn't requested, so the new thread cancelled its
  // opening.
  expect([host.getSession.mock.calls, state.welcomeThreadPending]).toEqual([[], true]);
});

test("deleting a thread changes the view only when it was the viewed one", async () => {
  state.session = storedSession("a");
  state.activeSessionId = "a";
  // The mark and the stream below give `b` something to leave behind, so the test can see that
  // both are forgotten.
  updateThreadMeta("b", { pinned: true });
  const written = { streamId: "s", toolCallIndex: 0, toolName: "write", argsDelta: "{", totalArgsLength: 1 };
  sessionProcessVizStore.ingest("b", { ...written, turnMessageId: "turn" });
  await confirm("b");
  expect([state.activeSessionId, rows().includes("b"), threadMeta("b")]).toEqual(["a", false, {}]);
  expect(sessionProcessVizStore.get("b", "turn")).toBeNull();
  // Now the viewed thread goes, and the host's starter session takes its place.
  await confirm("a");
  expect(state.activeSessionId).toBe("worked-last");

  host.deleteSession.mockRejectedValueOnce(new Error("busy"));
  await confirm("c");
  expect([el.threadDeleteModal.open, state.lastError?.lead]).toEqual([true, "Failed to delete the selected thread"]);
});

test("pressing Enter twice deletes a thread once", async () => {
  state.threadDeleteTargetId = "b";
  render();
  el.threadDeleteModal.querySelector<HTMLElement>(".danger")!.focus();
  // Held open by hand, so that the second Enter surely arrives while the first deletion is
  // running.
  const deletion = Promise.withResolvers<Awaited<ReturnType<CorvantaApi["deleteSession"]>>>();
  host.deleteSession.mockReturnValueOnce(deletion.promise);
  await userEvent.keyboard("{Enter}{Enter}");
  expect(host.deleteSession).toHaveBeenCalledOnce();
  // The rejection ends the change, and the button must be free again afterwards.
  deletion.reject(new Error("busy"));
  await eventually(() => expect(el.threadDeleteModal.querySelector(".danger")!.ariaBusy).toBeNull());
});

test("a thread that is gone isn't reported as kept when only the list can't be read again", async () => {
  state.session = storedSession("a");
  // The deletion succeeds and only the reading of the list after it fails. The error must name the
  // refresh and not the deletion.
  host.getBootstrapData.mockRejectedValueOnce(new Error("busy"));
  await confirm("b");
  expect(state.lastError?.lead).toBe("Failed to refresh the thread list");
});

test("what the user had edited in a deleted thread goes with it", async () => {
  const ids = ["a", "b"].map((thread) => editIdIn(thread, "approval"));
  for (const id of ids) keepEdit({ id, stored: "old", edited: "new" });
  await confirm("a");
  // The edit of the deleted thread falls back to the stored text, while that of `b` is kept.
  expect(ids.map((id) => withKeptEdit(id, "old"))).toEqual(["old", "new"]);
});

/**
 * Presses the button of the delete dialog and waits until it is no longer busy, which is after the
 * host's answer and the refresh. The button is held in a variable because the dialog may be
 * emptied meanwhile.
 */
async function confirm(threadId: string): Promise<void> {
  state.threadDeleteTargetId = threadId;
  render();
  const button = el.threadDeleteModal.querySelector<HTMLElement>(".danger")!;
  button.click();
  await eventually(() => expect(button.ariaBusy).toBeNull());
}

test("removing a project deletes its threads and hides it, but not before they are all gone", async () => {
  // The same folder with a slash at its end, so this thread has to go with the project.
  const respelled = recentSession("respelled", { workspacePath: "/projects/project/" });
  show([
    recentSession("a"),
    recentSession("b"),
    respelled,
    recentSession("other", { workspacePath: "/projects/other" }),
  ]);
  state.session = storedSession("other");
  state.projectRemoveTargetPath = "/projects/project";
  render();
  // One press and all that the user can see of it: the rows, the mark, the open dialog and the
  // reason of an error.
  const press = async () => {
    const button = el.projectRemoveModal.querySelector<HTMLElement>(".danger")!;
    button.click();
    await eventually(() => expect(button.ariaBusy).toBeNull());
    const { removed = false } = projectMeta("/projects/project");
    return { rows: rows(), removed, asks: el.projectRemoveModal.open, told: state.lastError?.reason ?? null };
  };
  const kept = { removed: false, asks: true };

  host.deleteSessions.mockRejectedValueOnce(new Error("disk full"));
  expect(await press()).toEqual({ ...kept, rows: ["other", "a", "b", "respelled"], told: "disk full" });

  // Leaves out the first id and deletes the rest. The inner call reaches the default
  // implementation, as this one is used up by then. So `a` remains and the project stays.
  host.deleteSessions.mockImplementationOnce(async ([, ...deleted]) => host.deleteSessions(deleted));
  expect(await press()).toEqual({ ...kept, rows: ["other", "a"], told: expect.stringContaining("没能删除") });

  // The third press has only `a` left to delete, and now the project is hidden and the dialog
  // closes.
  expect(await press()).toEqual({ rows: ["other"], removed: true, asks: false, told: null });
  expect([threads.length, state.session.id]).toEqual([1, "other"]);
});

test("workspaces and the threads of one workspace are put into another order by dragging", () => {
  show([
    recentSession("a"),
    recentSession("b"),
    recentSession("c"),
    recentSession("other", { workspacePath: "/projects/other" }),
  ]);
  // Dropping `c` on `a` puts it before `a`. A thread of another workspace doesn't take it.
  expect(drag("c", "a")).toBe(true);
  expect(rows()).toEqual(["other", "c", "a", "b"]);
  expect(drag("c", "other")).toBe(false);

  // `other` stands first and is dropped on the workspace below it, so this time the dragged one
  // lands behind its target.
  const [first, second] = document.querySelectorAll<HTMLElement>(".workspace-row");
  expect(dragElement(first!, second!)).toBe(true);
  expect(rows()).toEqual(["c", "a", "b", "other"]);
  expect(document.querySelector(".dragging, [data-drop]")).toBeNull();
});

const drag = (dragged: string, target: string) => dragElement(row(dragged).parentElement!, row(target).parentElement!);

/** Returns true if the target takes what is dragged. */
function dragElement(dragged: HTMLElement, target: HTMLElement): boolean {
  // `dispatchEvent` returns false when a handler prevented the default, and for `dragover` that is
  // how a target accepts a drop.
  const send = (element: HTMLElement, type: string) =>
    element.dispatchEvent(new DragEvent(type, { bubbles: true, cancelable: true, dataTransfer: new DataTransfer() }));
  send(dragged, "dragstart");
  const taken = !send(target, "dragover");
  if (taken) send(target, "drop");
  // Sent also after a refusal, as a browser does, so that the marks of dragging are cleared.
  send(dragged, "dragend");
  return taken;
}

test("a card tells of the thread on which the pointer rests, and stays while the pointer is on it", async () => {
  vi.useFakeTimers();
  const point = (at: Element, from: Element) =>
    at.dispatchEvent(new PointerEvent("pointerover", { bubbles: true, relatedTarget: from }));
  const isShown = () => !el.threadHoverDetail.classList.contains("hidden");
  point(row("a"), document.body);
  // The card isn't there after 340 ms and is there after 360, so its delay lies in between.
  vi.advanceTimersByTime(340);
  expect(isShown()).toBe(false);
  vi.advanceTimersByTime(20);
  expect(isShown()).toBe(true);

  // After 200 ms without the pointer the card isn't hidden yet. Entering it then must cancel the
  // hiding, even after another second.
  el.workspaceThreadTree.dispatchEvent(new PointerEvent("pointerleave"));
  vi.advanceTimersByTime(200);
  el.threadHoverDetail.dispatchEvent(new PointerEvent("pointerenter"));
  vi.advanceTimersByTime(1_000);
  expect(isShown()).toBe(true);
  el.threadHoverDetail.dispatchEvent(new PointerEvent("pointerleave"));
  // A render while the card is about to hide must not keep it open.
  render();
  vi.advanceTimersByTime(300);
  expect(isShown()).toBe(false);
  vi.useRealTimers();
});

test("a workspace is located wherever it is folded away, unless it was removed", async () => {
  const { locateSidebarWorkspace } = await import("./list/locate.ts");
  // Everything that can hide the row at once: closed sections, a query without results and, on the
  // next line, the fold of the workspace itself.
  Object.assign(state, { workspaceGroupExpanded: false, recentGroupExpanded: false, threadSearchQuery: "nothing" });
  state.collapsedWorkspacePaths.add("/projects/project");
  locateSidebarWorkspace("/projects/project/");
  // The running animation points the user to the row. The five rows show that neither the query
  // nor the fold is in the way any more.
  expect(document.querySelector(".workspace-row")?.getAnimations()).toHaveLength(1);
  expect(rows()).toHaveLength(5);
  // This folder belongs to the recent threads, so their group opens.
  locateSidebarWorkspace("/projects/corvanta_workspace");
  expect(state.recentGroupExpanded).toBe(true);

  updateProjectMeta("/projects/project", { removed: true });
  locateSidebarWorkspace("/projects/project");
  expect(document.querySelector(".toast")?.textContent).toContain("该项目已移除，无法定位");
});

test("a menu that is opened near the window's corner stays inside", () => {
  // Ten pixels from the corner, where a menu placed at the pointer would reach past the window.
  const at = { clientX: innerWidth - 10, clientY: innerHeight - 10 };
  row("a").dispatchEvent(new MouseEvent("contextmenu", { ...at, bubbles: true, cancelable: true }));
  const { right, bottom } = document.querySelector("[role=menu]")!.getBoundingClientRect();
  expect([right <= innerWidth, bottom <= innerHeight]).toEqual([true, true]);
  closeMenu();
});

test("a thread that waits for an approval has its row, however far down it or its project is", () => {
  show([...threads, recentSession("asks", { lifecycleState: "awaiting_approval" })]);
  // `f` is the sixth thread and gets no row, while `asks` is the seventh and has one because it
  // waits for the user.
  expect(rows()).toEqual(["a", "b", "c", "d", "e", "asks"]);
  const elsewhere = (id: string, more = {}) => recentSession(id, { workspacePath: `/projects/${id}`, ...more });
  const others = Array.from({ length: 10 }, (_, index) => elsewhere(`t${index}`));
  show([...others, elsewhere("asks", { lifecycleState: "awaiting_approval" })]);
  // Eleven workspaces with one thread each give nine rows: eight of the ordinary ones, and `asks`
  // although it comes last.
  expect([rows().length, rows().at(-1)]).toEqual([9, "asks"]);
});
