// What the approval that is being carried out still covers, so that the user isn't asked twice in one turn.
import type { ToolCallUse } from "../../../../shared/agent/tool-records.ts";
import type { FileAccessOperation } from "../../../../shared/approvals/approval-request.ts";
import type { Session } from "../../../../shared/session/session.ts";
import { TurnEvidenceLedger } from "../../../context/evidence/ledger.ts";
import { executionContext } from "../../../core/call-contexts.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { approvedToolCalls } from "../commands/command-kinds.ts";
import { permissionOwnerIfAny } from "../permission-owner.ts";
import { type FileCallAccess, fileOperation, filePermissionIsCurrent, isSameFileOperation } from "./file-operation.ts";
import { fullAccessWorkspaceReadAllowed } from "./scoped-file-access.ts";

/** The same operation under a new call id counts; a path that the rules guard asks every time. */
export function continuationCoversFileOperation(
  host: CorvantaBackendHost,
  session: Session,
  { assessment, operation }: FileCallAccess,
): boolean {
  if (assessment.reason === "configured_ask" || assessment.reason === "sensitive_path") return false;
  const snapshot = host.approvalContinuationsBySession.get(session.id)?.providerContinuation?.evidenceSnapshot;
  const ledger = snapshot && TurnEvidenceLedger.hydrate(snapshot, session.workspacePath);
  return continuedOperations(host, session.id, session.workspacePath, ledger).some((approved) =>
    isSameFileOperation({ ...approved, toolCallId: operation.toolCallId }, operation),
  );
}

export function providerFileNeedsApproval(
  host: CorvantaBackendHost,
  call: ToolCallUse,
  workspacePath: string | null,
  ledger?: TurnEvidenceLedger | null,
): boolean {
  try {
    const file = fileOperation(host, call, workspacePath, ledger);
    if (file?.assessment.decision !== "ask") return false;
    const owner = permissionOwnerIfAny(host);
    if (owner && fullAccessWorkspaceReadAllowed(host, owner, file)) return false;
    const approved = continuedOperations(host, executionContext.getStore() ?? "", workspacePath, ledger);
    return !approved.some((operation) => isSameFileOperation(operation, file.operation));
  } catch {
    // No answer could mend this call: it fails with the same error when it runs, and the model reads that.
    return false;
  }
}

function continuedOperations(
  host: CorvantaBackendHost,
  sessionId: string,
  workspacePath: string | null,
  ledger: TurnEvidenceLedger | null | undefined,
): FileAccessOperation[] {
  const approval = host.approvalContinuationsBySession.get(sessionId);
  if (!approval?.filePermission || !filePermissionIsCurrent(host, approval)) return [];
  return approvedToolCalls(approval).flatMap(
    (call) => fileOperation(host, call, workspacePath, ledger)?.operation ?? [],
  );
}
