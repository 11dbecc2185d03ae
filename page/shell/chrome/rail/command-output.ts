import type { ExecutionRecord } from "../../../../shared/agent/execution-record.ts";
import type { ToolActionResult } from "../../../../shared/agent/tool-action-result.ts";
import { labelTime } from "../../../runtime/time-labels.ts";
import { newestFirst } from "../../../runtime/turn/turn-records.ts";
import { translated } from "../../../texts/fixed-texts.ts";
import { state } from "../../state.ts";
import { t } from "../texts.ts";

/** What the newest command wrote, as the panel below the conversation shows it. */
export function latestCommandOutput(
  records: readonly ExecutionRecord[] = state.executionHistory,
  actions: readonly ToolActionResult[] = state.toolActionResults,
): string {
  // While a turn works, its records are yet to come and its actions tell of its commands.
  const reported = actions.flatMap(({ command, actionKind, summary, startedAt }) =>
    command && actionKind !== "approval" ? { ...command, summary, startedAt } : [],
  );
  const [latest] = newestFirst([...records, ...reported], ({ startedAt }) => labelTime(startedAt));
  if (!latest) return t("commandOutput.empty");
  const { command, summary, stdout = "", stderr = "" } = latest;
  const errors = stderr.trim() ? ["", "STDERR", stderr] : [];
  return [
    command,
    translated(summary),
    "",
    "STDOUT",
    stdout.trim() ? stdout : t("commandOutput.silent"),
    ...errors,
  ].join("\n");
}

/** The files that the thread's work made or changed, the latest first. */
export function recentArtifactPaths(): string[] {
  const artifacts = [...state.executionHistory, ...state.toolActionResults].flatMap(({ artifacts }) => artifacts);
  const paths = artifacts.filter(({ kind }) => kind !== "read").map(({ path }) => path);
  return [...new Set(paths.filter((path) => path.trim() !== ""))];
}
