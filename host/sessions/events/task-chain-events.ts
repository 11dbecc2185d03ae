/*
 * Reports the state of a session's task chain to the page as a runtime event with a step of its
 * own. A chain that has completed or failed first has its permissions and skill task settled.
 */
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { runtimeSummaryForSession } from "./session-summary.ts";
import { createRuntimeStep } from "./steps/runtime-step.ts";

/** Tells the page where the session's task chain is; one that has ended takes its permissions and its skill task along. */
export function emitChainEvent(host: CorvantaBackendHost, sessionId: string): void {
  const chain = host.taskChains.getChain(sessionId);
  const name = host.taskChains.lastEventName(sessionId);
  if (!chain || !name) return;

  const { chainId, kind, phase, state, rootTurnMessageId, version } = chain;
  const { percent } = chain.progress;
  // A failed chain also gets a step that is done; its text tells the failure.
  const hasEnded = state === "completed" || state === "failed";
  if (hasEnded) {
    host.permissionAccess.completeTask(sessionId, rootTurnMessageId);
    const wasCancelled = host.cancelledSessions.has(sessionId);
    host.settleSkillTask(sessionId, rootTurnMessageId, state, wasCancelled ? "cancelled" : undefined);
  }

  // Logged before the summary is looked up, so the log has the event even when the page gets none.
  host.logDebugEvent("task_chain", sessionId, { name, chainId, phase, state, percent, version });
  const runtimeSummary = runtimeSummaryForSession(host, sessionId);
  if (!runtimeSummary) return;
  host.pushRuntimeEvent({
    type: "chain",
    sessionId,
    runtimeSummary,
    step: createRuntimeStep(
      "verification",
      `Task chain ${name}`,
      `${kind} chain phase ${phase} (${state}, ${percent}%).`,
      hasEnded ? "done" : "active",
      rootTurnMessageId,
    ),
    chainEvent: { name, sessionId, chain },
  });
}
