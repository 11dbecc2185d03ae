/*
 * Gives a command that never ran the same traces as one that failed: a record, a receipt, a
 * message and a failed step. The session is read afresh and the record built first, and the rest
 * happens inside the session's execution context. The command's own approval is cleared before the
 * code asks whether another one waits, because that answer decides if the session as a whole is
 * shown as failed and which intent may end. Saving comes last, after all these changes.
 */
import type { PendingIntent } from "../../../shared/agent/pending-intent.ts";
import type { Session } from "../../../shared/session/session.ts";
import type { SessionResponse } from "../../../shared/session/session-response.ts";
import { attachTaskResultSummary } from "../../context/receipts/result-summary.ts";
import { executionContext } from "../../core/call-contexts.ts";
import { nowIso } from "../../core/clock.ts";
import { getLatestUserTurnMessageId } from "../../core/records/session-message.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { clearApprovalOfCommand } from "../../permissions/approvals/pending-approval.ts";
import { changeThread, failTaskChain, saveAndRespond } from "../../permissions/approvals/thread-updates.ts";
import { livePptChain } from "../../permissions/reviews/ppt-workflow.ts";
import { pendingApprovalOf } from "../../sessions/settlement/pending-approval.ts";
import { currentResponse } from "../../sessions/state/live-session.ts";
import { newExecutionId } from "../results/run-record.ts";
import { addToHistory, executionMessage, refreshPanels, rememberRun, settleIntents } from "./execution-history.ts";

/**
 * Settles a command that can't run, as one failed record in the thread. With `capturedIntent`, even a null one, the
 * session's pending intent goes only if it is that one.
 */
export async function finalizeCommandFailure(
  host: CorvantaBackendHost,
  { id: sessionId }: Session,
  commandId: string,
  label: string,
  command: string,
  reason: string,
  capturedIntent?: PendingIntent | null,
): Promise<SessionResponse> {
  // The caller's object may be out of date, so only its id is used. If the session is gone, no
  // record is made.
  const session = host.sessions.get(sessionId);
  if (!session) return currentResponse(host, sessionId);
  host.openSessionRuntime(session);
  const now = nowIso();
  // No process ran, so there is no exit code, and start and end are the same moment. The turn is
  // that of the captured intent, or else the latest one of the user.
  const record = attachTaskResultSummary({
    executionId: newExecutionId(),
    commandId,
    turnMessageId: capturedIntent?.turnMessageId ?? getLatestUserTurnMessageId(session) ?? undefined,
    label,
    command,
    status: "failed",
    summary: reason,
    stdout: "",
    stderr: reason,
    exitCode: null,
    startedAt: now,
    finishedAt: now,
    artifacts: [],
  });

  return executionContext.run(sessionId, () => {
    rememberRun(host, sessionId, record, { kind: "recovery", title: label });
    addToHistory(host, sessionId, record);
    clearApprovalOfCommand(host, sessionId, commandId);
    const anotherWaits = pendingApprovalOf(host, sessionId) !== null;
    // While another approval waits, the session keeps its state and its task chain, since the user
    // still has something to decide there.
    if (!anotherWaits) {
      const nextStep = "Inspect the error and choose a recovery action.";
      host.setRuntimeSummary("failed", { nextStep, blockingReason: reason });
      if (livePptChain(host, sessionId)) failTaskChain(host, sessionId, "command-failed");
    }
    host.pushRuntimeStep("command", `${label} failed`, reason, "failed");
    const advice = `${label} failed. Inspect logs and run a recovery action.`;
    host.enqueueAutomationTask("recovery", "Command recovery check", advice, "queued");
    host.queueRepairLoop(`${label} failed.`);

    // Undefined and null differ here. Without the argument, the session's present intent ends,
    // unless another approval waits, in which case null is passed on. With it, the captured value
    // is passed on as it is.
    const endsAnyIntent = capturedIntent === undefined && !anotherWaits;
    settleIntents(host, sessionId, endsAnyIntent ? session.pendingIntent : (capturedIntent ?? null));
    changeThread(host, sessionId, { summary: `${label}: ${reason}` }, executionMessage(record));
    host.activity = [{ id: `${record.executionId}-1`, title: label, detail: reason, status: "queued" }];
    refreshPanels(host, sessionId);
    return saveAndRespond(host, sessionId);
  });
}
