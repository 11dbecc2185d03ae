/*
 * Checks the wording of actions, steps and changed files against literal Chinese texts instead of
 * the phrase constants, so a changed phrase shows up as a failure here. The two tables run one
 * case per row, and an action row builds its action from defaults plus the listed changes. "Tests
 * passed." is the detail that comes through when nothing more specific takes its place.
 */
import { expect, it } from "vitest";
import type { ToolActionResult } from "../../../../shared/agent/tool-action-result.ts";
import type { TaskRuntimeStep } from "../../../../shared/session/progress/runtime-step.ts";
import { action, artifact, run, step } from "../turn-records.fixture.ts";
import {
  detailForToolAction,
  presentRuntimeStep,
  summarizeArtifactsFromHistory,
  titleForToolAction,
} from "./tool-action-text.ts";

/**
 * The leading space shows that the command is appended to the running text exactly as it is,
 * without trimming.
 */
const command = { command: " npm test", executable: "npm", args: [] };
const error = { kind: "timeout", message: "It took too long.", retryable: true };

it.each<[title: string, detail: string, changes: Partial<ToolActionResult>]>([
  [" ", "Tests passed.", { metadata: { displayTitle: " ", progressDetail: "" } }],
  [
    "审批已拒绝",
    "审批已拒绝，当前受保护操作不会继续执行。",
    {
      actionKind: "approval",
      status: "running",
      approval: { approvalId: "approval-1", decision: "rejected" },
    },
  ],
  ["等待审批", "Tests passed.", { actionKind: "approval" }],
  ["命令执行中", "正在执行： npm test", { status: "running", command }],
  ["正在写入文件", "It took too long.", { actionKind: "edit", status: "running", command, error }],
  ["命令执行失败", "Tests passed.", { actionKind: "write", status: "failed" }],
  ["已完成联网搜索", "Tests passed.", { actionKind: "search", status: "degraded" }],
  ["任务已中断", "Tests passed.", { actionKind: "search", status: "cancelled" }],
  ["正在准备本地操作", "Tests passed.", { actionKind: "write", status: "queued" }],
  ["等待审批", "Tests passed.", { actionKind: "write", status: "awaiting_approval" }],
])("titles an action %j", (title, detail, changes) => {
  // Title and detail are compared together because they can follow different fields: in the edit
  // row the title still says that writing runs while the detail is already the error message.
  expect([titleForToolAction(action(changes)), detailForToolAction(action(changes))]).toEqual([title, detail]);
});

it.each<[TaskRuntimeStep["status"], title: string, shown: string]>([
  ["pending", "Read file contents", "正在读取附件"],
  ["done", "Read file contents", "已读取附件"],
  ["failed", "下载论文资源", "下载资源失败"],
  ["active", "Task planned", "已理解任务"],
  ["active", "constructor", "constructor"],
])("titles the %s step %j", (status, title, shown) => {
  // One known detail serves every row, which shows that its translation doesn't depend on the
  // status or on whether the title is known.
  const detail = "Extracted document content; composing the summary.";
  expect(presentRuntimeStep(step(0, { status, title, detail }))).toEqual({
    title: shown,
    detail: "已提取文档内容，正在整理摘要。",
  });
});

it("adds up the lines of changed files, where any are known", () => {
  // File "a" is in both runs and the first record wins, so its 7 added and 7 removed lines don't
  // count: 2 + 3 = 5 added. The 9 removed lines belong to a file that was only read, so no removed
  // count is left and the total is null, not 0.
  const newest = run({ artifacts: [artifact("a", { added: 2 }), artifact("read", { kind: "read", removed: 9 })] });
  const older = run({ artifacts: [artifact("a", { added: 7, removed: 7 }), artifact("b", { added: 3 })] });
  expect(summarizeArtifactsFromHistory([newest, older])).toEqual({
    files: [
      { path: "a", added: 2, removed: null },
      { path: "b", added: 3, removed: null },
    ],
    added: 5,
    removed: null,
  });
});
