/*
 * Plays whole turns on a host whose model gives scripted replies, and checks what happens around
 * an approval. `ask` sends the prompt along with the replies in the order in which they are used,
 * `decide` settles the approval that waits, and `resume` and `restart` bring an interrupted turn
 * back. The checks then compare the workspace, the tool results that the model was given, and the
 * status and answer in the thread. Many commands append to log.txt, so a command that ran twice
 * would leave a second line there.
 */
import { existsSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test, vi } from "vitest";
import { refusal } from "../../../../dev/gateway/answer.ts";
import { eventually } from "../../../../shared/eventually.fixture.ts";
import { calling, startScriptedHost } from "../scripted-host.fixture.ts";

const run = (command: string) => calling("run_command", { operation: "command", command });
/**
 * Gives a bare call, where `run` gives a whole reply, so that several edits fit into one
 * `toolCalls`.
 */
const edit = (old_string: string, new_string: string) => ({
  name: "edit_file",
  input: { path: "a.txt", old_string, new_string },
});
/**
 * The page is whole only once the stylesheet that it links to exists as well.
 */
const page = (stylesheet: string) =>
  `<!doctype html><html><head><link rel="stylesheet" href="${stylesheet}"></head></html>`;

test.each(["chat", "responses", "messages"] as const)(
  "the read runs, the command waits, and the answer has its output (%s)",
  async (wire) => {
    const thread = await startScriptedHost({ wire, files: { "a.txt": "alpha" } });
    // One reply mixes a call that needs no approval with one that does.
    const toolCalls = [
      { name: "read_file", input: { path: "a.txt" } },
      ...run("echo built >> log.txt && cat log.txt").toolCalls!,
    ];
    await thread.ask("Check the project", { text: "Checking.", toolCalls }, { text: "It builds." });
    expect([thread.approval()?.kind, ...thread.statuses()]).toEqual(["command", "paused"]);
    // The missing file proves that the command has not begun while its approval waits.
    expect(existsSync(join(thread.workspace, "log.txt"))).toBe(false);

    await thread.decide("approve");
    // The results keep the order of the calls, although the read ran before the approval and the
    // command after it.
    expect(thread.toolResults()).toEqual([expect.stringContaining("alpha"), expect.stringContaining("built")]);
    expect([thread.answer(), ...thread.statuses()]).toEqual([expect.stringContaining("It builds."), "completed"]);
    expect(thread.host.inferenceScheduler.snapshot().activeSlots).toBe(0);
    expect(thread.host.toolLoopCheckpoints.size).toBe(0);
  },
);

// The second edit has to build on the first: "one two" becomes "1 two", then "1 2". Were both
// worked out from the text on disk, the later write would undo the earlier.
test("two edits of one file in one reply both arrive, and a later read sees them", async () => {
  const thread = await startScriptedHost({ files: { "a.txt": "one two\n" } });
  const read = calling("read_file", { path: "a.txt" });
  await thread.ask("In a.txt change one to 1 and two to 2", { toolCalls: [edit("one", "1"), edit("two", "2")] }, read, {
    text: "Done.",
  });
  await thread.decide("approve");
  expect(readFileSync(join(thread.workspace, "a.txt"), "utf8")).toBe("1 2\n");
  expect(thread.toolResults().at(-1)).toContain("1 2");
  expect(thread.statuses()).toEqual(["completed"]);
});

test("a file that changed while the approval waited is not overwritten", async () => {
  const thread = await startScriptedHost({ files: { "a.txt": "one two\n" } });
  await thread.ask("In a.txt change one to 1", { toolCalls: [edit("one", "1")] }, { text: "It had changed." });
  // Written between the request and the decision, so the approved edit no longer finds the text
  // for which it was made.
  writeFileSync(join(thread.workspace, "a.txt"), "mine\n");
  await thread.decide("approve");
  expect(readFileSync(join(thread.workspace, "a.txt"), "utf8")).toBe("mine\n");
  expect(thread.toolResults()).toEqual([expect.stringMatching(/failed|could not|changed/)]);
});

test("a page with a missing stylesheet goes back for repair", async () => {
  const thread = await startScriptedHost();
  await thread.ask(
    "Make me a landing page",
    calling("write_file", { path: "index.html", content: page("style.css") }),
    { text: "Here it is." },
    calling("write_file", { path: "style.css", content: "p { margin: 0 }" }),
    { text: "Now it is whole." },
  );
  await thread.decide("approve");
  // The last request ends with a message that names the missing file; the scripted reply to it is
  // the write that the second approval lets through.
  expect(thread.requests().at(-1)?.turns.at(-1)).toMatchObject({ text: expect.stringContaining("style.css") });
  await thread.decide("approve");
  expect([thread.answer(), ...thread.statuses()]).toEqual(["Now it is whole.", "completed"]);
});

test("a page that stays broken after two repairs fails the turn", async () => {
  const thread = await startScriptedHost();
  const write = calling("write_file", { path: "index.html", content: page("style.css") });
  await thread.ask("Make me a landing page", write, ...Array(3).fill({ text: "All done." }));
  await thread.decide("approve");
  // The first request brings the write, the second the first "All done.", and the other two are
  // the repairs: 1 + 1 + 2 = 4.
  expect(thread.requests()).toHaveLength(4);
  expect(thread.session().runtimeSummary).toMatchObject({
    state: "failed",
    blockingReason: expect.stringContaining("style.css"),
  });
});

test("an approval that waited over a restart finishes its turn", async () => {
  const thread = await startScriptedHost();
  await thread.ask("Check the project", run("echo built >> log.txt"), { text: "It builds." });
  await thread.restart();
  await thread.decide("approve");
  expect(readFileSync(join(thread.workspace, "log.txt"), "utf8")).toBe("built\n");
  expect([thread.answer(), ...thread.statuses()]).toEqual(["It builds.", "completed"]);
});

test("a gateway that fails after the command pauses the turn, and the resume doesn't run it again", async () => {
  const thread = await startScriptedHost();
  // The refusal takes the place of the reply that should follow the command's output, so the
  // command has already run when the turn pauses.
  await thread.ask("Check the project", run("echo built >> log.txt"), refusal(400, "down", "Down."), {
    text: "It builds.",
  });
  await thread.decide("approve");
  expect([thread.session().runtimeSummary.currentPhase, ...thread.statuses()]).toEqual([
    "Provider continuation paused",
    "paused",
  ]);
  expect(thread.host.inferenceScheduler.snapshot().activeSlots).toBe(0);

  await thread.resume();
  expect(readFileSync(join(thread.workspace, "log.txt"), "utf8")).toBe("built\n");
  expect([thread.answer(), ...thread.statuses()]).toEqual(["It builds.", "completed"]);
});

test.each(["stop", "crash"])(
  "after a %s in the middle of a command the model is told, and nothing runs twice",
  async (end) => {
    const thread = await startScriptedHost();
    const { host, sessionId } = thread;
    // The command writes its line at once and then sleeps, which leaves time to cut it off while
    // it is surely running.
    await thread.ask("Check the project", run("echo begun >> log.txt && sleep 30"), { text: "It was cut short." });
    await host.resolveApproval({ sessionId, approvalId: thread.approval()!.id, decision: "approve" });
    await eventually(() => expect(existsSync(join(thread.workspace, "log.txt"))).toBe(true));
    // The save is awaited before the cut, so that what a restart reads doesn't depend on timing.
    await host.saved();
    await (end === "stop" ? host.pauseSession(sessionId) : thread.restart());

    await thread.resume();
    expect(readFileSync(join(thread.workspace, "log.txt"), "utf8")).toBe("begun\n");
    // A stop is known to the host, which can report a failure; after a crash nobody knows how the
    // command ended, and the model is told just that.
    expect(thread.toolResults()).toEqual([
      expect.stringMatching(end === "stop" ? /^Run command failed: .*stopped/ : /unknown/),
    ]);
    expect([thread.answer(), ...thread.statuses()]).toEqual(["It was cut short.", "completed"]);
    // Nothing may go on showing as running once the turn is over.
    const { taskTimeline = [], toolActionResults = [] } = thread.session();
    expect([...taskTimeline, ...toolActionResults].filter(({ status }) => status === "running")).toEqual([]);
  },
);

test("the files of a batch are named once, however many calls it answers", async () => {
  const thread = await startScriptedHost();
  const write = (path: string) => ({ name: "write_file", input: { path, content: "x" } });
  await thread.ask("Write two files", { toolCalls: [write("a.txt"), write("b.txt")] }, { text: "Done." });
  await thread.decide("approve");
  // One run answers both calls: the first result names both files, and the second only points to
  // it.
  expect(thread.toolResults()).toEqual([
    expect.stringMatching(/a\.txt\n.*b\.txt/),
    expect.stringContaining("See the result of the first call."),
  ]);
});

test("a command doesn't start when the application quits right after its approval", async () => {
  const thread = await startScriptedHost();
  const { host, sessionId } = thread;
  await thread.ask("Check the project", run("touch mark"));
  // The map gets an entry when a command's child process is registered, so a call of `set` would
  // betray a start.
  const started = vi.spyOn(host.activeCommandChildBySession, "set");
  await host.resolveApproval({ sessionId, approvalId: thread.approval()!.id, decision: "approve" });
  await host.dispose();
  // Waits until the operation has wound up; checked earlier, a late start could be missed.
  await eventually(() => expect(host.operationIdBySession.size).toBe(0));
  expect(started).not.toHaveBeenCalled();
});

// In both rows 32 replies repeat the command, and request 33 takes the first entry of `more`. The
// first row answers there and completes. The second repeats once more and fails, so the rest of
// its nine replies are never asked for, and its answer is not from the script.
test.each([
  ["answers when it is told to", [{ text: "Marked; the rest is left." }], "Marked; the rest is left.", "completed"],
  ["goes on for ever", Array(9).fill(run("touch mark")), "到目前为止没有改动文件。", "failed"],
])("a model that repeats an allowed command and %s ends with an answer", async (_, more, answer, status) => {
  const thread = await startScriptedHost();
  const { host, sessionId } = thread;
  await thread.ask("Check the project", ...Array(32).fill(run("touch mark")), ...more);
  // The scope covers the whole session, so the repeats run without a further decision.
  await host.resolveApproval({ sessionId, approvalId: thread.approval()!.id, decision: "approve", scope: "session" });
  await thread.rested();
  expect(thread.requests().length).toBe(33);
  expect([thread.answer(), ...thread.statuses()]).toEqual([answer, status]);
});
