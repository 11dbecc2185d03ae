import type { ExecutionArtifact, ExecutionRecord } from "../../../shared/agent/execution-record.ts";
import type { ToolCallResult } from "../../../shared/agent/tool-records.ts";
import { displayNameForPath } from "../../../shared/paths.ts";
import { textStart } from "../../core/cut-text.ts";
import { trimCommandOutput } from "../tools/trim-command-output.ts";

/** The names of up to four files that a run wrote, apart from its own script. */
export function describeOutputArtifacts(
  artifacts: readonly Pick<ExecutionArtifact, "path" | "kind">[],
  scriptName: string | null,
): string {
  const names = artifacts
    .filter(({ kind }) => kind === "created" || kind === "updated")
    .map(({ path }) => displayNameForPath(path))
    .filter((name) => name && name !== scriptName);
  return [...new Set(names)].slice(0, 4).join(", ");
}

/** For the completed follow-up run of a generated script; null for every other record. */
export function buildGeneratedRunCompletionMessage(record: ExecutionRecord): string | null {
  if (!record.commandId.startsWith("followup-run-") || record.status !== "completed") return null;
  const script = extractPythonScriptNameFromCommand(record.command);
  const action = script ? `生成了 ${script} 并执行成功` : "已执行完成生成的脚本";
  const outputs = describeOutputArtifacts(record.artifacts, script);
  const stdout = record.stdout.trim();
  return `✅ 已完成：${action}${outputs && `，输出 ${outputs}`}。${stdout && `\n\n执行摘要：\n${trimCommandOutput(stdout)}`}`;
}

const rankingLines = [
  ["Matched candidates", "入选人数："],
  ["CSV output", "结果文件："],
  ["Raw CSV output", "原始结果："],
  ["Evidence JSON output", "排名证据："],
] as const;

export function buildResumeSchoolRankingCompletionMessage(record: ExecutionRecord): string | null {
  const { commandId, command, status, stdout } = record;
  const isRanking =
    commandId.startsWith("resume-school-ranking") || /^\s*Scan-Pdf-Resume-School-Ranking\s+"/i.test(command);
  if (!isRanking || status !== "completed") return null;
  const lines = rankingLines.flatMap(([label, title]) => {
    const value = readLabeledStdoutValue(stdout, label);
    return value ? [title + value] : [];
  });
  return [
    "已完成候选人学校排名整理。",
    ...lines,
    ...(record.stderr.trim() ? [`注意：${record.stderr.trim()}`] : []),
  ].join("\n");
}

/** Gives the model its one chance to repair a script that it wrote. */
export function buildGeneratedPyRunFailureFeedback({
  command,
  exitCode,
  stderr,
  summary,
}: ExecutionRecord): ToolCallResult {
  const script = extractPythonScriptNameFromCommand(command) ?? "generated Python script";
  return {
    tool_use_id: "run-failure-feedback",
    content:
      `Generated Python script ${script} failed with exit ${exitCode ?? "unknown"}:\n${textStart(stderr || summary, 2_000)}\n\n` +
      "Re-call write_file with corrected content (e.g., remove BOM, fix syntax) or call run_command to debug. Do NOT abandon the task.",
    is_error: true,
  };
}

export function extractPythonScriptNameFromCommand(command: string): string | null {
  const words = command.match(/"[^"]*"|'[^']*'|[^\s"';&|]+/g) ?? [];
  const script = words.map((word) => word.replace(/^["']|["']$/g, "")).find((word) => /\.py$/i.test(word));
  return script ? displayNameForPath(script) : null;
}

export function readLabeledStdoutValue(stdout: string, label: string): string | null {
  const line = stdout.split("\n").find((candidate) => candidate.trimStart().startsWith(`${label}:`));
  return (
    line
      ?.trimStart()
      .slice(label.length + 1)
      .trim() || null
  );
}
