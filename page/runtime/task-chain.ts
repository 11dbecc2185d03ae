// What a session's task chain means for its turns. A chain that is absent says nothing.
import type { TaskChain } from "../../shared/session/progress/task-chain.ts";
import { isLiveChain } from "../../shared/session/progress/task-chain.ts";

type SessionChain = TaskChain | null | undefined;

/** True while the chain is live, so that the page's operation goes on from turn to turn. */
export function chainKeepsOperationAlive(chain: SessionChain): boolean {
  return isLiveChain(chain);
}

export function chainKeepsTurnActive(chain: SessionChain, turnMessageId: string | null): boolean {
  return chainKeepsOperationAlive(chain) && chainHoldsTurn(chain, turnMessageId);
}

/** True when the chain failed and took the turn with it. */
export function chainFailureSettlesTurn(chain: SessionChain, turnMessageId: string | null): boolean {
  return chain?.state === "failed" && chainHoldsTurn(chain, turnMessageId);
}

/** True when a turn may settle by what its own runtime says. */
export function chainAllowsRuntimeSettlement(chain: SessionChain): boolean {
  return !chainKeepsOperationAlive(chain);
}

/** The turn at which the live tail stands: a live chain shows it at its first turn. */
export function resolveChainLiveTailAnchor<Turn extends string | null>(chain: SessionChain, turn: Turn): string | Turn {
  return chain && chainKeepsTurnActive(chain, turn) ? chain.rootTurnMessageId : turn;
}

/** Takes a newer chain into the record and returns the session's chain; null clears it, and no chain at all keeps it. */
export function mergeTaskChainForSession(
  chains: Record<string, TaskChain | null>,
  sessionId: string,
  chain: SessionChain,
): TaskChain | null {
  const held = chains[sessionId];
  if (chain === null || (chain && (!held || isNewerChain(chain, held)))) chains[sessionId] = chain;
  return chains[sessionId] ?? null;
}

export interface ComposerWork {
  viewedSessionId: string | null;
  operationSessionId: string | null;
  /** Prompts of the viewed session that the host has not settled. */
  pendingSubmissions: number;
  submitting: boolean;
  runningCommandId: string | null;
  resolvingApproval: boolean;
}

export function isSessionComposerBusy(work: ComposerWork): boolean {
  const inFlight = work.submitting || work.runningCommandId !== null || work.resolvingApproval;
  const concernsView = work.operationSessionId === null || work.operationSessionId === work.viewedSessionId;
  return work.pendingSubmissions > 0 || (inFlight && concernsView);
}

/** True when the composer's button stops the work instead of sending a prompt. */
export function resolveComposerStopMode(composerBusy: boolean, chain: SessionChain): boolean {
  return composerBusy || chain?.state === "active";
}

function chainHoldsTurn(chain: SessionChain, turnMessageId: string | null): boolean {
  return turnMessageId !== null && chain?.turnMessageIds.includes(turnMessageId) === true;
}

function isNewerChain(chain: TaskChain, held: TaskChain): boolean {
  if (chain.chainId === held.chainId) return chain.version >= held.version;
  return chainNumber(chain) > chainNumber(held);
}

/** Chain ids end in a number that counts the session's chains. */
function chainNumber({ chainId }: TaskChain): number {
  return Number(/\d+$/.exec(chainId)?.[0] ?? 0);
}
