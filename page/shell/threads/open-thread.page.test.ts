/*
 * Drives the opening of threads and folders against a fake host whose thread reads are settled by
 * hand, so that a test decides in which order answers, refreshes and clicks come. Asking for a
 * thread parks a resolver under its id in `reads`; the test settles it and then looks at the
 * shared page state. Bootstrap data come from one mock that answers by itself unless a test queues
 * a slower or failing answer for the next call. Tests that call openPage again replace the host
 * methods but keep the same mock.
 */
import { beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import type { Session, SessionMessage } from "../../../shared/session/session.ts";
import type { ProjectSummary } from "../../../shared/workspace/workspace-context.ts";
import { openSecondarySurface } from "../chrome/navigation.ts";
import { el } from "../elements.ts";
import { bootstrapData, openPage, recentSession, storedSession } from "../fake-bridge.fixture.ts";
import { sessionDetailCache } from "../guards.ts";
import { setRuntimeError } from "../notices.ts";
import { state } from "../state.ts";
import { pendingSubmissions } from "../stores.ts";
import { refreshAfterChange, refreshBootstrap } from "./bootstrap-refresh.ts";
import { enterWelcomeSurface } from "./new-thread.ts";
import { handleOpenSession } from "./open-thread.ts";
import { listStartedThread } from "./started-threads.ts";
import { handleOpenWorkspace, handleSelectRecentProject } from "./workspaces.ts";

/**
 * Filled by the fake getSession, so an id is there only once the host has been asked for it. Tests
 * read it right after calling handleOpenSession without awaiting, which works because that runs
 * without a pause up to getSession when no panel holds it back.
 */
const reads = new Map<string, PromiseWithResolvers<Session | undefined>>();
/**
 * Answers with the thread that was asked for, so a refresh for "a" brings "a" back. Without an id
 * it is `host-active`, which no test opens, so it would stand out in the state.
 */
const getBootstrapData = vi.fn(async (sessionId?: string) =>
  bootstrapData({ starterSession: storedSession(sessionId ?? "host-active") }),
);

beforeEach(() => {
  reads.clear();
  sessionDetailCache.clear();
  // Forgets the recorded calls but keeps the implementation; the tests that count calls need to
  // start from zero.
  getBootstrapData.mockClear();
  openPage({
    getBootstrapData,
    getSession(sessionId) {
      reads.set(sessionId, Promise.withResolvers());
      return reads.get(sessionId)!.promise;
    },
  });
});

test("opening one thread and quickly another ends in the second, whatever becomes of the first", async () => {
  // Both endings of the overtaken read must give the same state. The second round starts with b in
  // view and gets new resolvers, since each read replaces the entry of its id.
  for (const settleFirst of [
    () => reads.get("a")!.resolve(storedSession("a")),
    () => reads.get("a")!.reject(new Error("gone")),
  ]) {
    const first = handleOpenSession("a");
    const second = handleOpenSession("b");
    reads.get("b")!.resolve(storedSession("b"));
    await expect(second).resolves.toBe(true);
    // The first read ends only now, with b already in view: an unchecked late record would replace
    // b, and an unchecked late error would land in lastError.
    settleFirst();
    await expect(first).resolves.toBe(false);
    expect(state).toMatchObject({
      activeSessionId: "b",
      session: { id: "b" },
      pendingSessionNavigation: null,
      lastError: null,
    });
  }
});

/**
 * Answers both ways of choosing a folder with the same project, so either handler can be called on
 * the page.
 */
const choosing = (project: ProjectSummary) => ({
  openWorkspacePicker: async () => ({ cancelled: false as const, project }),
  selectRecentProject: async () => ({ cancelled: false as const, project }),
});

// In the first row the folder differs from that of the viewed thread, so welcomeThreadPending ends
// as true. In the second it is the same folder, and no new thread is begun.
test.each([
  ["/projects/other", true],
  ["/projects/project", false],
])("with a thread of /projects/project in view, opening %s starts a new one: %s", async (path, startsNew) => {
  const project = { ...bootstrapData().activeProject, path };
  openPage({ getBootstrapData, ...choosing(project) });
  // An old error is planted so that the null expected below proves that opening a folder clears it
  // in both rows.
  const lastError = { lead: "Failed to open the folder", reason: "", unsentText: "" };
  Object.assign(state, { session: storedSession("a"), activeSessionId: "a", lastError });
  sessionDetailCache.set("a", storedSession("a"));
  await handleOpenWorkspace();
  expect([state.welcomeThreadPending, state.session?.workspacePath, state.lastError]).toEqual([startsNew, path, null]);
  expect(document.activeElement).toBe(el.composer);
});

test.each([
  ["chosen in the sidebar", async (path: string) => handleSelectRecentProject(path)],
  ["picked", handleOpenWorkspace],
])("a project that is %s gets the next keys, and what the host tells of it follows", async (_, choose) => {
  const project = { ...bootstrapData().activeProject, path: "/projects/other" };
  // `looked` holds back selectRecentProject and `told` the first bootstrap read. What is expected
  // before they resolve is therefore what the page does without waiting for either.
  const looked = Promise.withResolvers<void>();
  const selected = vi.fn(() => looked.promise.then(() => ({ cancelled: false as const, project })));
  const told = Promise.withResolvers<void>();
  getBootstrapData.mockImplementationOnce(() => told.promise.then(() => bootstrapData()));
  openPage({ getBootstrapData, ...choosing(project), selectRecentProject: selected });
  Object.assign(state, { session: storedSession("a"), activeSessionId: "a" });
  await choose(project.path);
  // The chosen path goes to selectRecentProject exactly once, for a folder from the picker too.
  expect([state.session?.workspacePath, selected.mock.calls]).toEqual([project.path, [[project.path]]]);
  expect(document.activeElement).toBe(el.composer);
  told.resolve();
  looked.resolve();
  // The handler returned before the host had answered, so the second bootstrap read can only be
  // waited for by polling.
  await expect.poll(() => getBootstrapData.mock.calls.length).toBe(2);
});

test.each([true, false])("a folder opened over the settings gets the next keys (new thread: %s)", async (isNew) => {
  const project = { ...bootstrapData().activeProject, path: "/projects/other" };
  openPage({ getBootstrapData, ...choosing(project) });
  // Two starting points: the welcome surface, where a new thread is pending already, and an open
  // thread of another folder.
  if (isNew) enterWelcomeSurface();
  else Object.assign(state, { session: storedSession("a"), activeSessionId: "a" });
  openSecondarySurface("settings");
  await handleOpenWorkspace();
  expect([state.activeSecondarySurface, document.activeElement]).toEqual(["none", el.composer]);
});

test("what is typed before the folder dialog stands reaches the dialog, not the composer", async () => {
  const dialog = document.createElement("dialog");
  const opened = Promise.withResolvers<void>();
  const closed = Promise.withResolvers<void>();
  const heard: string[] = [];
  const hear = ({ key }: KeyboardEvent) => void heard.push(key);
  // Runs after a failed expectation too, so that neither the listener nor the modal dialog reaches
  // the next test.
  onTestFinished(() => {
    removeEventListener("keydown", hear, true);
    dialog.remove();
  });
  openPage({
    async openWorkspacePicker() {
      await opened.promise;
      // Added before the dialog is shown, in the capture phase, so that the first key that arrives
      // is heard as well.
      addEventListener("keydown", hear, true);
      document.documentElement.append(dialog);
      dialog.showModal();
      await closed.promise;
      return { cancelled: true };
    },
  });
  el.composer.focus();
  const choice = handleOpenWorkspace();
  // The picker still waits for `opened` here. The composer has the focus and yet has to stay
  // empty; `heard` is empty because its listener comes only with the dialog.
  await userEvent.keyboard("/a{Enter}");
  expect([el.composer.textContent, heard]).toEqual(["", []]);
  opened.resolve();
  // The same three keys in the order typed, though they were pressed before the dialog existed.
  await expect.poll(() => heard).toEqual(["/", "a", "Enter"]);
  closed.resolve();
  await choice;
});

test("a refresh for the thread that the user has left doesn't bring it back", async () => {
  state.session = storedSession("a");
  // With b remembered, its opening shows it at once. The refresh begun for a thus ends while b is
  // in view, and has to report false instead of putting a back.
  sessionDetailCache.set("b", storedSession("b"));
  const refresh = refreshBootstrap(true);
  void handleOpenSession("b");
  await expect(refresh).resolves.toBe(false);
  expect(state.session?.id).toBe("b");
});

test("a thread seen before is shown as it was read last, before the host answers", async () => {
  state.session = storedSession("a");
  // The refresh is what makes the page remember a; the session set by hand above is not in the
  // cache.
  await refreshBootstrap(true);
  enterWelcomeSurface();
  // This read is never answered, so the title can only come from what the page held already.
  void handleOpenSession("a");
  expect(state.session?.title).toBe("Thread a");
});

test("a prompt that was cut off while the user was elsewhere isn't called work under way", async () => {
  const cutOff: SessionMessage = { id: "turn", role: "user", title: "You", content: "Go on", timestampLabel: "" };
  // The pending submission and the host's record share the message id "turn". Opening drops the
  // submission by that id before it works out whether anything is under way.
  pendingSubmissions.set("submission", "a", cutOff, null, "paused");
  const opening = handleOpenSession("a");
  reads.get("a")!.resolve(storedSession("a", { messages: [cutOff] }));
  await opening;
  expect(state.submitting).toBe(false);
});

test("a thread that is open isn't called unopened when only the list can't be read again", async () => {
  // Fails only the refresh that follows the opening. The thread's own read succeeds, so the result
  // stays true and the error speaks of the list.
  getBootstrapData.mockRejectedValueOnce(new Error("busy"));
  const opening = handleOpenSession("a");
  reads.get("a")!.resolve(storedSession("a"));
  await expect(opening).resolves.toBe(true);
  expect([state.session?.id, state.lastError?.lead]).toEqual(["a", "Failed to refresh the thread list"]);
});

test("what fails while a thread opens is still told once it is open", async () => {
  vi.spyOn(console, "error").mockImplementationOnce(() => {});
  const opening = handleOpenSession("a");
  // Falls between the clearing of old errors at the start of the opening and the arrival of the
  // record. Clearing once more on arrival would lose it.
  setRuntimeError("Failed to submit the prompt", new Error("disk full"));
  reads.get("a")!.resolve(storedSession("a"));
  await opening;
  expect(state.lastError?.reason).toBe("disk full");
});

test("a refresh that fails after a newer one has come says nothing", async () => {
  state.bootstrap = bootstrapData();
  const old = Promise.withResolvers<never>();
  // Only the first refresh gets the held answer; the second takes the default one and finishes, so
  // the rejection reaches a refresh that has been overtaken.
  getBootstrapData.mockReturnValueOnce(old.promise);
  const overtaken = refreshAfterChange();
  await refreshAfterChange();
  old.reject(new Error("busy"));
  await overtaken;
  expect(state.lastError).toBeNull();
});

test("a thread that the host no longer has leaves the page where it is, without an error", async () => {
  const opening = handleOpenSession("a");
  // An undefined record is an answer, not a failure: the opening ends as false and its navigation
  // is withdrawn, but nothing is reported.
  reads.get("a")!.resolve(undefined);
  await expect(opening).resolves.toBe(false);
  expect(state).toMatchObject({ pendingSessionNavigation: null, lastError: null });
});

test("a thread that starts while the user goes to a new chat is listed with its next event", async () => {
  state.bootstrap = bootstrapData();
  const listing = listStartedThread("started");
  // Leaving while the listing is under way must not count the thread as listed, or the second call
  // would have no effect.
  enterWelcomeSurface();
  await listing;
  const recentSessions = [recentSession("started")];
  getBootstrapData.mockResolvedValueOnce(bootstrapData({ recentSessions }));
  await listStartedThread("started");
  expect(state.bootstrap?.recentSessions).toMatchObject([{ id: "started" }]);
});

test("the welcome surface stays through a refresh, and the host is never asked for its session", async () => {
  enterWelcomeSurface("/projects/project");
  const welcome = state.session;
  await expect(refreshBootstrap(true)).resolves.toBe(true);
  // The first argument is the thread asked for; undefined shows that the welcome session's own id
  // isn't sent.
  expect(getBootstrapData).toHaveBeenCalledWith(undefined, false);
  expect(state).toMatchObject({ session: welcome, activeSessionId: null, welcomeThreadPending: true });
});

test("a thread that can't be opened from the welcome surface leaves that as it was", async () => {
  enterWelcomeSurface("/projects/site");
  const opening = handleOpenSession("a");
  reads.get("a")!.resolve(undefined);
  await expect(opening).resolves.toBe(false);
  // handleOpenSession clears this flag as soon as it starts, so true means that the failed opening
  // has entered the welcome surface again.
  expect(state.welcomeThreadPending).toBe(true);
});
