// The band that closes a settled turn: what went wrong, and the files that it left.
import { isCommandOutputFile } from "../../../shared/agent/command-output-file.ts";
import type { TaskResultSummary } from "../../../shared/agent/task-result-summary.ts";
import { isStoppedNote } from "../../../shared/session/stopped-note.ts";
import { chainKeepsTurnActive, resolveTurnResultStatus, shouldRenderTaskResult } from "../../runtime/task-chain.ts";
import { hasUnsettledTaskTimelineEntry } from "../../runtime/timeline/task-timeline.ts";
import type { TurnPresentation } from "../../runtime/turn/types.ts";
import { translated } from "../../texts/fixed-texts.ts";
import { defineTexts } from "../../texts/texts.ts";
import { renderArtifactCards } from "../artifacts/artifact-cards.ts";
import { classes, element } from "../element.ts";
import { renderMessageBlocks } from "../messages/message-blocks.ts";
import type { Turn } from "../turn/turn.ts";
import { expertWaterfallStatus } from "../turn/turn-status.ts";
import { appendThreadFailureSummary } from "./failure-summary.ts";
import { findingsOf, interruptedAnswerSummary, stoppedLine } from "./interrupted-answer.ts";
import { localizedResultCopy, resultDiagnostics } from "./result-copy.ts";

const t = defineTexts({
  unfinished: { "zh-CN": "任务未完成", "en-US": "The task was not finished" },
  notDelivered: { "zh-CN": "任务在交付结果之前就结束了。", "en-US": "It ended before it delivered its result." },
});

export function renderCompletedTurnAfterAssistant(target: Element, turn: Turn, presentation: TurnPresentation): void {
  const kept = presentation.evidence.artifacts.filter(
    ({ path, kind, exists }) => kind !== "read" && kind !== "deleted" && exists !== false && !isCommandOutputFile(path),
  );
  const status = expertWaterfallStatus(turn, presentation);
  const isInterrupted = status === "paused" || (status !== "active" && turn.nextPrompt !== undefined);
  const interruption = isInterrupted && interruptedAnswerSummary(turn, kept.length);
  if (interruption) {
    renderMessageBlocks(target, findingsOf(turn), turn.id);
    appendThreadFailureSummary(target, interruption);
    return;
  }

  const hasStoppedNote = turn.replies.some(isStoppedNote);
  if (hasStoppedNote) target.append(stoppedLine());
  if (!presentation.result || isStillAtWork(turn, presentation)) return;
  // It was the user who ended a stopped turn, and no command that had failed before.
  const isBlameless = hasStoppedNote || status === "paused";
  const ownStatus = isBlameless ? "succeeded" : presentation.result.status;
  const tellsFailure = turn.replies.some(({ blocks }) => blocks?.some(({ kind }) => kind === "failure"));
  const resultStatus = tellsFailure ? ownStatus : resolveTurnResultStatus(turn.chain, turn.id, ownStatus);
  const mode = taskResultBandMode(resultStatus, kept.length);
  if (mode === "none") return;

  const band = element(
    "section",
    classes("thread-result-band", `status-${resultStatus}`, mode === "artifacts" && "is-compact-delivery"),
  );
  if (mode === "summary") {
    const result = { ...presentation.result, status: resultStatus };
    const copy = localizedResultCopy({ ...presentation, result });
    // The words of a success, often the answer itself, don't say why the whole task has failed.
    const isOverruled = resultStatus !== ownStatus;
    appendThreadFailureSummary(band, {
      turnMessageId: turn.id,
      title: isOverruled ? t("unfinished") : translated(result.title.trim()) || copy.title,
      detail: isOverruled ? t("notDelivered") : translated(result.detail.trim()) || copy.detail,
      status: resultStatus === "partial" ? "partial" : "failed",
      artifactCount: kept.length,
      diagnostics: resultDiagnostics(presentation, kept.length),
    });
  }
  renderArtifactCards(band, turn.id, kept);
  target.append(band);
}

function isStillAtWork(turn: Turn, presentation: TurnPresentation): boolean {
  const { id, chain, hasRequestInFlight: request } = turn;
  // The cards would be pushed down line by line.
  if (turn.hasBufferedText) return true;
  // A chain knows when its work is over, whatever rows its stages have left open.
  if (chain) return !shouldRenderTaskResult({ request, liveChain: chainKeepsTurnActive(chain, id) });
  return (
    request ||
    hasUnsettledTaskTimelineEntry(turn.entries, id) ||
    taskPresentationHasLiveProcess(presentation) ||
    turn.isOperation ||
    turn.approval !== null
  );
}

/** Runtime steps that the host left live don't count. */
function taskPresentationHasLiveProcess({ process }: TurnPresentation): boolean {
  return process.steps.some(({ kind, status }) => status === "active" && (kind === "action" || kind === "command"));
}

function taskResultBandMode(status: TaskResultSummary["status"], artifactCount: number) {
  if (status !== "succeeded") return "summary";
  return artifactCount > 0 ? "artifacts" : "none";
}
