// Whether a file tool may run now, and which of its paths the validator may take as vouched for.
import type { ToolCallUse, ToolPolicyContext } from "../../../../shared/agent/tool-records.ts";
import type { FilePolicyContext } from "../../../agent/policy/policy-context.ts";
import type { TurnEvidenceLedger } from "../../../context/evidence/ledger.ts";
import { executionContext } from "../../../core/call-contexts.ts";
import { retainedOutputFolder } from "../../../core/session-log/session-log-names.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { sessionEventRoot } from "../../../sessions/state/session-events.ts";
import { fileReadingTools } from "../../security/file-targets.ts";
import { fileApprovalTicketContext } from "../call-contexts.ts";
import { permissionOwnerIfAny } from "../permission-owner.ts";
import { type FileCallAccess, fileOperation, filePermissionCovers, isSameFileOperation } from "./file-operation.ts";
import { scopedFileAllowed } from "./scoped-file-access.ts";

export const FILE_ACCESS_DENIED = "File access denied by Security Center.";

/** The decision right before a call runs; throws when it must not. */
export function fileCallPolicy(
  host: CorvantaBackendHost,
  call: ToolCallUse,
  context: ToolPolicyContext,
  ledger?: TurnEvidenceLedger | null,
): FilePolicyContext {
  const file = refuseIfDenied(fileOperation(host, call, context.workspacePath, ledger));
  if (!file) return context;

  const ticket = ticketFor(host, file);
  const owner = permissionOwnerIfAny(host);
  if (file.assessment.decision === "ask" && !ticket && !(owner && scopedFileAllowed(host, owner, file))) {
    throw new Error("File access requires approval from Security Center for this operation and exact paths.");
  }
  // Full access spares the question, but only the user's answer or a grant vouches for a path.
  const isAnswered = ticket && !host.scopedFileAuthorityRevisions.has(ticket);
  const isVouchedFor = isAnswered || (owner && scopedFileAllowed(host, owner, file, false));
  return withAccessPaths(host, context, file, isVouchedFor ? targetPaths(file) : []);
}

/** The decision while a call is only validated: what the user will be asked about must pass the validator. */
export function fileValidationPolicy(
  host: CorvantaBackendHost,
  call: ToolCallUse,
  context: ToolPolicyContext,
  ledger?: TurnEvidenceLedger | null,
): FilePolicyContext {
  const file = refuseIfDenied(fileOperation(host, call, context.workspacePath, ledger));
  if (!file) return context;
  return withAccessPaths(host, context, file, file.assessment.decision === "ask" ? targetPaths(file) : []);
}

function refuseIfDenied(file: FileCallAccess | null): FileCallAccess | null {
  if (file?.assessment.decision === "deny") throw new Error(FILE_ACCESS_DENIED);
  return file;
}

function ticketFor(host: CorvantaBackendHost, { operation }: FileCallAccess) {
  const ticket = fileApprovalTicketContext.getStore();
  if (!ticket || ticket.sessionId !== executionContext.getStore()) return null;
  const approved = ticket.filePermission?.operations.find((known) => isSameFileOperation(known, operation));
  return approved && filePermissionCovers(host, ticket, approved.targets) ? ticket : null;
}

const targetPaths = ({ assessment }: FileCallAccess) => assessment.targets.map(({ path }) => path);

function withAccessPaths(
  host: CorvantaBackendHost,
  context: ToolPolicyContext,
  { call, assessment }: FileCallAccess,
  paths: string[],
): FilePolicyContext {
  const sessionId = executionContext.getStore();
  // The model is told where the whole of a long output lies.
  const outputs =
    sessionId && fileReadingTools.includes(call.name) && retainedOutputFolder(sessionEventRoot(host), sessionId);
  return { ...context, fileAccessPaths: [...assessment.allowedPaths, ...paths, ...(outputs ? [outputs] : [])] };
}
