/*
 * Replays a stored turn through the activity filter, the grouping and the titles, and compares the
 * resulting rows in Chinese and English. The records are read once, when the module loads, and
 * both languages use the same objects.
 */
import { readFileSync } from "node:fs";
import { expect, test } from "vitest";
import type { ToolActionResult } from "../../../../shared/agent/tool-action-result.ts";
import type { Language } from "../../../../shared/preferences/desktop-preferences.ts";
import type { TaskTimelineEntry } from "../../../../shared/session/progress/task-timeline.ts";
import { isToolTimelineActivity } from "./tool-activity.ts";
import { groupToolTimelineEntries, type ResultLookup, toolTimelineGroupTitle } from "./tool-groups.ts";
import { toolTimelineTitle } from "./tool-titles.ts";

/** What the host's timeline holds of a turn, with the results to which the entries refer. */
const recorded: { entry: TaskTimelineEntry; result?: ToolActionResult }[] = readFileSync(
  new URL("recorded-timeline.jsonl", import.meta.url),
  "utf8",
)
  .trim()
  .split("\n")
  .map((line) => JSON.parse(line));

/**
 * Finds the record by object identity, so it works only while the entries are passed on uncopied.
 */
const resultFor: ResultLookup = (entry) => recorded.find((record) => record.entry === entry)?.result;

/** The rows of the turn; those of a group stand indented below its title. */
function rows(language: Language): string[] {
  // Answers are taken out separately, because isToolTimelineActivity accepts them as part of the
  // conversation.
  const entries = recorded
    .map(({ entry }) => entry)
    .filter((entry) => entry.kind !== "assistant_segment" && isToolTimelineActivity(entry));
  return groupToolTimelineEntries(entries, resultFor).flatMap((group) => [
    toolTimelineGroupTitle(group, resultFor, language),
    ...(group.length > 1 ? group.map((entry) => `  ${toolTimelineTitle(entry, resultFor(entry), language)}`) : []),
  ]);
}

test("a stored turn reads as rows and groups in both languages", () => {
  // "读取" without "已" is the form for a state that is neither active nor done. The first message in
  // the service's group has no prefix either, yet the group reads as completed because the later
  // one did the same work.
  expect(rows("zh-CN")).toEqual([
    "已读取 2026 January.csv",
    "已搜索 total due",
    "读取 invoice-check",
    "已生成或更新文件",
    "  已写入 reminder.md",
    "  已修改 summary.md",
    "已执行 python3 totals.py \\ --month 1 命令",
    "已查看 https://www.example.com/rates",
    "已完成企业微信操作",
    "  发送消息 Finance",
    "  已发送消息 Finance",
    "正在执行 npm test 命令",
  ]);
  // "Read" is both the done and the other form in English, so the two states look alike here. An
  // action without a translation keeps its Chinese words.
  expect(rows("en-US")).toEqual([
    "Read 2026 January.csv",
    "Searched total due",
    "Read invoice-check",
    "Created or updated files",
    "  Wrote reminder.md",
    "  Edited summary.md",
    "Ran python3 totals.py \\ --month 1",
    "Fetched https://www.example.com/rates",
    "WeCom operations completed",
    "  发送消息 Finance",
    "  Completed: 发送消息 Finance",
    "Running npm test",
  ]);
});
