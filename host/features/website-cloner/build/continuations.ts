// Where a project's build and repair has got to while it waits for an approval. Kept in memory only: after a restart
// the card for install and build begins a new loop, and a repair leads to that card.
import type { CommandSuggestion } from "../../../../shared/agent/command-suggestion.ts";
import type { ApprovalRequest } from "../../../../shared/approvals/approval-request.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { approvedCommandId } from "../../../permissions/approvals/pending-approval.ts";
import type { RepairedProject } from "../repair-prompts/repaired-project.ts";

/** What the awaited approval is for. With neither suggestion it is the first one, for install and build. */
export interface AwaitedStep {
  /** The approval writes a repair, after which this build runs. */
  resumeBuildSuggestion?: CommandSuggestion;
  /** The approval runs this build. */
  approvedBuildSuggestion?: CommandSuggestion;
  repairVerifyStepId?: string;
}

export interface WebsiteClonerBuildContinuation extends AwaitedStep {
  sessionId: string;
  projectDirectory: string;
  turnMessageId: string | null;
  /** The repairs that were begun. */
  repairAttempt: number;
  maxRepairAttempts: number;
  /** Of the awaited approval. An approval that went stale is asked again under another id, for the same command. */
  commandId?: string;
}

export const newLoop = (
  sessionId: string,
  turnMessageId: string | null,
  projectDirectory: string,
): WebsiteClonerBuildContinuation => ({
  sessionId,
  turnMessageId,
  projectDirectory,
  repairAttempt: 0,
  maxRepairAttempts: 2,
});

export function forgetBuildContinuations(host: CorvantaBackendHost, sessionId: string): void {
  for (const [key, continuation] of host.buildVerificationContinuations) {
    if (continuation.sessionId === sessionId) host.buildVerificationContinuations.delete(key);
  }
}

/** A thread has one loop, so this replaces whatever it waited for before. */
export function awaitApproval(
  host: CorvantaBackendHost,
  { sessionId, projectDirectory, turnMessageId, repairAttempt, maxRepairAttempts }: WebsiteClonerBuildContinuation,
  approval: ApprovalRequest,
  step: AwaitedStep = {},
): WebsiteClonerBuildContinuation {
  const commandId = approvedCommandId(approval);
  const moved = { sessionId, projectDirectory, turnMessageId, repairAttempt, maxRepairAttempts, commandId, ...step };
  forgetBuildContinuations(host, sessionId);
  host.buildVerificationContinuations.set(approval.id, moved);
  return moved;
}

export function continuationFor(
  host: CorvantaBackendHost,
  approval: ApprovalRequest,
): WebsiteClonerBuildContinuation | undefined {
  const isAskedAgain = ({
    sessionId,
    commandId,
    turnMessageId,
    resumeBuildSuggestion,
  }: WebsiteClonerBuildContinuation) =>
    sessionId === approval.sessionId &&
    (approval.providerContinuation
      ? resumeBuildSuggestion !== undefined && turnMessageId === approval.turnMessageId
      : commandId !== undefined && commandId === approvedCommandId(approval));
  const all = host.buildVerificationContinuations;
  return all.get(approval.id) ?? [...all.values()].find(isAskedAgain);
}

/** Ask after every wait: the thread may be gone, called off, or its loop ended. */
export function isCurrent(host: CorvantaBackendHost, continuation: WebsiteClonerBuildContinuation): boolean {
  const { sessionId } = continuation;
  return (
    host.getLiveContinuationOwner(sessionId) !== null &&
    !host.cancelledSessions.has(sessionId) &&
    [...host.buildVerificationContinuations.values()].includes(continuation)
  );
}

export function projectOf(
  host: CorvantaBackendHost,
  { sessionId, projectDirectory: directory }: WebsiteClonerBuildContinuation,
): RepairedProject {
  return {
    directory,
    readFile(path, mostBytes) {
      const file = host.readProjectFileSync(directory, path, mostBytes);
      if (!file.refusal) host.knownTexts.noteWhole(sessionId, file.realPath, file.bytes);
      return file;
    },
  };
}
