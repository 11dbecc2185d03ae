// What the thread shows of a paper's download, before and after it.
import { join } from "node:path";
import type { PlanPhase } from "../../../shared/agent/execution-outline.ts";
import type { ExecutionRecord } from "../../../shared/agent/execution-record.ts";
import { phases } from "../outline/plan-phases.ts";
import { PAPER_MANIFEST_NAME, paperResourceDestinationFromCommand } from "../results/paper-resource-record.ts";
import { countRepositories, type PaperResourceCandidate } from "./resource-request.ts";

const SUMMARY_LINE = /^\s*(Cloning|Skip existing repository|git clone returned exit code|Paper resources)/;
/**
 * Covers both ways in which the output reports a repository that was not obtained, such as a line
 * that starts with "git clone failed with exit code 128".
 */
const NOT_CLONED_LINE = /recorded (repository )?URL only: |^git clone (failed|completed without)/;

/**
 * The opening counts all candidates, while the list stops at five: with eight found, it says eight
 * and numbers 1 to 5.
 */
export function buildPaperResourceDownloadStagedMessageV2(
  candidates: readonly PaperResourceCandidate[],
  destinationRoot: string,
  searchFailures: readonly unknown[],
): string {
  const note = `\n\n补充说明：有 ${searchFailures.length} 次 GitHub 补充搜索未成功，但已经从论文正文或其他搜索结果中定位到可处理资源。`;
  return [
    `我已读取论文，并定位到 ${candidates.length} 个可处理资源，其中包含 ${countRepositories(candidates)} 个 GitHub 仓库。`,
    "待下载/记录的资源：",
    ...candidates.slice(0, 5).map(({ label, url }, index) => `${index + 1}. ${label} - ${url}`),
    `我已准备把这些资源下载或记录到：${destinationRoot}`,
    "批准后会执行真实本地操作：可 clone 的 GitHub 仓库会被克隆到该目录，并按本次论文资源任务要求生成 resources.md。",
    ...(searchFailures.length > 0 ? [note] : []),
  ].join("\n");
}

/**
 * Reading and locating count as done in each case. Any status other than staged and completed
 * takes the last branch, which keeps the download active and puts the retry next.
 */
export function buildPaperResourcePlanPhases(status: "staged" | ExecutionRecord["status"]): PlanPhase[] {
  const found = { 读取论文正文: "done", 定位资源链接: "done" } as const;
  if (status === "staged") return phases({ ...found, 等待下载审批: "active", 下载并记录资源: "next" });
  return status === "completed"
    ? phases({ ...found, 下载并记录资源: "done", 复核交付目录: "done" })
    : phases({ ...found, 下载并记录资源: "active", 检查失败原因并重试: "next" });
}

/** Null for the record of any other command. */
export function buildPaperResourceCommandResultMessage(record: ExecutionRecord): string | null {
  const root = paperResourceDestinationFromCommand(record.command);
  if (!root) return null;
  const manifest = join(root, PAPER_MANIFEST_NAME);
  const lines = record.stdout.split(/\r?\n/);
  // The first eight matching lines stand for the run. With none, stepsUnder leaves out the heading
  // too.
  const steps = lines.filter((line) => SUMMARY_LINE.test(line)).slice(0, 8);
  const stepsUnder = (heading: string) => (steps.length > 0 ? ["", heading, ...steps] : []);
  const isCompleted = record.status === "completed";
  // A run completes even when it could clone nothing. Its output repeats the failures at the end.
  const notCloned = new Set(lines.filter((line) => NOT_CLONED_LINE.test(line)));
  // One repository that was not obtained is enough to deny a completed run this message.
  if (isCompleted && notCloned.size === 0) {
    return ["论文资源处理完成。", `资源目录：${root}`, `资源清单：${manifest}`, ...stepsUnder("执行摘要：")].join("\n");
  }
  // A completed run takes its reasons from the output, each line once. Otherwise stderr and the
  // summary serve, and if both are empty the reader is pointed to the command's details.
  const reasons = isCompleted ? [...notCloned] : [record.stderr, record.summary];
  const failure = reasons.filter(Boolean).join("\n").trim();
  return [
    "论文资源处理未完全成功。",
    `已尝试目录：${root}`,
    `资源清单位置：${manifest}`,
    ...stepsUnder("已执行到："),
    "",
    `失败原因：${failure ? `\n${failure}` : "请展开命令详情查看。"}`,
  ].join("\n");
}
