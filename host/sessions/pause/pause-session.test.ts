import { expect, onTestFinished, test, vi } from "vitest";
import { eventStream, refusal } from "../../../dev/gateway/answer.ts";
import type { ModelReply } from "../../../dev/gateway/model-call.ts";
import { type StandInGateway, startStandInGateway } from "../../../dev/gateway/stand-in-gateway.ts";
import { eventually } from "../../../shared/eventually.fixture.ts";
import { calling, startScriptedHost } from "../../agent/turn/scripted-host.fixture.ts";
import { createTestFolder } from "../../test-folder.fixture.ts";
import { changeSession } from "../state/live-session.ts";

/** A stop that waited for this would never return. */
const never = new Promise(() => {});
/**
 * A turn that gets this reply stays inside its model request until something aborts it.
 */
const slowAnswer = { text: "Once upon a time", heldUntil: never };
/**
 * The stream carries one word and no finish reason before it is cut, so the turn has a piece of
 * text but no tool result to go on from.
 */
const halfAnAnswer = { ...eventStream([{ choices: [{ delta: { content: "Once " } }] }, {}]), pauseMs: 20, cut: true };
const read = calling("read_file", { path: "a.txt" });

type Thread = Awaited<ReturnType<typeof startScriptedHost>>;

/**
 * Returns once the gateway holds the request that will hang. With `read` before it, request 1 gets
 * the tool call and request 2 carries the tool's result, so the wait is for two requests and the
 * tool has surely finished by then.
 */
async function startSlowAnswer(thread: Thread, ...before: ModelReply[]) {
  thread.gateway.scriptReplies(...before, slowAnswer);
  await thread.send("Tell a story");
  await eventually(() => expect(thread.requests()).toHaveLength(before.length + 1));
}

test.each(["chat", "responses", "messages"] as const)(
  "stop ends a turn at once, and resume repeats no tool (%s)",
  async (wire) => {
    const thread = await startScriptedHost({ wire, files: { "a.txt": "alpha" } });
    // The spy still runs the real tool, and it is set before the first prompt so that it counts
    // calls on both sides of the pause.
    const tools = vi.spyOn(thread.host, "executeProviderInfoToolCall");
    await startSlowAnswer(thread, read);
    // The first turn hangs, so this prompt can only queue behind it.
    await thread.send("And another");

    const { sessionLifecycleProjection } = await thread.host.pauseSession(thread.sessionId);
    expect([sessionLifecycleProjection?.userPaused, ...thread.statuses()]).toEqual([true, "paused", "queued"]);

    // The first reply ends the paused turn, the second answers the prompt that had waited.
    thread.gateway.scriptReplies({ text: "The end." }, { text: "Another." });
    await thread.resume();
    expect(tools).toHaveBeenCalledOnce();
    expect(thread.toolResults()).toEqual([expect.stringContaining("alpha")]);
    // Requests 0 and 1 asked for the tool and hung; index 2 is the first one after the resume. A
    // single match means that the earlier result was passed on once.
    expect(JSON.stringify(thread.requests()[2]).match(/alpha/g)).toHaveLength(1);
    expect(thread.statuses()).toEqual(["completed", "completed"]);
  },
);

// Without a tool result there is nothing to continue from, so the prompt is sent again. The thread
// and the request are checked separately, because either could hold the prompt twice.
test("a turn stopped before any tool starts again, with its prompt shown and told once", async () => {
  const thread = await startScriptedHost();
  await startSlowAnswer(thread);
  await thread.host.pauseSession(thread.sessionId);
  thread.gateway.scriptReplies({ text: "The end." });
  await thread.resume();
  expect(thread.session().messages.filter(({ role }) => role === "user")).toHaveLength(1);
  expect(JSON.stringify(thread.requests().at(-1)).match(/Tell a story/g)).toHaveLength(1);
  expect(thread.answer()).toBe("The end.");
});

// Both calls come in one reply: the read ends quickly, while the fetch hangs on a page that is
// never delivered.
test("stop doesn't wait for a tool that hangs, and keeps the results of its siblings", async () => {
  const thread = await startScriptedHost({ files: { "a.txt": "alpha" } });
  const url = `${thread.gateway.origin}/slow`;
  thread.gateway.scriptAnswers("/slow", { status: 200, heldUntil: never });
  thread.gateway.scriptReplies(
    { toolCalls: [...read.toolCalls!, { name: "fetch_url", input: { url } }] },
    { text: "The end." },
  );
  await thread.send(`Compare my notes with ${url}`);
  // A pause before this point could catch the read as well, and then there would be no finished
  // result to keep.
  await eventually(() => expect(thread.events.some(({ step }) => step?.title === "read_file 已完成")).toBe(true));

  await thread.host.pauseSession(thread.sessionId);
  await thread.resume();
  // The stopped fetch gets a result too, so the resumed request has an answer to both calls, in
  // their order.
  expect(thread.toolResults()).toEqual([expect.stringContaining("alpha"), expect.stringContaining("stopped")]);
  const rows = thread.events.flatMap(({ timelineEntry: row }) => (row?.kind === "tool_event" ? [row] : []));
  // A tool can send several rows as its state changes, so only the last one tells how it ended.
  expect(rows.findLast(({ toolRef }) => toolRef?.actionKind === "fetch")?.status).toBe("cancelled");
});

test("stop doesn't wait for a page that the host reads without the model", async () => {
  const thread = await startScriptedHost();
  thread.gateway.scriptAnswers("/slow", { status: 200, heldUntil: never });
  // A function, so that each poll reads the session afresh.
  const lastAction = () => thread.session().toolActionResults?.[0];
  await thread.send(`read ${thread.gateway.origin}/slow`);
  await eventually(() => expect(lastAction()?.status).toBe("running"));
  await thread.host.pauseSession(thread.sessionId);
  // Polled rather than read once, so the test doesn't depend on the action being marked before the
  // pause returns.
  await eventually(() => expect(lastAction()?.status).toBe("cancelled"));
});

// The first case fails on the second request, with a tool result already there; the second breaks
// off the first request in mid-text.
test.each<[string, Parameters<StandInGateway["scriptReplies"]>]>([
  ["after a tool", [read, refusal(400, "down", "Down.")]],
  ["in the middle of the first answer", [halfAnAnswer]],
])("a gateway that fails %s pauses the turn until it is resumed", async (_, replies) => {
  const thread = await startScriptedHost({ files: { "a.txt": "alpha" } });
  await thread.ask("Tell a story", ...replies);
  expect(thread.session().messages.at(-1)).toMatchObject({ role: "system", title: "Provider continuation paused" });
  expect(thread.statuses()).toEqual(["paused"]);

  thread.gateway.scriptReplies({ text: "The end." });
  await thread.resume();
  // Only a part is compared, because text from before the cut may stand in front of the new
  // answer.
  expect([thread.answer(), ...thread.statuses()]).toEqual([expect.stringContaining("The end."), "completed"]);
});

test.each(["chat", "responses", "messages"] as const)(
  "a gateway that stops in mid-answer pauses the turn, and the resume finishes once it is back (%s)",
  async (wire) => {
    const thread = await startScriptedHost({ wire });
    // An answer on the messages wire comes whole, so there the gateway stops while the model thinks.
    const slowly = wire === "messages" ? { delayMs: 60_000 } : { pauseMs: 20 };
    // The text has 18,000 characters, which keeps the stream going long enough to be interrupted.
    thread.gateway.scriptReplies({ text: "Once upon a time. ".repeat(1_000), ...slowly });
    await thread.send("Tell a story");
    // On the messages wire no text can be waited for, so the arrival of the request has to do.
    await eventually(() => {
      expect(thread.requests()).toHaveLength(1);
      if (wire !== "messages") expect(JSON.stringify(thread.events)).toContain("Once upon");
    });
    // Nobody calls pauseSession here: the host has to notice the lost connection and pause the
    // turn by itself.
    await thread.gateway.close();
    await thread.rested();
    expect([thread.session().messages.at(-1)?.title, ...thread.statuses()]).toEqual([
      "Provider continuation paused",
      "paused",
    ]);

    // The host still uses the address of the closed gateway, so the new one must listen on the
    // same port.
    const gateway = await startStandInGateway({ port: Number(new URL(thread.gateway.origin).port) });
    onTestFinished(() => gateway.close());
    gateway.scriptReplies({ text: "The end." });
    await thread.resume();
    expect([thread.answer(), ...thread.statuses()]).toEqual([expect.stringMatching(/The end\.$/), "completed"]);
  },
  60_000,
);

// The restart itself turns the running turn into a paused one. The queued prompt must not start
// ahead of it.
test("after a crash the turn and its follow-up wait for the resume", async () => {
  const thread = await startScriptedHost({ files: { "a.txt": "alpha" } });
  await startSlowAnswer(thread, read);
  await thread.send("And another");
  await thread.restart();
  expect(thread.statuses()).toEqual(["paused", "queued"]);

  thread.gateway.scriptReplies({ text: "The end." }, { text: "Another." });
  await thread.resume();
  // There is still just one result, the one read before the restart.
  expect(thread.toolResults()).toEqual([expect.stringContaining("alpha")]);
  expect(thread.statuses()).toEqual(["completed", "completed"]);
});

test("a turn that had answered before the crash is not asked again", async () => {
  const thread = await startScriptedHost();
  // With settling switched off, the answer reaches the thread but the inbox never learns of it, as
  // when a crash falls between the two steps.
  thread.host.settleSubmission = async () => {};
  thread.gateway.scriptReplies({ text: "The end." });
  await thread.send("Tell a story");
  // The job must be over before the restart, or the answer might not be there yet.
  await eventually(() => expect(thread.host.registeredSubmissionJobs.size).toBe(0));
  await thread.restart();
  await thread.resume();
  // One request in all: the resume completes the turn from the stored answer.
  expect([thread.requests().length, ...thread.statuses()]).toEqual([1, "completed"]);
});

test("a checkpoint of another folder is refused, and the pause stays", async () => {
  const thread = await startScriptedHost({ files: { "a.txt": "alpha" } });
  const { host, sessionId } = thread;
  await startSlowAnswer(thread, read);
  await host.pauseSession(sessionId);
  // The session now points to a folder other than the one in which the tool ran.
  changeSession(host, sessionId, () => ({ workspacePath: createTestFolder() }));
  await expect(host.resumeSession(sessionId)).rejects.toThrow("invalid tool continuation");
  expect(host.isUserPauseConfirmed(sessionId)).toBe(true);
});

test("a pause at an approval keeps it, and the resume starts nothing", async () => {
  const thread = await startScriptedHost();
  const { host, sessionId } = thread;
  await thread.ask("Check the project", calling("run_command", { operation: "command", command: "touch mark" }));
  // Read before the pause, to show afterwards that the same approval is still open and wasn't
  // replaced by a new one.
  const { id } = thread.approval()!;
  await host.pauseSession(sessionId);
  expect(host.isUserPauseConfirmed(sessionId)).toBe(true);
  await thread.resume();
  expect([thread.approval()?.id, thread.requests().length]).toEqual([id, 1]);
});

test.each([
  ["ends the pause", false],
  ["leaves the prompt behind it for the resume", true],
])("a refusal of what the user had stopped at %s", async (_, hasNext) => {
  const thread = await startScriptedHost();
  const { host, sessionId } = thread;
  await thread.ask("Check the project", calling("run_command", { operation: "command", command: "touch mark" }));
  // This prompt can't start while the approval is open, so it is still queued when the pause
  // comes.
  if (hasNext) await thread.send("And another");
  await host.pauseSession(sessionId);
  const { id: approvalId } = thread.approval()!;
  const response = await host.resolveApproval({ sessionId, approvalId, decision: "reject" });
  // Rejecting ends the stopped turn in both cases. The session stays paused only if a queued
  // prompt is left to resume.
  expect([response.sessionLifecycleProjection?.userPaused, ...thread.statuses()]).toEqual(
    hasNext ? [true, "hidden", "queued"] : [false, "hidden"],
  );
});

test("the page resumes one paused prompt once, and only from a checkpoint", async () => {
  const thread = await startScriptedHost({ files: { "a.txt": "alpha" } });
  const { host, sessionId } = thread;
  // The last reply isn't used yet: the turn stops at the refusal, and the resume takes it.
  await thread.ask("Tell a story", read, refusal(400, "down", "Down."), { text: "The end." });
  const { submissionId, operationId } = host.getSessionInbox(sessionId).snapshot().items[0]!;
  // Both calls below send this same mutation id, so the second counts as a repeat of the first.
  const request = { sessionId, submissionId, mutationId: "resume", expectedOperationId: operationId! };

  await expect(host.resumePausedSubmission({ ...request, expectedOperationId: "other" })).rejects.toThrow(
    "no durable continuation",
  );
  const first = await host.resumePausedSubmission(request);
  await thread.rested();
  // The repeat returns the first acceptance and starts nothing. The three requests are the tool
  // call, the refusal and the resumed answer.
  expect((await host.resumePausedSubmission(request)).acceptedAt).toBe(first.acceptedAt);
  expect([thread.requests().length, ...thread.statuses()]).toEqual([3, "completed"]);
});

test("a turn beside the queue is stopped and resumed too", async () => {
  const thread = await startScriptedHost({ files: { "a.txt": "alpha" } });
  const { host, sessionId, gateway } = thread;
  gateway.scriptReplies(read, slowAnswer, { text: "The end." });
  // The expectation is attached before the pause. Otherwise the prompt could reject with nobody
  // listening, which the test runner reports as an error.
  const stopped = expect(host.submitPrompt({ sessionId, prompt: "Tell a story" })).rejects.toThrow("paused");
  await eventually(() => expect(thread.requests()).toHaveLength(2));
  await host.pauseSession(sessionId);
  await stopped;
  await host.resumeSession(sessionId);
  // resumeSession can return before the turn has finished, so the answer is polled for.
  await eventually(() => expect(thread.answer()).toContain("The end."));
  expect(thread.toolResults()).toEqual([expect.stringContaining("alpha")]);
});
