import { join } from "node:path";
import { expect, test } from "vitest";
import { ApprovalKind, type ApprovalRequest } from "../../../shared/approvals/approval-request.ts";
import { calling, startScriptedHost } from "../../agent/turn/scripted-host.fixture.ts";
import { contentDigest } from "../../features/knowledge/vault/vault-files.ts";
import { addTestSession, folderWith } from "../../test-host.fixture.ts";
import { actionUnderWay } from "./interrupted-actions.ts";

const waitsAgain = /^(?:ppt_stage|content_review|wecom_authorization)$/;

test("after a kill each kind of approved action is named once, with a way on", async () => {
  const thread = await startScriptedHost();
  const { host } = thread;
  host.updateDesktopPreferences({ language: "en-US" });
  const threads = ApprovalKind.options.map((kind) => {
    const { id: sessionId } = addTestSession(host, `thread-${kind}`);
    const approval = { sessionId, id: kind, kind, title: `Title of ${kind}` } as ApprovalRequest;
    host.actionsUnderWay.set(sessionId, actionUnderWay(approval));
    return { kind, sessionId };
  });
  await host.saved();
  await thread.restart();
  await thread.host.saved();
  await thread.restart();
  for (const { kind, sessionId } of threads) {
    const told = thread.host.sessions.get(sessionId)!.messages.filter(({ role }) => role === "system");
    expect(told, kind).toHaveLength(waitsAgain.test(kind) ? 0 : 1);
    if (told[0]) expect(told[0].content).toContain(`Title of ${kind}`);
  }
});

test.each([
  ["in its approved command names it and can be resumed", "sleep 60", [expect.stringContaining("Resume the task")]],
  ["after it, while the model thought, says nothing", "mkdir made", []],
])("a turn that was killed %s", { tags: "posix" }, async (_, command, told) => {
  const thread = await startScriptedHost();
  thread.host.updateDesktopPreferences({ language: "en-US" });
  await thread.ask("Write it", calling("write_file", { path: "a.txt", content: "text" }), { text: "Written." });
  await thread.decide("approve");
  const run = calling("run_command", { operation: "command", command });
  await thread.ask("Run it", run, { text: "Done.", heldUntil: new Promise(() => {}) });
  const { host, sessionId } = thread;
  void host.resolveApproval({ sessionId, approvalId: thread.approval()!.id, decision: "approve" }).catch(() => {});
  if (told.length > 0) await expect.poll(() => host.actionsUnderWay.size).toBe(1);
  else await expect.poll(() => thread.requests().length).toBe(4);
  await host.saved();
  await thread.restart();
  const notes = thread.session().messages.filter(({ title }) => title.startsWith("Interrupted"));
  expect(notes.map(({ content }) => content)).toEqual(told);
});

test("an interrupted write to the knowledge base tells how many of its articles are there", async () => {
  const thread = await startScriptedHost();
  const { host } = thread;
  host.updateDesktopPreferences({ language: "en-US" });
  const { id: sessionId } = addTestSession(host, "thread");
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
