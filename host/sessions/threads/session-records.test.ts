/*
 * Runs a real backend host on a fresh folder for each test and checks how threads are created,
 * listed, searched, restored and deleted. Most tests call the host's methods and then look at its
 * state or at the files it wrote, so they cover the saved form as well as memory. Where a later
 * start matters, the first host is disposed and a second one opens the same state folder. Work
 * that must be interrupted is faked with promises that end only on an abort signal.
 */
import { existsSync, mkdirSync, readFileSync, symlinkSync } from "node:fs";
import { join } from "node:path";
import { beforeEach, expect, onTestFinished, test } from "vitest";
import type { ApprovalRequest } from "../../../shared/approvals/approval-request.ts";
import { eventually } from "../../../shared/eventually.fixture.ts";
import type { Session, SessionCheckpoint } from "../../../shared/session/session.ts";
import { retainCommandOutput } from "../../actions/executor/retained-output.ts";
import { executionContext } from "../../core/call-contexts.ts";
import { createRuntimeSummary } from "../../core/records/runtime-summary.ts";
import { createMessage } from "../../core/records/session-message.ts";
import { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { createTestFolder } from "../../test-folder.fixture.ts";
import { resourceLeaseForProviderCall } from "../scheduler/resource-leases.ts";
import { sessionEventRoot } from "../state/session-events.ts";
import { searchSessions } from "./search-sessions.ts";

let folder: string;
beforeEach(() => {
  folder = createTestFolder();
});

/** A host on the test's folder; a second one stands for the next start. */
function startHost(): CorvantaBackendHost {
  // The state lies in a subfolder beside the workspaces, so a second host in the same test reads
  // what the first one saved.
  const host = new CorvantaBackendHost(join(folder, "state"), undefined, { backgroundAutomationEnabled: false });
  onTestFinished(() => host.dispose());
  return host;
}

function workspace(name: string): string {
  const path = join(folder, name);
  // With recursive set, naming the same workspace twice in a test returns the same folder instead
  // of failing.
  mkdirSync(path, { recursive: true });
  return path;
}

function ask(host: CorvantaBackendHost, session: Session, prompt: string): void {
  // Adding the message directly starts no turn. The save that follows has written the log by the
  // time persist returns, which lets the tests read the file at once.
  session.messages = [...session.messages, createMessage("user", "You", prompt)];
  host.persist();
}

test("a thread is created, renamed and deleted, and nothing of it is left", async () => {
  const host = startHost();
  const thread = host.createSessionDraft(workspace("shop"));
  const { path: logPath } = host.getSessionEventLog(thread.id);
  expect(thread.title).toBe("New task for shop");
  expect(existsSync(logPath)).toBe(false);
  ask(host, thread, "Build a shop");
  expect(readFileSync(logPath, "utf8")).toContain("Build a shop");

  const newer = host.createSessionDraft(workspace("other"));
  host.renameSession({ sessionId: thread.id, title: "  The shop " });
  // A blank title is ignored, so the name from the line before, trimmed to "The shop", has to
  // survive.
  host.renameSession({ sessionId: thread.id, title: " " });
  expect(host.projectRecentSessions().map(({ title, isUnused }) => [title, isUnused])).toEqual([
    ["New task for other", true],
    ["The shop", undefined],
  ]);
  // The record handed over is the newer thread's under the older id, and the chosen title must
  // still win over the title it carries.
  expect(host.attachRuntime({ ...newer, id: thread.id }).title).toBe("The shop");
  // The first host stops before the second opens the same state. The cleanup in startHost disposes
  // it once more, so dispose has to bear a second call.
  host.dispose();

  const next = startHost();
  expect(next.sessions.get(thread.id)?.customTitle).toBe("The shop");
  // The 5,000 repeats make 30,000 characters of output, which is kept as a file of its own.
  // Deletion has to remove that file along with the log.
  const { artifacts } = await retainCommandOutput(sessionEventRoot(next), thread.id, "built\n".repeat(5_000), "");
  expect(existsSync(artifacts[0]!.path)).toBe(true);
  expect(next.deleteSession({ sessionId: thread.id })).toMatchObject({ deleted: true });
  await next.saved();
  // An event that arrives after the deletion must not bring the log back; the check of both paths
  // below would find it.
  next.appendSessionEvent(thread.id, "approval.resolved", "late", {});
  expect(() => next.ensureSessionRuntime(thread.id)).toThrow(`Session "${thread.id}" is no longer available.`);
  expect([logPath, artifacts[0]!.path].filter((path) => existsSync(path))).toEqual([]);
  expect(readFileSync(next.storageFile, "utf8")).not.toContain("Build a shop");
  // The next save knows that the log is gone too.
  await eventually(() => expect(readFileSync(next.storageFile, "utf8")).not.toContain(thread.id));
  // The state writer also keeps a previous file, where the deleted prompt can stay until a later
  // save replaces it.
  const { previousFile } = next.workbenchStateWriter;
  await eventually(() => expect(readFileSync(previousFile, "utf8")).not.toContain("Build a shop"));
  expect(next.deleteSession({ sessionId: thread.id }).deleted).toBe(false);
});

test("an id that names no thread gets no owner of work", () => {
  const host = startHost();
  expect(() => host.ensureSessionRuntime(" ")).toThrow("sessionId must be a non-empty string");
  expect(() => host.ensureSessionRuntime("no-thread", folder)).toThrow('No Session found for "no-thread"');
  // A transient helper may run under an id without a thread, but the save below must not turn that
  // id into a stored one.
  expect(host.ensureTransientHelperRuntime("no-thread", folder).workspacePath).toBe(folder);
  host.persist();
  expect(readFileSync(host.storageFile, "utf8")).not.toContain("no-thread");
});

test("a plugin that opened a thread gives the view back, unless the user has moved on", () => {
  const host = startHost();
  const [before, plugin, other] = [host.createSessionDraft(), host.createSessionDraft(), host.createSessionDraft()];
  // The thread created last is the active one, so here the user has already left the plugin's
  // thread and the call changes nothing.
  host.restorePluginFocus(before.id, plugin.id);
  expect(host.activeSessionId).toBe(other.id);
  host.setContinuationFocus(plugin.id);
  // With no earlier thread to go back to, the view stays on the plugin's thread.
  host.restorePluginFocus(null, plugin.id);
  expect(host.activeSessionId).toBe(plugin.id);
  host.restorePluginFocus(before.id, plugin.id);
  expect(host.activeSessionId).toBe(before.id);
});

test("an untouched thread is taken over when its folder is chosen again, by whatever path", { tags: "posix" }, () => {
  const host = startHost();
  const draft = host.createSessionDraft(workspace("shop"));
  symlinkSync(workspace("shop"), join(folder, "link"));
  expect(host.createSessionDraft(join(folder, "link")).id).toBe(draft.id);
  // Only a chosen folder leads back to its draft; a call without a path opens a new thread.
  expect(host.createSessionDraft().id).not.toBe(draft.id);
  ask(host, draft, "Build a shop");
  expect(host.createSessionDraft(workspace("shop")).id).not.toBe(draft.id);
});

test("deletion stops the thread's work for good", async () => {
  const host = startHost();
  const { id } = host.createSessionDraft(workspace("shop"));
  // The task settles only through the abort and rejects with the signal's reason, so the
  // expectation below also checks which reason the deletion gives.
  const work = host.runInterruptibleSessionTask(id, async (signal) => {
    await new Promise((_, reject) => signal.addEventListener("abort", () => reject(signal.reason)));
  });
  const queued = host.getSessionInbox(id).enqueue({ mutationId: "first", prompt: "Build", attachments: [] });
  host.inferenceScheduler.enqueue({
    id: `inference-${queued.ok && queued.submission.submissionId}`,
    sessionId: id,
    submissionId: null,
    operationId: "operation",
    providerId: "default",
    priority: "submission",
    resource: resourceLeaseForProviderCall(workspace("shop")),
    // This run ends only when its signal aborts. If the deletion left it going, the wait for an
    // idle scheduler at the end of the test would never finish.
    run: (signal) => new Promise<void>((resolve) => signal.addEventListener("abort", () => resolve())),
  });

  host.taskChains.startChain(id, "ppt-corvanta", "turn", "outline-approval", { state: "awaiting_approval" });
  host.deleteSession({ sessionId: id });
  await expect(work).rejects.toBe("session-deleted");
  // A task that looked alive would keep updates from being installed.
  expect(host.taskChains.listLiveSessions()).toEqual([]);
  await host.inferenceScheduler.waitForIdle();
});

test("after a deletion the next thread is active, and the last one of a folder gives the default folder back", () => {
  const host = startHost();
  const home = workspace("home");
  host.initializeAccountWorkspace(home);
  // Neither folder call is awaited: both make their folder the active project before their first
  // await, which is as much as this test needs.
  host.selectWorkspace(workspace("shop"));
  const [first, second, elsewhere] = [host.createSessionDraft(), host.createSessionDraft(), workspace("other")];
  const other = host.createSessionDraft(elsewhere);
  host.setContinuationFocus(second.id);

  // New rows go to the front, so the thread of the other folder comes first and becomes active.
  // The workbench still shows the shop, because that folder has one thread left.
  expect(host.deleteSession({ sessionId: second.id }).activeSessionId).toBe(other.id);
  expect(host.activeProject.path).toBe(workspace("shop"));
  // This was the shop's last thread, so the workbench returns to the account's folder although a
  // thread elsewhere remains.
  host.deleteSession({ sessionId: first.id });
  expect(host.activeProject.path).toBe(home);
  expect(host.deleteSession({ sessionId: other.id })).toMatchObject({ activeSessionId: null, starterSession: null });
});

test("the account's folder opens in an unused workbench and leaves a used one as it is", async () => {
  const host = startHost();
  expect((await host.initializeAccountWorkspace(workspace("home"))).project.name).toBe("home");
  const thread = host.createSessionDraft(workspace("shop"));
  await host.selectWorkspace(workspace("shop"));
  // A thread exists and a project is active, so the call returns that project unchanged. The new
  // default path is recorded before that check, as the last expectation shows.
  expect((await host.initializeAccountWorkspace(workspace("new"))).project.name).toBe("shop");
  expect(host.sessions.has(thread.id)).toBe(true);
  expect(host.defaultAccountWorkspacePath).toBe(workspace("new"));
});

test("the thread list says what each thread does", () => {
  const host = startHost();
  const { id } = host.createSessionDraft(workspace("shop"));
  const shown = () => {
    const { lifecycleState, isRunning } = host.projectRecentSessions()[0]!;
    return [lifecycleState, isRunning];
  };
  // Choosing a folder sets the workbench to planning, and the thread must remain a resting draft
  // all the same.
  host.selectWorkspace(workspace("other"));
  expect(shown()).toEqual(["draft", false]);
  // The execution context directs the summary to this thread instead of the workbench's own state.
  executionContext.run(id, () => host.setRuntimeSummary("completed"));
  expect(shown()).toEqual(["completed", false]);
  host.operationIdBySession.set(id, "operation");
  expect(shown()).toEqual(["active", true]);
  // The operation id is still set, but a pending approval is checked before any owner of work, so
  // the thread no longer counts as running.
  host.pendingApprovalBySession.set(id, { id: "approval", kind: "wecom_authorization" } as ApprovalRequest);
  expect(shown()).toEqual(["awaiting_authorization", false]);
});

test("a thread that only held dismissed picture revisions is not listed", () => {
  const host = startHost();
  // The id has to be the one that draftSessionId derives for the image task "task", or the row
  // would never count as a revision draft.
  const id = "prompt-corvanta-draft-task";
  const draft = { ...host.createSessionDraft(workspace("shop")), id, messages: [] };
  host.sessions.set(id, draft);
  host.upsertRecentSession(draft, "Just now");
  const context = (sessionId: string) => {
    const task = { context: { sessionId }, dismissedAtMs: 1 };
    return { schemaVersion: 1 as const, imageTasks: { task }, videoJobs: {} };
  };
  // The task is dismissed but its context names another session, so both rows stay: the original
  // draft and its copy under the new id.
  draft.promptCorvantaRevisionContext = context("another");
  expect(host.projectRecentSessions()).toHaveLength(2);
  draft.promptCorvantaRevisionContext = context(id);
  expect(host.projectRecentSessions()).toHaveLength(1);
});

test("a checkpoint is restored after the work that is under way", async () => {
  const host = startHost();
  const thread = host.createSessionDraft(workspace("shop"));
  const checkpoint: SessionCheckpoint = {
    id: "checkpoint",
    label: "Before the basket",
    summary: "The shop has a list",
    runtimeSummary: createRuntimeSummary("completed"),
    executionOutline: { ...host.executionOutline, objective: "Restored" },
    createdAt: "2026-01-01T10:00:00.000Z",
    diffPreview: ["user: Build a shop"],
    verificationStatus: "passed",
  };
  thread.checkpoints.push(checkpoint);
  const request = { sessionId: thread.id, checkpointId: "checkpoint" };
  const { promise: underWay, resolve: finish } = Promise.withResolvers<void>();
  // Holds the thread's runtime until finish is called, so the restore has to queue behind it.
  void host.ensureSessionRuntime(thread.id).runExclusive(() => underWay);
  const restored = host.restoreCheckpoint(request);
  // One turn of the event loop gives a restore that didn't wait the chance to show itself before
  // the count is checked.
  await new Promise(setImmediate);
  expect(thread.rewindCount).toBe(0);
  finish();

  const response = await restored;
  expect(response.executionOutline.objective).toBe("Restored");
  expect(response.session).toMatchObject({
    summary: "The shop has a list",
    rewindCount: 1,
    lifecycleState: "completed",
    lastVerificationSummary: 'Restored verified checkpoint "Before the basket".',
  });
  expect(response.session.messages.at(-1)?.content).toMatch(/\nVerification: passed\n\nuser: Build a shop$/);

  // An unknown checkpoint doesn't reject: the answer explains itself in the summary, and the
  // rewind count stays at 1.
  const refused = await host.restoreCheckpoint({ ...request, checkpointId: "gone" });
  expect(refused.session.summary).toBe("Restore checkpoint: The requested checkpoint is no longer available.");
  expect(thread.rewindCount).toBe(1);
});

test("threads are found by what was asked and answered in them", async () => {
  // The cast is enough because the search reads only the id and the messages.
  const threads = [
    {
      id: "a",
      messages: [createMessage("user", "You", "A letter to Ms Weber"), createMessage("assistant", "", "Dear Ms")],
    },
    { id: "b", messages: [createMessage("system", "", "A letter to Ms Weber")] },
  ] as unknown as Session[];
  // The two words stand in different messages, one asked and one answered, and neither their order
  // nor their case matters.
  expect(await searchSessions(threads, " weber DEAR")).toEqual(["a"]);
  // One word found isn't enough: "weber" occurs, "bill" doesn't.
  expect(await searchSessions(threads, "weber bill")).toEqual([]);
});
