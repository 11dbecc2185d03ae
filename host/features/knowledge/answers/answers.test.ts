/*
 * Checks how questions are told apart and what each way of answering returns. Apart from the cases
 * on intent, each test opens a vault from a map of paths to Markdown and asks it through its base.
 * No model or embedding service is called: the one test that needs them passes in functions of its
 * own.
 */
import { join } from "node:path";
import { expect, test, vi } from "vitest";
import { createTestFolder } from "../../../test-folder.fixture.ts";
import { buildPromotedSourceArticleContent } from "../promotion/promoted-articles.ts";
import { createBaseRecord } from "../sources/source-record.ts";
import { openVault } from "../vault.fixture.ts";
import { detectEnumerationIntent } from "./enumeration-question.ts";

/**
 * The tests rely on these exact articles: three in all, one of them a meeting, and one link, from
 * the meeting to the profile. Another file or tag here changes the expected lists and counts.
 */
const library = {
  "00_Profile/me.md": "一名产品经理。",
  "50_Meetings/weekly.md":
    "---\nname: 周会\nkind: meeting\ntags: [Team]\n---\n## 议题\n仓库租金\n## 结论\n续签一年，见 [[me]]",
  "pets.md": "The kitten sleeps all day.",
};
const citedIds = ({ citations }: { citations: { articleId: string }[] }) => citations.map(({ articleId }) => articleId);

// The last four questions are worded like lists but ask about what the texts say, so they must
// give null and go to the search. The first of these asks what the meeting cites, which is the
// reverse of a backlink.
test.each([
  ["有哪些会议纪要？", { kind: "by-kind", sourceKind: "meeting" }],
  ["Which PDF files do I have?", { kind: "by-format", format: "pdf" }],
  ["知识库里有什么", { kind: "inventory" }],
  ["list all my notes", { kind: "inventory" }],
  ["有哪些招聘相关的资料", { kind: "by-tag", tag: "招聘" }],
  ["标签为「预算」的条目", { kind: "by-tag", tag: "预算" }],
  ["哪些笔记引用了 [[关于我]]", { kind: "backlink", target: "关于我" }],
  ["what links to pets?", { kind: "backlink", target: "pets" }],
  ["周会引用了哪些资料", null],
  ["有哪些会议提到预算", null],
  ["这个项目有哪些风险", null],
  ["退货有哪些规则", null],
])("the question %j", (question, intent) => {
  expect(detectEnumerationIntent(question)).toEqual(intent);
});

test("a list is answered from the inventory, and a tag that nobody uses is searched for", async () => {
  const { base } = openVault(library);
  expect(await base.answer("有哪些会议纪要")).toMatchObject({
    mode: "enumeration",
    answer: "共有 1 条会议纪要：\n\n1. 周会（标签：Team）",
  });
  expect(citedIds(await base.answer("谁引用了 me"))).toEqual(["50_Meetings/weekly"]);
  // No article has this tag, so the inventory gives null and the search finds the words in the
  // meeting's text. The index is missing because this vault was never reindexed.
  expect(await base.answer("有哪些仓库租金的资料")).toMatchObject({
    mode: "extractive",
    retrieval: { reason: "index_missing" },
  });
});

test("what the host itself writes into an answer is in the user's language", async () => {
  const { base } = openVault(library, { language: () => "en-US" });
  const { answer } = await base.answer("What is in the knowledge base?");
  expect(answer).toMatch(/^In the knowledge base, newest first \(3\):\n\n.*周会 \(Tags: Team\)/s);
  // An empty vault gets a sentence of its own instead of a heading with a count of zero.
  expect((await openVault({}, { language: () => "en-US" }).base.answer("list all my notes")).answer).toMatch(
    /^There is/,
  );
});

test("by words, questions in either language find their source, and the three ways of finding nothing differ", async () => {
  const { base } = openVault(library);
  const ids = async (question: string) => citedIds(await base.answerLocalText(question));
  expect([await ids("我是谁"), await ids("租金多少"), await ids("Kitten?")]).toEqual([
    ["00_Profile/me"],
    ["50_Meetings/weekly"],
    ["pets"],
  ]);

  // The three vaults are, in order, one without a match, one without articles and one whose folder
  // doesn't exist. The expected outcomes below follow the same order.
  const missing = openVault({}, { vaultDir: join(createTestFolder(), "gone") }).base;
  const answers = await Promise.all([base, openVault().base, missing].map((one) => one.answerLocalText("zebra")));
  expect(answers.map(({ retrieval }) => retrieval?.outcome)).toEqual(["no-match", "empty", "failed"]);
});

test("by words, a question finds another form of its subject", async () => {
  expect(citedIds(await openVault(library).base.answerLocalText("Where are the kittens?"))).toEqual(["pets"]);
});

// Each text shares the question's phrasing but not its subject. In the second pair "fee" also
// stands inside "coffee", so a match within a word must not count.
test.each([
  ["How many vacation days do I get?", "How many parameters do you show? As many as you get."],
  ["What is the fee?", "What is the best coffee?"],
  ["Wie viele Urlaubstage habe ich?", "Wie viele Parameter habe ich?"],
  ["Combien de congés avons-nous ?", "Combien de paramètres avons-nous ?"],
  ["¿Cuántos días de vacaciones tengo?", "¿Cuántos parámetros tengo?"],
  ["我有多少天年假？", "这个函数有多少个参数？我有三个。"],
])("by words, %j isn't answered from a text that only asks alike", async (question, text) => {
  const { base } = openVault({ "readme.md": text });
  expect(await base.answerLocalText(question)).toMatchObject({ mode: "insufficient", citations: [] });
});

test("by meaning, a source is found without a shared word and comes with what follows it", async () => {
  // Texts with either word get the same vector and others one at a right angle to it, so "lease?"
  // meets the Chinese section on rent without sharing a word with it.
  const embedder = async (texts: string[]) => texts.map((text) => (/租金|lease/.test(text) ? [1, 0] : [0, 1]));
  // The first call succeeds and later ones fail, so the two questions below must stay in this
  // order.
  const synthesizer = vi.fn().mockResolvedValueOnce({ answer: " One year [1]. " }).mockRejectedValue(new Error("down"));
  const { base } = openVault(library, { embedder, synthesizer });
  // The vectors must exist before the first question, or there is nothing to compare by meaning.
  await base.reindex();
  expect(await base.answer("lease?")).toMatchObject({
    mode: "synthesized",
    answer: "One year [1].",
    citations: [{ title: "周会", snippets: ["## 议题\n仓库租金", "## 结论\n续签一年，见 [[me]]"] }],
  });
  // The pattern spans the end of the search's warning and the start of the answer's, which shows
  // that both are kept.
  expect(await base.answer("lease?")).toMatchObject({
    mode: "extractive",
    warning: expect.stringMatching(/混合检索。 Reasoning synthesis unavailable/),
  });
});

test("a count over a table sees every row", async () => {
  // Each third row is about energy, so of 150 rows 50 drop out and 100 have to be counted. The
  // summary leaves out 20, so it lists 80.
  const row = (number: number) =>
    `## Row ${`${number}`.padStart(4, "0")} - 成果${number}\n\n- Category: ${number % 3 ? "人工智能" : "能源"}`;
  const { base } = openVault({
    "t.md": `## Row Records\n\n${Array.from({ length: 150 }, (_, index) => row(index + 1)).join("\n\n")}`,
  });
  const { answer } = await base.answer("人工智能成果总共几个");
  expect(answer).toMatch(
    /^表格精确汇总：字段归类为“人工智能”的记录共 100 项。.*1\. 成果1\n {3}- 领域\/业务板块：人工智能.*还有 20 项未在本摘要中展开。$/s,
  );
});

const rule = "酒店每晚不超过 600 元。";
// The patterns are anchored at the start, so any import details in front of the passage would fail
// them. In the last case the rule stands behind 40,000 characters without a line break, so the
// excerpt has to begin with an ellipsis and still reach the end.
test.each([
  ["a short file", rule, /^酒店每晚不超过 600 元。$/],
  ["a file of many words", `${rule}${" word".repeat(600)}`, /^酒店每晚不超过 600 元。 word/],
  ["a file with sections", `## 住宿\n${rule}`, /^## 住宿\n酒店每晚不超过 600 元。$/],
  [
    "the end of a long Chinese section",
    `${"出差须事先申请。".repeat(5_000)}${rule}`,
    /^…出差须.*酒店每晚不超过 600 元。$/,
  ],
])("an answer by words from %s holds the passage, and nothing of how it was imported", async (_, text, answer) => {
  const file = { sourceId: "s", originalPath: "/差旅.txt", originalName: "差旅.txt", extension: ".txt" };
  const source = createBaseRecord({ ...file, sha256: "abc", sizeBytes: 1 }, "");
  const { base } = openVault({ "70_Sources/差旅.md": buildPromotedSourceArticleContent(source, text, "") });
  // The long English file can yield further excerpts that start with "word"; they are cut off
  // before the comparison.
  expect((await base.answerLocalText("差旅的酒店每晚多少")).answer.split("\n\nword")[0]).toMatch(answer);
});
