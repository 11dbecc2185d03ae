// The band that closes a settled turn: what went wrong, and the files that it left.
import { isCommandOutputFile } from "../../../shared/agent/command-output-file.ts";
import type { TaskResultSummary } from "../../../shared/agent/task-result-summary.ts";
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

/**
 * Takes one of two ways. An interrupted turn gets its findings and a failure summary, and nothing
 * else; any other turn gets a band with a summary, file cards or both, or no band when there is
 * nothing to tell.
 */
export function renderCompletedTurnAfterAssistant(target: Element, turn: Turn, presentation: TurnPresentation): void {
  // An artifact whose existence is unknown is kept; only an explicit false drops it. The number of
  // kept files also decides below whether there is a band.
  const kept = presentation.evidence.artifacts.filter(
    ({ path, kind, exists }) => kind !== "read" && kind !== "deleted" && exists !== false && !isCommandOutputFile(path),
  );
  const { end, chain } = turn;
  // Is false for any other end, and then the normal band follows.
  const interruption = (end === "paused" || end === "failed") && interruptedAnswerSummary(turn, kept.length);
  if (interruption) {
    renderMessageBlocks(target, findingsOf(turn), turn.id);
    appendThreadFailureSummary(target, interruption);
    return;
  }

  // Stands before the next check, so a stopped turn says so even when it has no result or its text
  // is still buffered.
  if (end === "stopped") target.append(stoppedLine());
  // The cards would be pushed down line by line.
  if (!presentation.result || turn.hasBufferedText || expertWaterfallStatus(turn) === "active") return;
  // It was the user who ended a stopped turn, and no command that had failed before.
  const isBlameless = end === "stopped" || end === "paused";
  // A stopped turn whose result is "failed" counts as "succeeded" here: with two kept files it
  // shows just their cards, and with none it shows no band.
  const ownStatus = isBlameless ? "succeeded" : presentation.result.status;
  const tellsFailure = turn.replies.some(({ blocks }) => blocks?.some(({ kind }) => kind === "failure"));
  // The chain can fail although the turn's own result reads "succeeded". The status then becomes
  // "failed", unless a reply holds a failure block and has told it already.
  const isUndelivered = end === "failed" && chain?.state === "failed" && !tellsFailure;
  const resultStatus = isUndelivered ? "failed" : ownStatus;
  const mode = taskResultBandMode(resultStatus, kept.length);
  if (mode === "none") return;

  const band = element(
    "section",
    classes("thread-result-band", `status-${resultStatus}`, mode === "artifacts" && "is-compact-delivery"),
  );
  if (mode === "summary") {
    // The copy is chosen by the status decided above, and not by the one that the result came
    // with.
    const result = { ...presentation.result, status: resultStatus };
    const copy = localizedResultCopy({ ...presentation, result });
    // The words of a success, often the answer itself, don't say why the whole task has failed.
    const isOverruled = resultStatus !== ownStatus;
    // The result's own title and detail come first, and a blank one is replaced by the general
    // copy.
    appendThreadFailureSummary(band, {
      turnMessageId: turn.id,
      title: isOverruled ? t("unfinished") : translated(result.title.trim()) || copy.title,
      detail: isOverruled ? t("notDelivered") : translated(result.detail.trim()) || copy.detail,
      status: resultStatus === "partial" ? "partial" : "failed",
      artifactCount: kept.length,
      diagnostics: resultDiagnostics(presentation, kept.length),
    });
  }
  // After a summary, the cards of the kept files follow in the same band.
  renderArtifactCards(band, turn.id, kept);
  target.append(band);
}

/**
 * Anything short of success needs words, even without files. A success needs none, so it shows its
 * files or nothing.
 */
function taskResultBandMode(status: TaskResultSummary["status"], artifactCount: number) {
  if (status !== "succeeded") return "summary";
  return artifactCount > 0 ? "artifacts" : "none";
}
