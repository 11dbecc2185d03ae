import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { failTaskChain } from "../../permissions/approvals/thread-updates.ts";
import { forgetBuildContinuations } from "./build/continuations.ts";

/**
 * Ends the thread's clone as failed; does nothing if it has none. While its chain lives the thread counts as running,
 * updates wait and the task's grants hold, so every way out of a clone must come through here.
 */
export function endCloneTask(host: CorvantaBackendHost, sessionId: string, phase: string): void {
  forgetBuildContinuations(host, sessionId);
  if (host.taskChains.getChain(sessionId)?.kind === "website-cloner") failTaskChain(host, sessionId, phase);
}
