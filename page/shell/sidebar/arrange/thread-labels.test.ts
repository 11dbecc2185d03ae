/*
 * Pins down how raw thread titles become the labels that the sidebar shows, how a studio's order
 * is read from a title, and how the full time is written. Labels depend on the language of the
 * page; all tests but one expect the Chinese words.
 */
import { expect, test } from "vitest";
import type { RecentSessionSummary } from "../../../../shared/session/recent-session.ts";
import { setLanguage } from "../../../texts/texts.ts";
import { compactThreadTitle, formatFullSessionTime, orderedInStudio, threadTitle } from "./thread-labels.ts";

const thread: RecentSessionSummary = {
  id: "thread",
  title: "",
  lastPrompt: "",
  updatedAt: "",
  workspaceName: "",
  workspacePath: "",
  lifecycleState: "completed",
  isRunning: false,
};

// Polite openings, repeated blanks and trailing dots go, and a long document path shrinks to a
// label that keeps its extension. A title of which nothing remains becomes a new chat.
test.each([
  ["请帮我整理会议纪要，然后  发给团队", "整理会议纪要，然后 发给团队"],
  ["请假申请流程", "请假申请流程"],
  ['@"C:\\Users\\me\\Report.docx 翻译', "本地文档任务.docx 翻译"],
  ["C:\\short.txt", "C:\\short.txt"],
  ["Plan...", "Plan"],
  ["请帮我", "新对话"],
])("%s is shown as %s", (title, shown) => {
  expect(compactThreadTitle(title)).toBe(shown);
});

// A leading command is dropped only if words follow it; a path such as "/etc/hosts" is no command.
test.each([
  ["/ppt-corvanta 季度述职", "季度述职"],
  ["/ppt-corvanta", "/ppt-corvanta"],
  ["/etc/hosts is empty", "/etc/hosts is empty"],
  ["New task for site", "新对话"],
  ["Prompt Corvanta · A cat", "Corvanta-Vidora · A cat"],
  ["/clip-corvanta 请使用已选择的「品牌」样式生成动画。目标：新品片头", "新品片头"],
  [
    "/clip-corvanta Create the animation with the selected “Brand” style.",
    "Create the animation with the selected “Brand” style.",
  ],
])("the title %s reads %s", (title, shown) => {
  expect(threadTitle({ title, workspacePath: "/projects/site" })).toBe(shown);
});

test.each([
  [{ title: "Prompt Corvanta · 请帮我画一只猫" }, "画一只猫"],
  [{ title: "Prompt Corvanta · " }, null],
  [{ title: "Prompt Corvanta · A cat", isNamed: true as const }, null],
  [{ title: "A cat" }, null],
])("what the studio was asked for in the thread %j", (changes, order) => {
  expect(orderedInStudio({ ...thread, ...changes })).toBe(order);
});

test("a title without words is a new chat in the language of the page", () => {
  setLanguage("en-US");
  expect(compactThreadTitle("...")).toBe("New chat");
  // The language outlasts the test, so it is set back for those that follow.
  setLanguage("zh-CN");
});

test("the full time is local, and a text that names no time stays as it is", () => {
  // Month 2 is March. Built from local parts and handed over as UTC, the time reads the same in
  // every time zone.
  expect(formatFullSessionTime(new Date(2026, 2, 7, 9, 5, 5).toISOString())).toBe("2026-03-07 09:05:05");
  expect(formatFullSessionTime("yesterday")).toBe("yesterday");
});
