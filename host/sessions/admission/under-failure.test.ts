/*
 * Takes a host through failed saves, kills, restarts, pauses and deletions, and checks what
 * becomes of its threads and prompts. Many tests begin with threadAtWork, whose first turn stays
 * open until the test ends or fails it through the turns array. They then wait with idle or
 * eventually, since settling happens asynchronously, before they read the statuses. A restart is
 * played by afterKill, which opens a second host on a copy of the first one's folder.
 */
import { cpSync, existsSync, mkdirSync, readFileSync, rmSync } from "node:fs";
import { expect, onTestFinished, test, vi } from "vitest";
import type { ExecutionRecord } from "../../../shared/agent/execution-record.ts";
import { eventually } from "../../../shared/eventually.fixture.ts";
import { createProviderContinuationCheckpoint, turnOfPrompt } from "../../agent/checkpoints/continuation-checkpoint.ts";
import { nowIso } from "../../core/clock.ts";
import { createTestFolder } from "../../test-folder.fixture.ts";
import { createUserPause } from "../settlement/user-pause.ts";
import { openHost } from "./working-host.fixture.ts";

const diskFull = new Error("ENOSPC");

/** A thread whose turn "A" is running, with the given prompts waiting behind it. */
async function threadAtWork(...waiting: string[]) {
  const opened = openHost();
  const { id } = opened.host.createSessionDraft();
  for (const prompt of ["A", ...waiting]) await opened.ask(id, prompt);
  // One turn is expected however many prompts wait, because a session runs them one at a time.
  await eventually(() => expect(opened.turns).toHaveLength(1));
  return { ...opened, id, idle: () => opened.host.inferenceScheduler.waitForIdle() };
}

/** The next start, on what a kill at this moment would leave. */
function afterKill(folder: string) {
  const copy = createTestFolder();
  // The first host is still alive, so the next one gets a folder of its own and neither writes
  // into the other's files.
  cpSync(folder, copy, { recursive: true, filter: (path) => !path.endsWith(".tmp") });
  return openHost(copy);
}

function silenceWarnings(): void {
  const warn = vi.spyOn(console, "warn").mockImplementation(() => {});
  // Restored through the hook, so that a failing assertion can't leave console.warn mocked for
  // later tests.
  onTestFinished(() => warn.mockRestore());
}

test("a new thread is in the list from the first save that holds it", async () => {
  const { host } = openHost();
  const writeAsync = vi.spyOn(host.workbenchStateWriter, "writeAsync");
  await host.createSessionAndEnqueuePrompt({ mutationId: "first", prompt: "Hello", attachments: [] });
  // The writer's first argument, once awaited, is a list of buffers that together form the JSON
  // document. Reading the first call matters: a later save could hold the row even if the first
  // one had missed it.
  const document = JSON.parse(Buffer.concat((await writeAsync.mock.calls[0]![0])!).toString());
  expect(document.recentSessions).toMatchObject([{ id: document.sessions[0].id }]);
});

test("a thread with prompts that has no row gets one at the next start", async () => {
  const { host, folder, id } = await threadAtWork();
  // Puts a state on disk in which the thread has a prompt but no row in the list.
  host.recentSessions = [];
  host.persist();
  expect(afterKill(folder).host.recentSessions).toMatchObject([{ id }]);
});

test("a prompt that could not be saved never runs, and its repeat is a first request", async () => {
  const { host, ask, statuses, begun } = openHost();
  const { id } = host.createSessionDraft();
  // Only one write fails, so the repeat below can be saved.
  vi.spyOn(host.workbenchStateWriter, "writeAsync").mockRejectedValueOnce(diskFull);
  await expect(ask(id, "A", "once")).rejects.toThrow(diskFull);
  await host.inferenceScheduler.waitForIdle();
  // The prompt has left the queue altogether, rather than staying there as failed, and no turn has
  // begun.
  expect([statuses(id), begun()]).toEqual([{}, []]);
  // The same "once" as before: if the failed request were remembered, this would get its old
  // result and A would never begin.
  await ask(id, "A", "once");
  await eventually(() => expect(begun()).toEqual(["A"]));
});

test("a deletion that could not be saved keeps the log until it is, at quit at the latest", async () => {
  const { host, folder, id, turns, idle } = await threadAtWork();
  turns[0]!.end();
  await idle();
  // Taken before the deletion, while the session can still be asked for its log.
  const { path } = host.getSessionEventLog(id);
  vi.spyOn(host.workbenchStateWriter, "writeAsync").mockRejectedValueOnce(diskFull);
  host.deleteSession({ sessionId: id });
  await expect(host.saved()).rejects.toThrow(diskFull);
  // The state on disk still names the thread, so its log has to stay until a save without the
  // thread succeeds.
  expect(existsSync(path)).toBe(true);
  host.dispose();
  // Nothing is awaited after dispose, so both the save and the removal of the log must be done by
  // the time it returns.
  expect([existsSync(path), afterKill(folder).host.sessions.size]).toEqual([false, 0]);
});

test("a disposal step that throws doesn't cost the last save", () => {
  const { host } = openHost();
  host.defaultAccountWorkspacePath = "/last";
  // The test never yields, so a save that is put off to a timer can't run before dispose. Finding
  // "/last" in the file then shows that dispose wrote it, although the scheduler's step threw.
  host.schedulePersist();
  vi.spyOn(host.inferenceScheduler, "dispose").mockImplementation(() => expect.fail("broken step"));
  expect(() => host.dispose()).toThrow("broken step");
  expect(readFileSync(host.storageFile, "utf8")).toContain("/last");
});

test("a log that can't be written keeps neither a turn from settling nor the next prompt from being accepted", async () => {
  silenceWarnings();
  const { host, folder, id, turns, events, ask, idle } = await threadAtWork();
  const { path } = host.getSessionEventLog(id);
  rmSync(path);
  // A folder in the place of the log file makes writing to that path fail.
  mkdirSync(path);
  turns[0]!.end();
  await idle();
  expect(events.at(-1)?.sessionProjection?.terminal).toBe(true);
  expect(afterKill(folder).statuses(id)).toEqual({ A: "completed" });
  expect(await ask(id, "B")).toMatchObject({ status: "running" });
});

test("the prompts behind a turn that pauses stay queued, until a new prompt takes its place", async () => {
  const { host, id, turns, statuses, ask, begun, idle } = await threadAtWork("B", "C");
  // With this mark the job settles a turn that ends without an error as "paused".
  host.pausedPromptSessions.add(id);
  turns[0]!.end();
  await idle();
  expect(statuses(id)).toEqual({ A: "paused", B: "queued", C: "queued" });
  await ask(id, "D");
  await eventually(() => expect(begun()).toEqual(["A", "B"]));
  // D gives up A, which becomes failed, but doesn't jump the queue: B was waiting first and runs,
  // while C and D stay queued.
  expect(statuses(id)).toEqual({ A: "failed", B: "running", C: "queued", D: "queued" });
});

test("after a restart the follow-ups wait behind the interrupted turn, which resumes from its checkpoint", async () => {
  const { host, folder, id, turns } = await threadAtWork("B");
  const { submissionId, operationId, turnMessageId } = turns[0]!;
  // A checkpoint is only used when its submission and operation ids both match those of the
  // prompt, so they are taken from the running turn.
  const checkpoint = createProviderContinuationCheckpoint({
    sessionId: id,
    submissionId,
    operationId,
    turnMessageId,
    turn: turnOfPrompt("A"),
    workspacePath: "",
    frozenRoute: null,
    requestPrompt: "A",
    continuation: {
      previousAssistantContent: "",
      previousToolCalls: [{ id: "call", name: "read_file", input: {} }],
      toolResults: [{ tool_use_id: "call", content: "" }],
    },
    createdAt: nowIso(),
  });
  host.persistToolLoopCheckpoint(checkpoint);

  const next = afterKill(folder);
  await next.host.getAccountBootstrap();
  // Must change nothing: while A is paused, B may not be dispatched, and no job may be registered.
  next.host.resumePausedSessionQueue(id);
  expect(next.statuses(id)).toEqual({ A: "paused", B: "queued" });
  expect(next.host.registeredSubmissionJobs.size).toBe(0);

  const resumed = { mutationId: "resume", expectedOperationId: operationId, operationId: "second" };
  next.host.getSessionInbox(id).resumePaused(submissionId, resumed);
  // Resuming has given the prompt the operation id "second". The checkpoint has to follow, or the
  // job would find no match and begin the turn without it.
  next.host.persistToolLoopCheckpoint({ ...checkpoint, operationId: "second" });
  next.host.pausedPromptSessions.delete(id);
  next.host.resumePausedSessionQueue(id);
  await eventually(() => expect(next.turns).toMatchObject([{ prompt: "A", resumeCheckpoint: { submissionId } }]));
});

test("prompts that are sent while a turn is stopping keep their order, and end the turn that was stopped", async () => {
  const { host, id, turns, ask, statuses } = await threadAtWork();
  const { promise: stopped, resolve: stop } = Promise.withResolvers<void>();
  // The turn counts as stopping until the promise resolves. The job leaves a turn that the user
  // paused unsettled, so it is the new prompts that bring A to "completed".
  host.userPausedSessions.set(id, createUserPause(turns[0]!, stopped));
  // Both are sent before the stop is over and neither is awaited, so they wait at the same time
  // and could overtake each other.
  const sent = [ask(id, "1"), ask(id, "2")];
  turns[0]!.end();
  stop();
  await Promise.all(sent);
  expect(statuses(id)).toEqual({ A: "completed", 1: "running", 2: "queued" });
});

test("a new prompt ends the turn that the user stopped, not an older paused one", async () => {
  const { host, id, turns, ask, statuses } = await threadAtWork("B");
  const pause = (turn: (typeof turns)[number]) =>
    host.settleSubmission(id, {
      submissionId: turn.submissionId,
      status: "paused",
      mutationId: `pause ${turn.prompt}`,
    });
  // This mark keeps A's job from settling it when the turn ends, so the "paused" set by hand on
  // the next line remains and B can begin.
  host.supersededPausedSubmissions.add(turns[0]!.submissionId);
  await pause(turns[0]!);
  turns[0]!.end();
  await eventually(() => expect(turns).toHaveLength(2));
  host.userPausedSessions.set(id, createUserPause(turns[1]!));
  turns[1]!.end();
  await pause(turns[1]!);
  await ask(id, "C");
  // Two paused turns were there when C came. Only B, which the user had stopped, is completed.
  expect(statuses(id)).toMatchObject({ A: "paused", B: "completed" });
});

test("a turn is judged by its own answer, never by the summary of the one before", async () => {
  const { host, id, turns, ask, statuses, idle } = await threadAtWork();
  const reason = () => host.sessions.get(id)?.runtimeSummary.blockingReason;
  turns[0]!.fail(new Error("first reason"));
  await idle();
  expect(reason()).toBe("first reason");
  // This response has no lifecycle projection, so the job throws the session's summary as an
  // error. The turn thus fails with "second reason", where a look at the old runtime summary would
  // have given "first reason".
  host.runTurn = async () => host.composeUnavailableResponse(id, "second reason");
  await ask(id, "B");
  await idle();
  expect([statuses(id).B, reason()]).toEqual(["failed", "second reason"]);
});

test("other work can't write into a direct turn", async () => {
  const { host } = openHost();
  const { id } = host.createSessionDraft();
  host.runTurn = async () => {
    host.activeRuntimeSessionId = id;
    host.activeRuntimeTurnMessageId = "own";
    return host.composeResponse(host.sessions.get(id)!);
  };
  await host.submitPrompt({ sessionId: id, prompt: "A" });
  // Overwrites the field that the whole host shares, as other work would; the session must still
  // answer with the id its own turn had set.
  host.activeRuntimeTurnMessageId = "foreign";
  expect(host.runtimeTurnMessageIdForSession(id)).toBe("own");
});

test("clearing the command history clears that of the thread which is shown, not of the one that worked last", async () => {
  const { host } = openHost();
  const [viewed, latest] = ["/projects/a", "/projects/b"].map((folder) => host.createSessionDraft(folder));
  const run = { executionId: "run", artifacts: [] } as unknown as ExecutionRecord;
  // Both threads get the very same array, so clearing must give the viewed one a new array.
  // Emptying it in place would clear the other thread as well.
  viewed!.executionHistory = latest!.executionHistory = [run];
  await host.runRecoveryAction("clear-command-history", viewed!.id);
  const shown = { executionHistory: [] };
  expect(host.getBootstrapData(viewed!.id)).toMatchObject(shown);
  expect(latest!.executionHistory).toEqual([run]);
  // Without a session id, the command applies to the thread that worked last.
  expect((await host.runRecoveryAction("clear-command-history")).bootstrap).toMatchObject(shown);
});
