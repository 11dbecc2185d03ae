/*
 * Checks which texts become a write intent, which article a remembered fact goes to, and what the
 * note of a run contains. `intentOf` passes a session without messages, so its cases depend on the
 * text alone.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import { readFrontMatter } from "../../../core/front-matter.ts";
import { createMessage } from "../../../core/records/session-message.ts";
import { buildLlmWikiSlashWriteIntent } from "./slash-command.ts";

const intentOf = (text: string) => buildLlmWikiSlashWriteIntent(text, { messages: [] });

// The third text speaks of code and not of answers, hence the work heading; its line break passes
// as blanks after the colon. In the last, the slug keeps the whole fact, so no digest follows it.
test.each([
  ["记住：我们决定用 SQLite", { articleId: "20_Decisions/03-recent-decisions", heading: "决定" }],
  ["remember: I prefer short answers", { articleId: "00_Profile/01-about-me", heading: "回答偏好" }],
  ["记住到我的知识库：\n我习惯上午写代码", { heading: "工作偏好", content: "我习惯上午写代码" }],
  [
    "save to my knowledge base: 周三开周会",
    { articleId: expect.stringMatching(/^40_AgentRuns\/[\d-]{10}-remember-周三开周会$/) },
  ],
])("%j is a write", (text, expected) => {
  expect(intentOf(text)).toMatchObject(expected);
});

// A fact must follow a colon and fit on one line, which is why the bare command and the two-line
// text give null.
test.each([" ", "上周的会议结论是什么", "记住", "记住：一\n二"])("%j is none", (text) => {
  expect(intentOf(text)).toBeNull();
});

// If two neighbouring blank runs in a pattern could share these tabs, a failed match would try
// billions of splits.
test("a long run of blanks is passed once", () => {
  expect(intentOf(`save${"\t".repeat(100_000)}x`)).toBeNull();
});

test("two facts that differ in signs alone get two articles", () => {
  expect(intentOf("remember: She writes C#")?.articleId).not.toBe(intentOf("remember: She writes C++")?.articleId);
});

test("two facts that begin alike get two articles, whose front matter reads back", () => {
  // "Door: " and 30 of the x's fill the 36 characters of the title, so the ending is cut off and
  // only the digest in the id differs. The colon also tests the quoting of the name.
  const [one, other] = ["a", "b"].map((end) => intentOf(`remember: Door: ${"x".repeat(40)}${end}`)!);
  expect(one!.articleId).not.toBe(other!.articleId);
  expect(readFrontMatter(one!.content).data.name).toBe(`记住：Door: ${"x".repeat(30)}`);
});

test("the note of a run holds its last eight messages, without keys", () => {
  // Nine messages, m0 to m8: m0 falls out, so m1 must come directly below the heading.
  const messages = Array.from({ length: 9 }, (_, number) =>
    createMessage("user", "", `m${number} sk-abcdefghijklmnop`),
  );
  const { content } = buildLlmWikiSlashWriteIntent("save this agent run", { messages })!;
  expect(content).toContain("## 最近上下文\n- user: m1 [redacted-api-key]\n");
  expect(content).not.toContain("sk-abc");
});

test("the note of a run names the user's own day", () => {
  vi.stubEnv("TZ", "Asia/Shanghai");
  // 07:30 in Shanghai is 23:30 UTC of the day before, so the title says March 5 while the id, in
  // UTC, says March 4.
  vi.useFakeTimers({ now: Date.parse("2026-03-05T07:30:00+08:00"), toFake: ["Date"] });
  onTestFinished(() => void vi.useRealTimers());
  const { title, articleId } = buildLlmWikiSlashWriteIntent("save this agent run", { messages: [] })!;
  expect([title, articleId]).toEqual(["保存 AgentRun 记录：2026-03-05", "40_AgentRuns/20260304T233000Z-agent-run"]);
});
