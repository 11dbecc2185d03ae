// What all steps of the build and repair loop share.
import type { CommandSuggestion } from "../../../../shared/agent/command-suggestion.ts";
import type { ExecutionRecord } from "../../../../shared/agent/execution-record.ts";
import { recordOfCommand } from "../../../actions/executor/execution-history.ts";
import { executionAbortContext, executionContext } from "../../../core/call-contexts.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { requireSession } from "../../../sessions/admission/session-operation.ts";
import { pendingApprovalOf } from "../../../sessions/settlement/pending-approval.ts";
import { endCloneTask } from "../end-task.ts";
import type { WebsiteClonerBuildContinuation } from "./continuations.ts";

export const wasStopped = (): boolean => executionAbortContext.getStore()?.aborted ?? false;

/**
 * Runs the loop until it ends or waits for the user. All of it is awaited inside the thread's operation, so that a stop
 * reaches it and the next prompt waits. Whatever else made it return, the task is over.
 */
export async function runLoop(host: CorvantaBackendHost, sessionId: string, work: () => Promise<void>): Promise<void> {
  try {
    await executionContext.run(sessionId, work);
  } finally {
    const waits =
      pendingApprovalOf(host, sessionId) &&
      [...host.buildVerificationContinuations.values()].some((one) => one.sessionId === sessionId);
    if (!waits) endCloneTask(host, sessionId, wasStopped() ? "user-cancelled" : "command-failed");
    host.schedulePersist();
  }
}

/** The loop itself says what follows a command. */
export const loopRunOptions = {
  suppressDependencyRepairApproval: true,
  suppressWorkspaceVerification: true,
  suppressRunnableArtifactFollowUp: true,
} as const;

/** Returns undefined if the command didn't run, as when it asked for an approval first. */
export async function runLoopCommand(
  host: CorvantaBackendHost,
  { sessionId, turnMessageId }: WebsiteClonerBuildContinuation,
  suggestion: CommandSuggestion,
): Promise<ExecutionRecord | undefined> {
  const session = requireSession(host, sessionId);
  // The build runs up to three times under one id.
  const [before] = session.executionHistory;
  const response = await host.executeSuggestedCommandInternal(session, suggestion, {
    ...loopRunOptions,
    turnMessageId,
  });
  const record = recordOfCommand(response, suggestion.id);
  const isNew =
    record &&
    record.executionId === response.executionHistory[0]?.executionId &&
    record.executionId !== before?.executionId;
  return isNew ? record : undefined;
}

export function setChainWaiting(host: CorvantaBackendHost, sessionId: string, isWaiting: boolean): void {
  if (host.taskChains.setAwaitingApproval(sessionId, isWaiting)) host.emitChainEvent(sessionId);
}

export function failVerification(host: CorvantaBackendHost, blockingReason: string, nextStep?: string): void {
  host.setRuntimeSummary("failed", {
    currentPhase: "Build verification failed",
    ...(nextStep && { nextStep }),
    blockingReason,
    verificationStatus: "failed",
  });
}
