/*
 * Damages or removes the workbench's document, restarts the host and checks that the threads come
 * back, either from the previous document or from the threads' own logs. The tests share a
 * pattern: use a thread, save, spoil the files, restart, compare. Which files are spoiled decides
 * the source: with the previous document gone too, only the logs are left. Several tests then
 * carry the thread on, to show that it still works and doesn't merely look right.
 */
import { existsSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, onTestFinished, test, vi } from "vitest";
import { calling, startScriptedHost } from "../../agent/turn/scripted-host.fixture.ts";

/**
 * Each function gets the document's bytes and returns those to put in their place, or null where
 * the file is to be removed.
 */
const damages: [string, (content: Buffer) => Buffer | null][] = [
  ["cut in half", (content) => content.subarray(0, content.length / 2)],
  ["full of zeros", (content) => Buffer.alloc(content.length)],
  ["that is missing", () => null],
];
/**
 * Pairs each of the three damages with both sources, which makes six cases.
 */
const cases = damages.flatMap(([damage, apply]) =>
  (["previous", "logs"] as const).map((source) => ({ damage, apply, source })),
);

/** A thread with a finished turn, a question that waits, and a prompt behind it. */
async function usedWorkbench() {
  const warn = vi.spyOn(console, "warn").mockImplementation(() => {});
  onTestFinished(() => warn.mockRestore());
  const thread = await startScriptedHost();
  const write = (path: string) => calling("write_file", { path, content: "text" });
  await thread.ask("Make a file", write("a.txt"), { text: "Made." });
  // Approves only the first write. The second turn stops at its own question, and its scripted
  // answer stays unused until a test approves that as well.
  await thread.decide("approve");
  await thread.ask("Make another", write("b.txt"), { text: "Made another." });
  return thread;
}

test.each(cases)("a document $damage costs no thread: it comes back from the $source", async ({ apply, source }) => {
  const thread = await usedWorkbench();
  const { host, sessionId, workspace } = thread;
  host.updateDesktopPreferences({ theme: "dark" });
  await host.saved();
  // A second save after the first, so that the previous document holds the dark theme too, which
  // is checked below.
  host.persist();
  const { title, messages, executionHistory } = thread.session();
  const told = messages.map(({ role, content }) => [role, content]);
  const { storageFile, workbenchStateWriter } = host;
  const damaged = apply(readFileSync(storageFile));
  if (damaged) writeFileSync(storageFile, damaged);
  else rmSync(storageFile);
  if (source === "logs") rmSync(workbenchStateWriter.previousFile);

  await thread.restart();
  // A missing file leaves nothing to set aside, so null is expected there, and some file name in
  // the other cases.
  expect(thread.host).toMatchObject({ restoredFrom: source, unreadableFile: damaged && expect.any(String) });
  expect(thread.session()).toMatchObject({ title, workspacePath: workspace, executionHistory });
  expect(thread.session().messages.map(({ role, content }) => [role, content])).toEqual(told);
  expect(thread.host.getBootstrapData().recentSessions.map(({ id }) => id)).toEqual([sessionId]);
  // Checked for this source only, since the threads' logs aren't expected to bring back
  // preferences.
  if (source === "previous") expect(thread.host.preferences.theme).toBe("dark");
  // The question that waited must still be open after the restart, and approving it must finish
  // the turn.
  await thread.decide("approve");
  expect(thread.statuses()).toEqual(["completed", "completed"]);
  expect(thread.session().messages.at(-1)?.content).toBe("Made another.");
});

test("a document that has lost its threads, and has none before it, gets them from their logs and keeps the rest", async () => {
  const thread = await usedWorkbench();
  await thread.host.updateDesktopPreferences({ theme: "light" });
  thread.host.persist();
  const { storageFile, workbenchStateWriter } = thread.host;
  const { sessions, ...others } = JSON.parse(readFileSync(storageFile, "utf8"));
  thread.host.disposed = true;
  writeFileSync(storageFile, JSON.stringify(others));
  rmSync(workbenchStateWriter.previousFile);

  await thread.restart();
  // The document is still valid JSON, but without its sessions it counts as unreadable all the
  // same.
  expect(thread.host).toMatchObject({ restoredFrom: "logs", unreadableFile: expect.any(String) });
  expect(thread.session().messages).toHaveLength(sessions[0].messages.length);
  // There is no previous document here, so the theme can only come from the damaged one, whose
  // other members are still used.
  expect(thread.host.preferences.theme).toBe("light");
});

test("what a thread did after the save before is told by its log, and its answered question isn't asked again", async () => {
  const thread = await usedWorkbench();
  thread.host.persist();
  const { storageFile, workbenchStateWriter } = thread.host;
  // This copy still holds the open question. It becomes the previous document below, while the log
  // already knows the answer to it.
  const earlier = readFileSync(storageFile);
  await thread.decide("approve");
  await thread.host.saved();
  const { messages } = thread.session();
  thread.host.disposed = true;
  writeFileSync(storageFile, "");
  writeFileSync(workbenchStateWriter.previousFile, earlier);

  await thread.restart();
  // The log has the last word: the older document alone would ask the question again.
  expect(thread.approval()).toBeNull();
  expect(thread.statuses()).toEqual(["completed", "completed"]);
  expect(thread.session().messages.map(({ content }) => content)).toEqual(messages.map(({ content }) => content));
  // The damaged file must not take the place of the one that helped.
  expect(readFileSync(thread.host.workbenchStateWriter.previousFile, "utf8")).toContain("Make another");
});

test("a turn that was killed together with the document comes back paused, and can be resumed", async () => {
  const thread = await startScriptedHost();
  // A promise that never settles holds back the second reply, so the turn is still waiting for the
  // model when the host is restarted.
  const never = new Promise(() => {});
  const write = calling("write_file", { path: "a.txt", content: "text" });
  await thread.ask("Make a file", write, { text: "Never sent.", heldUntil: never });
  const { host, sessionId } = thread;
  const asked = thread.requests().length;
  // Not awaited, and a rejection is ignored, so the test goes on whatever becomes of this call
  // while the reply is held back.
  void host.resolveApproval({ sessionId, approvalId: thread.approval()!.id, decision: "approve" }).catch(() => {});
  // One request more than before the approval shows that the turn has moved on to its next model
  // call.
  await expect.poll(() => thread.requests().length).toBe(asked + 1);
  await host.saved();
  await host.saved();
  writeFileSync(host.storageFile, "");
  thread.gateway.scriptReplies({ text: "Made at last." });
  await thread.restart();
  expect(thread.statuses()).toEqual(["paused"]);
  expect(thread.session().runtimeSummary.state).toBe("draft");
  await thread.resume();
  expect(thread.answer()).toBe("Made at last.");
});

test("an approved command that was killed together with the document is named", async () => {
  const thread = await startScriptedHost();
  thread.host.updateDesktopPreferences({ language: "en-US" });
  // The file is written before the sleep begins, so its existence proves that the command is under
  // way, with plenty of time left to cut it off.
  const command = "echo begun > log.txt && sleep 30";
  await thread.ask("Run it", calling("run_command", { operation: "command", command }));
  const { host, sessionId, workspace } = thread;
  await host.saved();
  await host.resolveApproval({ sessionId, approvalId: thread.approval()!.id, decision: "approve" });
  await expect.poll(() => existsSync(join(workspace, "log.txt"))).toBe(true);
  writeFileSync(host.storageFile, "");
  // With both documents gone, only the log can tell that the command had been started.
  rmSync(host.workbenchStateWriter.previousFile);
  await thread.restart();
  const { title, content } = thread.session().messages.at(-1)!;
  // The title may be in either language, but the message has to quote the command, so that the
  // user learns what was cut off.
  expect([title, content]).toEqual([
    expect.stringMatching(/^(?:Interrupted|操作中断)/),
    expect.stringContaining("sleep 30"),
  ]);
});
