/*
 * Runs promotion from imported files through a proposed approval to articles in the vault, against
 * a started thread and a scripted model gateway. `start` extends the thread with helpers: `stage`
 * imports files and asks for the promotion, `promote` also approves it, and `whenDone` hooks into
 * the progress of the next stage of work. Tests then read the outcome from the vault, its commit
 * subjects, the source snapshot and the reports in the session. The order of calls matters,
 * because tagging and writing both go through `sourceWork.run`, so a hook for the writing has to
 * be set after `stage` has returned.
 */
import { readFileSync, renameSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test, vi } from "vitest";
import { refusal } from "../../../../dev/gateway/answer.ts";
import type { KnowledgeWriteItem } from "../../../../shared/approvals/approval-payloads.ts";
import { isPromotable } from "../../../../shared/knowledge/sources.ts";
import { startThread } from "../../../permissions/approvals/approvals.fixture.ts";
import { updateSourceManifest } from "../sources/source-manifest.ts";
import { commitSubjects, writeFiles } from "../vault.fixture.ts";

vi.setConfig({ testTimeout: 60_000 });

/**
 * The helpers are put on the thread object itself, and they look up `thread.host` when they are
 * called. A test that restarts should do the same, since a `host` taken out beforehand is the one
 * from before the restart.
 */
async function start() {
  const thread = await startThread();
  /** Imports the files, and asks for the promotion of all that can be promoted. */
  async function stage(files: Record<string, string>) {
    writeFiles(thread.workspace, files);
    const paths = Object.keys(files).map((name) => join(thread.workspace, name));
    const { sources } = await thread.host.normalizeLlmWikiSources({ paths });
    // Sorting by path fixes the order of the batch. Tests that act after the first or second file
    // rely on it to know which file that was.
    const inOrder = sources.toSorted((one, other) => one.originalPath.localeCompare(other.originalPath));
    return thread.host.promoteLlmWikiSources({ sourceIds: inOrder.map(({ sourceId }) => sourceId) });
  }
  return Object.assign(thread, {
    stage,
    // Reports are found in the blocks of messages. Messages without blocks and blocks without a
    // report add nothing, so an empty list means that nothing was reported.
    reports: () =>
      thread
        .session()
        .messages.flatMap(({ blocks = [] }) => blocks.flatMap((block) => ("report" in block ? block.report : []))),
    /** Acts when the next stage has done so many files. */
    whenDone(count: number, act: () => void) {
      const { sourceWork } = thread.host;
      // Bound before the spy is installed, so that the mock calls the real method and not itself.
      const run = sourceWork.run.bind(sourceWork);
      // The mock serves one call, and later stages run the real method again. It must therefore be
      // set right before the stage it is meant for.
      vi.spyOn(sourceWork, "run").mockImplementationOnce((stage, work) =>
        run(stage, ({ signal, onProgress }) =>
          work({
            signal,
            onProgress(done, total) {
              // The real progress goes first, so this file is already counted when `act` stops or
              // restarts the host.
              onProgress(done, total);
              if (done === count) act();
            },
          }),
        ),
      );
    },
    article: async (id: string) => (await thread.host.knowledgeBase.readArticle(id))?.body,
    /** Returns the article id of each file that has a record. */
    async promote(files: Record<string, string>) {
      await stage(files);
      await thread.approve();
      const { sources } = await thread.host.getLlmWikiSourceNormalizerSnapshot();
      // Cutting off the workspace and the separator gives keys like those of `files`. The result
      // covers the whole snapshot, so files from earlier calls that still have a record appear as
      // well.
      return Object.fromEntries(
        sources.map(({ originalPath, promotedArticleId }) => [
          originalPath.slice(thread.workspace.length + 1),
          promotedArticleId,
        ]),
      );
    },
  });
}

test("imported files are promoted under one approval, also across a restart, and a question cites them", async () => {
  const thread = await start();
  // Even in this mode a promotion waits for the user, as the pending approval below shows.
  thread.setMode("auto");
  // `writeFiles` returns the folder it wrote to, so the import gets one folder and finds the files
  // in it. Four are written, but `old.doc` doesn't make it into the batch of three.
  const paths = [
    writeFiles(thread.workspace, {
      "a/rent.txt": "仓库租金每月八千元",
      "b/rent.txt": "Office rent",
      "mine.md": "x",
      "old.doc": "x",
    }),
  ];
  // This note already holds the id that `mine.md` would get, which forces the imported file to
  // take another one.
  writeFiles(thread.host.knowledgeBaseVaultDir, { "70_Sources/mine.md": "The user's own." });
  const { sources } = await thread.host.normalizeLlmWikiSources({ paths });
  const sourceIds = sources
    .toSorted((one, other) => one.originalPath.localeCompare(other.originalPath))
    .map(({ sourceId }) => sourceId);

  // The user has gone back to this thread after the last work in another one.
  thread.host.createSessionDraft(join(thread.workspace, "a"));
  // The draft above belongs to another session, so the session is passed explicitly, and the
  // approval must land there.
  const { pendingApproval } = await thread.host.promoteLlmWikiSources({ sourceIds, sessionId: thread.sessionId });
  expect(pendingApproval).toMatchObject({ sessionId: thread.sessionId, knowledgeBase: { batch: [{}, {}, {}] } });
  expect(pendingApproval?.editableText).toBeUndefined();
  // A second request in the same session is turned down while the first approval is open.
  const again = await thread.host.promoteLlmWikiSources({ sourceIds, sessionId: thread.sessionId });
  expect(again).toMatchObject({ obstacle: "approval_pending" });

  // The restart falls between the proposal and the decision, so approving works only if the
  // approval can be read back from storage.
  await thread.restart();
  await thread.approve();
  const { host } = thread;
  // Subjects come newest first, hence the reversal. The first `rent` gets the plain id. The
  // second, and `mine`, whose id the user's note holds, get the first six characters of their
  // source id as a suffix.
  expect((await commitSubjects(host.knowledgeBaseVaultDir)).reverse()).toEqual([
    "[wiki] create 70_Sources/rent",
    `[wiki] create 70_Sources/rent-${sourceIds[1]!.slice(0, 6)}`,
    `[wiki] create 70_Sources/mine-${sourceIds[2]!.slice(0, 6)}`,
  ]);
  // The title carries the folder because two imported files are called `rent.txt`.
  expect((await host.answerLlmWiki({ question: "仓库租金是多少" })).citations).toMatchObject([
    { title: "资料入库：a/rent" },
  ]);
  expect((await host.knowledgeBase.readArticle("70_Sources/rent"))?.tags).toHaveLength(3);
  // With their articles written, the same ids leave nothing to promote, so no approval is made.
  expect((await host.promoteLlmWikiSources({ sourceIds })).pendingApproval).toBeFalsy();
});

test("a changed file updates its own article, also when another file has the same name", async () => {
  const { host, promote } = await start();
  await promote({ "a/rent.txt": "八千元" });
  const articleByFile = await promote({ "b/rent.txt": "三千元" });
  // Both files change in one import. Equal maps prove that neither took the other's article, and
  // the count below that no third one was made.
  expect(await promote({ "a/rent.txt": "九千元", "b/rent.txt": "四千元" })).toEqual(articleByFile);
  expect(await host.knowledgeBase.listArticles()).toHaveLength(2);
});

test("files of one name that are imported one after the other are told apart by their folders", async () => {
  const { host, promote } = await start();
  // At this point the file is the only one of its name, so its title has no folder. Promoting the
  // second one makes `proposePromotion` retitle this article too, which the `Acme` citation
  // checks.
  await promote({ "Acme/contract.txt": "The contract ends on 31 March 2027." });
  await promote({ "Beta/contract.txt": "The contract ends on 30 June 2028." });
  for (const [customer, date] of [
    ["Acme", "31 March 2027"],
    ["Beta", "30 June 2028"],
  ]) {
    const { answer, citations } = await host.answerLlmWiki({ question: `When does the ${customer} contract end?` });
    expect(answer).toContain(date);
    expect(citations[0]?.title).toBe(`资料入库：${customer}/contract`);
  }
});

test("files whose folder was renamed keep their articles, also one that has changed since", async () => {
  const { workspace, promote } = await start();
  await promote({ "a/plan.txt": "五月", "a/rent.txt": "八千元" });
  renameSync(join(workspace, "a"), join(workspace, "b"));
  // `toEqual` allows no further keys, so the records under `a/` must have moved to `b/` and not
  // stayed beside new ones. `plan.txt` is matched with its text unchanged, `rent.txt` although its
  // text differs.
  expect(await promote({ "b/plan.txt": "五月", "b/rent.txt": "九千元" })).toEqual({
    "b/plan.txt": "70_Sources/plan",
    "b/rent.txt": "70_Sources/rent",
  });
});

test("a renamed file keeps its article, which a later change of it updates", async () => {
  const { host, workspace, promote, stage, article } = await start();
  // Two files with the same text make the rename ambiguous by content alone. The record to move is
  // that of `phones.txt`, which is gone from the disk, and not that of `copy.txt`.
  await promote({ "phones.txt": "Desk 1000", "copy.txt": "Desk 1000" });
  renameSync(join(workspace, "phones.txt"), join(workspace, "contacts.txt"));
  // Same text under a new name: the record follows the file, and there is nothing to write.
  expect((await stage({ "contacts.txt": "Desk 1000" })).pendingApproval).toBeNull();
  expect(await promote({ "contacts.txt": "Desk 2000" })).toEqual({
    "contacts.txt": "70_Sources/phones",
    "copy.txt": "70_Sources/copy",
  });
  expect(await article("70_Sources/phones")).toContain("Desk 2000");
  expect(await host.knowledgeBase.listArticles()).toHaveLength(2);
});

test("a second approval of documents that are filed by then names them as written", async () => {
  const { host, stage, approve, approval, reports } = await start();
  await stage(threeFiles);
  const sourceIds = approval()!.knowledgeBase!.sourcePromotion!.sourceIds;
  // Another session can hold an approval for the same documents, so two of them are open at once.
  // The second is decided first.
  const other = host.createSessionDraft().id;
  const { pendingApproval } = await host.promoteLlmWikiSources({ sourceIds, sessionId: other });
  await host.resolveApproval({ sessionId: other, approvalId: pendingApproval!.id, decision: "approve" });
  await approve();
  // The first approval finds its three articles already filed. It reports them as written and
  // doesn't ask again or count them as left over.
  expect(reports()).toMatchObject([{ outcome: "written", written: { count: 3 }, unwritten: { count: 0 } }]);
});

test("once its record is cleared, an article is replaced only from the same path or the same content", async () => {
  const { host, promote, article } = await start();
  // The id is read before the records are cleared, because it is looked up through the record.
  // After clearing, the next import has only the articles in the vault to go by.
  const promoteAndClear = async (path: string, text: string) => {
    const articleId = (await promote({ [path]: text }))[path];
    await host.clearLlmWikiSourceRecords({ includePromoted: true });
    return articleId;
  };
  expect(await promoteAndClear("a/rent.txt", "八千元")).toBe("70_Sources/rent");
  // Same name, but another path and another text: this must get an article of its own and leave
  // the first one as it was.
  const other = await promoteAndClear("b/rent.txt", "三千元");
  expect(await article("70_Sources/rent")).toContain("八千元");

  expect(await promoteAndClear("b/rent.txt", "四千元")).toBe(other);
  expect(await promoteAndClear("a/rent.txt", "九千元")).toBe("70_Sources/rent");
  // The path is new, but the text equals what the article holds since the line before, which is
  // enough to find it again.
  expect(await promoteAndClear("moved/rent.txt", "九千元")).toBe("70_Sources/rent");
  expect(await host.knowledgeBase.listArticles()).toHaveLength(2);
});

test("a source whose article was deleted can be promoted again", async () => {
  const { host, promote, article } = await start();
  await promote({ "rent.txt": "八千元" });
  // The file is removed behind the host's back, so the record still names an article that no
  // longer exists. The snapshot must report it as null, which makes the unchanged source
  // promotable again.
  rmSync(host.knowledgeBase.pathForArticle("70_Sources/rent"));
  expect((await host.getLlmWikiSourceNormalizerSnapshot()).sources).toMatchObject([{ promotedArticleId: null }]);
  await promote({ "rent.txt": "八千元" });
  expect(await article("70_Sources/rent")).toContain("八千元");
});

/**
 * Tests above use this too. That works because their callbacks run after the module has been
 * evaluated. The names sort as a, b, c, so the article ids follow in that order.
 */
const threeFiles = { "a.txt": "a", "b.txt": "b", "c.txt": "c" };

test("a note that is saved while the articles are written is skipped and named", async () => {
  const { host, stage, whenDone, approve, article, reports } = await start();
  await stage(threeFiles);
  // Set after `stage`, so it hooks into the writing and not the tagging. `a` has been written when
  // the note takes the place of `b`, and `c` must still follow.
  whenDone(1, () => writeFiles(host.knowledgeBaseVaultDir, { "70_Sources/b.md": "Mine." }));
  await approve();
  expect(await article("70_Sources/b")).toBe("Mine.");
  expect(reports()).toMatchObject([{ written: { count: 2 }, changed: { named: ["70_Sources/b"] } }]);
  const { sources } = await host.getLlmWikiSourceNormalizerSnapshot();
  // The skipped source keeps its record without an article, so it can be promoted later.
  expect(sources.filter(({ promotedArticleId }) => !promotedArticleId)).toMatchObject([{ originalName: "b.txt" }]);
});

test("a note that is saved before the approval has the user asked again, and told why", async () => {
  const { host, stage, approve, approval, reports } = await start();
  await stage(threeFiles);
  // Here the note is there before the writing starts. Nothing is skipped: the whole approval is
  // asked again, with `isAskedAgain` set.
  writeFiles(host.knowledgeBaseVaultDir, { "70_Sources/b.md": "Mine." });
  await approve();
  expect([reports(), approval()?.knowledgeBase]).toMatchObject([[{ outcome: "asked_again" }], { isAskedAgain: true }]);
});

test("each stage can be stopped, and keeps what it has finished", async () => {
  const { host, workspace, stage, whenDone, approve, approval, reports, gateway } = await start();
  const paths = [writeFiles(workspace, threeFiles)];
  // Stopping after two of three files leaves one as remaining, not as failed.
  whenDone(2, () => host.sourceWork.stop("importing"));
  const { sources, ...counts } = await host.normalizeLlmWikiSources({ paths });
  expect(counts).toMatchObject({ ready: 2, failed: 0, remaining: 1 });

  // The stop must not wait for a model that is slow to answer.
  gateway.scriptReplies({ text: "", heldUntil: new Promise(() => {}) });
  // One of the two imported sources waits for the reply that never comes, so the first progress
  // comes from the other. The promotion can then end only if the stop breaks off the held call.
  whenDone(1, () => host.sourceWork.stop("tagging"));
  const { obstacle } = await host.promoteLlmWikiSources({ sourceIds: sources.map(({ sourceId }) => sourceId) });
  expect([obstacle, Boolean(approval())]).toEqual(["stopped", false]);

  // Imports the three files again, so the one that the first stop left out is now included.
  await stage(threeFiles);
  whenDone(1, () => host.sourceWork.stop("writing"));
  await approve();
  expect(reports()).toMatchObject([{ outcome: "stopped", written: { count: 1 }, unwritten: { count: 2 } }]);
  // The article written before the stop stays committed, and its record below points to it.
  expect(await commitSubjects(host.knowledgeBaseVaultDir)).toEqual(["[wiki] create 70_Sources/a"]);
  expect((await host.getLlmWikiSourceNormalizerSnapshot()).sources[0]?.promotedArticleId).toBe("70_Sources/a");
});

test("what was written before a kill counts as added, and only the rest can still be", async () => {
  const thread = await start();
  await thread.stage({ "a.txt": "One", "b.txt": "Two", "c.txt": "Three" });
  // Resolving with the promise of the restart means that `killed` settles once the restart has
  // finished.
  const killed = new Promise<Promise<void>>((begun) => thread.whenDone(2, () => begun(thread.restart())));
  // This approval is cut off by the restart, so it isn't awaited and its rejection is swallowed.
  thread.respond().catch(() => {});
  await await killed;
  // Reads `thread.host` on each poll, so it asks the host that is there after the restart. Polling
  // leaves that host time to work out what had been written.
  const promotable = async () => (await thread.host.getLlmWikiSourceNormalizerSnapshot()).sources.filter(isPromotable);
  await expect.poll(promotable).toMatchObject([{ originalName: "c.txt" }]);
  const { knowledgeBaseVaultDir } = thread.host;
  // The two articles from before the kill end up in one commit of their own.
  await expect
    .poll(() => commitSubjects(knowledgeBaseVaultDir))
    .toContainEqual(expect.stringContaining("write 2 articles"));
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
  // Turns the first imported record into a meeting by editing the manifest directly. This relies
  // on `weekly.md` being imported first, as in the list of paths.
  const { sources } = await updateSourceManifest(vaultDir, ([first, second]) => [{ ...first!, ...meeting }, second!]);

  await host.promoteLlmWikiSources({ sourceIds: sources.map(({ sourceId }) => sourceId) });
  // The rule comes after the proposal and blocks just the second article. The meeting is therefore
  // written before the failure.
  thread.setRules("files", { deny: [`${vaultDir}/70_Sources/`] });
  await thread.approve();
  expect(thread.reports()).toMatchObject([
    { outcome: "failed", written: { named: [meeting.suggestedArticleId] }, unwritten: { named: ["70_Sources/rent"] } },
  ]);
  expect(await thread.article(meeting.suggestedArticleId)).toMatch(
    /^# weekly\.md\n\n续签一年\n\n---\n\n## 来源\n- 会议：/,
  );
  // The older minutes are removed as soon as the new ones are written, even though the promotion
  // fails after that.
  expect(await thread.article("50_Meetings/old")).toBeUndefined();
});

test("a meeting in the folder of an earlier one leaves its minutes alone, also once their record was cleared", async () => {
  const { host, workspace, approve, article } = await start();
  const suggestedArticleId = "50_Meetings/20260101-weekly";
  // Both rounds use the same suggested id and the same `sha256`, and clear the records at the end.
  // The second meeting must still not replace the first, although a plain file with the same
  // content would.
  for (const text of ["续签一年", "搬到三楼"]) {
    await host.normalizeLlmWikiSources({ paths: [join(writeFiles(workspace, { "weekly.md": text }), "weekly.md")] });
    const { sources } = await updateSourceManifest(host.knowledgeBaseVaultDir, ([source]) => [
      { ...source!, kind: "meeting", suggestedArticleId, sha256: "meeting-transcript" },
    ]);
    await host.promoteLlmWikiSources({ sourceIds: [sources[0]!.sourceId] });
    await approve();
    await host.clearLlmWikiSourceRecords({ includePromoted: true });
  }
  expect(await article(suggestedArticleId)).toContain("续签一年");
  expect(await host.knowledgeBase.listArticles()).toHaveLength(2);
});

test("the model is paid once for a source's tags, also when the card is rejected", async () => {
  const { host, stage, respond, approval, gateway } = await start();
  await stage({ "rent.txt": "八千元" });
  const { preview } = approval()!.knowledgeBase!.batch![0]!;
  await respond({ decision: "reject" });
  // Counted after the rejection, so that any further request for tags would show up in the
  // comparison below.
  const asked = gateway.modelRequests.length;
  const { sources } = await host.getLlmWikiSourceNormalizerSnapshot();
  await host.promoteLlmWikiSources({ sourceIds: sources.map(({ sourceId }) => sourceId) });
  // An equal preview shows that the tags were taken from what was kept and not dropped with the
  // rejected card.
  expect(approval()!.knowledgeBase!.batch![0]!.preview).toEqual(preview);
  expect(gateway.modelRequests).toHaveLength(asked);
});

const refused = refusal(402, "insufficient_balance", "top up");

test("a model that keeps refusing isn't asked about every document", async () => {
  const { stage, approval, gateway } = await start();
  const files = Array.from({ length: 16 }, (_, index) => [`${index}.txt`, `Text ${index}`] as const);
  // One refusal is scripted for each of the 16 files, so a loop that didn't give up would use them
  // all.
  gateway.scriptReplies(...files.map(() => refused));
  await stage(Object.fromEntries(files));
  expect(gateway.modelRequests.length).toBeLessThan(16);
  // The documents that the model wasn't asked about are still proposed, marked as untagged.
  expect(approval()!.knowledgeBase!.batch!.every(({ preview }) => preview!.isUntagged)).toBe(true);
});

test("articles that a refusing model leaves without tags say so, and get them later as they are by then", async () => {
  const { host, stage, approve, approval, reports, article, gateway } = await start();
  gateway.scriptReplies(refused, refused, refused);
  await stage(threeFiles);
  expect(approval()!.knowledgeBase!.sourcePromotion!.taggingFailure).toBe("模型服务的额度已用完");
  await approve();
  expect(reports()).toMatchObject([{ outcome: "written", untagged: 3 }]);

  const path = join(host.knowledgeBaseVaultDir, "70_Sources/b.md");
  // An edit made between the promotion and the late tagging. The tags must be added to the article
  // as it is now, not to a text rebuilt from the source.
  writeFileSync(path, `${readFileSync(path, "utf8")}\nAdded by hand.\n`);
  const { sources } = await host.getLlmWikiSourceNormalizerSnapshot();
  expect(sources.every(({ isUntagged }) => isUntagged)).toBe(true);
  await host.promoteLlmWikiSources({ sourceIds: sources.map(({ sourceId }) => sourceId) });
  // Adding tags and a summary takes no line away, so no preview may list a loss.
  expect(approval()!.knowledgeBase!.batch!.flatMap(({ preview }) => preview!.lost ?? [])).toEqual([]);
  await approve();
  // The summary stands as a quoted line, and the line added by hand still comes after it.
  expect(await article("70_Sources/b")).toMatch(/^> \S.*Added by hand\.$/ms);
  expect((await host.knowledgeBase.readArticle("70_Sources/b"))?.tags).not.toEqual([]);
  const after = await host.getLlmWikiSourceNormalizerSnapshot();
  expect(after.sources.some(({ isUntagged }) => isUntagged)).toBe(false);
});

test("an answer that holds no tags is told in words, without the parser's", async () => {
  const { stage, approval, gateway } = await start();
  // A sentence without an object makes `JSON.parse` throw. The user gets the fixed wording for an
  // unusable answer, while the parser's message stays in the log.
  gateway.scriptReplies({ text: "好的，这是一份租约。" });
  await stage({ "rent.txt": "八千元" });
  expect(approval()!.knowledgeBase!.sourcePromotion!.taggingFailure).toBe("模型没有按要求的格式回答");
});

test("documents that were added between two turns belong to neither, and the model knows of them", async () => {
  const { stage, approve, approval, ask, gateway, session } = await start();
  await ask("Hello", { text: "Hi." });
  await stage({ "rent.txt": "八千元" });
  // The approval was made outside a turn, so it has no message to belong to, and neither may its
  // results.
  expect(approval()!.turnMessageId).toBeNull();
  await approve();
  expect(session().toolActionResults?.filter(({ turnMessageId }) => turnMessageId)).toEqual([]);
  await ask("What did I just add?", { text: "A lease." });
  // The model learns of the article through the next request, which names its id.
  expect(JSON.stringify(gateway.modelRequests.at(-1))).toContain("70_Sources/rent");
});

test("the card shows what an article that was edited by hand would lose", async () => {
  const { host, promote, stage, approval } = await start();
  await promote({ "rent.txt": "八千元" });
  const path = join(host.knowledgeBaseVaultDir, "70_Sources/rent.md");
  writeFileSync(path, `${readFileSync(path, "utf8")}\n押金两个月。\n`);
  // The source has changed, so the article is rebuilt from the new text. Both the old text and the
  // line added by hand would go, and the card must list them.
  await stage({ "rent.txt": "九千元" });
  const [{ preview }] = approval()!.knowledgeBase!.batch as [KnowledgeWriteItem];
  expect(preview!.lost!.text.split("\n")).toEqual(expect.arrayContaining(["八千元", "押金两个月。"]));
});
