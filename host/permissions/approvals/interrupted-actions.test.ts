/*
 * Stops a host while an action is under way, starts it again and checks what the thread says then.
 * Some tests put an entry from actionUnderWay straight into host.actionsUnderWay; the others let a
 * scripted model ask for a command or a deck stage and stop while that is pending. The next start
 * knows only what was stored before restart(), so the tests first wait for a definite point, such
 * as a file, a count of requests or a finished save. After a restart they read thread.host again,
 * since a host taken out earlier belongs to the ended run.
 */
import { join } from "node:path";
import { expect, test } from "vitest";
import type { ApprovalKind, ApprovalRequest } from "../../../shared/approvals/approval-request.ts";
import { calling, startScriptedHost } from "../../agent/turn/scripted-host.fixture.ts";
import { contentDigest } from "../../features/knowledge/vault/vault-files.ts";
import { folderWith } from "../../test-folder.fixture.ts";
import { addTestSession } from "../../test-host.fixture.ts";
import { running, startThread } from "./approvals.fixture.ts";
import { actionUnderWay } from "./interrupted-actions.ts";

/**
 * Of these fields only the path reaches the message. An approval with a filePermission is recorded
 * as file_access whatever its own kind is, so both rows that carry this one name `/p/a.txt`.
 */
const writing = {
  operations: [{ toolCallId: "", operation: "write_file", inputFingerprint: "", targets: [{ path: "/p/a.txt" }] }],
};

/** What each kind of approval carries, and what the thread says of it; null for those that wait again or go on. */
const approved: Record<ApprovalKind | "file_write", [object, string | null]> = {
  command: [{ commandPermission: { command: "echo `date`\n&& ls" } }, "Run command `` echo `date` && ls ``"],
  file_write: [{ kind: "command", filePermission: writing }, "File operation `/p/a.txt`\n\nThe files may be unchanged"],
  file_access: [{ filePermission: writing }, "File operation `/p/a.txt`"],
  commit: [{ commitMessage: "Fix it" }, "Create commit `Fix it`\n\nThe commit may be there"],
  kb_write: [{ knowledgeBase: { articleId: "plan" } }, "Add to the knowledge base `plan`"],
  image_gen: [{ editableText: "A cat" }, "Generate pictures `A cat`\n\nThe pictures may have been made and paid for"],
  skill_install: [{}, null],
  wecom_read_grant: [{}, "View WeCom data\n\nNothing was changed"],
  wecom_operation: [{ title: "创建待办" }, "WeCom `Create to-dos`\n\nWeCom may have carried it out. Check in WeCom"],
  feishu_doc_create: [{ feishuDocumentCreate: { title: "Plan" } }, "Create a Feishu document `Plan`"],
  website_cloner_evidence: [{ websiteClonerEvidence: { targetUrl: "https://a.b" } }, "Capture a site `https://a.b`"],
  node_project: [{ nodeProject: { projectLabel: "React" } }, "Generate a project `React`"],
  game_live_demo: [{}, "Generate a project\n\nThe project's files"],
  ppt_stage: [{}, null],
  content_review: [{}, null],
  wecom_authorization: [{}, null],
};

test("after a kill each kind of approved action is named once, with what is there and a way on", async () => {
  const thread = await startScriptedHost();
  const { host } = thread;
  host.updateDesktopPreferences({ language: "en-US" });
  const threads = Object.entries(approved).map(([kind, [carried, said]]) => {
    const { id: sessionId } = addTestSession(host, `thread-${kind}`);
    // The carried fields come last because some must win over the defaults. "file_write" is no
    // approval kind, so its row sets kind to "command", and the WeCom row brings the title that
    // its message is made from.
    const approval = { sessionId, id: kind, kind, title: kind, ...carried } as ApprovalRequest;
    // None of these approvals has a submissionId, so no paused prompt is found for them. That is
    // why the ppt_stage entry isn't asked again here and its thread stays silent.
    host.actionsUnderWay.set(sessionId, actionUnderWay(approval));
    return { kind, sessionId, said };
  });
  await host.saved();
  // The first start tells of the actions and empties actionsUnderWay, and the save stores that.
  // The second start must then add nothing: a leftover entry would put two messages where the
  // lists below allow one.
  await thread.restart();
  await thread.host.saved();
  await thread.restart();
  for (const { kind, sessionId, said } of threads) {
    const told = thread.host.sessions.get(sessionId)!.messages.filter(({ role }) => role === "system");
    expect(
      told.map(({ content }) => content),
      kind,
    ).toEqual(said ? [expect.stringContaining(said)] : []);
  }
});

// The two commands differ in where the kill meets them. "sleep 60" is still running, so its entry
// exists; "mkdir made" has ended and its entry is gone, though its turn hasn't finished.
test.each([
  ["in its approved command names it and can be resumed", "sleep 60", [expect.stringContaining("Resume the task")]],
  ["after it, while the model thought, says nothing", "mkdir made", []],
])("a turn that was killed %s", { tags: "posix" }, async (_, command, told) => {
  const thread = await startScriptedHost();
  thread.host.updateDesktopPreferences({ language: "en-US" });
  await thread.ask("Write it", calling("write_file", { path: "a.txt", content: "text" }), { text: "Written." });
  await thread.decide("approve");
  const run = calling("run_command", { operation: "command", command });
  // The reply after the command never arrives, which keeps the turn open in the second case.
  await thread.ask("Run it", run, { text: "Done.", heldUntil: new Promise(() => {}) });
  const { host, sessionId } = thread;
  // Not awaited, since the turn can't end before the restart. The catch keeps a rejection caused
  // by the restart from failing the test.
  void host.resolveApproval({ sessionId, approvalId: thread.approval()!.id, decision: "approve" }).catch(() => {});
  // Four requests mean that the command is over: the write took two, one for the call and one for
  // "Written.", and the command takes two more, the last of which is held.
  if (told.length > 0) await expect.poll(() => host.actionsUnderWay.size).toBe(1);
  else await expect.poll(() => thread.requests().length).toBe(4);
  await host.saved();
  await thread.restart();
  // Only notes of an interruption count. The write that was approved and finished earlier must not
  // bring one either.
  const notes = thread.session().messages.filter(({ title }) => title.startsWith("Interrupted"));
  expect(notes.map(({ content }) => content)).toEqual(told);
});

// Nobody approves here, so the entry comes from the run itself. The case without a save shows that
// the note made at its beginning is enough to name the command after a kill.
test.each([
  ["has just begun", false],
  ["was saved with its thread", true],
])("a command that full access ran and that %s is named after a kill, too", { tags: "posix" }, async (_, isSaved) => {
  const thread = await startThread();
  thread.host.updateDesktopPreferences({ language: "en-US" });
  thread.setMode("auto");
  thread.gateway.scriptReplies(running("touch begun; sleep 60"));
  await thread.send("Run it");
  // The empty file proves that the command has begun, and the sleep behind it keeps it running
  // until the restart.
  await expect.poll(() => thread.file("begun")).toBe("");
  if (isSaved) await thread.host.saved();
  await thread.restart();
  const { messages, taskTimeline } = thread.session();
  expect(messages.at(-1)?.content).toMatch(/`touch begun; sleep 60`.*Resume the task/s);
  const row = { status: "cancelled", systemNotice: { code: "interrupted" } };
  // The timeline's row is checked only where the thread was saved with it. Otherwise the expected
  // object is empty and matches whatever is there.
  expect(taskTimeline?.at(-1) ?? {}).toMatchObject(isSaved ? row : {});
});

test("a stage of a deck that was confirmed just before a kill is asked again, and the next prompt waits for it", async () => {
  const thread = await startThread();
  await thread.ask("/ppt-corvanta 做一个关于茶的演示", { text: "1. 茶" });
  // This prompt comes while the outline waits for its answer, so it queues behind the deck. It
  // gets its reply only at the end of the test.
  await thread.send("谢谢");
  thread.gateway.scriptReplies({ text: "Never sent.", heldUntil: new Promise(() => {}) });
  thread.respond({ editedText: "1. 茶\n2. 产地" }).catch(() => {});
  // The second request shows that the confirmation was accepted and the next stage begun. Its
  // reply is held, so the kill falls between the two stages.
  await expect.poll(() => thread.requests().length).toBe(2);
  await thread.host.saved();
  await thread.restart();
  await expect.poll(() => thread.approval()).toMatchObject({ kind: "ppt_stage", editableText: "1. 茶\n2. 产地" });
  // The order matters: the first reply is the style that follows the outline's second
  // confirmation, the second answers the queued prompt once the deck is rejected.
  thread.gateway.scriptReplies({ text: "青绿" }, { text: "不客气" });
  await thread.approve();
  expect(thread.approval()).toMatchObject({ title: "确认视觉风格", editableText: "青绿" });
  await thread.decide("reject");
  expect(thread.answer()).toBe("不客气");
});

test("an interrupted write to the knowledge base tells how many of its articles are there", async () => {
  const thread = await startScriptedHost();
  const { host } = thread;
  host.updateDesktopPreferences({ language: "en-US" });
  const { id: sessionId } = addTestSession(host, "thread");
  // An article counts as written when its file can be read and its digest differs from baseDigest.
  // "one" has no file, "two" has new text, and "three.md" is a folder, so reading it throws: 1 of
  // 3.
  const before = { proposalId: "", targetPath: "", baseDigest: contentDigest("") };
  const batch = ["one", "two", "three"].map((articleId) => ({ ...before, articleId }));
  const approval = { sessionId, id: "write", kind: "kb_write", title: "入库", knowledgeBase: { batch } };
  host.actionsUnderWay.set(sessionId, actionUnderWay(approval as unknown as ApprovalRequest));
  // The third can't be read, as one that another program holds.
  const files = { [join("corvanta-wiki", "two.md")]: "Two", [join("corvanta-wiki", "three.md", "a")]: "" };
  folderWith(files, host.storageRoot);
  await host.saved();
  await thread.restart();
  expect(thread.host.sessions.get(sessionId)?.messages.at(-1)?.content).toContain("1 of its 3 articles");
});
