/*
 * Interrupts turns by a full disk, a failing gateway or a sign-out, and checks that they pause
 * with a note and go on after a resume. No prompt may be lost or shown twice, and no approved
 * command may run twice. The disk is filled by mocking the writers at a chosen moment, so most
 * tests hold a reply open, wait for the request to arrive, break something and only then release
 * the reply. The function that makes room must be called before the resume that is meant to
 * succeed.
 */
import { cpSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, onTestFinished, test, vi } from "vitest";
import { refusal } from "../../../dev/gateway/answer.ts";
import { practiceKey } from "../../../dev/gateway/stand-in-gateway.ts";
import { eventually } from "../../../shared/eventually.fixture.ts";
import type { ExpertSelection } from "../../../shared/session/queue/submission.ts";
import { expertSelectionOf } from "../../../shared/skills/expert-catalog.ts";
import { calling, startScriptedHost } from "../../agent/turn/scripted-host.fixture.ts";
import { WorkbenchStateWriter } from "../../core/storage/workbench-state-writer.ts";
import { running, startThread } from "../../permissions/approvals/approvals.fixture.ts";
import { getExpertCatalog } from "../../skills/experts/expert-catalog.ts";
import { createTestFolder } from "../../test-folder.fixture.ts";
import { createTestHost } from "../../test-host.fixture.ts";

type Thread = Awaited<ReturnType<typeof startScriptedHost>>;

/**
 * Carries the `code` that Node sets on such errors, and makes a new error for each use.
 */
const noSpace = () => Object.assign(new Error("ENOSPC: no space left on device, write"), { code: "ENOSPC" });

/** Returns how to make room again. A log can still have room in its last block when the document has none. */
function fillDisk({ host, sessionId }: Thread, { log = true } = {}): () => void {
  const spies = [
    vi.spyOn(console, "warn").mockImplementation(() => {}),
    vi.spyOn(host.workbenchStateWriter, "writeAsync").mockRejectedValue(noSpace()),
    log &&
      vi.spyOn(host.getSessionEventLog(sessionId), "appendBatch").mockImplementation(() => {
        // Thrown at once, whereas the document writer above fails through a rejected promise.
        throw noSpace();
      }),
  ];
  const makeRoom = () => {
    // With `log` false the list holds a plain false in place of the third spy.
    for (const spy of spies) if (spy) spy.mockRestore();
  };
  // Also run when the test ends, so a failed check doesn't leave the mocks in place. A second call
  // changes nothing.
  onTestFinished(makeRoom);
  return makeRoom;
}

const asked = (thread: Thread, times: number) => eventually(() => expect(thread.requests()).toHaveLength(times));
/**
 * Lists prompts as the thread shows them, so one that was added twice appears twice.
 */
const prompts = (thread: Thread) => thread.session().messages.flatMap((m) => (m.role === "user" ? m.content : []));

test.each([true, false])("a full disk pauses the turn and costs no waiting prompt (log full too: %s)", async (log) => {
  const thread = await startScriptedHost();
  const full = Promise.withResolvers<void>();
  // The answer is held back until the disk is full, so the first thing to fail is saving what came
  // after the request.
  thread.gateway.scriptReplies({ text: "One.", heldUntil: full.promise });
  await thread.send("First");
  await thread.send("Second");
  // Once the request has arrived the turn has begun, and the full disk can no longer prevent its
  // start.
  await asked(thread, 1);
  const makeRoom = fillDisk(thread, { log });
  full.resolve();
  await thread.rested();
  expect(thread.statuses()).toEqual(["paused", "queued"]);
  expect(thread.session().messages.at(-1)?.title).toBe("The task could not be saved");

  // A resume has to be saved too. It fails as a whole and leaves both statuses as they were, so it
  // can be tried again.
  await expect(thread.resume()).rejects.toThrow("ENOSPC");
  await thread.rested();
  expect(thread.statuses()).toEqual(["paused", "queued"]);

  makeRoom();
  await thread.resume();
  // The prompts are listed as well, to show that the failed resume added no copy of them.
  expect([...thread.statuses(), ...prompts(thread)]).toEqual(["completed", "completed", "First", "Second"]);
});

/** The disk is full from the moment at which the queued prompt has been saved. Returns how to make room again. */
async function sendAsDiskFills(thread: Thread, expertContext?: ExpertSelection): Promise<() => void> {
  // Taken before the spy replaces the method, so the mock can still do one real save.
  const save = thread.host.workbenchStateWriter.writeAsync.bind(thread.host.workbenchStateWriter);
  let makeRoom = () => {};
  // Applies to the next write only: that one succeeds, and from then on fillDisk makes writes
  // fail.
  vi.spyOn(thread.host.workbenchStateWriter, "writeAsync").mockImplementationOnce(async (document) => {
    await save(document);
    makeRoom = fillDisk(thread);
  });
  const request = { sessionId: thread.sessionId, mutationId: "last", prompt: "Second", attachments: [] };
  await thread.host.enqueuePrompt({ ...request, expertContext });
  await thread.rested();
  // Read after the thread has come to rest, when the variable holds the function from fillDisk and
  // not the empty one.
  return makeRoom;
}

test("a prompt whose turn can't begin on a full disk stays in the thread, with the note under it", async () => {
  const thread = await startScriptedHost();
  thread.gateway.scriptReplies({ text: "One." }, { text: "Two." });
  await thread.send("First");
  await thread.rested();
  // The prompt is saved in the queue, but the turn that should take it finds no room for its first
  // save.
  const makeRoom = await sendAsDiskFills(thread);
  const { messages } = thread.session();
  // The order matters: the note belongs under the prompt it speaks of, not under the earlier
  // answer.
  expect(messages.slice(-3).map(({ content, title }) => [title, content])).toEqual([
    ["Corvanta", "One."],
    ["You", "Second"],
    ["The task could not be saved", expect.any(String)],
  ]);

  makeRoom();
  await thread.resume();
  expect([thread.answer(), ...prompts(thread)]).toEqual(["Two.", "First", "Second"]);
});

test("a prompt to an expert that a full disk has paused goes on with its expert", async () => {
  const thread = await startScriptedHost();
  const makeRoom = await sendAsDiskFills(thread, expertSelectionOf(getExpertCatalog()[0]!));
  makeRoom();
  await thread.resume();
  // The turn stops to ask for a skill, which shows that the resumed prompt still carries its
  // expert.
  expect(thread.approval()?.kind).toBe("skill_install");
});

test("a disk that fills up after an approved command pauses the turn, and the resume doesn't run it again", async () => {
  const thread = await startScriptedHost();
  const full = Promise.withResolvers<void>();
  // The command appends, so a second run would leave a second line in the file.
  const count = calling("run_command", { command: "echo once >> count.txt" });
  await thread.ask("Count", count, { text: "A", heldUntil: full.promise });
  await thread.send("Next");
  // Not awaited yet, because the decision carries the turn on to the held answer and the disk has
  // to fill in between.
  const decided = thread.decide("approve");
  // The second request carries the command's result, so the command has run by now.
  await asked(thread, 2);
  const makeRoom = fillDisk(thread);
  full.resolve();
  await decided;
  expect([thread.host.pausedPromptSessions.has(thread.sessionId), ...thread.statuses()]).toEqual([
    true,
    "paused",
    "queued",
  ]);

  await expect(thread.resume()).rejects.toThrow("ENOSPC");

  makeRoom();
  await thread.resume();
  expect(thread.statuses()).toEqual(["completed", "completed"]);
  // One line after a failed and a successful resume: neither ran the command again.
  expect(readFileSync(join(thread.workspace, "count.txt"), "utf8")).toBe("once\n");
});

test("a workbench with an interrupted turn opens on a full disk", async () => {
  const thread = await startScriptedHost();
  // The delay outlasts the test's steps, so the turn is still unanswered when the host is disposed
  // of.
  thread.gateway.scriptReplies({ text: "One.", delayMs: 60_000 });
  await thread.send("First");
  await asked(thread, 1);
  const warn = vi.spyOn(console, "warn").mockImplementation(() => {});
  onTestFinished(() => warn.mockRestore());
  const folder = createTestFolder();
  await thread.host.dispose();
  // The copy gives the next host a storage folder of its own, with the interrupted turn in it.
  cpSync(thread.host.storageRoot, folder, { recursive: true });
  // Mocked on the prototype, because the host that will write doesn't exist yet. It is the
  // synchronous `write` that fails here, not `writeAsync`.
  const write = vi.spyOn(WorkbenchStateWriter.prototype, "write").mockImplementation(() => {
    throw noSpace();
  });
  onTestFinished(() => write.mockRestore());
  // Creating the host must not throw, and the turn must show as paused although that couldn't be
  // written.
  expect(createTestHost(folder).getSessionInbox(thread.sessionId).snapshot().items).toMatchObject([
    { status: "paused" },
  ]);
});

test("steering that met a failing gateway goes on with its turn, and not as a turn of its own too", async () => {
  const thread = await startScriptedHost({ files: { "a.txt": "alpha" } });
  const { host, sessionId } = thread;
  const read = calling("read_file", { path: "a.txt" });
  // The replies in order: a tool call, a long answer that the steering interrupts, and a refusal
  // of the request that carries the steering.
  thread.gateway.scriptReplies(read, { text: "Long", delayMs: 60_000 }, refusal(400, "broken", "Not now."));
  await thread.send("Tell a story");
  await asked(thread, 2);
  const { submissionId } = await thread.send("Make it short");
  // Turns the queued prompt into steering for the running turn, which leads to the third request.
  host.steerQueuedSubmission({ sessionId, submissionId, mutationId: "steer" });
  await asked(thread, 3);
  await thread.rested();

  thread.gateway.scriptReplies({ text: "Short." });
  await thread.resume();
  // One scripted reply completes both submissions, since the steering belongs to the turn it
  // joined.
  expect([thread.answer(), ...thread.statuses()]).toEqual(["Short.", "completed", "completed"]);
  expect(JSON.stringify(thread.requests().at(-1)).match(/Make it short/g)).toHaveLength(1);
});

test.each([
  ["first answer", 0],
  ["answer after a tool", 1],
])("signing out stops the %s, says so, and the turn goes on after the next sign-in", async (_, calls) => {
  const thread = await startScriptedHost({ files: { "a.txt": "A" } });
  // With 0 calls the list is empty, and the held answer is the first reply.
  const reading = Array(calls).fill(calling("read_file", { path: "a.txt" }));
  const never = new Promise(() => {});
  thread.gateway.scriptReplies(
    ...reading,
    { text: "It begins. ".repeat(50), heldMidway: { piece: 5, until: never } },
    { text: "Read." },
  );
  await thread.send("Read it");
  // Signing out only after some text has arrived makes sure that a begun answer is cut off.
  await expect.poll(() => thread.events.some(({ assistantDelta }) => assistantDelta)).toBe(true);
  await thread.host.disconnectAccount();
  await thread.rested();
  expect(thread.statuses()).toEqual(["paused"]);
  expect(thread.session().messages.at(-1)?.blocks).toMatchObject([{ kind: "failure", code: "signed_out" }]);
  await thread.host.connectAccount({ apiKey: practiceKey, siteId: "production" });
  await thread.resume();
  // The text from before the sign-out stays in front of the new answer. The dot matches no line
  // break, so the two must stand on one line.
  expect(thread.answer()).toMatch(/^It begins\..*Read\.$/);
});

test("a command that runs while the user signs out ends, and its turn then says why it is paused", {
  tags: "posix",
}, async () => {
  const thread = await startThread();
  thread.setMode("auto");
  // The command reports its start through one file and waits for another, so the test decides when
  // it ends.
  thread.gateway.scriptReplies(running("touch begun; until [ -e go ]; do sleep 0.1; done"));
  await thread.send("Run it");
  // An empty text means that the file exists, and so that the command is running.
  await expect.poll(() => thread.file("begun")).toBe("");
  await thread.host.disconnectAccount();
  // Lets the command finish after the sign-out; only then can the turn come to rest and leave its
  // note.
  writeFileSync(join(thread.workspace, "go"), "");
  await thread.rested();
  expect(thread.session().messages.at(-1)?.blocks).toMatchObject([{ kind: "failure", code: "signed_out" }]);
});
