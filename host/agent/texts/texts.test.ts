/*
 * Checks the text helpers with small literal inputs: preludes and phases, topic keys, file lists,
 * save requests, page evidence and retrieval notices. The cases share no state, so each can be run
 * or changed alone.
 */
import { expect, test } from "vitest";
import { compactFileListForApproval } from "./approval-details.ts";
import { buildPromptAssistantMessage, buildSubmitPlanPhases } from "./local-action.ts";
import { wikiRetrievalNotices } from "./retrieval-notices.ts";
import { extractSavePathFromContinuation, isLlmWikiAgentRunSaveTask } from "./save-requests.ts";
import { normalizeSearchWebTopicKey } from "./search-topic.ts";
import {
  extractHtmlAttributeValues,
  extractHtmlTagTexts,
  inferWebsiteClonerLocaleFromUrl,
} from "./website-evidence.ts";

test("a staged action has a prelude only in developer mode, and its phases depend on the export", () => {
  const localActionIntent = { type: "scan-pdf-directory", outputPath: "/out.csv" };
  const turn = {
    providerCompletion: { mode: "provider", content: "Prose" } as const,
    localActionIntent,
    stagedCommand: null,
  };
  expect(buildPromptAssistantMessage({ ...turn, developerModeEnabled: false })).toBe("");
  // The four line breaks are the heading's own end plus three blank lines, two of which stand for
  // the absent attachment and fallback lines.
  expect(buildPromptAssistantMessage({ ...turn, developerModeEnabled: true })).toMatch(
    /staging\n{4}I have not .* CSV export/,
  );
  expect(buildSubmitPlanPhases(localActionIntent)[2]).toEqual({ name: "Approve and export CSV", status: "active" });
});

test("searches of one topic share a key", () => {
  // Both come down to "vue|路由": the full-width letters are normalised, the site filter, filler
  // words and year dropped, and the words sorted.
  expect(normalizeSearchWebTopicKey("Ｖｕｅ 路由 最新更新日志 2026 site:a.test")).toBe(
    normalizeSearchWebTopicKey("路由 the vue"),
  );
  // A version number is no year, so it stays in the key.
  expect(normalizeSearchWebTopicKey("vue 3")).not.toBe(normalizeSearchWebTopicKey("vue 2"));
});

test("preferred files come first, and the rest is counted", () => {
  // "x" isn't required and drops out. "src/c" matches "SRC\c" and keeps the preferred spelling,
  // "a" fills the limit of 2, and 4 - 2 leaves 2 to count.
  expect(compactFileListForApproval(["a", "b", "SRC\\c", "d"], ["x", "src/c"], 2)).toMatch(
    /^src\/c、a 等（另 2 个文件/,
  );
});

// The third case has a label, but not on the last line, so the Windows path wins; it ends at the
// quote.
test.each([
  ['好的\n另存为: @"/tmp/a b.txt" ', "/tmp/a b.txt"],
  ["Save the story to: out.md", "out.md"],
  ["保存到：桌面\n也就是 'C:\\Users\\a.txt'", "C:\\Users\\a.txt"],
  ["save it somewhere", null],
])("the save path of %j is %s", (text, path) => {
  expect(extractSavePathFromContinuation(text)).toBe(path);
});

// The first case spans two lines, which the patterns can match only after the text is joined into
// one. The last one names an article, not a run.
test.each([
  ["Please SAVE\nthis run", true],
  ["把这次的任务留存一下", true],
  ["沉淀下来", true],
  ["保存这篇文章", false],
])("%j asks to save the run: %s", (text, expected) => {
  expect(isLlmWikiAgentRunSaveTask(text)).toBe(expected);
});

test("a page tells its locale, headings and attribute values", () => {
  // One address for each outcome: a mapped segment, a plain locale, a segment that is no locale,
  // and text that is no URL.
  const locales = ["https://a.test/ZH-TW/x", "https://a.test/pt-BR", "https://a.test/pricing", "a.test"];
  expect(locales.map(inferWebsiteClonerLocaleFromUrl)).toEqual(["zh-Hant", "pt-br", "default", null]);
  // Holds the traps: mixed case in a tag pair, a repeated and an empty heading, `<header>`, which
  // only begins like a heading, `data-alt`, and a double quote within single quotes.
  const html = `<H1 id="a">One</h1><h2>One</h2><h2></h2><header>No</header><img data-alt="no" ALT = ' it"s '>`;
  expect(extractHtmlTagTexts(html, "h[12]", { visibleText: (text) => text })).toEqual(["One"]);
  expect(extractHtmlAttributeValues(html, "alt")).toEqual(['it"s']);
});

test("each way of searching the knowledge base is noted once", () => {
  const failed = 'kb_search failed: network\n{"retrieval":{"mode":"hybrid","outcome":"failed"}}';
  // The two failures merge into one notice, the third has no record to read, and the fourth
  // belongs to `read_file`, so its semantic mode goes unmentioned.
  const contents = [failed, failed, "no JSON", '{"retrieval":{"mode":"semantic"}}'];
  const calls = contents.map((_, index) => ({
    id: `${index}`,
    name: index < 3 ? "kb_search" : "read_file",
    input: {},
  }));
  const results = contents.map((content, index) => ({ tool_use_id: `${index}`, content }));
  expect(wikiRetrievalNotices(calls, results)).toMatchObject([{ detail: expect.stringContaining("未能完整读取") }]);
});
