/*
 * Tests the life of a command approval through a scripted model and real commands in a temporary
 * workspace. A prompt leaves the turn paused on an approval, an answer runs or refuses the
 * command, and the tool results show what went back to the model. The first group covers answers,
 * their scope and their staleness, the second restarts, pauses and deletion. The file runs.txt is
 * the shared evidence: null means that nothing ran, and its number of lines tells how often
 * something did.
 */
import { rmSync } from "node:fs";
import { describe, expect, test } from "vitest";
import { eventually } from "../../../shared/eventually.fixture.ts";
import { folderWith } from "../../test-folder.fixture.ts";
import { running, startThread } from "./approvals.fixture.ts";

const countRun = "node count.cjs";
/**
 * Both scripts append one line to runs.txt per run, so two runs read "ran\nran\n". The slow one
 * writes before its sleep of 30 seconds, which lets a test wait for the line and then act while
 * the command is still running.
 */
const files = {
  "count.cjs": 'require("fs").appendFileSync("runs.txt", "ran\\n"); console.log("counted");',
  "slow.sh": "echo ran >> runs.txt; sleep 30",
};

describe("a command of the model", () => {
  test("waits, runs once when allowed, and its output returns to the same turn", async () => {
    const thread = await startThread({ files });
    await thread.ask("count", { text: "Counting.", ...running(countRun) }, { text: "Done." });
    // This prompt has to stay queued: the paused turn before it keeps the one slot that is taken
    // until its approval is answered.
    await thread.send("next");
    const { id, commandPermission } = thread.approval()!;
    expect(commandPermission?.command).toBe(countRun);
    expect([thread.file("runs.txt"), thread.statuses(), thread.takenSlots()]).toEqual([null, ["paused", "queued"], 1]);

    thread.gateway.scriptReplies({ text: "Next answer." });
    // Two answers to the same approval race. The first is accepted and returns while the command
    // is executing, and the second must fail, or the command could run twice.
    const [first, second] = await Promise.allSettled([thread.respond(), thread.respond()]);
    expect(first).toMatchObject({ value: { pendingApproval: null, runtimeSummary: { state: "executing" } } });
    expect(second.status).toBe("rejected");
    await eventually(() => expect(thread.answer()).toBe("Next answer."));
    await thread.rested();

    expect(thread.file("runs.txt")).toBe("ran\n");
    expect(thread.toolResults()).toEqual([expect.stringContaining("counted")]);
    expect([thread.statuses(), thread.takenSlots()]).toEqual([["completed", "completed"], 0]);
    expect(thread.host.approvalHistory).toMatchObject([{ id, decision: "approved", commandApprovalScope: "once" }]);
    const { messages, toolActionResults, pendingIntent } = thread.session();
    expect(messages.flatMap(({ blocks = [] }) => blocks)).toContainEqual(
      expect.objectContaining({ approvalId: id, decision: "approved" }),
    );
    expect(toolActionResults?.map(({ status }) => status)).toEqual(["succeeded", "succeeded"]);
    expect(pendingIntent).toBeNull();
  });

  test("denied, ends the turn and frees its slot; the next prompt's model knows of it", async () => {
    const thread = await startThread({ files });
    await thread.ask("count", running(countRun));
    // A refusal ends this turn without another model reply, so the slot and the pending intent
    // must both be gone at once.
    const { runtimeSummary, session } = await thread.respond({ decision: "reject" });
    expect(runtimeSummary).toMatchObject({ state: "failed", currentPhase: "Approval declined" });
    expect([thread.file("runs.txt"), thread.takenSlots(), session.pendingIntent]).toEqual([null, 0, null]);
    expect(thread.statuses()).not.toContain("paused");

    // The model first hears of the refusal here, as the tool result of the earlier call within the
    // next prompt's request.
    await thread.ask("why?", { text: "You declined." });
    expect(thread.toolResults()).toEqual([expect.stringContaining("declined")]);
  });

  test.each([{ scope: "session" as const }, { permissionChoice: { optionId: "command", scope: "session" as const } }])(
    "allowed for the session with %j, is asked for once",
    async (choice) => {
      const thread = await startThread({ files });
      // Three calls follow each other in one turn. The session answer to the first also covers the
      // second, which is the same command, so one answer gives two lines in runs.txt. The third is
      // another command and has to wait for its own answer.
      await thread.ask("count", running(countRun), running(countRun), running("sh slow.sh"));
      await thread.approve(choice);
      expect(thread.file("runs.txt")).toBe("ran\nran\n");
      expect(thread.approval()?.detail).toContain("slow.sh");
      expect([thread.statuses(), thread.takenSlots()]).toEqual([["paused"], 1]);
    },
  );

  test.each([
    { scope: "session" as const },
    { permissionChoice: { optionId: "command", scope: "workspace" as const } },
  ])("allowed with %j, is asked for again when another project stands in the folder's place", async (choice) => {
    const thread = await startThread({ files });
    await thread.ask("count", running(countRun), running(countRun), { text: "Done." });
    await thread.approve(choice);
    expect([thread.approval(), thread.file("runs.txt")]).toEqual([null, "ran\nran\n"]);
    // The folder is deleted and made again at the same path with the same files. The old runs.txt
    // goes with it, so null afterwards proves that the earlier grant did not carry over to the new
    // folder, even though path and command are equal.
    rmSync(thread.workspace, { recursive: true });
    folderWith(files, thread.workspace);
    await thread.ask("count", running(countRun));
    expect([thread.approval()?.kind, thread.file("runs.txt")]).toEqual(["command", null]);
  });

  test("is asked for again when a rule changed meanwhile, and refused when one denies it", async () => {
    const thread = await startThread({ files });
    await thread.ask("count", running(countRun), { text: "It was refused." });
    const stale = thread.approval()!;
    // A rule about make has nothing to do with the waiting node command, yet it voids the answer
    // that follows. The approval is replaced by one that gives the changed permissions as its
    // reason.
    thread.setRules("commands", { ask: ["make"] });
    await thread.approve({ scope: "session" });
    expect(thread.approval()?.detail).toContain("permissions changed");
    // The replaced approval's id must not work any more, or an old card could answer the new
    // question.
    await expect(thread.respond({ approvalId: stale.id })).rejects.toThrow("已失效");

    // A deny rule set during the wait beats the user's approval. The command does not run, nothing
    // is asked again, and the model receives the refusal as its tool result.
    thread.setRules("commands", { deny: ["node"] });
    await thread.approve();
    expect([thread.file("runs.txt"), thread.approval(), thread.takenSlots()]).toEqual([null, null, 0]);
    expect(thread.toolResults()).toEqual([expect.stringContaining("deny rule")]);
  });

  // Each row gets one part of the answer's identity wrong and leaves the rest as it is, so each
  // part must be checked by itself. The approval keeps waiting after the rejection.
  test.each([{ operationId: "other" }, { submissionId: "other" }, { ownershipRevision: 7 }])(
    "is not run by an answer with %j",
    async (identity) => {
      const thread = await startThread({ files });
      await thread.ask("count", running(countRun));
      await expect(thread.respond(identity)).rejects.toThrow("已失效");
      expect([thread.file("runs.txt"), thread.statuses()]).toEqual([null, ["paused"]]);
    },
  );

  test("keeps waiting when the page runs another command, or a gone one", async () => {
    const thread = await startThread({ files });
    const { host, sessionId } = thread;
    await thread.ask("count", running(countRun), { text: "Done." });
    const { id, commandId } = thread.approval()!;
    // Uses the waiting command's own id through the page's route. The null runs.txt below shows
    // that this did not run it, and the approval keeps its id.
    await host.runCommandForPage({ sessionId, commandId: commandId! });
    await host.restoreCheckpoint({ sessionId, checkpointId: "gone" });
    expect([thread.approval()?.id, thread.file("runs.txt")]).toEqual([id, null]);
    await thread.approve();
    expect([thread.answer(), thread.file("runs.txt")]).toEqual(["Done.", "ran\n"]);
  });

  // Spaces around the word and capital letters do not stop " OK " from counting as consent, while
  // the other reply refuses and leaves no runs.txt.
  test.each([
    [" OK ", "ran\n"],
    ["暂不", null],
  ])("is answered by the plain reply %j", async (prompt, runs) => {
    const thread = await startThread({ files });
    await thread.ask("count", running(countRun), { text: "Done." });
    const { host, sessionId } = thread;
    // A reply that merely begins with a yes must not count as an answer, since it could run a
    // command the user wanted to postpone.
    expect(host.isPendingApprovalReply(thread.session(), { sessionId, prompt: "yes, but later" })).toBe(false);
    await host.submitPrompt({ sessionId, prompt });
    await thread.rested();
    expect([thread.approval(), thread.file("runs.txt")]).toEqual([null, runs]);
  });

  test("that misses a package offers to install it, and the turn still waits for its output", async () => {
    // The package is absent, so the first run fails and a second approval, for the install, takes
    // the place of a tool result.
    const thread = await startThread({ files: { "main.cjs": 'require("left-padder");' } });
    await thread.ask("run it", running("node main.cjs"), { text: "Installed and ran." });
    await thread.approve();
    const offer = thread.approval()!;
    expect(offer.directSuggestion?.command).toContain("left-padder");
    // Stands for the registry's install.
    const script = "mkdir -p node_modules && echo 'console.log(\"padded\")' > node_modules/left-padder.js";
    // Keeps the offer's other fields and swaps just the executable and its arguments, so that
    // approving it writes a local module that prints "padded" when it is required.
    const directSuggestion = { ...offer.directSuggestion!, executable: "sh", args: ["-c", script] };
    thread.host.createPendingApproval({ ...offer, directSuggestion });

    await thread.approve();
    // A single result with "padded" shows that main.cjs ran again after the install, and that the
    // failed first run was not reported to the model as a result of its own.
    expect(thread.toolResults()).toEqual([expect.stringContaining("padded")]);
    expect([thread.answer(), thread.statuses()]).toEqual(["Installed and ran.", ["completed"]]);
  });
});

describe("an interrupted approval", () => {
  test("is the same card after a restart, and allowing it finishes the turn", async () => {
    const thread = await startThread({ files });
    await thread.ask("count", running(countRun), { text: "Done." });
    const { id } = thread.approval()!;
    await thread.restart();
    // The same id after the restart means that a card already shown to the user can still be
    // answered.
    expect(thread.approval()?.id).toBe(id);
    await thread.approve();
    expect(thread.toolResults()).toEqual([expect.stringContaining("counted")]);
    expect([thread.answer(), thread.file("runs.txt"), thread.statuses()]).toEqual(["Done.", "ran\n", ["completed"]]);
  });

  test.each(["crash", "stop"])("never runs its command again after a %s in the middle of it", async (interruption) => {
    const thread = await startThread({ files });
    await thread.ask("count", running("sh slow.sh"), { text: "It was cut short." });
    await thread.respond();
    // The line in runs.txt proves that the command has begun, so the interruption below falls into
    // its sleep and not before its start.
    await eventually(() => expect(thread.file("runs.txt")).toBe("ran\n"));
    if (interruption === "crash") await thread.restart();
    else await thread.host.pauseSession(thread.sessionId);
    // An interrupted run does not go back to waiting for approval. The turn is paused without a
    // slot, unlike a turn that waits for an answer, which holds one.
    expect([thread.approval(), thread.statuses(), thread.takenSlots()]).toEqual([null, ["paused"], 0]);

    await thread.resume();
    // Still one line after resuming: the model goes on from a command that was cut short, and the
    // command is not repeated, because its effects may already have happened.
    expect([thread.answer(), thread.file("runs.txt")]).toEqual(["It was cut short.", "ran\n"]);
    expect([thread.statuses(), thread.takenSlots()]).toEqual([["completed"], 0]);
  });

  test("can't be allowed while its thread is paused, and gives way to a new prompt", async () => {
    const thread = await startThread({ files });
    await thread.ask("count", running(countRun));
    await thread.host.pauseSession(thread.sessionId);
    await expect(thread.respond()).rejects.toThrow("paused");
    // A new prompt drops the waiting approval without running its command, and the turn that was
    // paused holds no slot afterwards.
    await thread.ask("never mind", { text: "Fine." });
    expect([thread.answer(), thread.approval(), thread.file("runs.txt")]).toEqual(["Fine.", null, null]);
    expect(thread.takenSlots()).toBe(0);
  });

  test("leaves nothing behind when its thread is deleted during the run", async () => {
    const thread = await startThread({ files });
    const { host, sessionId } = thread;
    await thread.ask("count", running("sh slow.sh"));
    await thread.respond();
    await eventually(() => expect(thread.file("runs.txt")).toBe("ran\n"));
    await host.deleteSession({ sessionId });
    // Deletion has to end the running command's task as well as free the slot. Both are polled,
    // because they may settle after deleteSession has returned.
    await eventually(() => expect([host.interruptibleSessionTasks.size, thread.takenSlots()]).toEqual([0, 0]));
    // One request in total means that the output of the cut command was not sent to the model for
    // a thread that no longer exists.
    expect([host.sessions.has(sessionId), thread.requests().length]).toEqual([false, 1]);
  });
});
