/*
 * Holds the state that the backend host keeps for approvals, and ties it to saving, restoring,
 * starting up and the page's calls. Of that state only the actions under way are saved and
 * restored here; both sets of ids begin empty. The page's calls are passed on to methods of the
 * host.
 */
import { approvalMembers } from "../../../bridge/channels/approvals.ts";
import { ApprovalResolutionRequest, SuggestedCommandRequest } from "../../../shared/approvals/approval-answers.ts";
import type { Subject } from "../../subject.ts";
import { ActionUnderWay, tellInterruptedActions } from "./interrupted-actions.ts";
import * as operations from "./operations.ts";
import { rejectRefusedApprovals } from "./reject-approval.ts";

export interface ApprovalState {
  /** The approvals whose answer has arrived; no second answer and no revision gets at them. */
  readonly claimedApprovalIds: Set<string>;
  readonly revisingApprovalIds: Set<string>;
  /** The approved actions without a known outcome, by thread. */
  readonly actionsUnderWay: Map<string, ActionUnderWay>;
}

export const approvals: Subject<ApprovalState, typeof operations> = {
  operations,
  createState: () => ({ claimedApprovalIds: new Set(), revisingApprovalIds: new Set(), actionsUnderWay: new Map() }),
  // Only this map is keyed by thread. The two sets hold approval ids.
  bySession: (host) => [host.actionsUnderWay],
  saveBySession: { actionsUnderWay: (host, sessionId) => host.actionsUnderWay.get(sessionId) },
  restore(host, stored) {
    // A saved action that doesn't fit the schema becomes null here instead of throwing.
    const read = (action: unknown) => ActionUnderWay.safeParse(action).data ?? null;
    stored.fillBySession(host.actionsUnderWay, "actionsUnderWay", read);
  },
  start: {
    others(host) {
      rejectRefusedApprovals(host);
      tellInterruptedActions(host);
    },
  },
  answer(door, host) {
    door.answer(approvalMembers, {
      // A malformed answer throws in the parse, before the host is called.
      resolveApproval: (answer) => host.resolveApproval(ApprovalResolutionRequest.parse(answer)),
      reviseApprovalContent: (message) => host.reviseApprovalContent(message),
      runSuggestedCommand: (command) => host.runCommandForPage(SuggestedCommandRequest.parse(command)),
    });
  },
};
