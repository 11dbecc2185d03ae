/*
 * Checks that a created document's address becomes a link in both languages, and that English
 * rewords the lines around it.
 */
import { afterEach, expect, test } from "vitest";
import { feishuResultText } from "./feishu-texts.ts";
import { setLanguage } from "./texts.ts";

const created =
  "已创建：https://a.feishu.cn/docx/b\nRevision: 1\n回读或内容尚未确认，请打开已有链接核对，不要重复创建。";

// The language is shared by the tests, so each one has to leave it Chinese.
afterEach(() => setLanguage("zh-CN"));

test("a new document's link can be clicked, and its result is told in English too", () => {
  // "$&" stands for the matched address, which the link carries as both label and target.
  expect(feishuResultText(created)).toBe(created.replace("https://a.feishu.cn/docx/b", "[$&]($&)"));
  setLanguage("en-US");
  expect(feishuResultText(created)).toMatch(/^Created: \[https:.*\nRevision: 1\nIts text could/);
  const unknown = "FEISHU_REMOTE_OUTCOME_UNKNOWN：无法确认创建结果，请先到飞书核对，不要重复创建。";
  expect(feishuResultText(unknown)).toMatch(/^FEISHU_REMOTE_OUTCOME_UNKNOWN: The document may/);
});
