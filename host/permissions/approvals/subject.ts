import { approvalMembers } from "../../../bridge/channels/approvals.ts";
import { ApprovalResolutionRequest, SuggestedCommandRequest } from "../../../shared/approvals/approval-answers.ts";
import type { Subject } from "../../subject.ts";
import * as operations from "./operations.ts";
import { rejectRefusedApprovals } from "./reject-approval.ts";

export interface ApprovalState {
  /** The approvals whose answer has arrived; no second answer and no revision gets at them. */
  readonly claimedApprovalIds: Set<string>;
  readonly revisingApprovalIds: Set<string>;
}

export const approvals: Subject<ApprovalState, typeof operations> = {
  operations,
  createState: () => ({ claimedApprovalIds: new Set(), revisingApprovalIds: new Set() }),
  start: { others: rejectRefusedApprovals },
  answer(door, host) {
    door.answer(approvalMembers, {
      resolveApproval: (answer) => host.resolveApproval(ApprovalResolutionRequest.parse(answer)),
      reviseApprovalContent: (message) => host.reviseApprovalContent(message),
      runSuggestedCommand: (command) => host.runCommandForPage(SuggestedCommandRequest.parse(command)),
    });
  },
};
