/*
 * Runs commands through a real host in a temporary workspace and checks what reaches the thread,
 * the disk and the phone log. Most tests open a thread with `startOutline`, click a suggestion,
 * approve it where a rule or its level asks for that, and then read the history. The newest record
 * comes first there, so index 0 is the run just made. Two tests call `retainCommandOutput`
 * directly to check its limit and its fallback.
 */
import { readFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import type { CommandSuggestion } from "../../../shared/agent/command-suggestion.ts";
import type { LocalActionIntent } from "../../../shared/agent/local-action-intent.ts";
import type { PhoneAgentEvent } from "../../../shared/phone-agent.ts";
import type { HostOptions } from "../../host-options.ts";
import { running, startThread, write } from "../../permissions/approvals/approvals.fixture.ts";
import { createTestFolder } from "../../test-folder.fixture.ts";
import { buildFilesystemActionSuggestion } from "../local/filesystem-suggestion.ts";
import { buildLocalActionCommand } from "../local/local-action-command.ts";
import { retainCommandOutput } from "./retained-output.ts";

/**
 * The id is the same for each script, which is why the assertions look for `command`. At the
 * default level a click runs it without a question.
 */
const script = (file: string, permissionLevel: CommandSuggestion["permissionLevel"] = "safe"): CommandSuggestion => ({
  id: "command",
  label: "Script",
  command: `node ${file}`,
  executable: "node",
  args: [file],
  reason: "",
  permissionLevel,
});

/** A thread in which a click runs a suggestion of its outline. */
async function startOutline(files: Record<string, string | Uint8Array>, hostOptions?: HostOptions) {
  const thread = await startThread({ files, hostOptions });
  const { host, sessionId } = thread;
  // The page names a command only by its id, so the suggestion has to be in the session's outline
  // before the click.
  const click = (suggestion: CommandSuggestion) => {
    const outline = { ...host.executionOutline, suggestedCommands: [suggestion] };
    host.sessionRuntimeRegistry.require(sessionId).setExecutionOutline(outline);
    return host.runCommandForPage({ sessionId, commandId: suggestion.id });
  };
  return { thread, click };
}

test("a long output shows its head, a marker, its tail and the file with all of it", async () => {
  // From 100000 to 110000 there are 10001 numbers. Each takes six digits and a line break, so the
  // output has 10001 × 7 = 70007 characters.
  const { thread, click } = await startOutline({
    "print.js": "for (let n = 100000; n <= 110000; n++) console.log(String(n));",
  });
  const { session, runtimeSummary } = await click(script("print.js"));
  const { stdout } = session.executionHistory[0]!;
  expect(stdout).toMatch(/^100000\n.*middle truncated.*110000\n+Full stdout \(10001 lines, 70007 chars\): /s);
  // The path is whatever follows the last words of the marker line, so this also checks that
  // nothing comes after it.
  expect(readFileSync(stdout.split("chars): ")[1]!, "utf8")).toHaveLength(70_007);
  expect([runtimeSummary.state, thread.session().toolActionResults?.[0]?.status]).toEqual(["completed", "succeeded"]);
});

// The limit is inclusive: 4000 characters stay in the record alone, and one more brings a file.
test.each([
  [4_000, 0],
  [4_001, 1],
])("an error output of %i characters is kept in %i files", async (length, count) => {
  const { artifacts } = await retainCommandOutput(createTestFolder(), "session", "", "x".repeat(length));
  expect(artifacts).toHaveLength(count);
});

test("an output that can't be kept says so", async () => {
  // `/dev/null` is no folder, so no file can be made below it. The output has 12001 lines, and the
  // preview must name that number though no artifact exists.
  const { stdout, artifacts } = await retainCommandOutput("/dev/null", "session", "x\n".repeat(12_001), "");
  expect([stdout, artifacts]).toEqual([expect.stringContaining("partial preview (12001 original lines"), []]);
});

test("a caller's word is no approval of a terminal command", async () => {
  const { thread, click } = await startOutline({ "run.cjs": 'require("fs").writeFileSync("ran.txt", "")' });
  const { host, sessionId } = thread;
  await click(script("run.cjs", "approval_required"));
  // Takes away the approval that the click left, so the one found below can only come from the
  // second call. That call claims `approved: true` and must still be asked, with the script not
  // run.
  host.clearPendingApproval(sessionId);
  const { pendingApproval } = await host.runSuggestedCommand({ sessionId, commandId: "command", approved: true });
  expect([pendingApproval?.commandId, thread.file("ran.txt")]).toEqual(["command", null]);
});

test("only a command for the phone gets its address, and each of its steps is logged without keys", async () => {
  const log: PhoneAgentEvent[] = [];
  const { thread, click } = await startOutline(
    { "run.cjs": "console.log(process.env.PHONE_AGENT_SERIAL, 'Bearer abcdefghijklmnop')" },
    {
      phoneAgentEnvironment: () => ({ PHONE_AGENT_SERIAL: "phone-1", PHONE_AGENT_ADB: "/tools/adb" }),
      phoneAgentLog: (event) => log.push(event),
    },
  );
  const operatesPhone = script("run.cjs", "approval_required");
  const outputs = [];
  // Both commands print the same variable, but only the second mentions `adb`. The first therefore
  // prints `undefined`, and the part before the first space tells the two apart.
  for (const command of ["node run.cjs", "node run.cjs && adb shell ls"]) {
    await click({ ...operatesPhone, id: command, command });
    await thread.approve();
    outputs.push(thread.session().executionHistory[0]?.stdout.split(" ")[0]);
  }
  expect(outputs).toEqual(["undefined", "phone-1"]);
  // Two commands were approved and run, yet there are only four events: the first one leaves no
  // trace in the phone log.
  expect(log.map(({ event, serial }) => [event, serial])).toEqual([
    ["approval_requested", "phone-1"],
    ["approval_accepted", "phone-1"],
    ["execution_started", "phone-1"],
    ["execution_finished", "phone-1"],
  ]);
  expect(log.at(-1)).toMatchObject({ status: "completed", exitCode: 0, stdout: "phone-1 Bearer [redacted-token]\n" });
});

test("an approved copy that no model waits for ends completed", async () => {
  const { thread, click } = await startOutline({ "a.txt": "A" });
  const [sourcePath, destinationPath] = [join(thread.workspace, "a.txt"), join(thread.workspace, "b.txt")];
  await click(buildFilesystemActionSuggestion({ kind: "copy_file", sourcePath, destinationPath }));
  // Before the approval nothing may have been copied.
  expect(thread.file("b.txt")).toBeNull();
  await thread.approve();
  expect([thread.file("b.txt"), thread.session().runtimeSummary.state]).toEqual(["A", "completed"]);
  expect(thread.events.at(-1)?.sessionProjection?.terminal).toBe(true);
});

test("a file that a later command of the turn takes away is no result of it", async () => {
  const thread = await startThread({ files: { "a.txt": "a" } });
  // The rule lets `rm` run unasked, so the approvals in the loop below are for the writes.
  thread.setRules("commands", { allow: ["rm"] });
  const toolCalls = [write("b.js", "1"), write("c.js", "1")];
  await thread.ask("try something", { toolCalls }, running("rm a.txt b.js"), { text: "Done." });
  while (thread.approval()) await thread.approve();
  // The removal ran last and so stands first. Both writes share one record, which is why that has
  // two artifacts.
  const [removal, writes] = thread.session().executionHistory;
  expect(writes?.artifacts).toHaveLength(2);
  // `a.txt` was removed too, but it was there before the turn and no run of the turn had made it.
  // Only `b.js` is reported as deleted.
  expect(removal?.artifacts).toMatchObject([{ path: join(thread.workspace, "b.js"), kind: "deleted", exists: false }]);
});

test("a script that was written is offered for one run", async () => {
  const { thread, click } = await startOutline({});
  const destinationPath = join(thread.workspace, "hello.js");
  const content = 'console.log("hello")';
  await click(buildFilesystemActionSuggestion({ kind: "write_file", destinationPath, content, encoding: "utf8" }));
  await thread.approve();
  // The first approval writes the file and ends in a second question, about running it. After that
  // run no further offer may follow.
  expect(thread.approval()?.permissionLabel).toBe("Generated artifact run approval");
  await thread.approve();
  expect([thread.session().executionHistory[0]?.stdout, thread.approval()]).toEqual(["hello\n", null]);
});

test.each([
  ["a failing command", script("fail.js"), "Command failed"],
  ["an unknown action of the host", { ...script("x"), executable: "__quenvara_host__" }, "Command failed"],
  ["a denied command", { ...script("x"), executable: "make", command: "make x" }, "Failed"],
])("%s leaves one failed record", async (_, suggestion, currentPhase) => {
  const { thread, click } = await startOutline({ "fail.js": "process.exit(3)" });
  thread.setRules("commands", { deny: ["make"] });
  const { executionHistory, runtimeSummary } = await click(suggestion);
  // `toMatchObject` also compares the length of an array, so a second record for the same failure
  // would break this.
  expect(executionHistory).toMatchObject([{ commandId: "command", status: "failed" }]);
  expect(runtimeSummary).toMatchObject({ state: "failed", currentPhase });
});

// The intent is built by a function because the workspace's path is known only once the thread has
// started.
test.each<[string, (workspace: string) => LocalActionIntent, string]>([
  ["an image", (workspace) => ({ type: "inspect-image", sourcePath: join(workspace, "dot.png") }), "Image metadata"],
  ["a file", (workspace) => ({ type: "read-file", sourcePath: join(workspace, "a.txt") }), "你好"],
])("the host's own reading of %s runs unasked", async (_, intentIn, output) => {
  const dot = "iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mP8z8BQDwAEhQGAhKmMIQAAAABJRU5ErkJggg==";
  const { thread, click } = await startOutline({ "a.txt": "你好", "dot.png": Buffer.from(dot, "base64") });
  // No approval is given after the click, so a completed record shows that none was needed.
  const { executionHistory } = await click(buildLocalActionCommand(intentIn(thread.workspace)));
  expect(executionHistory).toMatchObject([{ status: "completed", stdout: expect.stringContaining(output) }]);
});

test.each([
  buildLocalActionCommand({ type: "read-web", sourceUrl: "http://127.0.0.1:9/" }),
  { ...script("x"), executable: "__quenvara_host__", args: ["paper-resource-download", "{}"] },
])("the host's action $args.0 starts no program, and fails as a record", async (suggestion) => {
  const { click } = await startOutline({});
  const { executionHistory } = await click(suggestion);
  // The exit code tells this failure from one settled by `finalizeCommandFailure`, which records
  // null.
  expect(executionHistory).toMatchObject([{ status: "failed", exitCode: 1 }]);
});

test("neither a new thread nor the next turn takes over what a command left", async () => {
  const { thread, click } = await startOutline({ "fail.js": "process.exit(1);" });
  // The failed run must leave plan phases and a failed phase behind, or the checks below would
  // pass with nothing to take over.
  const { planPhases, runtimeSummary } = await click(script("fail.js"));
  expect([planPhases.length, runtimeSummary.currentPhase]).toEqual([4, "Command failed"]);
  const draft = thread.host.createSessionDraft(thread.workspace);
  expect(draft.runtimeSummary).toMatchObject({ currentPhase: "Draft", blockingReason: null });

  // A new turn in the same thread has to start with no plan phases, even though the failed command
  // left four.
  await thread.ask("make a file", running("touch made.txt"));
  expect(thread.host.workbenchPanelsBySession.get(thread.sessionId)?.planPhases).toEqual([]);
});
