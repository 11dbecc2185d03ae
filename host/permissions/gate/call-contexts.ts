// The authority that follows one piece of work through its awaits, so that no other session can use it.
import { AsyncLocalStorage } from "node:async_hooks";
import type { ApprovalRequest } from "../../../shared/approvals/approval-request.ts";

/** Binds one answered approval to the command and the rules as they were when the user answered. */
export interface CommandApprovalTicket {
  readonly sessionId: string;
  readonly suggestionId: string;
  readonly workspacePath: string;
  readonly workspaceRevision: number;
  readonly globalSecurityRevision: number;
  readonly fingerprint: string;
  /** Set by the run that accepts the ticket: one approval is one run. */
  consumed: boolean;
}

/** How many rounds a turn had taken when it began an action that needs no approval. */
export interface ProviderContinuationBudget {
  readonly sessionId: string;
  readonly turnMessageId: string;
  readonly rounds: number;
}

export const commandApprovalTicketContext = new AsyncLocalStorage<CommandApprovalTicket | null>();

/** The approval, or the ticket made from grants, whose file operations are running. */
export const fileApprovalTicketContext = new AsyncLocalStorage<ApprovalRequest | null>();

export const providerContinuationBudgetContext = new AsyncLocalStorage<ProviderContinuationBudget>();

export function createProviderContinuationBudget(sessionId: string, turnMessageId: string): ProviderContinuationBudget {
  return { sessionId, turnMessageId, rounds: 0 };
}
