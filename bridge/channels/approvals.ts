/*
 * Ties the answers to an approval, and the running of a suggested command, to their channels.
 */
import type {
  ApprovalResolutionRequest,
  ApprovalRevisionRequest,
  ApprovalRevisionResult,
  SuggestedCommandRequest,
} from "../../shared/approvals/approval-answers.ts";
import type { SessionResponse } from "../../shared/session/session-response.ts";
import { request } from "../members.ts";

/**
 * The channels start with `session:`, not with the subject's own name. Revising has its own result
 * type, while the other two answer with a `SessionResponse`.
 */
export const approvalMembers = {
  resolveApproval: request<[answer: ApprovalResolutionRequest], SessionResponse>("session:resolve-approval"),
  reviseApprovalContent: request<[message: ApprovalRevisionRequest], ApprovalRevisionResult>(
    "session:revise-approval-content",
  ),
  runSuggestedCommand: request<[command: SuggestedCommandRequest], SessionResponse>("session:run-suggested-command"),
};
