import type { ApprovalResolutionRequest } from "../../../shared/approvals/approval-answers.ts";
import type { ApprovalRequest } from "../../../shared/approvals/approval-request.ts";
import type { Session } from "../../../shared/session/session.ts";
import type { SessionResponse } from "../../../shared/session/session-response.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { requireSession } from "../../sessions/admission/session-operation.ts";
import { commandApprovalTicketContext } from "../gate/call-contexts.ts";
import { confirmedText, isContentReview } from "../reviews/content-review.ts";
import { recordDecision } from "./approval-history.ts";
import { continueByKind } from "./continuations/continue-by-kind.ts";
import { overwritesUnseenFile } from "./file-permission.ts";
import { actionUnderWay } from "./interrupted-actions.ts";
import { refusalEndsTurn, rejectApproval, runBeforeInstall } from "./reject-approval.ts";
import { changeThread } from "./thread-updates.ts";

/** Carries out the decision in the session's operation. `onDecided` is called before an approved action starts. */
export async function resolveApprovalInOwnerContext(
  host: CorvantaBackendHost,
  waiting: ApprovalRequest,
  request: ApprovalResolutionRequest,
  onDecided: () => void,
): Promise<SessionResponse> {
  const asked = underPresentGrants(host, waiting);
  const { sessionId } = asked;
  host.setRuntimeTurnMessageId(asked.turnMessageId ?? null);
  if (request.decision === "reject") {
    close(host, asked, "rejected", request);
    if (refusalEndsTurn(host, asked)) return rejectApproval(host, asked);
    return host.continueRunCommandApproval(requireSession(host, sessionId), asked, runBeforeInstall(host, asked));
  }
  const session = requireSession(host, sessionId);
  // It goes on waiting until the connector sees the authorization take effect.
  if (asked.kind === "wecom_authorization") return continueByKind(host, session, asked);

  const isRefused = isRefusedByRules(host, session, asked);
  if (asked.filePermission && (!host.filePermissionIsCurrent(asked) || overwritesUnseenFile(host, asked, session))) {
    return host.refreshFileApproval(asked, session);
  }
  if (!isRefused && !host.commandApprovalIsCurrent(asked, session)) {
    return host.refreshStaleCommandApproval(asked, session);
  }

  const granted = isRefused ? asked : host.grantFromApproval(asked, session, request);
  const approval = isContentReview(asked)
    ? { ...withPlacement(granted, request.placement), editableText: confirmedText(asked, request) }
    : withMeetingDate(withCommitChoice(granted, request.withoutPrograms), request.meetingDate);
  const ticket = host.commandApprovalTicket(approval, session);
  host.approvalContinuationsBySession.set(sessionId, approval);
  close(host, approval, "approved", request);
  host.actionsUnderWay.set(sessionId, actionUnderWay(approval));
  host.setRuntimeSummary("executing");
  // A crash from here on must not bring the question back: the action would run twice. Pictures save before each order,
  // and say what a full disk means for them.
  if (approval.kind !== "image_gen") await host.saved();
  onDecided();
  const response = await commandApprovalTicketContext.run(
    ticket,
    async () =>
      (await host.continueWebsiteClonerBuild(approval)) ??
      continueByKind(host, requireSession(host, sessionId), approval),
  );
  // What the turn came to after its pictures stands, unless that is only a success.
  const mayObserve = !approval.providerContinuation || response.runtimeSummary.state === "completed";
  const isObserved =
    mayObserve && approval.kind === "image_gen" && host.observeImageGenLifecycle(approval, response.session);
  return isObserved ? host.composeResponse(requireSession(host, sessionId)) : response;
}

/** Grants and full access only ever add to what is allowed, so a change of them leaves the question as it was. */
function underPresentGrants(host: CorvantaBackendHost, approval: ApprovalRequest): ApprovalRequest {
  const { permissionApproval: offer } = approval;
  return offer ? { ...approval, permissionApproval: { ...offer, revision: host.permissionAccess.revision } } : approval;
}

function withCommitChoice(approval: ApprovalRequest, withoutPrograms = false): ApprovalRequest {
  return approval.commit ? { ...approval, commit: { ...approval.commit, withoutPrograms } } : approval;
}

function withPlacement(approval: ApprovalRequest, placement: ApprovalResolutionRequest["placement"]): ApprovalRequest {
  const { knowledgeBase: write } = approval;
  return write && placement ? { ...approval, knowledgeBase: { ...write, placement } } : approval;
}

function withMeetingDate(approval: ApprovalRequest, meetingDate: string | undefined): ApprovalRequest {
  const { knowledgeBase: write } = approval;
  if (!meetingDate || !write?.sourcePromotion) return approval;
  return { ...approval, knowledgeBase: { ...write, sourcePromotion: { ...write.sourcePromotion, meetingDate } } };
}

/** Asking again would never end for a command that the rules now refuse; the executor says why it doesn't run. */
function isRefusedByRules(host: CorvantaBackendHost, session: Session, approval: ApprovalRequest): boolean {
  const suggestion = approval.kind === "command" && host.approvalCommandSuggestion(approval, session);
  if (!suggestion) return false;
  return (
    host.commandPermission(session, suggestion)?.decision === "deny" ||
    host.rawTerminalValidationError(session, suggestion) !== null
  );
}

function close(
  host: CorvantaBackendHost,
  approval: ApprovalRequest,
  decision: "approved" | "rejected",
  request: ApprovalResolutionRequest,
): void {
  const { id, sessionId } = approval;
  const isForSession = (request.permissionChoice?.scope ?? request.scope) === "session";
  const hasScope = decision === "approved" && approval.kind === "command";
  host.clearPendingApproval(sessionId, id);
  if (host.sessions.get(sessionId)?.contentReview?.id === id) changeThread(host, sessionId, { contentReview: null });
  // Clearing an authorization has recorded its end already.
  if (approval.kind === "wecom_authorization") return;
  recordDecision(host, approval, decision, {
    ...(hasScope && { commandApprovalScope: isForSession ? "session" : "once" }),
    ...(isContentReview(approval) && { reviewedText: confirmedText(approval, request) }),
  });
}
