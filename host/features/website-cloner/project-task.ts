// What the steps of a generated project share, from an approval to the next or to the end.
import { lstatSync } from "node:fs";
import { basename, dirname, join, relative } from "node:path";
import type { GeneratedFile } from "../../../shared/agent/pending-intent.ts";
import type { ApprovalRequest } from "../../../shared/approvals/approval-request.ts";
import type { SessionResponse } from "../../../shared/session/session-response.ts";
import { recordAssistantAnswer } from "../../context/recording/continuation.ts";
import { executionAbortContext, executionContext } from "../../core/call-contexts.ts";
import { getLatestUserTurnMessageId } from "../../core/records/session-message.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { reportDetachedFailure } from "../../permissions/approvals/continuations/detached-continuations.ts";
import { approvalGone } from "../../permissions/approvals/thread-updates.ts";
import { requireSession } from "../../sessions/admission/session-operation.ts";
import { pendingApprovalOf } from "../../sessions/settlement/pending-approval.ts";
import { hasLiveTaskChain } from "../../sessions/threads/running-sessions.ts";

export interface ProjectTask {
  sessionId: string;
  turnMessageId: string;
  workspacePath: string;
}

class OwnerGoneError extends Error {}

/** For after every wait. */
export function assertTaskGoesOn(host: CorvantaBackendHost, { sessionId }: ProjectTask): void {
  executionAbortContext.getStore()?.throwIfAborted();
  if (!host.getLiveContinuationOwner(sessionId)) throw new OwnerGoneError();
}

/** Runs what an approval allowed. Unless that ends with a further question, a clone's chain doesn't outlive it. */
export function runProjectStep(
  host: CorvantaBackendHost,
  approval: ApprovalRequest,
  step: (task: ProjectTask) => Promise<SessionResponse>,
): Promise<SessionResponse> {
  const { sessionId } = approval;
  return executionContext.run(sessionId, async () => {
    const session = host.getLiveContinuationOwner(sessionId)?.session;
    if (!session) return approvalGone(host, sessionId);
    const turnMessageId = approval.turnMessageId ?? getLatestUserTurnMessageId(session) ?? "unknown";
    const wasStopped = () => executionAbortContext.getStore()?.aborted;
    host.setRuntimeTurnMessageId(turnMessageId);
    try {
      return await step({ sessionId, turnMessageId, workspacePath: session.workspacePath });
    } catch (error) {
      if (error instanceof OwnerGoneError) return approvalGone(host, sessionId);
      if (!wasStopped()) reportDetachedFailure(host, approval, error);
      throw error;
    } finally {
      if (!pendingApprovalOf(host, sessionId)) {
        host.endCloneTask(sessionId, wasStopped() ? "user-cancelled" : "command-failed");
      }
    }
  });
}

export interface ProjectFailure {
  commandId: string;
  label: string;
  command: string;
  reason: string;
  /** The folder in which the part of the project lies that was written. */
  unfinishedIn?: string;
}

export function failProject(
  host: CorvantaBackendHost,
  { sessionId, turnMessageId }: ProjectTask,
  { commandId, label, command, unfinishedIn, ...failure }: ProjectFailure,
): Promise<SessionResponse> {
  const reason = unfinishedIn ? `${failure.reason} The other files are in ${unfinishedIn}.` : failure.reason;
  // The next prompt's model must know whether its files were written.
  const outcome = unfinishedIn ? "failed" : "failed, and nothing was written";
  recordAssistantAnswer(host, sessionId, turnMessageId, `${label} ${outcome}: ${reason}`);
  const session = requireSession(host, sessionId);
  const response = host.finalizeCommandFailure(session, commandId, label, command, reason);
  host.endCloneTask(sessionId, "command-failed");
  return response;
}

export const NO_WORKSPACE = "No workspace selected. Pick a workspace before generating a project.";

/** A restart ends every chain, but leaves the approval from which the clone goes on. */
export function enterClonePhase(
  host: CorvantaBackendHost,
  { sessionId, turnMessageId }: Omit<ProjectTask, "workspacePath">,
  phase: string,
  percent: number,
  state: "active" | "awaiting_approval" = "active",
): void {
  if (hasLiveTaskChain(host, sessionId)) {
    host.taskChains.setAwaitingApproval(sessionId, state === "awaiting_approval");
    host.taskChains.setPhase(sessionId, phase, { percent });
  } else {
    host.taskChains.startChain(sessionId, "website-cloner", turnMessageId, phase, { percent, state });
  }
  host.emitChainEvent(sessionId);
}

/** Also true for a link that leads nowhere. */
export function isTaken(path: string): boolean {
  try {
    return lstatSync(path, { throwIfNoEntry: false }) !== undefined;
  } catch {
    // A file lies where a folder of the path would be.
    return true;
  }
}

export function newProjectFolder(workspacePath: string, name: string): string {
  for (let number = 1; number < 1_000; number++) {
    const path = join(workspacePath, number === 1 ? name : `${name}-${number}`);
    if (!isTaken(path)) return path;
  }
  throw new Error(`No new folder can be made in ${workspacePath}.`);
}

/** Another project may have taken the folder while this one was generated. */
export function moveToFreeFolder(
  files: GeneratedFile[],
  projectDirectory: string,
): { files: GeneratedFile[]; projectDirectory: string } {
  if (!isTaken(projectDirectory)) return { files, projectDirectory };
  const free = newProjectFolder(dirname(projectDirectory), basename(projectDirectory));
  const moved = files.map((file) => ({
    ...file,
    destinationDirectory: join(free, relative(projectDirectory, file.destinationDirectory)),
  }));
  return { files: moved, projectDirectory: free };
}
