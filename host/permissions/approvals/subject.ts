import { approvalMembers } from "../../../bridge/channels/approvals.ts";
import { ApprovalResolutionRequest, SuggestedCommandRequest } from "../../../shared/approvals/approval-answers.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { pendingApprovalOf } from "../../sessions/settlement/pending-approval.ts";
import type { Subject } from "../../subject.ts";
import * as operations from "./operations.ts";
import { rejectRefusedApprovals } from "./reject-approval.ts";
import { changeThread } from "./thread-updates.ts";

export interface ApprovalState {
  /** The approvals whose answer has arrived; no second answer and no revision gets at them. */
  readonly claimedApprovalIds: Set<string>;
  readonly revisingApprovalIds: Set<string>;
}

export const approvals: Subject<ApprovalState, typeof operations> = {
  operations,
  createState: () => ({ claimedApprovalIds: new Set(), revisingApprovalIds: new Set() }),
  restore: dropInterruptedIntents,
  start: { others: rejectRefusedApprovals },
  answer(door, host) {
    door.answer(approvalMembers, {
      resolveApproval: (answer) => host.resolveApproval(ApprovalResolutionRequest.parse(answer)),
      reviseApprovalContent: (message) => host.reviseApprovalContent(message),
      runSuggestedCommand: (command) => host.runCommandForPage(SuggestedCommandRequest.parse(command)),
    });
  },
};

/** An action that was under way when the host stopped never runs again by itself: its turn resumes without it. */
function dropInterruptedIntents(host: CorvantaBackendHost): void {
  for (const [sessionId, { turnMessageId }] of host.toolLoopCheckpoints) {
    const isOfTurn = host.sessions.get(sessionId)?.pendingIntent?.turnMessageId === turnMessageId;
    if (isOfTurn && !pendingApprovalOf(host, sessionId)) changeThread(host, sessionId, { pendingIntent: null });
  }
}
