/*
 * Picks the closing message for a plan by its type and then by the status of its execution record.
 * Commands report their output or error text, while file writes name the files and folders, or the
 * reason for the failure.
 */
import type { ExecutionRecord } from "../../../shared/agent/execution-record.ts";
import { textStart } from "../../core/cut-text.ts";
import { trimCommandOutput } from "../tools/trim-command-output.ts";
import type { ToolCallHandlingPlan, WriteFilePlan, WriteFilesPlan } from "./plan-records.ts";

/** What the user reads after a plan has run. */
export function buildSideEffectCompletionSummary(plan: ToolCallHandlingPlan, record: ExecutionRecord): string {
  if (plan.type === "run_command") return commandSummary(record);
  if (plan.type !== "write_file" && plan.type !== "write_files") return "✅ 已完成。";
  if (record.status !== "completed") return failedWriteSummary(plan, record);
  // A summary that came with the plan goes first; an empty one falls back to the built text.
  return plan.completionSummary || `✅ 已完成：${written(plan)}。如需查看详情，请展开瀑布流。`;
}

function written(plan: WriteFilePlan | WriteFilesPlan): string {
  if (plan.type === "write_file") {
    return `${plan.filename} 已写入 ${plan.destinationDirectory}（${plan.contentKind || "文件"}）`;
  }
  // Repeated folders count once: files in a, a and b give "a 等 2 个目录", while files in a alone give
  // just "a".
  const folders = [...new Set(plan.files.map((file) => file.destinationDirectory))];
  const target = folders.length > 1 ? `${folders[0]} 等 ${folders.length} 个目录` : folders[0];
  return `${plan.files.length} 个文件已写入 ${target}`;
}

function failedWriteSummary(plan: WriteFilePlan | WriteFilesPlan, { stderr, stdout }: ExecutionRecord): string {
  const failure =
    plan.type === "write_file"
      ? `${plan.filename} 未能写入 ${plan.destinationDirectory}。`
      : `${plan.files.length} 个文件未能完整写入。`;
  // Output stands in when the error text is blank. If both are blank, the reason is an empty
  // string and the message ends after the failure sentence.
  const reason = stderr.trim() || stdout.trim();
  return `❌ 失败：${failure}${reason && ` ${textStart(reason, 240)}`}`;
}

function commandSummary({ label, status, exitCode, stdout, stderr }: ExecutionRecord): string {
  const run = `${label}（exit ${exitCode ?? 0}）。`;
  if (status !== "completed") return `❌ 失败：${run}stderr: ${textStart(stderr, 200)}`;
  // Output of nothing but whitespace counts as none.
  if (!stdout.trim()) return `✅ 已完成：${run}命令没有 stdout 输出。`;
  return `✅ 已完成：${run}\n\nstdout:\n${trimCommandOutput(stdout.trim(), 12_000)}`;
}
