/*
 * Runs control commands against a test host with scripted model answers and checks what they leave
 * behind. `startCommands` opens a thread with one finished turn and adds two helpers: `command`
 * reads the newest note of a command, and `listed` reads the state that the thread list shows. The
 * tests then go through the plain answers, marks, pauses, rewinds and verification, counting model
 * requests where a command must not cause one.
 */
import { expect, test } from "vitest";
import { eventually } from "../../../shared/eventually.fixture.ts";
import type { ControlCommand } from "../../../shared/session/commands/control-commands.ts";
import { running, startThread } from "../../permissions/approvals/approvals.fixture.ts";
import { projectRecentSessions } from "../../sessions/threads/recent-sessions.ts";

async function startCommands(files?: Record<string, string>) {
  const thread = await startThread({ files });
  // This prompt becomes the thread's title, and its pipe and asterisks would break a table row or
  // turn into formatting if they were shown unguarded.
  await thread.ask("Compare a | b *now*", { text: "They differ." });
  return Object.assign(thread, {
    /** Returns the note that the command left, if any. */
    async command(name: ControlCommand) {
      // The newest message with the title is taken, since a test may give the same command twice.
      // Undefined means that no such note exists, not that the last call left none.
      const { session } = await thread.host.answerControlCommand(thread.sessionId, name);
      return session.messages.findLast(({ title }) => title === `/${name}`)?.content;
    },
    listed: () => projectRecentSessions(thread.host).find(({ id }) => id === thread.sessionId)?.lifecycleState,
  });
}

const project = (build: string) => ({ "package.json": JSON.stringify({ scripts: { build } }) });

test("commands answer in the thread, and the model hears neither them nor their answers", async () => {
  const thread = await startCommands();
  // The history row reads one prompt, one answer, and no approvals, checkpoints or rewinds. In the
  // thread row, the asterisks make `plain` choose code, and `table` then escapes the pipe.
  const answers: [ControlCommand, string][] = [
    ["status", `状态：已完成\n- 工作区：\`${thread.workspace}\``],
    ["threads", "| `Compare a \\| b *now*`（当前） | 已完成 |"],
    ["history", "| 1 | 1 | 0 | 0 | 0 |"],
    ["help", "| `/rewind` | 恢复最近保存的检查点。 |"],
    ["pause", "没有正在运行的任务"],
    ["resume", "没有暂停的任务"],
    ["rewind", "还没有可以回退的检查点"],
    ["verify", "没有找到验证命令"],
  ];
  for (const [name, answer] of answers) expect(await thread.command(name)).toContain(answer);
  // The single request is the one from `startCommands`, so eight commands have added none.
  expect(thread.requests()).toHaveLength(1);

  await thread.ask("Go on", { text: "Done." });
  // The later turn is the real test of silence: its request carries the conversation so far, and
  // the notes must be absent from it.
  expect(JSON.stringify(thread.requests().at(-1)!.turns)).not.toMatch(/\/status|检查点/);
  // The language changes while the host runs, and the next answer must follow it.
  thread.host.preferences = { ...thread.host.preferences, language: "en-US" };
  expect(await thread.command("pause")).toBe("Nothing is running.");
});

test("a mark shows in the list, outlasts a restart, and gives way to the next turn", async () => {
  const thread = await startCommands();
  await thread.command("fail");
  expect(thread.listed()).toBe("failed");
  // The mark has to come from saved state here, not from memory.
  await thread.restart();
  expect(thread.listed()).toBe("failed");
  await thread.command("complete");
  expect(await thread.command("status")).toContain("已完成");
  await thread.command("fail");
  await thread.ask("Again", { text: "Fine." });
  expect(thread.listed()).toBe("completed");
});

test("a turn at an approval is not marked, verified or rewound; once paused, it can be resumed or ended", async () => {
  const thread = await startCommands();
  await thread.ask("Make a file", running("touch made.txt"));
  // The command is still waiting for approval, and each of these three must refuse without
  // disturbing it.
  for (const name of ["complete", "verify", "rewind"] as const)
    expect(await thread.command(name)).toContain("等待批准");
  await thread.command("pause");
  expect(thread.listed()).toBe("paused");
  await thread.command("resume");
  // Resuming brings back the same wait for approval; it doesn't approve the command.
  expect(thread.listed()).toBe("awaiting_approval");
  await thread.command("pause");
  await thread.command("complete");
  // Marking the paused turn ends it: the approval is gone, and the file is absent because its
  // command never ran.
  expect([thread.listed(), thread.approval(), thread.file("made.txt")]).toEqual(["completed", null, null]);
});

test("a rewind to a checkpoint from the middle of a turn leaves the thread at rest", async () => {
  const thread = await startCommands();
  await thread.ask("Make a file", running("touch made.txt"), { text: "Made." });
  await thread.approve();
  // Two prompts, two answers and one approval.
  expect(await thread.command("history")).toContain("| 2 | 2 | 1 |");
  await thread.command("rewind");
  // An empty string means that the file exists, so the rewind has left the command's output on
  // disk. A missing file would read as null.
  expect([thread.session().rewindCount, thread.file("made.txt")]).toEqual([1, ""]);
  expect(thread.listed()).toBe("draft");
});

// The shell works out 42, so "built-42" can only come from the output of a real run and not from
// the command text, which holds "40+2".
test.each([
  ["echo built-$((40+2))", "验证通过", "completed"],
  ["echo built-$((40+2)); exit 1", "验证未通过", "failed"],
])("verifying with the build %j says %s", async (build, verdict, state) => {
  const thread = await startCommands(project(build));
  // The `s` flag lets the pattern run from the verdict on the first line to the output in the code
  // block below it.
  expect(await thread.command("verify")).toMatch(new RegExp(`^${verdict}.*built-42`, "s"));
  expect(thread.listed()).toBe(state);
});

test("a package without a build script is not built, and the commit is named for the task", async () => {
  const thread = await startCommands({ "package.json": JSON.stringify({ scripts: { test: "true" } }) });
  expect(await thread.command("verify")).toContain("没有找到验证命令");
  await thread.ask("Make a file", running("git init -q && touch made.txt"), { text: "Made." });
  await thread.approve();
  // The approved command has made the folder a Git repository, so now there are changes to list,
  // though still nothing to build.
  expect(await thread.command("verify")).toContain("没有构建脚本，所以只查看了改动");
  expect(thread.host.getBootstrapData(thread.sessionId).commitHelper.suggestedMessage).toMatch(/: make a file$/);
});

test("verifying obeys the Security Center", async () => {
  const thread = await startCommands(project("touch built.txt"));
  thread.setRules("commands", { ask: ["npm"] });
  await thread.command("verify");
  // The build waits at the approval, so its file doesn't exist yet.
  expect([thread.approval()?.kind, thread.file("built.txt")]).toEqual(["command", null]);
  await thread.approve();
  // The file is polled for, since the command may still be running when the approval returns.
  await eventually(() => expect(thread.file("built.txt")).toBe(""));
  // The approved verification completes the thread without a further model request.
  expect([thread.listed(), thread.requests().length]).toEqual(["completed", 1]);
});
