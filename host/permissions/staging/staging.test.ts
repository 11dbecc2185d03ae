/*
 * Runs whole turns against scripted model replies and checks three things: what reaches the disk,
 * what the user is asked, and what the model is told. Each test starts its own thread; `ask` takes
 * the prompt and then the replies in the order the model gives them, usually closed by `done`.
 * Staged actions wait until the test approves them, and a restart in between shows that the
 * approval survives in storage. Rules, modes and stubs must be in place before the step they are
 * meant to affect.
 */
import { readFileSync, rmSync, symlinkSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { describe, expect, test, vi } from "vitest";
import type { ApprovalRequest } from "../../../shared/approvals/approval-request.ts";
import { eventually } from "../../../shared/eventually.fixture.ts";
import { calling } from "../../agent/turn/scripted-host.fixture.ts";
import { edit, startThread, write } from "../approvals/approvals.fixture.ts";

/**
 * Has no tool calls, so the turn ends with this text as its answer.
 */
const done = { text: "Done." };
/**
 * Puts its calls into one model reply. Calls that should come in successive replies are passed to
 * `ask` as separate arguments.
 */
const reply = (...toolCalls: { name: string; input: Record<string, unknown> }[]) => ({ toolCalls });
const read = (path: string) => ({ name: "read_file", input: { path } });
/**
 * Names a file operation instead of a shell line. The end of `to` matters: "new" is the new name
 * of the file, while "new/" is a folder that it goes into.
 */
const move = (from: string, to: string) => ({
  name: "run_command",
  input: { operation: "move_file", source_path: from, destination_path: to },
});

describe("writes", () => {
  // The command stands first in the reply, yet the approval is for the write. The command is not
  // kept for later: it gets a result that tells the model to ask again, and ran.txt never appears.
  test("come before a command of the same reply, which goes back to the model", async () => {
    const thread = await startThread();
    const command = { name: "run_command", input: { command: "touch ran.txt" } };
    await thread.ask("write notes.txt", reply(command, write("notes.txt", "你好")), done);
    expect(thread.approval()?.editableText).toBe("你好\n");
    await thread.restart();
    await thread.approve();
    expect([thread.file("notes.txt"), thread.file("ran.txt"), thread.statuses()]).toEqual([
      "你好\n",
      null,
      ["completed"],
    ]);
    // Results follow the order of the calls, not the order in which they were handled, so the
    // command's comes first.
    expect(thread.toolResults()).toEqual([
      expect.stringContaining("one approval at a time"),
      expect.stringContaining("notes.txt"),
    ]);
  });

  // The second edit looks for "1 two", which exists only once the first has turned "one two" into
  // "1 two". Both must therefore build on each other, under a single approval in the default mode
  // and under none in auto.
  test.each(["default", "auto"] as const)("of one file in one reply all count, in the mode %s", async (mode) => {
    const thread = await startThread({ files: { "a.txt": "one two\n" } });
    thread.setMode(mode);
    await thread.ask("edit a.txt", reply(edit("a.txt", "one", "1"), edit("a.txt", "1 two", "1 2")), done);
    if (mode === "default") await thread.approve();
    expect([thread.file("a.txt"), thread.answer(), thread.statuses()]).toEqual(["1 2\n", "Done.", ["completed"]]);
  });

  // The model writes A, A, B, A. The second A repeats what was just written and is answered
  // without an approval; the last one is asked for, because B lies in between. Four calls thus
  // need three approvals.
  test("are not asked for twice, but going back to an earlier content is written", async () => {
    const thread = await startThread();
    const [first, second] = [reply(write("a.txt", "A")), reply(write("a.txt", "B"))];
    await thread.ask("write a.txt", first, first, second, first, done);
    for (const content of ["A\n", "B\n", "A\n"]) {
      await thread.approve();
      expect(thread.file("a.txt")).toBe(content);
    }
    expect(thread.toolResults()[1]).toContain("Equivalent filesystem write");
    expect(thread.statuses()).toEqual(["completed"]);
  });

  test.each([1, 3])(
    "of long files lie in the workbench once while they wait, and not at all once made: %i",
    async (count) => {
      // Each file has about 400,000 characters, and the marker stands in its last line. A
      // shortened preview would miss it, so the marker counts full copies of the text.
      const rest = `${"A line of the file.\n".repeat(20_000)}its last words\n`;
      const names = Array.from({ length: count }, (_, number) => `${number}.txt`);
      const thread = await startThread({ files: Object.fromEntries(names.map((name) => [name, `one\n${rest}`])) });
      // Splitting at the marker gives one piece more than there are markers, hence the minus one.
      const copiesIn = (...texts: string[]) => texts.join().split("its last words").length - 1;
      const copies = () => {
        const { host, sessionId, events } = thread;
        const response = host.composeResponse(host.sessions.get(sessionId)!);
        return {
          stored: copiesIn(readFileSync(host.storageFile, "utf8")),
          logged: copiesIn(readFileSync(host.getSessionEventLog(sessionId).path, "utf8")),
          sent: copiesIn(JSON.stringify([events, response])),
        };
      };
      await thread.ask("edit them", reply(...names.map((name) => edit(name, "one", "two"))), done);
      // An edit has a text before and one after, but storage may hold only one full copy per file.
      // The event log and what is sent to the window must hold none.
      expect(copies()).toEqual({ stored: count, logged: 0, sent: 0 });
      expect(Object.values(thread.approval()?.edits ?? {}).map(({ lines }) => lines)).toEqual(names.map(() => 1));
      await thread.restart();
      await thread.approve();
      expect(names.map(thread.file)).toEqual(names.map(() => `two\n${rest}`));
      expect(copies()).toEqual({ stored: 0, logged: 0, sent: 0 });
    },
  );

  // "one" still occurs once in the changed file, so the edit would fit. It is dropped all the
  // same, because the file is no longer the one the user was shown, and the turn still completes.
  test("never go over what the user changed while the edit waited", async () => {
    const thread = await startThread({ files: { "a.txt": "one two\n" } });
    await thread.ask("edit a.txt", reply(edit("a.txt", "one", "1")), done);
    writeFileSync(join(thread.workspace, "a.txt"), "one two three\n");
    await thread.approve();
    expect([thread.file("a.txt"), thread.statuses()]).toEqual(["one two three\n", ["completed"]]);
  });

  // The approval was given for a path inside `out`. With the link in place the same path would
  // land in `other`, so approving writes nothing there and brings up a new approval that says what
  // changed.
  test("ask again when their folder has become a link to another", { tags: "posix" }, async () => {
    const thread = await startThread({ files: { "out/keep": "", "other/keep": "" } });
    await thread.ask("write out/a.txt", reply(write("out/a.txt", "A")), done);
    rmSync(join(thread.workspace, "out"), { recursive: true });
    symlinkSync(join(thread.workspace, "other"), join(thread.workspace, "out"));
    await thread.approve();
    expect([thread.file("other/a.txt"), thread.approval()?.detail]).toEqual([null, expect.stringContaining("changed")]);
  });

  // The writes come in two replies, so the second is staged after the first answer. There is a
  // single `approve`, and b.txt can be written only because the session scope covers its folder.
  test("into a folder that was allowed for the session ask once", async () => {
    const thread = await startThread();
    await thread.ask("write a.txt and b.txt", reply(write("a.txt", "A")), reply(write("b.txt", "B")), done);
    const optionId = thread.approval()!.permissionApproval!.options[0]!.id;
    await thread.approve({ permissionChoice: { optionId, scope: "session" } });
    expect([thread.file("a.txt"), thread.file("b.txt"), thread.statuses()]).toEqual(["A\n", "B\n", ["completed"]]);
  });

  // A write waits for approval even without a rule. Here the rule asks as well, and one answer has
  // to serve both.
  test("to a path that a rule asks for run after one answer", async () => {
    const thread = await startThread({ files: { "guarded/keep": "" } });
    thread.setRules("files", { ask: [join(thread.workspace, "guarded/")] });
    await thread.ask("write guarded/a.txt", reply(write("guarded/a.txt", "A")), done);
    await thread.approve();
    expect([thread.file("guarded/a.txt"), thread.statuses()]).toEqual(["A\n", ["completed"]]);
  });

  test("cut short by a crash after their claim are reported, and never repeated", async () => {
    const thread = await startThread();
    const writing = reply(write("a.txt", "A"));
    await thread.ask("write a.txt", writing, writing, done);
    const { promise: never } = Promise.withResolvers<never>();
    // Set up after `ask`, so that just the approved run hangs. The lease never settles, which
    // leaves the write begun but not finished.
    const lease = vi.spyOn(thread.host.inferenceScheduler, "withResourceLease").mockReturnValue(never);
    await thread.respond();
    // `respond` may return before the run has got that far. Waiting for the lease places the crash
    // after the claim.
    await eventually(() => expect(lease).toHaveBeenCalled());
    thread.host.interruptibleSessionTasks.clear();
    await thread.restart();

    await thread.resume();
    // The second scripted reply asks for the very same write. Even approved it leaves no file, and
    // the model is told that recovery is required.
    await thread.approve();
    expect(thread.file("a.txt")).toBeNull();
    expect(thread.toolResults().at(-1)).toContain("Recovery required");
  });
});

describe("corrections", () => {
  // The write would be acceptable by itself but is held back by the denied command beside it. The
  // first round goes back to the model; the second brings no new reason, so the turn fails. No
  // `done` is scripted, as no third request is due.
  test("a refused call holds its siblings back, and ends the turn when it is refused for the same reason again", async () => {
    const thread = await startThread();
    thread.setRules("commands", { deny: ["make"] });
    const mixed = reply({ name: "run_command", input: { command: "make" } }, write("a.txt", "A"));
    await thread.ask("write a.txt", mixed, mixed);
    expect(thread.toolResults()).toEqual([
      expect.stringContaining("deny rule"),
      expect.stringContaining("requires correction"),
    ]);
    expect([thread.approval(), thread.file("a.txt"), thread.statuses()]).toEqual([null, null, ["failed"]]);
  });

  // Three replies are turned back: a shell line, a move onto a taken path, and two files moved to
  // the one name "new". As the reasons differ, each earns another try, and the fourth reply
  // reaches an approval with both moves.
  test("a call that goes the way of its refusal may be refused for another reason", async () => {
    const thread = await startThread({ files: { "a.txt": "A", "b.txt": "B", "taken/a.txt": "" } });
    const inShell = calling("run_command", { command: "mkdir -p new && mv a.txt b.txt new" });
    const merged = reply(move("a.txt", "new"), move("b.txt", "new"));
    const moves = reply(move("a.txt", "new/"), move("b.txt", "other/b.txt"));
    await thread.ask("tidy up", inShell, reply(move("a.txt", "taken/a.txt")), merged, moves, done);
    expect(thread.approval()?.filePermission?.operations).toHaveLength(2);
    await thread.approve();
    expect([thread.file("new/a.txt"), thread.file("other/b.txt"), thread.answer()]).toEqual(["A", "B", "Done."]);
  });

  // "x" occurs twice in "x x". The first failure goes back to the model; the same failure again
  // ends the turn, with the explanation as the answer and the file untouched.
  test("an edit that keeps matching several places ends the turn", async () => {
    const thread = await startThread({ files: { "a.txt": "x x\n" } });
    const ambiguous = reply(edit("a.txt", "x", "y"));
    await thread.ask("edit a.txt", ambiguous, ambiguous);
    expect([thread.file("a.txt"), thread.answer()]).toEqual(["x x\n", expect.stringContaining("2 处匹配")]);
  });
});

describe("a batch of file calls", () => {
  async function startGuarded() {
    const thread = await startThread({ files: { "guarded/a.txt": "secret one\n" } });
    thread.setRules("files", { ask: [join(thread.workspace, "guarded/")] });
    return thread;
  }

  // The approval names just the read. The command is not run after the answer either, but it still
  // gets a result, since every call of a reply needs one.
  test("is read only after the answer; other calls are deferred", async () => {
    const thread = await startGuarded();
    const command = { name: "run_command", input: { command: "touch ran.txt" } };
    await thread.ask("read guarded/a.txt", reply(read("guarded/a.txt"), command), done);
    expect(thread.approval()).toMatchObject({
      kind: "file_access",
      detail: expect.stringMatching(/^read_file: .*a\.txt$/),
    });
    await thread.approve();
    expect(thread.toolResults()).toEqual([expect.stringContaining("secret one"), expect.stringContaining("deferred")]);
    expect([thread.file("ran.txt"), thread.statuses(), thread.takenSlots()]).toEqual([null, ["completed"], 0]);
  });

  test("moves into a new folder without a question under full access", async () => {
    const thread = await startThread({ files: { "a.txt": "A", "b.txt": "B" } });
    thread.setMode("auto");
    // The two replies differ in the slash alone. With "new" both files would take the same name,
    // so that reply is turned back; with "new/" they go side by side into the folder.
    const [merged, moves] = ["new", "new/"].map((to) => reply(move("a.txt", to), move("b.txt", to)));
    await thread.ask("tidy up", merged!, moves!, done);
    expect([thread.file("new/a.txt"), thread.file("new/b.txt"), thread.answer()]).toEqual(["A", "B", "Done."]);
  });

  // b.txt lies outside the denied folder, yet its write is refused too. A batch runs as a whole or
  // not at all, and both calls get the same answer.
  test("with one denied call runs none", async () => {
    const thread = await startGuarded();
    thread.setRules("files", { deny: [join(thread.workspace, "guarded/")] });
    await thread.ask("read guarded/a.txt", reply(write("b.txt", "B"), read("guarded/a.txt")), done);
    expect(thread.toolResults()).toEqual(Array(2).fill(expect.stringContaining("denied this file batch")));
    expect([thread.file("b.txt"), thread.approval()]).toEqual([null, null]);
  });

  // The rule changes after the question was put, so the answer has to be checked against the rules
  // of that moment. The turn ends there: one model request was made, and no second follows.
  test("that is denied while it waits ends the turn", async () => {
    const thread = await startGuarded();
    await thread.ask("read guarded/a.txt", calling("read_file", { path: "guarded/a.txt" }));
    thread.setRules("files", { deny: [join(thread.workspace, "guarded/")] });
    const { runtimeSummary } = await thread.respond();
    expect(runtimeSummary.currentPhase).toBe("File access denied");
    expect([thread.requests().length, thread.statuses(), thread.takenSlots()]).toEqual([1, ["failed"], 0]);
  });

  test("that the user stops halfway asks only for the rest", async () => {
    const thread = await startGuarded();
    const { host, sessionId } = thread;
    const edits = reply(edit("guarded/a.txt", "one", "one one"), write("guarded/b.txt", "B"));
    await thread.ask("edit guarded/a.txt and write guarded/b.txt", edits, done);
    const stop = Promise.withResolvers<unknown>();
    // Stops the session from within the run, between the two actions. The mock does not wait for
    // the pause, because the run being paused is the one that called it; the test awaits both
    // together instead.
    vi.spyOn(host, "refreshWorkspaceContext").mockImplementationOnce(async () =>
      stop.resolve(host.pauseSession(sessionId)),
    );
    await Promise.all([thread.respond(), stop.promise]);
    expect(thread.approval()).toMatchObject({
      title: "Approve remaining file actions",
      detail: expect.not.stringContaining("a.txt"),
    });

    await thread.resume();
    await thread.approve();
    // "one one" shows that the edit ran once. A second run would have met two matches or added
    // another "one".
    expect([thread.file("guarded/a.txt"), thread.file("guarded/b.txt")]).toEqual(["secret one one\n", "B\n"]);
    expect([thread.toolResults().length, thread.statuses()]).toEqual([2, ["completed"]]);
  });
});

describe("a Feishu document", () => {
  const creating = calling("feishu_doc_create", { title: "周报", body: "正文" });

  // A permission error means that no document was made. A broken connection leaves that open, so
  // the title asks for a check instead. In none of the cases is the request sent a second time.
  test.each([
    [null, "飞书文档已创建", "completed"],
    ["FEISHU_PERMISSION_REQUIRED", "飞书文档未创建", "failed"],
    ["socket hang up", "飞书创建待核查", "failed"],
  ])("is requested once, and the failure %s shows as %s", async (failure, title, status) => {
    const thread = await startThread();
    const createDocument = vi.fn(async () => {
      if (failure) throw new Error(failure);
      return { documentId: "d", revisionId: 1, url: "https://example.test/d", warnings: [] };
    });
    Object.assign(thread.host, { feishuWorkspaceConnector: { accountId: async () => "ou_a", createDocument } });
    await thread.ask("新建飞书文档", creating, done);
    expect(thread.approval()?.title).toBe("新建飞书文档：周报");
    await thread.approve();
    expect(createDocument).toHaveBeenCalledOnce();
    expect(thread.session().messages.map((message) => message.title)).toContain(title);
    expect(thread.statuses()).toEqual([status]);
  });
});

describe("a routine task", () => {
  // Calls the host's method directly with a hand-made approval; the callback stands in for the
  // work and decides what happens halfway. `offer` reads the session when it is called, so it sees
  // the mode set by then.
  async function startRoutine(continueNodeProjectApproval: () => Promise<unknown>) {
    const thread = await startThread();
    await thread.ask("hello", done);
    Object.assign(thread.host, { continueNodeProjectApproval });
    const approval: ApprovalRequest = {
      id: "project",
      kind: "node_project",
      sessionId: thread.sessionId,
      title: "Generate",
      detail: "",
      permissionLabel: "",
      nodeProject: { prompt: "a shop" },
    };
    return { thread, offer: () => thread.host.tryAutoContinueRoutineApproval(thread.session(), approval) };
  }

  // In the default mode the offer gives null. Under full access the work begins uninterrupted,
  // then loses that access midway, and the same approval comes back to wait for the user.
  test("goes on only under full access, and asks when that ends halfway", async () => {
    const { thread, offer } = await startRoutine(async () => {
      expect(thread.host.interruptedRoutineTask(thread.session())).toBeNull();
      thread.setMode("default");
      return thread.host.interruptedRoutineTask(thread.session());
    });
    expect(await offer()).toBeNull();
    thread.setMode("auto");
    expect((await offer())?.pendingApproval?.id).toBe("project");
  });

  test("stops at a newer prompt", async () => {
    const { thread, offer } = await startRoutine(async () => {
      // A whole new turn runs inside the callback, so the task's own prompt is no longer the
      // latest when it looks again.
      await thread.ask("something else", done);
      return thread.host.interruptedRoutineTask(thread.session());
    });
    thread.setMode("auto");
    expect((await offer())?.session.summary).toContain("no longer current");
  });
});
