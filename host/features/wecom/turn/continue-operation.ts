// Carries out an approved write, once. One whose outcome is unknown is never sent again.
import { randomUUID } from "node:crypto";
import type { ExecutionRecord } from "../../../../shared/agent/execution-record.ts";
import type { ToolCallUse } from "../../../../shared/agent/tool-records.ts";
import type { WecomOperationApproval } from "../../../../shared/approvals/approval-payloads.ts";
import type { ApprovalRequest } from "../../../../shared/approvals/approval-request.ts";
import type { Session } from "../../../../shared/session/session.ts";
import type { SessionResponse } from "../../../../shared/session/session-response.ts";
import { wecomOperationLabel } from "../../../../shared/wecom/operation-labels.ts";
import { isWecomAuthorizationRequired, wecomUserMessage } from "../../../../shared/wecom/user-messages.ts";
import { addToHistory } from "../../../actions/executor/execution-history.ts";
import { withConnectorSignal } from "../../../agent/informational/connected/connector-request.ts";
import { executionAbortContext } from "../../../core/call-contexts.ts";
import { nowIso } from "../../../core/clock.ts";
import { createMessage } from "../../../core/records/session-message.ts";
import type { CorvantaBackendHost as Host } from "../../../corvanta-backend-host.ts";
import { changeThread, saveAndRespond } from "../../../permissions/approvals/thread-updates.ts";
import { currentResponse } from "../../../sessions/state/live-session.ts";
import { providerToolTimelineRef } from "../../../sessions/timeline/tool-references.ts";
import type { WecomApprovalEvidence, WecomOperationResult } from "../connector/records.ts";
import { OUTCOME_UNKNOWN } from "../connector/send-write.ts";
import { RECEIPT_LABEL } from "../files/media-choice.ts";
import { membersOf } from "../json.ts";
import { wecomResultDiagnostic } from "../tools/diagnostics.ts";
import { canonicalWecomRequestHash } from "../tools/request-hash.ts";
import { safeWecomResult } from "../tools/safe-result.ts";
import { endWaitAsAuthorized, failWith, failWithCode, heldCalls, pendingWait, turnOf } from "./held-calls.ts";

/**
 * Failures that may pass by themselves. They count only together with the outcome not_sent, where
 * a retry can't repeat the write.
 */
const PASSING_FAILURE = /^WECOM_(?:CANCELLED|COMMAND_FAILED|STATUS_UNAVAILABLE|RATE_LIMITED)$/;

/**
 * Checks that the held call is still the approved one, sends it unless the ledger already knows
 * the action, and then takes one of four ways. A passing failure leaves a pending wait as it is; a
 * missing authorization stages a wait; a full or partial success goes back to the model; any other
 * failure ends the turn with a sentence for the user.
 */
export async function continueWecomOperationApproval(
  host: Host,
  session: Session,
  approval: ApprovalRequest,
): Promise<SessionResponse> {
  const approved = approval.wecomOperation;
  const held = heldCalls(host, approval);
  const call = held?.calls.length === 1 ? held.calls[0] : undefined;
  // False for any call but wecom_write, and false never equals a hash, so such a call fails the
  // comparison below. The order of members doesn't count: { a: 1, b: 2 } and { b: 2, a: 1 } agree.
  const fingerprint = call?.name === "wecom_write" && canonicalWecomRequestHash(call.input);
  if (!held || !call || !approved || fingerprint !== canonicalWecomRequestHash(approved.request)) {
    return failWithCode(host, session, approval, "WECOM_APPROVAL_MISMATCH");
  }
  const { operation } = approved.request;
  const turnMessageId = turnOf(session, approval);
  // Derived from the approval's id, so carrying out the same approval again finds the same ledger
  // entry.
  const identity = { actionId: `wecom-${approval.id}`, fingerprint };
  const startedAt = nowIso();
  const earlier = host.sideEffectActionLedger.get(identity.actionId);
  const unknown: WecomOperationResult = { outcome: "failed", operation, errorCode: OUTCOME_UNKNOWN };
  // An entry with a record replays the stored result. An entry without one was claimed but never
  // settled, so its outcome counts as unknown. Neither is sent.
  let result: WecomOperationResult = earlier?.record ? JSON.parse(earlier.record.stdout) : unknown;
  if (!earlier) {
    // Made before sending, and it already says that the outcome is unknown. If the process dies
    // after the claim, this is the truth that is left behind.
    const recordIfCutOff = receiptRecord(approval, unknown, { turnMessageId, startedAt });
    result = await send(host, approval, approved, call, () => host.claimRequest(identity, recordIfCutOff));
  }
  // Without a pending wait, the same failure goes on to the ordinary ending below.
  if (result.outcome === "not_sent" && PASSING_FAILURE.test(result.errorCode ?? "") && pendingWait(host, session.id)) {
    // A stop or a lost network doesn't end a wait.
    if (host.sideEffectActionLedger.delete(identity.actionId)) await host.saved();
    return currentResponse(host, session.id);
  }

  const { errorCode } = result;
  if (isWecomAuthorizationRequired(errorCode)) {
    // The service turned the write away, so it may be sent when the authorization is there.
    host.sideEffectActionLedger.delete(identity.actionId);
    const { authorizationUrl } = membersOf(result.data);
    const need = { binding: approved.bindingFingerprint, operation, errorCode, authorizationUrl };
    // The approved request travels with the wait, so that it can be sent later without a new
    // question.
    const waiting = host.stageWecomAuthorizationApproval(session, held.continuation, turnMessageId, need, approved);
    // A claim left on disk would make the next start take this write for one that was cut off.
    return (await Promise.all([waiting, host.saved()]))[0];
  }

  const safe = safeWecomResult(result);
  const receipt = { bindingFingerprint: approved.bindingFingerprint, canonicalRequestFingerprint: fingerprint };
  // The receipt adds the login and the request's hash to the stored copy. The model's copy in
  // results goes without them.
  const record = receiptRecord(approval, { ...safe, receipt }, { turnMessageId, startedAt });
  // A partial success counts as failed in the record and as an error in the tool result, though
  // the turn still goes on with the model below.
  const succeeded = record.status === "completed";
  const results = [{ tool_use_id: call.id, content: JSON.stringify(safe), is_error: !succeeded }];
  // The history, the checkpoint and the ledger all get the result before the abort check below. A
  // user who stops now still has the outcome on record.
  addToHistory(host, session.id, record);
  host.checkpointToolResults(approval, results);
  endWaitAsAuthorized(host, session.id);
  await host.settleSideEffect(identity, record);
  const { summary } = record;
  const isUnknown = errorCode === OUTCOME_UNKNOWN;
  // The turn of a user who has stopped shows no receipt, which would say that the write may have arrived.
  if (isUnknown && host.userPausedSessions.has(session.id))
    changeThread(host, session.id, { summary }, createMessage("system", "企业微信操作待核查", summary));
  executionAbortContext.getStore()?.throwIfAborted();
  if (safe.outcome === "succeeded" || safe.outcome === "partial") {
    return host.continueRunCommandApproval(session, approval, record, results);
  }
  // The user hears of a failed write from the host itself, and the model gets no chance to try again unasked.
  const { previousAssistantContent, previousToolCalls, priorToolResults = [] } = held.continuation;
  // Puts the results in the order of the calls, and a new result wins over an earlier one for the
  // same id. With calls a and b, an earlier result for a and a new one for b, this gives a, b. A
  // call with neither is left out.
  const toolResults = previousToolCalls.flatMap(
    ({ id }) => [...results, ...priorToolResults].find(({ tool_use_id }) => tool_use_id === id) ?? [],
  );
  // Lets the model learn of the failure in the user's next turn, although it isn't called now.
  host.recordContinuation(session.id, turnMessageId, { previousAssistantContent, previousToolCalls, toolResults });
  if (!isUnknown) return failWith(host, session, { ...approval, title: wecomOperationLabel(operation) }, summary);
  // An unknown outcome isn't finalized as a failed command; the summary carries the sentence
  // instead.
  host.setRuntimeSummary("failed", { blockingReason: summary });
  return saveAndRespond(host, session.id);
}

/**
 * Sends the approved request through the connector and reports its start and end to the debug log
 * and the timeline. It hands beforeSending on without calling it, so the claim in the ledger is
 * made by the connector's run and not here.
 */
async function send(
  host: Host,
  { id, sessionId }: ApprovalRequest,
  { request, bindingFingerprint, evidence }: WecomOperationApproval,
  call: ToolCallUse,
  beforeSending: () => Promise<void>,
): Promise<WecomOperationResult> {
  // Validity was settled by the checks before, so it is kept out of the log entry.
  const { isValid: _, ...described } = host.describeWecomCall(call, "write");
  const probe = { probe: "wecom_operation", requestId: randomUUID(), effect: "write", ...described };
  // Both steps shown below share one id and this reference, which ties the end to the start.
  const toolRef = providerToolTimelineRef(call, wecomOperationLabel);
  const show = (detail: string, status: "active" | "done" | "failed") =>
    host.recordRuntimeStep({
      id: `wecom-${call.id}`,
      kind: "command",
      title: wecomOperationLabel(request.operation),
      detail,
      status,
      toolRef,
    });

  host.logDebugEvent("runtime_step", sessionId, { ...probe, phase: "execution_requested", requestDispatched: null });
  show(request.operation, "active");
  const options = { sessionId, approved: true, operationId: id, bindingFingerprint, beforeSending };
  const result = await withConnectorSignal(host, (signal) =>
    host.wecomWorkspaceConnector.execute(request, { ...options, signal, evidence: evidence as WecomApprovalEvidence }),
  );
  host.logDebugEvent("runtime_step", sessionId, { ...probe, phase: "result", ...wecomResultDiagnostic(result) });
  // Anything short of full success shows as failed, a partial one included. Without an error code
  // the detail stays the operation's name.
  show(result.errorCode ?? request.operation, result.outcome === "succeeded" ? "done" : "failed");
  return result;
}

/**
 * Serves both the record written ahead of sending and the final one. The whole result goes into
 * stdout as JSON, because a later run of the same approval parses it back from there.
 */
function receiptRecord(
  { id }: ApprovalRequest,
  result: WecomOperationResult,
  run: Pick<ExecutionRecord, "turnMessageId" | "startedAt">,
): ExecutionRecord {
  const { operation, outcome, errorCode = "" } = result;
  const succeeded = outcome === "succeeded";
  return {
    executionId: `wecom-${id}`,
    commandId: id,
    label: RECEIPT_LABEL,
    command: operation,
    status: succeeded ? "completed" : "failed",
    summary: succeeded ? wecomOperationLabel(operation) : wecomUserMessage(errorCode, operation),
    stdout: JSON.stringify(result),
    stderr: errorCode,
    exitCode: succeeded ? 0 : 1,
    ...run,
    finishedAt: nowIso(),
    artifacts: [],
  };
}
