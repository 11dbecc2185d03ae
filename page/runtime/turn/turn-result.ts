// What a turn brought about: by the host's own summary, else by its runs, actions and answer.
import type { ExecutionArtifact, ExecutionRecord } from "../../../shared/agent/execution-record.ts";
import type { TaskResultSummary } from "../../../shared/agent/task-result-summary.ts";
import type { ToolActionResult } from "../../../shared/agent/tool-action-result.ts";
import type { SessionMessage } from "../../../shared/session/session.ts";
import { newestFirst, trimmedText, turnReplies, workTime } from "./turn-records.ts";
import type { TurnPresentation, TurnTaskResult } from "./types.ts";

type FinalMessage = TurnPresentation["evidence"]["finalMessage"];

export function finalAssistantMessage(messages: readonly SessionMessage[], turnMessageId: string): FinalMessage {
  const message = turnReplies(messages, turnMessageId).findLast(
    ({ role, content }) => role === "assistant" && trimmedText(content),
  );
  return message ? { id: message.id, title: message.title, content: message.content } : null;
}

export function turnResult(
  allRecords: readonly ExecutionRecord[],
  allActions: readonly ToolActionResult[],
  artifacts: readonly ExecutionArtifact[],
  finalMessage: FinalMessage,
): TurnTaskResult | null {
  // A run that the user stopped is recorded as failed, but is no result of the turn.
  const actions = allActions.filter(({ status }) => status !== "cancelled");
  const stoppedRuns = allActions.filter(({ status }) => status === "cancelled").map((run) => run.commandExecutionId);
  const records = allRecords.filter(({ executionId }) => !stoppedRuns.includes(executionId));
  const summary = selectedSummary(records, actions);
  if (!summary) return legacyResult(records, actions, artifacts, finalMessage);
  const { kind, status, title, detail, metrics, warnings } = summary;
  const primaryArtifactPath = trimmedText(summary.primaryArtifactPath) ?? null;
  return { kind, status, title, detail, primaryArtifactPath, metrics, warnings, progress: progressFor(metrics) };
}

/** The newest finished run speaks for the turn, even when it has no summary to show. */
export function selectedSummary(
  records: readonly ExecutionRecord[],
  actions: readonly ToolActionResult[],
): TaskResultSummary | null {
  const finished = newestFinished(records);
  if (finished) return finished.resultSummary ?? null;
  const work = [...newestFirst(actions, workTime), ...newestFirst(records, workTime)];
  return work.find(({ resultSummary }) => resultSummary)?.resultSummary ?? null;
}

/** For work without a summary of the host's. */
export function legacyResult(
  records: readonly ExecutionRecord[],
  actions: readonly ToolActionResult[],
  artifacts: readonly ExecutionArtifact[],
  finalMessage: FinalMessage,
): TurnTaskResult | null {
  const output = artifacts.filter(({ kind }) => kind !== "read");
  const count = { key: "artifact_count", label: "Artifacts", value: String(output.length) };
  const outcome = {
    kind: "generic",
    primaryArtifactPath: output[0]?.path ?? null,
    metrics: output.length > 0 ? [count] : [],
    progress: null,
    warnings: [],
  };

  const run = newestFinished(records);
  if (run) {
    return { ...outcome, status: exitedWell(run) ? "succeeded" : "failed", title: run.label, detail: run.summary };
  }

  const action = newestFirst(actions, workTime).find(({ status }) => status === "succeeded");
  if (!action && !finalMessage) return null;
  return {
    ...outcome,
    status: "succeeded",
    title: action?.summary || (finalMessage?.title ?? ""),
    detail: action?.summary || (finalMessage?.content ?? ""),
  };
}

export function progressFor(metrics: TaskResultSummary["metrics"]): TurnTaskResult["progress"] {
  const numberOf = (wanted: string) => Number(metrics.find(({ key }) => key === wanted)?.value ?? Number.NaN);
  const total = numberOf("total");
  const counted = numberOf("completed");
  if (!Number.isFinite(counted) || !Number.isFinite(total) || counted < 0 || total <= 0) return null;
  const completed = Math.min(counted, total);
  return { completed, total, percent: Math.round((completed / total) * 100) };
}

/** When the turn's last success was; 0 without one. */
export function successfulCompletionTime(
  records: readonly ExecutionRecord[],
  actions: readonly ToolActionResult[],
): number {
  const successes = [
    ...records.filter((record) =>
      record.resultSummary
        ? record.status === "completed" && record.resultSummary.status === "succeeded"
        : exitedWell(record),
    ),
    ...actions.filter(
      ({ status, resultSummary }) => status === "succeeded" && (!resultSummary || resultSummary.status === "succeeded"),
    ),
  ];
  return Math.max(0, ...successes.map(workTime));
}

function newestFinished(records: readonly ExecutionRecord[]): ExecutionRecord | undefined {
  return newestFirst(records, workTime).find(({ status }) => status !== "running");
}

/** The host's own actions end without an exit code. */
function exitedWell({ status, exitCode }: ExecutionRecord): boolean {
  return status === "completed" && (exitCode ?? 0) === 0;
}
