// After a stop or a crash, what the model is told is what happened.
import { expect, test, vi } from "vitest";
import { refusal } from "../../../dev/gateway/answer.ts";
import { eventually } from "../../../shared/eventually.fixture.ts";
import { calling } from "../../agent/turn/scripted-host.fixture.ts";
import { edit, running, startThread, write } from "../../permissions/approvals/approvals.fixture.ts";

type Thread = Awaited<ReturnType<typeof startThread>>;

/**
 * Holds a host operation or a reply open for good, as if the process had died in the middle of it.
 */
const never = () => new Promise<never>(() => {});
/**
 * The file shows a test that the command has begun, and the sleep keeps it running long enough to
 * be interrupted.
 */
const printAndWait = running("echo printed | tee begun.txt; sleep 60");
/**
 * Looks at the last request only and counts whole lines, so text inside a longer line doesn't
 * count.
 */
const timesTold = ({ requests }: Thread, text: string) =>
  requests()
    .at(-1)!
    .turns.flatMap((turn) => (turn.kind === "message" ? turn.text.split("\n") : []))
    .filter((line) => line === text).length;

/**
 * The response isn't awaited, because the command sleeps on for a minute. Its rejection is
 * swallowed, since the interruption that follows would otherwise surface as an unhandled one.
 */
async function startCommand(thread: Thread): Promise<void> {
  await thread.ask("Build it", printAndWait);
  void thread.respond().catch(() => {});
  await eventually(() => expect(thread.file("begun.txt")).toBe("printed\n"));
}

async function compact(thread: Thread): Promise<void> {
  const { host, sessionId } = thread;
  await host.compactContext({ sessionId, mutationId: "compact", reason: "manual" });
  await eventually(() => expect(host.getBootstrapData(sessionId).compaction?.state).toBe("completed"));
}

/** Restarts on the logs as they are now, and on the document as it was saved before the step. */
async function crashBeforeSaving(thread: Thread, step: () => Promise<unknown>): Promise<void> {
  // Everything up to here must be on disk before the writer is replaced. From then on a save
  // succeeds without writing, so the step leaves its traces in the logs alone.
  await thread.host.saved();
  vi.spyOn(thread.host.workbenchStateWriter, "writeAsync").mockResolvedValue();
  await step();
  await thread.restart();
}

test("an edit just behind which the host died is told as unknown, and the next one as not run", async () => {
  const thread = await startThread({ files: { "list.txt": "END\n" } });
  thread.setMode("auto");
  // The edit is made, but the host never gets to record how it went. That is the moment of the
  // crash: the file has the first line, while the second edit has not begun.
  vi.spyOn(thread.host, "settleSideEffect").mockImplementation(never);
  thread.gateway.scriptReplies({ toolCalls: ["a", "b"].map((line) => edit("list.txt", "END", `${line}\nEND`)) });
  await thread.send("Add two lines to list.txt");
  await eventually(() => expect(thread.file("list.txt")).toBe("a\nEND\n"));
  await thread.restart();
  await thread.resume();
  expect(thread.toolResults()).toEqual([
    expect.stringContaining("outcome is unknown"),
    expect.stringContaining("not executed"),
  ]);
});

// The command starts in two ways, by the user's approval or without asking in auto mode. What it
// printed must reach the model in both.
test.each([
  ["approved", startCommand],
  [
    "allowed",
    async (thread: Thread) => {
      thread.setMode("auto");
      thread.gateway.scriptReplies(printAndWait);
      await thread.send("Build it");
      await eventually(() => expect(thread.file("begun.txt")).toBe("printed\n"));
    },
  ],
])("the prompt after a stop is told what the %s command printed", async (_, start) => {
  const thread = await startThread();
  await start(thread);
  await thread.host.pauseSession(thread.sessionId);
  await thread.ask("What happened?", { text: "It was stopped." });
  expect(thread.toolResults()).toEqual([expect.stringMatching(/^printed$/m)]);
});

test.each([
  ["a stop", (thread: Thread) => thread.host.pauseSession(thread.sessionId)],
  ["a crash", (thread: Thread) => thread.restart()],
])("the prompt after %s is told, once, the part of the answer that the user has read", async (_, interrupt) => {
  const thread = await startThread({ files: { "a.txt": "alpha" } });
  // The third piece never arrives, so what the user has read ends with "then". The first text
  // belongs to a reply that went on with a tool call, and must be told as well.
  thread.gateway.scriptReplies(
    { text: "Let me look.", ...calling("read_file", { path: "a.txt" }) },
    { text: ["First alpha, ", "then ", "beta"], heldMidway: { piece: 3, until: never() } },
  );
  await thread.send("List them");
  await eventually(() => expect(JSON.stringify(thread.session().taskTimeline)).toContain("First alpha, then"));
  await interrupt(thread);
  await thread.ask("Go on", { text: "beta, gamma." });
  // A further prompt shows that the interrupted part isn't added again with each request: both
  // texts still occur once.
  await thread.ask("Thanks", { text: "You are welcome." });
  const told = ["Let me look.", "First alpha, then"].map((text) => timesTold(thread, text));
  expect([told, JSON.stringify(thread.requests().at(-1))]).toEqual([
    [1, 1],
    expect.stringContaining("Your last answer was interrupted"),
  ]);
});

/** Silent from that piece of the reply on. */
const silentFrom = (piece: number) => ({ heldMidway: { piece, until: never() } });

// The number is how many replies with a tool call come before the answer. With 0 the turn is cut
// off in its very first reply. A lost connection needs no interruption by the test, which just
// waits until the thread rests.
test.each([
  ["a stop", "chat", 0, silentFrom(2), (thread: Thread) => thread.host.pauseSession(thread.sessionId)],
  ["a crash", "chat", 1, silentFrom(2), (thread: Thread) => thread.restart()],
  ["a lost connection", "responses", 1, { unfinished: true, cut: true }, (thread: Thread) => thread.rested()],
] as const)("an answer that %s cut off goes on from there (%s)", async (_, wire, reads, ending, interrupt) => {
  const thread = await startThread({ wire, files: { "a.txt": "alpha" } });
  // One element means that the resumed text continued the same segment; a second would be a new
  // paragraph on the page.
  const answers = () =>
    thread.session().taskTimeline?.flatMap(({ kind, text }) => (kind === "assistant_segment" ? text : []));
  thread.gateway.scriptReplies(...Array(reads).fill(calling("read_file", { path: "a.txt" })));
  thread.gateway.scriptReplies({ text: ["First alpha, th"], ...ending });
  await thread.send("List them");
  await eventually(() => expect(answers()).toEqual(["First alpha, th"]));
  await interrupt(thread);

  // The model starts again at the last whole word: "First alpha, th" loses its "th" and gets "then
  // be". The second cut leaves "then be", which loses "be" and gets "beta, gamma." Without that
  // step back the text would read "ththen".
  thread.gateway.scriptReplies({ text: ["then be"], ...ending });
  await thread.host.resumeSession(thread.sessionId);
  await eventually(() => expect(answers()).toEqual(["First alpha, then be"]));
  await interrupt(thread);

  thread.gateway.scriptReplies({ text: "beta, gamma." });
  await thread.resume();
  expect([thread.answer(), answers()]).toEqual(["First alpha, then beta, gamma.", ["First alpha, then beta, gamma."]]);
  // The request gives the answer back only up to its last whole word, then asks for the word after
  // it.
  expect(thread.requests().at(-1)!.turns.slice(-2)).toMatchObject([
    { role: "assistant", text: "First alpha, then " },
    { role: "user", text: expect.stringContaining("the very next word") },
  ]);
  await thread.ask("Thanks", { text: "You are welcome." });
  expect(timesTold(thread, "First alpha, then beta, gamma.")).toBe(1);
});

test("an answer keeps its last word when a resumed task writes nothing more of it", async () => {
  const thread = await startThread({ files: { "a.txt": "alpha" } });
  const answers = () =>
    thread.session().taskTimeline?.flatMap(({ kind, text }) => (kind === "assistant_segment" ? text : []));
  await thread.ask("Read it", { text: "I will read it.", unfinished: true });
  // The resumed request is refused before a word arrives. The last word, which was to be written
  // anew, must still be in the timeline.
  thread.gateway.scriptReplies(refusal(400, "down", "Down."));
  await thread.resume();
  expect(answers()).toEqual(["I will read it."]);

  // This time the model goes on with a tool call instead of the sentence, so the sentence stays
  // whole and "Alpha." gets its own segment.
  thread.gateway.scriptReplies(calling("read_file", { path: "a.txt" }), { text: "Alpha." });
  await thread.resume();
  expect(answers()).toEqual(["I will read it.", "Alpha."]);
  expect(timesTold(thread, "I will read it.")).toBe(1);
});

test("a summary after a crash is made with the result of the command that ran", async () => {
  const thread = await startThread();
  await startCommand(thread);
  await thread.restart();
  await compact(thread);
  // The last request must carry a result for the command, though the crash left its outcome open.
  expect(thread.toolResults()).toEqual([expect.stringContaining("outcome is unknown")]);
});

// The command waited for approval and never started, so the model must not be told that its
// outcome is unknown.
test("a call whose card gave way to a new prompt is told as not run", async () => {
  const thread = await startThread();
  await thread.ask("Build it", printAndWait);
  await thread.host.pauseSession(thread.sessionId);
  await thread.ask("Never mind", { text: "All right." });
  expect(thread.toolResults()).toEqual([expect.stringContaining("not executed")]);
});

test("a turn can be resumed after one that a quit cut short in a command", async () => {
  const thread = await startThread({ files: { "a.txt": "alpha" } });
  await startCommand(thread);
  await thread.host.dispose();
  await thread.restart();
  // The text to replace isn't in the file. The call still gives a result, and the next reply is
  // held, which leaves a turn that can be paused.
  thread.gateway.scriptReplies({ toolCalls: [edit("a.txt", "missing", "")] });
  thread.gateway.scriptReplies({ text: "Never said.", heldUntil: never() });
  await thread.send("Go on with a.txt");
  // One result is of the command that was cut short, the other of this edit. An intent left by the
  // first would keep the second turn from being resumed.
  await eventually(() => expect(thread.toolResults()).toHaveLength(2));
  await thread.host.pauseSession(thread.sessionId);
  thread.gateway.scriptReplies({ text: "Done." });
  await thread.resume();
  expect(thread.answer()).toBe("Done.");
});

test("a prompt whose turn had not begun at a crash is in the thread, and is told once", async () => {
  const thread = await startThread();
  // The prompt is accepted, but its turn stays at the door, so the restart finds a prompt without
  // any work behind it.
  const turn = vi.spyOn(thread.host, "runTurn").mockImplementation(never);
  await thread.send("The first");
  await eventually(() => expect(turn).toHaveBeenCalled());
  await thread.restart();
  const prompts = () => thread.session().messages.flatMap(({ role, content }) => (role === "user" ? content : []));
  expect(prompts()).toEqual(["The first"]);
  await thread.ask("The second", { text: "Both are done." });
  expect([prompts(), timesTold(thread, "The first")]).toEqual([["The first", "The second"], 1]);
});

/** A turn whose model has been given the steer "Be brief", and will reply to it with the given replies. */
async function steer(thread: Thread, ...replies: Parameters<Thread["gateway"]["scriptReplies"]>) {
  // The first reply is held so that "Be brief" has to wait in the queue. The steer itself is left
  // to the returned function, because crashBeforeSaving must stop the saving between the two.
  const { host, sessionId } = thread;
  thread.gateway.scriptReplies({ text: "Never said.", heldUntil: never() }, ...replies);
  await thread.send("Read a.txt");
  await eventually(() => expect(thread.requests()).toHaveLength(1));
  const { submissionId } = await thread.send("Be brief");
  return async () => {
    host.steerQueuedSubmission({ sessionId, submissionId, mutationId: "steer" });
    // Each reply takes one request, on top of the one that is held. A reply that is itself held
    // counts too, as its request has gone out.
    await eventually(() => expect(thread.requests()).toHaveLength(1 + replies.length));
  };
}

const held = () => ({ text: "Never said.", heldUntil: never() });
const read = { toolCalls: [{ name: "read_file", input: { path: "a.txt" } }] };

test("a steer is not given again after a compaction", async () => {
  const thread = await startThread({ files: { "a.txt": "alpha ".repeat(2000) } });
  // The steer is answered with a read and a write, and the write waits for approval, so the
  // compaction falls in the middle of the turn.
  await (await steer(thread, { toolCalls: [...read.toolCalls, write("b.txt", "b")] }))();
  await thread.rested();
  await thread.host.compactContext({ sessionId: thread.sessionId, mutationId: "compact", reason: "manual" });
  thread.gateway.scriptReplies({ text: "A summary." }, read, { text: "Done." });
  await thread.approve();
  expect([thread.answer(), timesTold(thread, "Be brief")]).toEqual(["Done.", 1]);
});

// In the first case the model has replied to the steer with a read and is silent after it; in the
// second it is silent at once.
test.each([
  ["answered", () => [read, held()]],
  ["not yet answered", () => [held()]],
])("a steer that the model had %s at a crash is not a turn of its own", async (_, replies) => {
  const thread = await startThread({ files: { "a.txt": "alpha" } });
  // The saved document doesn't know that the steer was given; only the logs do. Going by the
  // document alone, it would run again as a prompt of its own.
  await crashBeforeSaving(thread, await steer(thread, ...replies()));
  thread.gateway.scriptReplies({ text: "Done." });
  await thread.resume();
  expect([thread.answer(), timesTold(thread, "Be brief")]).toEqual(["Done.", 1]);
  expect(thread.statuses()).toEqual(["completed", "completed"]);
});

test("a steer whose turn ended without answering it is told once", async () => {
  const thread = await startThread();
  await (await steer(thread, held()))();
  // The steer has reached the model, but the stop comes before any reply to it. The next prompt
  // must bring it along, and just once.
  await thread.host.pauseSession(thread.sessionId);
  await thread.ask("Something else", { text: "Briefly." }, { text: "Done." });
  expect([thread.answer(), timesTold(thread, "Be brief")]).toEqual(["Done.", 1]);
});

test("a card that was rejected just before a crash doesn't come back", async () => {
  const thread = await startThread();
  await thread.ask("Write it", { toolCalls: [write("a.txt", "new")] });
  // The saved document still holds the card, while the logs have the rejection. The logs must win,
  // or the user would be asked again.
  await crashBeforeSaving(thread, () => thread.decide("reject"));
  await thread.rested();
  expect([thread.approval(), thread.file("a.txt")]).toEqual([null, null]);
  await thread.ask("Why not?", { text: "You declined." });
  expect([thread.answer(), ...thread.toolResults()]).toEqual(["You declined.", expect.stringContaining("declined")]);
});

test.each([
  ["stopped", (thread: Thread) => thread.host.pauseSession(thread.sessionId)],
  ["interrupted", (thread: Thread) => thread.restart()],
])("a prompt that a full disk refuses leaves the %s turn to be resumed", async (_, interrupt) => {
  const thread = await startThread();
  await startCommand(thread);
  await interrupt(thread);
  const diskFull = Object.assign(new Error("ENOSPC: no space left on device"), { code: "ENOSPC" });
  // Replaced only after the interruption, so that the interrupted turn itself is saved as usual.
  const save = vi.spyOn(thread.host.workbenchStateWriter, "writeAsync").mockRejectedValue(diskFull);
  await expect(thread.send("Something else")).rejects.toThrow(diskFull);
  save.mockRestore();
  thread.gateway.scriptReplies({ text: "Built." });
  await thread.resume();
  // A single status shows that the refused prompt left no submission behind. The turn of the first
  // one was resumed and completed.
  expect([thread.answer(), ...thread.statuses()]).toEqual(["Built.", "completed"]);
});

test("a turn that a crash interrupted and the user then stopped doesn't hold up the prompts behind it", async () => {
  const thread = await startThread();
  thread.gateway.scriptReplies({ text: "One.", heldUntil: never() });
  await thread.send("First");
  await eventually(() => expect(thread.requests()).toHaveLength(1));
  // Waits behind the first prompt, whose reply never comes. After the restart and the stop, it and
  // the third must still get their turns, each with one of the two replies scripted below.
  await thread.send("Second");
  await thread.restart();
  await thread.host.pauseSession(thread.sessionId);
  await thread.ask("Third", { text: "Two." }, { text: "Three." });
  await eventually(() => expect(thread.statuses()).toEqual(["completed", "completed", "completed"]));
});
