// What the thread tells the user about a run for which no model will speak.
import type { ExecutionRecord } from "../../../shared/agent/execution-record.ts";
import {
  buildGeneratedRunCompletionMessage,
  buildResumeSchoolRankingCompletionMessage,
} from "../../agent/artifact-runs/completion-messages.ts";
import { incompleteHtmlDeliveryMessage } from "../../agent/html-delivery/report.ts";
import { inspectHtmlDeliveries } from "../../agent/html-delivery/verify-page.ts";
import { appendWrittenFileBlocks, writtenTurnFiles } from "../../agent/html-delivery/written-files.ts";
import { buildSideEffectCompletionSummary } from "../../agent/plans/completion-summary.ts";
import { nowIso } from "../../core/clock.ts";
import { textStart } from "../../core/cut-text.ts";
import { createMessage } from "../../core/records/session-message.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { changeThread } from "../../permissions/approvals/thread-updates.ts";
import { requireSession } from "../../sessions/admission/session-operation.ts";
import { isNativeImageCommandSuggestion } from "../local/command-kinds.ts";
import { buildPrintedResultMessage } from "../local/printed-result.ts";
import { buildImageInspectionResponseV2 } from "../native/inspect-image.ts";
import { buildPaperResourceCommandResultMessage } from "../papers/messages.ts";
import { paperReadForResources } from "../papers/offer-download.ts";
import type { PreparedRun } from "./prepare-run.ts";

/**
 * Tries its sources in a fixed order and stops at the first that speaks, so a run gets one message
 * at most. Image facts come first, then a warning about HTML pages that aren't complete, then the
 * ordinary completion texts. When none has anything to say, the thread is left as it is.
 */
export async function tellCompletion(
  host: CorvantaBackendHost,
  run: PreparedRun,
  record: ExecutionRecord,
): Promise<void> {
  const { sessionId, suggestion, plan, runtimePhase } = run;
  // An image command with blank output isn't answered here but falls through to the general texts
  // below.
  if (isNativeImageCommandSuggestion(suggestion) && record.stdout.trim()) return tellImageFacts(host, run, record);

  const session = requireSession(host, sessionId);
  // A run with a `runtimePhase` counts as having written nothing, so its message carries no file
  // blocks.
  const written = runtimePhase ? [] : writtenTurnFiles(session, null, record);
  const reports = await inspectHtmlDeliveries(host, written, session.workspacePath || host.activeProject.path);
  // One page that isn't complete is enough to replace the success text and turn the runtime state
  // to failed. With no reports, `some` is false and the run goes on.
  if (reports.some(({ status }) => status !== "complete")) {
    const text = incompleteHtmlDeliveryMessage(reports, host.preferences.language);
    host.setRuntimeSummary("failed", { currentPhase: "HTML delivery incomplete", blockingReason: text });
    return say(host, run, text, written);
  }
  // `??` moves on only at null or undefined, so the order is a ranking: special results before
  // printed output, and the plan's summary last. An empty string would end the search too, and the
  // check below then keeps it out of the thread.
  const text =
    buildGeneratedRunCompletionMessage(record) ??
    buildResumeSchoolRankingCompletionMessage(record) ??
    buildPaperResourceCommandResultMessage(record) ??
    (paperReadForResources(session, record) ? null : buildPrintedResultMessage(record)) ??
    (plan && buildSideEffectCompletionSummary(plan, record));
  if (text) say(host, run, text, written);
}

function tellImageFacts(host: CorvantaBackendHost, run: PreparedRun, { stdout }: ExecutionRecord): void {
  const text = buildImageInspectionResponseV2(stdout);
  say(host, run, text, []);
  // The thread's summary takes only the start of the text, limited by 160, while the message above
  // holds it whole.
  changeThread(host, run.sessionId, { summary: textStart(text, 160) });
  host.providerRuntimeStatus = {
    ...host.providerRuntimeStatus,
    routeLabel: "Local image metadata",
    mode: "fallback",
    summary: "Image metadata was inspected locally; OCR remains unavailable without the separate vision route.",
    healthy: true,
    reason: "disabled",
    lastCheckedAt: nowIso(),
  };
}

function say(host: CorvantaBackendHost, { sessionId }: PreparedRun, text: string, files: readonly string[]): void {
  // The same message object goes to the thread and to the log, so both refer to one message.
  const message = createMessage("assistant", "Corvanta", text, appendWrittenFileBlocks([], text, files));
  changeThread(host, sessionId, {}, message);
  host.logAssistantMessages(sessionId, [message]);
}
