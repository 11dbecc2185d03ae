/*
 * Checks how entries and results become rows: which entries count as activity, what their titles
 * say in both languages, and how neighbours fold into groups with a title of their own. Most cases
 * go through toolEntry, whose default status is "completed", so the done form is expected unless a
 * case sets another status.
 */
import { expect, test } from "vitest";
import type { TaskTimelineEntry } from "../../../../shared/session/progress/task-timeline.ts";
import { action, artifact } from "../../turn/turn-records.fixture.ts";
import { toolEntry } from "../timeline-records.fixture.ts";
import { toolTimelineKind } from "./action-kinds.ts";
import { isToolTimelineActivity } from "./tool-activity.ts";
import { groupToolTimelineEntries, toolTimelineGroupTitle } from "./tool-groups.ts";
import { toolTimelineSource } from "./tool-source.ts";
import { toolTimelineTitle } from "./tool-titles.ts";

/**
 * Leaves the entry as the only source of titles and groups.
 */
const noResult = () => null;

// "Thread" must end at a word boundary, so "Threaded" passes, and "Turn" is bookkeeping only
// before "started" or "completed". "思考记录" has to be the whole title, whereas "网页取证" is caught
// anywhere in it.
test.each([
  ["Read invoice.csv", true],
  ["Thread created", false],
  ["submission settled", false],
  ["Threaded comments read", true],
  ["Turn the page", true],
  ["思考记录", false],
  ["思考记录 2", true],
  ["完成网页取证", false],
])("a tool event titled %s is activity: %s", (title, isActivity) => {
  expect(isToolTimelineActivity(toolEntry({ title }))).toBe(isActivity);
});

// The first case holds both a title and an operation, and the trimmed title wins. Of a detail with
// several lines only the first is used. "teleport" has no label of its own and falls back to that
// of a task.
test.each([
  ["its title", { title: " Sum up ", toolRef: { operation: "sum" } }, "Sum up"],
  ["its operation", { toolRef: { operation: "sum" } }, "sum"],
  ["its tool", { toolRef: { name: "propose_memory" } }, "propose_memory"],
  ["its own words", { toolRef: { name: "edit_file" }, detail: "Line 4\nLine 5" }, "Line 4"],
  ["the kind of its work", { toolRef: { actionKind: "download" } }, "Downloaded resources"],
  ["a task when the kind is new", { toolRef: { actionKind: "teleport" } }, "Processed task"],
] satisfies [string, Partial<TaskTimelineEntry>, string][])("a row without a target shows %s", (_, changes, title) => {
  expect(toolTimelineTitle(toolEntry(changes), null, "en-US")).toBe(title);
});

// A label gets the prefix of its state, "已" or "Completed: ", while a title already speaks for
// itself and gets none. "保存记忆" must read as a proposal, since the memory isn't saved until the
// user confirms it.
test.each([
  [{ title: "删除待办 failed" }, "删除待办失败", "Delete to-dos failed"],
  [{ title: "Write 2 files failed" }, "写入 2 个文件失败", "Write 2 files failed"],
  [{ title: "Run command failed" }, "运行命令失败", "Run command failed"],
  [{ toolRef: { label: "删除待办" } }, "已删除待办", "Completed: Delete to-dos"],
  [
    { toolRef: { label: "Install Python dependency: tabulate" } },
    "已安装 Python 依赖 tabulate",
    "Completed: Install Python dependency: tabulate",
  ],
  [{ toolRef: { label: "Verify diff summary" } }, "已核对改动摘要", "Completed: Verify diff summary"],
  [{ title: "Commit recorded" }, "已提交", "Commit recorded"],
  [{ title: "企业微信授权已生效" }, "企业微信授权已生效", "WeCom authorization is active"],
  [{ toolRef: { label: "读取技能", target: "PDF" } }, "已读取技能 PDF", "Completed: Read skill PDF"],
  [
    { toolRef: { label: "读取技能", target: "数据看板助手 · chart.md" } },
    "已读取技能 数据看板助手 · chart.md",
    "Completed: Read skill Dashboard Builder · chart.md",
  ],
  [{ toolRef: { label: "保存记忆", target: "Tests" } }, "已提议保存记忆 Tests", "Completed: Propose a memory Tests"],
  [{ title: "view_image 失败" }, "view_image 失败", "view_image failed"],
])("a row with %j speaks the user's language", (changes, chinese, english) => {
  const entry = toolEntry(changes);
  expect(toolTimelineTitle(entry, null, "zh-CN")).toBe(chinese);
  expect(toolTimelineTitle(entry, null, "en-US")).toBe(english);
});

test("a result tells what its entry leaves out", () => {
  // The entry says "task" and the result says "write", so these lines show that the result wins.
  // The file name comes from the planned path, as there are no artifacts.
  const result = action({
    actionKind: "write",
    metadata: { actionPlan: { destinationPath: "/projects/out/report.md" }, wecomDownload: true },
  });
  const entry = toolEntry({ toolRef: { actionKind: "task" } });
  expect(toolTimelineKind(entry, result)).toBe("write");
  expect(toolTimelineTitle(entry, result, "en-US")).toBe("Wrote report.md");
  expect(toolTimelineSource(entry, result)?.id).toBe("wecom");
  // The service is known from the result alone, and it heads the title even for a single row.
  const inFeishu = () => action({ metadata: { source: "feishu" } });
  expect(toolTimelineGroupTitle([entry], inFeishu, "zh-CN")).toContain("飞书");
  expect(toolTimelineGroupTitle([entry], inFeishu, "en-US")).toContain("Feishu");
  // Neither entry has a group id; the one in their results is enough to fold them.
  const other = toolEntry({ sequence: 2 });
  expect(groupToolTimelineEntries([entry, other], () => action({ groupId: "a" }))).toEqual([[entry, other]]);
});

/**
 * The changes replace the whole toolRef instead of merging into it. Without them, all these
 * entries share operation and target, so a later completed one settles an earlier failure.
 */
const wecom = (status: TaskTimelineEntry["status"], changes: Partial<TaskTimelineEntry> = {}) =>
  toolEntry({ status, toolRef: { source: "wecom", operation: "send", target: "Finance" }, ...changes });
/**
 * Has no target, so two such entries can be matched only by their toolId.
 */
const todoList = { source: "wecom", operation: "todo.list", toolId: "call-1" };
const authorization = {
  kind: "approval",
  approvalRef: { approvalId: "approval-1", approvalKind: "wecom_authorization" },
} as const;

// A waiting entry outranks a failed or running one, and a running one outranks a failed one. A
// failure after a success still counts, but not one that a later success settles. The interrupted
// entry is also cancelled, and the notice is checked first.
test.each([
  [[wecom("failed"), wecom("pending")], "企业微信 · 等待确认", "WeCom · Waiting"],
  [[wecom("pending", authorization), wecom("running")], "企业微信 · 等待授权", "WeCom · Waiting"],
  [[wecom("failed"), wecom("running")], "正在操作企业微信", "Working with WeCom"],
  [[wecom("completed"), wecom("failed")], "企业微信操作失败", "WeCom operation failed"],
  [
    [wecom("failed", { toolRef: todoList }), wecom("completed", { toolRef: todoList })],
    "已完成企业微信操作",
    "WeCom operations completed",
  ],
  [[wecom("rejected", authorization)], "企业微信操作已取消", "WeCom operation cancelled"],
  [
    [wecom("cancelled", { systemNotice: { code: "interrupted" } })],
    "企业微信操作已中断",
    "WeCom operation interrupted",
  ],
  [
    [wecom("rejected", authorization), wecom("approved", authorization)],
    "已完成企业微信操作",
    "WeCom operations completed",
  ],
])("a service's group tells how it stands (%#)", (group, chinese, english) => {
  expect(toolTimelineGroupTitle(group, noResult, "zh-CN")).toBe(chinese);
  expect(toolTimelineGroupTitle(group, noResult, "en-US")).toBe(english);
});

test("only neighbours form a group", () => {
  const grouped = (sequence: number, groupId?: string) =>
    toolEntry({ sequence, toolRef: { groupId, actionKind: sequence % 2 ? "read" : "search" } });
  // The two service rows are alike but stand apart, so each forms its own group. The entries with
  // sequence 3 and 4 have no group id and stay single.
  const entries = [wecom("completed"), grouped(1, "a"), grouped(2, "a"), grouped(3), grouped(4), wecom("completed")];
  const groups = groupToolTimelineEntries(entries, noResult);
  expect(groups.map(({ length }) => length)).toEqual([1, 2, 1, 1, 1]);
  // Odd sequences are reads and even ones searches, so the title joins both kinds in the order of
  // the rows.
  expect(toolTimelineGroupTitle(groups[1]!, noResult, "zh-CN")).toBe("已读取文件、已检索资料");
});

// "Write file" says no more than the verb and gives way to it, whereas "Move file" names a
// different action and is kept, translated for the Chinese page.
test.each([
  ["Write file", "zh-CN", "已写入 a.md"],
  ["Write file", "en-US", "Wrote a.md"],
  ["Move file", "zh-CN", "已移动文件 a.md"],
  ["Generate the report", "zh-CN", "已写入 a.md"],
] as const)("the host's English label %s reads well in %s", (label, language, title) => {
  expect(
    toolTimelineTitle(toolEntry({ toolRef: { actionKind: "write", label, target: "/a.md" } }), null, language),
  ).toBe(title);
});

test("the row of a batch counts its files", () => {
  // English counts the files besides the one named, 2 - 1 = 1; Chinese gives the total of 2.
  const result = action({ actionKind: "write", artifacts: [artifact("/out/a.md"), artifact("/out/b.md")] });
  const entry = toolEntry({ toolRef: { label: "Write 2 files" } });
  expect(toolTimelineTitle(entry, result, "en-US")).toBe("Wrote a.md and 1 more");
  expect(toolTimelineTitle(entry, result, "zh-CN")).toBe("已写入 a.md 等 2 个文件");
  // Without a result the label is the only place that holds the number 8, and the name comes from
  // the target.
  const old = toolEntry({ toolRef: { label: "Write 8 files", actionKind: "write", target: "/out/a.md" } });
  expect(toolTimelineTitle(old, null, "zh-CN")).toBe("已写入 a.md 等 8 个文件");
});

test("a write that only changed files reads as an edit", () => {
  // Its only artifact is an updated one, so the write turns into an edit and takes the verb "已修改"
  // instead of "已写入".
  const artifacts = [artifact("/out/a.md", { kind: "updated" })];
  const entry = toolEntry({ toolRef: { label: "Write file" } });
  expect(toolTimelineTitle(entry, action({ actionKind: "write", artifacts }), "zh-CN")).toBe("已修改 a.md");
});
