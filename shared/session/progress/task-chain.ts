/** Work that goes on over several turns, such as a presentation with its approvals. */
export interface TaskChain {
  chainId: string;
  /** "website-cloner" and "ppt-corvanta" are in use. */
  kind: string;
  /** The turn that started the chain. */
  rootTurnMessageId: string;
  /** All turns of the chain, the root first. */
  turnMessageIds: string[];
  phase: string;
  /** `percent` never falls while the chain is live. */
  progress: { percent: number };
  state: "active" | "awaiting_approval" | "completed" | "failed";
  version: number;
  updatedAt: string;
}

export function isLiveChain(chain: Pick<TaskChain, "state"> | null | undefined): boolean {
  return chain?.state === "active" || chain?.state === "awaiting_approval";
}

export type TaskChainEventName =
  "chain_started" | "chain_phase_changed" | "chain_progress" | "chain_turn_appended" | "chain_ended";
