import { AsyncLocalStorage } from "node:async_hooks";
import type { ApprovalRequest } from "../../../shared/approvals/approval-request.ts";

/** Work that goes on under full access although nobody answered its approval, and the turn that it belongs to. */
export interface RoutineTaskContext {
  approval: ApprovalRequest;
  operationId?: string;
  submissionId?: string;
  turnMessageId: string | null;
}

export const routineTaskContext = new AsyncLocalStorage<RoutineTaskContext>();
