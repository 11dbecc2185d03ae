// Rules, grants, links and the turn itself can change while a tool waits for the disk or a child program.
import type { ToolCallFileTarget, ToolCallResult } from "../../../shared/agent/tool-records.ts";
import { executionAbortContext } from "../../core/call-contexts.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { canonicalSecurityPath, canonicalSecurityTargetsMatch } from "../../permissions/security/canonical-path.ts";
import { fileToolTargets } from "../../permissions/security/file-targets.ts";
import type { InformationalCall } from "./informational-call.ts";

export interface FileAuthorityGuard {
  /** Throws when the call may no longer touch its files. Run before the access, and after it to discard what was read. */
  check(): void;
  /** Notes which files stand behind a successful result, for the turn's cache. */
  approve(result: ToolCallResult): ToolCallResult;
}

export function createFileAuthorityGuard(host: CorvantaBackendHost, call: InformationalCall): FileAuthorityGuard {
  const { toolCall, policy, ownerId } = call;
  const revisions = () => `${host.securityCenterSettings.revision}:${host.permissionAccess.revision}`;
  const admittedRevisions = revisions();
  const isSameWork = watchOwner(host, ownerId);
  const targets: ToolCallFileTarget[] = fileToolTargets(toolCall, policy.workspacePath).map((target) => ({
    ...target,
    canonicalPath: canonicalSecurityPath(target.path),
  }));

  return {
    check() {
      const isStopped = executionAbortContext.getStore()?.aborted || (ownerId && host.userPausedSessions.has(ownerId));
      if (isStopped || revisions() !== admittedRevisions || !isSameWork()) {
        throw new Error("File authority changed before execution.");
      }
      if (!canonicalSecurityTargetsMatch(targets)) throw new Error("File canonical target changed before execution.");
      // A search follows no links, so nothing in its tree can change what it may read.
      if (!targets.some(({ recursive }) => recursive)) host.fileCallPolicy(toolCall, policy);
    },
    approve(result) {
      if (!result.is_error) host.informationalFileResultTargets.set(result, { toolCallId: toolCall.id, targets });
      return result;
    },
  };
}

/** Returns a test of whether the owner still exists and runs the operation and submission that it runs now. */
export function watchOwner(host: CorvantaBackendHost, ownerId: string | null): () => boolean {
  if (!ownerId) return () => true;
  const operationId = host.operationIdBySession.get(ownerId);
  const submissionId = host.submissionIdBySession.get(ownerId);
  return () =>
    host.sessions.has(ownerId) &&
    !host.cancelledSessions.has(ownerId) &&
    host.operationIdBySession.get(ownerId) === operationId &&
    host.submissionIdBySession.get(ownerId) === submissionId;
}
