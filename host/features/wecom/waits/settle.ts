// Records the end of a wait in the history, the thread's messages and the timeline.
import { ApprovalRequest } from "../../../../shared/approvals/approval-request.ts";
import type { MessageBlock } from "../../../../shared/session/message-block.ts";
import { buildToolActionResultFromApproval } from "../../../actions/results/tool-action-result.ts";
import { executionContext } from "../../../core/call-contexts.ts";
import type { CorvantaBackendHost as Host } from "../../../corvanta-backend-host.ts";
import { enterInHistory } from "../../../permissions/approvals/approval-history.ts";
import { changeThread } from "../../../permissions/approvals/thread-updates.ts";
import { tryAppendSessionEvent } from "../../../sessions/state/session-events.ts";
import { membersOf } from "../json.ts";
import { pendingWait } from "../turn/held-calls.ts";

/**
 * Keyed by decision; the texts go into both the thread message and the timeline step.
 */
const endings = {
  approved: { title: "企业微信授权已生效", detail: "授权已生效，已继续任务。" },
  rejected: { title: "企业微信授权等待已结束", detail: "授权等待已结束。" },
};

export function settleWecomAuthorization(host: Host, wait: ApprovalRequest, decision: keyof typeof endings): void {
  const { id, sessionId, turnMessageId } = wait;
  const session = host.sessions.get(sessionId);
  // The map entry must go along with the timer, since scheduleWecomAuthorizationCheck returns
  // early while the session has one, and a later wait would get no checks.
  clearTimeout(host.wecomAuthorizationTimers.get(sessionId));
  host.wecomAuthorizationTimers.delete(sessionId);
  // Not done on approval, which the running check itself may be carrying out: isStillWanted reads
  // this signal and would turn false halfway.
  if (decision === "rejected") host.wecomAuthorizationChecks.get(sessionId)?.cancel.abort();
  if (!session) return;

  const { title, detail } = endings[decision];
  enterInHistory(host, wait, decision);
  const isOwn = (block: MessageBlock) => block.kind === "approval" && block.approvalId === id;
  const messages = session.messages.map((earlier) => {
    // Messages without this wait's block keep their identity and get no event.
    if (!earlier.blocks?.some(isOwn)) return earlier;
    const blocks = earlier.blocks.map((block) => (isOwn(block) ? { ...block, decision, detail } : block));
    const message = { ...earlier, title, content: detail, blocks };
    // Wait w1, rejected, in message m3 gives "wecom-authorization-settled:w1:rejected:m3", so
    // settling again after a crash carries the same id.
    const mutationId = `wecom-authorization-settled:${id}:${decision}:${message.id}`;
    tryAppendSessionEvent(host, sessionId, "message.system", mutationId, { message, messageId: message.id });
    return message;
  });
  changeThread(host, sessionId, { messages });

  host.openSessionRuntime(session);
  executionContext.run(sessionId, () => {
    // The turn id belongs to the whole host, so it is saved, switched to the wait's turn for this
    // one step and put back. A wait without a turn id uses the current one.
    const current = host.activeRuntimeTurnMessageId;
    host.setRuntimeTurnMessageId(turnMessageId ?? current);
    const result = buildToolActionResultFromApproval({ ...wait, detail }, decision);
    host.pushToolActionStep("approval_resolved", result, title, detail);
    host.setRuntimeTurnMessageId(current);
  });
}

/** Settles the waits that a crash left pending in the history, although the log or a receipt shows their end. */
export function repairWecomAuthorizationHistory(host: Host): void {
  const stale = host.approvalHistory.filter(
    ({ id, kind, decision, sessionId }) =>
      kind === "wecom_authorization" && decision === "pending" && pendingWait(host, sessionId)?.id !== id,
  );
  for (const { id, sessionId } of stale) {
    const session = host.sessions.get(sessionId);
    if (!session) continue;
    const events = host.getSessionEventLog(sessionId).readTypes("approval.");
    const last = (type: string) =>
      events.findLast((event) => event.type === type && membersOf(event.payload.approval).id === id)?.payload.approval;
    // An absent or malformed request yields undefined here instead of throwing, and the entry is
    // then skipped.
    const wait = ApprovalRequest.safeParse(last("approval.requested")).data;
    // Held reads leave their receipt under the wait's id, a resent operation under its
    // retryOperationId.
    const receiptIds = [`wecom-read-${id}`, `wecom-${wait?.wecomAuthorization?.retryOperationId}`];
    const receipt = session.executionHistory.find(({ executionId }) => receiptIds.includes(executionId));
    const resolution = last("approval.resolved");
    // With neither a receipt nor a resolution the outcome is unknown, so the entry stays pending.
    if (!wait || !(receipt || resolution)) continue;
    // A completed receipt is enough for approval, even if the crash came before the resolution was
    // logged. A receipt with another status and no resolution counts as rejected.
    const wasApproved = receipt?.status === "completed" || membersOf(resolution).decision === "approved";
    settleWecomAuthorization(host, wait, wasApproved ? "approved" : "rejected");
  }
}
