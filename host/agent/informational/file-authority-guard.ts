// Rules, grants, links and the turn itself can change while a tool waits for the disk or a child program.
import type { ToolCallFileTarget, ToolCallResult } from "../../../shared/agent/tool-records.ts";
import { canonicalJson } from "../../../shared/canonical-json.ts";
import { executionAbortContext } from "../../core/call-contexts.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import type { InformationalCall } from "./informational-call.ts";

export interface FileAuthorityGuard {
  /** Throws when the call may no longer touch its files. Run before the access, and after it to discard what was read. */
  check(): void;
  /** Notes which files stand behind a successful result, for the turn's cache. */
  approve(result: ToolCallResult): ToolCallResult;
}

export function createFileAuthorityGuard(host: CorvantaBackendHost, call: InformationalCall): FileAuthorityGuard {
  const { toolCall, policy, ownerId } = call;
  const currentOperation = () => host.fileOperation(toolCall, policy.workspacePath)?.operation ?? null;
  const revisions = () => `${host.securityCenterSettings.revision}:${host.permissionAccess.revision}`;
  const admitted = { operation: canonicalJson(currentOperation()), revisions: revisions() };
  const isSameWork = watchOwner(host, ownerId);
  let targets: ToolCallFileTarget[] | undefined;

  return {
    check() {
      const isStopped = executionAbortContext.getStore()?.aborted || (ownerId && host.userPausedSessions.has(ownerId));
      if (isStopped || revisions() !== admitted.revisions || !isSameWork()) {
        throw new Error("File authority changed before execution.");
      }
      const operation = currentOperation();
      if (!operation || canonicalJson(operation) !== admitted.operation) {
        throw new Error("File canonical target changed before execution.");
      }
      host.fileCallPolicy(toolCall, policy);
      targets ??= structuredClone(operation.targets);
    },
    approve(result) {
      if (targets && !result.is_error)
        host.informationalFileResultTargets.set(result, { toolCallId: toolCall.id, targets });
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
