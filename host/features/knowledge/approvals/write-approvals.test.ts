/*
 * Runs the whole path of a knowledge base write: a scripted model calls `kb_propose_write`, the
 * thread stops at an approval, the test decides on it, and the article is read back from the
 * vault. The tests put something between proposal and decision, such as a restart, a write by
 * another thread, a discussion or a new rule. Scripted replies are used up in order, so the
 * closing answer shows whether the turn went on after the decision.
 */
import { randomUUID } from "node:crypto";
import { writeFileSync } from "node:fs";
import { expect, test, vi } from "vitest";
import { eventually } from "../../../../shared/eventually.fixture.ts";
import { calling } from "../../../agent/turn/scripted-host.fixture.ts";
import { startThread } from "../../../permissions/approvals/approvals.fixture.ts";
import { pendingApprovalOf } from "../../../sessions/settlement/pending-approval.ts";
import { commitSubjects } from "../vault.fixture.ts";

vi.setConfig({ testTimeout: 60_000 });

const decisions = "20_Decisions/03-recent-decisions";
const proposing = (article_id: string, content: string) => calling("kb_propose_write", { article_id, content });

/**
 * Object.assign extends the fixture's own object instead of copying it, so its methods go on
 * working on the same thread.
 */
async function start() {
  const thread = await startThread();
  return Object.assign(thread, {
    // A missing article gives undefined here, which the first test uses to show that a proposal
    // alone writes nothing.
    article: async (id: string) => (await thread.host.knowledgeBase.readArticle(id))?.body,
    /** Another thread remembers a decision, and the user agrees there. */
    async decideElsewhere(decision: string) {
      // The second session is opened on the same host, so both threads write to one vault.
      const { host } = thread;
      const { id: sessionId } = host.createSessionDraft();
      await host.enqueuePrompt({
        sessionId,
        mutationId: randomUUID(),
        prompt: `/doz-ariz 记住：${decision}`,
        attachments: [],
      });
      // While no approval is pending, reading `.id` throws, and the attempt is repeated until one
      // is there.
      const approvalId = await eventually(() => pendingApprovalOf(host, sessionId)!.id);
      await host.resolveApproval({ sessionId, approvalId, decision: "approve" });
    },
  });
}

test("the agent proposes a note, the user edits and confirms it after a restart, and the turn goes on", async () => {
  const thread = await start();
  // The id is normalised before the user sees it: `../10_Projects/warehouse.md` becomes
  // `10_Projects/warehouse`, without the step upwards or the extension.
  await thread.ask("Keep a note on the warehouse", proposing("../10_Projects/warehouse.md", "Rent is 8."), {
    text: "Saved.",
  });
  expect(thread.approval()).toMatchObject({
    kind: "kb_write",
    detail: "批准后将创建我的知识库条目：10_Projects/warehouse。",
    editableText: "Rent is 8.",
  });
  expect(await thread.article("10_Projects/warehouse")).toBeUndefined();

  // The host restarts while the approval is open, so the proposal, and the turn that waits for it,
  // have to come back from storage.
  await thread.restart();
  await thread.approve({ editedText: "Rent is 9." });
  expect(await thread.article("10_Projects/warehouse")).toBe("Rent is 9.");
  expect(thread.toolResults()).toEqual([expect.stringMatching(/Written .* The user edited/)]);
  expect([thread.answer(), thread.statuses()]).toEqual(["Saved.", ["completed"]]);
});

test("a text whose article exists can be added to it, or become one of its own", async () => {
  const thread = await start();
  const parent = "# Acme\n\nSeat: Canton\n";
  await thread.ask("Keep this", proposing("firms/acme", parent), { text: "Saved." });
  expect(thread.approval()?.knowledgeBase?.lost).toBeUndefined();
  await thread.approve();

  // The same article id as before, but with another name in the front matter and another heading.
  const branch = proposing("firms/acme", "---\nname: Acme Panyu\n---\n# Acme Panyu\n\nDesk: 1000\n");
  await thread.ask("Keep the branch", branch, { text: "Kept." });
  // The approval shows what replacing the article would lose: its lines, without the blank ones.
  expect(thread.approval()?.knowledgeBase?.lost?.text).toBe("# Acme\nSeat: Canton");
  // Placed separately, the text gets an id in the same folder made from its own name, Acme Panyu,
  // and the existing article keeps its text.
  await thread.approve({ placement: "separate" });
  expect(await thread.article("firms/acme")).toBe(parent);
  expect(await thread.article("firms/acme-panyu")).toContain("Desk: 1000");
  expect(thread.toolResults().at(-1)).toMatch(/: firms\/acme-panyu\. .* firms\/acme stays/);

  await thread.ask("Keep the branch", branch, { text: "Added." });
  await thread.approve({ placement: "append" });
  // Appending drops the front matter and lowers the heading from `#` to `##`, so that it becomes a
  // section of the parent.
  expect(await thread.article("firms/acme")).toBe(`${parent}\n## Acme Panyu\n\nDesk: 1000\n`);
  expect([thread.answer(), await thread.host.knowledgeBase.listArticles()]).toMatchObject(["Added.", { length: 2 }]);
});

test("two threads that remember a decision both keep theirs", async () => {
  const thread = await start();
  await thread.ask("Keep this", proposing("notes/db", "我们决定用 SQLite"), { text: "Saved." });
  // The proposal named `notes/db`, but a text that states a decision is turned into an update of
  // the list of recent decisions.
  expect(thread.approval()?.title).toBe("更新最近决定：我们决定用 SQLite");
  // This changes the target article after the first proposal was made and before it is approved.
  await thread.decideElsewhere("我们决定周五发布");
  await thread.approve();
  // The approved decision is added to the article as it stands now, so it follows the one that was
  // written in between.
  expect(await thread.article(decisions)).toBe("# 最近决定\n\n## 决定\n- 我们决定周五发布\n- 我们决定用 SQLite\n");
  expect(thread.host.inferenceScheduler.snapshot().activeSlots).toBe(0);
});

test("an edited decision whose article has changed is put to the user again, with both", async () => {
  const thread = await start();
  await thread.ask("Keep this", proposing("notes/db", "我们决定用 SQLite"), { text: "Saved." });
  await thread.decideElsewhere("我们决定周五发布");
  // The user edits the text of the whole article, not one line that could simply be added to a
  // newer version. The first approval therefore writes nothing and leads to a second one.
  await thread.approve({
    editedText: thread.approval()!.editableText!.replace("- 我们决定用 SQLite", "- 我们决定用 DuckDB"),
  });
  expect(await thread.article(decisions)).not.toContain("DuckDB");
  // The new approval already holds the edit, so agreeing without another edit writes both
  // decisions.
  await thread.approve();
  expect(await thread.article(decisions)).toMatch(/- 我们决定周五发布\n- 我们决定用 DuckDB\n$/);
  expect([thread.answer(), thread.statuses()]).toEqual(["Saved.", ["completed"]]);
});

test("a review that was discussed is written as revised, and the thread takes the next prompt", async () => {
  const thread = await start();
  await thread.ask("Keep a note", proposing("note", "first"));
  // The first reply revises the text under review, and the second ends the discussion.
  thread.gateway.scriptReplies(calling("content_review", { title: "Note", content: "second" }), { text: "Revised." });
  const { id, sessionId } = thread.approval()!;
  // The prompt names the approval, the revision and the text that it talks about.
  const contentReview = { approvalId: id, revision: 0, text: "first" };
  await thread.host.enqueuePrompt({
    sessionId,
    mutationId: randomUUID(),
    prompt: "Say second",
    attachments: [],
    contentReview,
  });
  await eventually(() => expect(thread.approval()?.editableText).toBe("second"));
  await thread.rested();
  await thread.approve();
  expect(await thread.article("note")).toBe("second");
  await thread.ask("Thanks", { text: "Welcome." });
  expect([thread.answer(), thread.takenSlots()]).toEqual(["Welcome.", 0]);
});

test("full access writes at once, except meeting minutes, and a rejection drops the proposal", async () => {
  const thread = await start();
  thread.setMode("auto");
  await thread.ask("Keep a note", proposing("note", "text"), { text: "Saved." });
  expect([await thread.article("note"), thread.answer(), thread.statuses()]).toEqual(["text", "Saved.", ["completed"]]);

  await thread.ask("Change it", proposing("note", "newer"), { text: "Changed." });
  expect([await thread.article("note"), thread.answer()]).toEqual(["newer", "Changed."]);
  // The file now differs from what the agent last wrote, so even full access has to ask before
  // replacing it.
  writeFileSync(thread.host.knowledgeBase.pathForArticle("note"), "the user's own");
  await thread.ask("Change it again", proposing("note", "newest"));
  expect([await thread.article("note"), thread.approval()?.kind]).toEqual(["the user's own", "kb_write"]);
  await thread.decide("reject");

  await thread.ask("Keep the minutes", proposing("50_Meetings/20260101-weekly", "text"));
  // The id is taken before the rejection, while the approval is still there to read it from.
  const { proposalId } = thread.approval()!.knowledgeBase!;
  await thread.decide("reject");
  expect(thread.host.knowledgeBase.getPendingWrite(proposalId)).toBeNull();
  // Newest first: neither the user's own change nor the two rejected proposals left a commit.
  expect(await commitSubjects(thread.host.knowledgeBaseVaultDir)).toEqual(["[wiki] update note", "[wiki] create note"]);
});

test("a rule that denies the vault stops an approved write", async () => {
  const thread = await start();
  await thread.ask("/doz-ariz remember: the door code is 12");
  // The rule is set after the proposal, so it is the check at the time of writing that stops it.
  thread.setRules("files", { deny: [`${thread.host.knowledgeBaseVaultDir}/`] });
  await thread.approve();
  expect(thread.session().summary).toContain("Library file access denied by Security Center.");
  // Nothing was written, the turn failed, and no request went to the model.
  expect([await thread.host.knowledgeBase.listArticles(), thread.statuses(), thread.requests()]).toEqual([
    [],
    ["failed"],
    [],
  ]);
});
