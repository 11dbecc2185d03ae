import { randomUUID } from "node:crypto";
import { join } from "node:path";
import { expect, test, vi } from "vitest";
import { eventually } from "../../../../shared/eventually.fixture.ts";
import { calling } from "../../../agent/turn/scripted-host.fixture.ts";
import { startThread } from "../../../permissions/approvals/approvals.fixture.ts";
import { pendingApprovalOf } from "../../../sessions/settlement/pending-approval.ts";
import { updateSourceManifest } from "../sources/source-manifest.ts";
import { commitSubjects, writeFiles } from "../vault.fixture.ts";

vi.setConfig({ testTimeout: 60_000 });

const decisions = "20_Decisions/03-recent-decisions";
const proposing = (article_id: string, content: string) => calling("kb_propose_write", { article_id, content });

async function start() {
  const thread = await startThread();
  return Object.assign(thread, {
    article: async (id: string) => (await thread.host.knowledgeBase.readArticle(id))?.body,
    /** Another thread remembers a decision, and the user agrees there. */
    async decideElsewhere(decision: string) {
      const { host } = thread;
      const { id: sessionId } = host.createSessionDraft();
      await host.enqueuePrompt({
        sessionId,
        mutationId: randomUUID(),
        prompt: `/doz-ariz 记住：${decision}`,
        attachments: [],
      });
      const approvalId = await eventually(() => pendingApprovalOf(host, sessionId)!.id);
      await host.resolveApproval({ sessionId, approvalId, decision: "approve" });
    },
  });
}

test("the agent proposes a note, the user edits and confirms it after a restart, and the turn goes on", async () => {
  const thread = await start();
  await thread.ask("Keep a note on the warehouse", proposing("../10_Projects/warehouse.md", "Rent is 8."), {
    text: "Saved.",
  });
  expect(thread.approval()).toMatchObject({
    kind: "kb_write",
    detail: "批准后将创建我的知识库条目：10_Projects/warehouse。",
    editableText: "Rent is 8.",
  });
  expect(await thread.article("10_Projects/warehouse")).toBeUndefined();

  await thread.restart();
  await thread.approve({ editedText: "Rent is 9." });
  expect(await thread.article("10_Projects/warehouse")).toBe("Rent is 9.");
  expect(thread.toolResults()).toEqual([expect.stringMatching(/Written .* The user edited/)]);
  expect([thread.answer(), thread.statuses()]).toEqual(["Saved.", ["completed"]]);
});

test("two threads that remember a decision both keep theirs", async () => {
  const thread = await start();
  await thread.ask("Keep this", proposing("notes/db", "我们决定用 SQLite"), { text: "Saved." });
  expect(thread.approval()?.title).toBe("更新最近决定：我们决定用 SQLite");
  await thread.decideElsewhere("我们决定周五发布");
  await thread.approve();
  expect(await thread.article(decisions)).toBe("# 最近决定\n\n## 决定\n- 我们决定周五发布\n- 我们决定用 SQLite\n");
  expect(thread.host.inferenceScheduler.snapshot().activeSlots).toBe(0);
});

test("an edited decision whose article has changed is put to the user again, with both", async () => {
  const thread = await start();
  await thread.ask("Keep this", proposing("notes/db", "我们决定用 SQLite"), { text: "Saved." });
  await thread.decideElsewhere("我们决定周五发布");
  await thread.approve({
    editedText: thread.approval()!.editableText!.replace("- 我们决定用 SQLite", "- 我们决定用 DuckDB"),
  });
  expect(await thread.article(decisions)).not.toContain("DuckDB");
  await thread.approve();
  expect(await thread.article(decisions)).toMatch(/- 我们决定周五发布\n- 我们决定用 DuckDB\n$/);
  expect([thread.answer(), thread.statuses()]).toEqual(["Saved.", ["completed"]]);
});

test("a review that was discussed is written as revised, and the thread takes the next prompt", async () => {
  const thread = await start();
  await thread.ask("Keep a note", proposing("note", "first"));
  thread.gateway.scriptReplies(calling("content_review", { title: "Note", content: "second" }), { text: "Revised." });
  const { id, sessionId } = thread.approval()!;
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

  await thread.ask("Keep the minutes", proposing("50_Meetings/20260101-weekly", "text"));
  const { proposalId } = thread.approval()!.knowledgeBase!;
  await thread.decide("reject");
  expect(thread.host.knowledgeBase.getPendingWrite(proposalId)).toBeNull();
  expect(await commitSubjects(thread.host.knowledgeBaseVaultDir)).toEqual(["[wiki] create note"]);
});

test("a rule that denies the vault stops an approved write", async () => {
  const thread = await start();
  await thread.ask("/doz-ariz remember: the door code is 12");
  thread.setRules("files", { deny: [`${thread.host.knowledgeBaseVaultDir}/`] });
  await thread.approve();
  expect(thread.session().summary).toContain("Library file access denied by Security Center.");
  expect([await thread.host.knowledgeBase.listArticles(), thread.statuses(), thread.requests()]).toEqual([
    [],
    ["failed"],
    [],
  ]);
});

test("imported files are promoted under one approval, also across a restart, and a question cites them", async () => {
  const thread = await start();
  thread.setMode("auto");
  const paths = [
    writeFiles(thread.workspace, {
      "a/rent.txt": "仓库租金每月八千元",
      "b/rent.txt": "Office rent",
      "mine.md": "x",
      "old.doc": "x",
    }),
  ];
  writeFiles(thread.host.knowledgeBaseVaultDir, { "70_Sources/mine.md": "The user's own." });
  const { sources } = await thread.host.normalizeLlmWikiSources({ paths });
  const sourceIds = sources
    .toSorted((one, other) => one.originalPath.localeCompare(other.originalPath))
    .map(({ sourceId }) => sourceId);

  const { pendingApproval } = await thread.host.promoteLlmWikiSources({ sourceIds });
  expect(pendingApproval).toMatchObject({ sessionId: thread.sessionId, knowledgeBase: { batch: [{}, {}, {}] } });
  expect(pendingApproval?.editableText).toBeUndefined();
  await expect(thread.host.promoteLlmWikiSources({ sourceIds })).rejects.toThrow("请先处理当前会话中等待确认的操作。");

  await thread.restart();
  await thread.approve();
  const { host } = thread;
  expect((await commitSubjects(host.knowledgeBaseVaultDir)).reverse()).toEqual([
    "[wiki] create 70_Sources/rent",
    `[wiki] create 70_Sources/rent-${sourceIds[1]!.slice(0, 6)}`,
    `[wiki] create 70_Sources/mine-${sourceIds[2]!.slice(0, 6)}`,
  ]);
  expect((await host.answerLlmWiki({ question: "仓库租金是多少" })).citations).toMatchObject([
    { title: "资料入库：rent" },
  ]);
  expect((await host.knowledgeBase.readArticle("70_Sources/rent"))?.tags).toHaveLength(3);
  expect((await host.promoteLlmWikiSources({ sourceIds })).pendingApproval).toBeFalsy();
});

test("a changed file updates its own article, also when another file has the same name", async () => {
  const { host, workspace, approve } = await start();
  async function promote(files: Record<string, string>) {
    writeFiles(workspace, files);
    const { sources } = await host.normalizeLlmWikiSources({
      paths: Object.keys(files).map((name) => join(workspace, name)),
    });
    await host.promoteLlmWikiSources({ sourceIds: sources.map(({ sourceId }) => sourceId) });
    await approve();
    const { sources: promoted } = await host.getLlmWikiSourceNormalizerSnapshot();
    return Object.fromEntries(promoted.map(({ originalPath, promotedArticleId }) => [originalPath, promotedArticleId]));
  }
  await promote({ "a/rent.txt": "八千元" });
  const articleByFile = await promote({ "b/rent.txt": "三千元" });
  expect(await promote({ "a/rent.txt": "九千元", "b/rent.txt": "四千元" })).toEqual(articleByFile);
  expect(await host.knowledgeBase.listArticles()).toHaveLength(2);
});

test("a meeting replaces its older article, and a promotion that fails midway says what was written", async () => {
  const thread = await start();
  const { host } = thread;
  const vaultDir = writeFiles(host.knowledgeBaseVaultDir, { "50_Meetings/old.md": "An earlier version." });
  const folder = writeFiles(thread.workspace, { "weekly.md": "续签一年", "rent.txt": "Rent" });
  await host.normalizeLlmWikiSources({ paths: [`${folder}/weekly.md`, `${folder}/rent.txt`] });
  const meeting = {
    kind: "meeting",
    suggestedArticleId: "50_Meetings/20260101-weekly",
    previousArticleId: "50_Meetings/old",
  } as const;
  const { sources } = await updateSourceManifest(vaultDir, ([first, second]) => [{ ...first!, ...meeting }, second!]);

  await host.promoteLlmWikiSources({ sourceIds: sources.map(({ sourceId }) => sourceId) });
  thread.setRules("files", { deny: [`${vaultDir}/70_Sources/`] });
  await thread.approve();
  expect(thread.session().summary).toContain("已写入：50_Meetings/20260101-weekly。\n未写入：70_Sources/rent。");
  expect(await thread.article(meeting.suggestedArticleId)).toMatch(
    /^# weekly\.md\n\n续签一年\n\n---\n\n## 来源\n- 会议：/,
  );
  expect(await thread.article("50_Meetings/old")).toBeUndefined();
});
