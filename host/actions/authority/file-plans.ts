// Whether file operations may run under the approval, ticket or rules of this moment.
import type { ApprovalRequest } from "../../../shared/approvals/approval-request.ts";
import { isSamePlain } from "../../../shared/same-plain.ts";
import type { SessionResponse } from "../../../shared/session/session-response.ts";
import { errorMessage } from "../../../shared/text/error-message.ts";
import { buildToolCallHandlingPlan } from "../../agent/plans/handling-plan.ts";
import type { FilesystemActionPlan } from "../../agent/side-effects/filesystem-action-plan.ts";
import {
  assertEditedFileIsUnchanged,
  type FilesystemAccessChecks,
} from "../../agent/side-effects/run-filesystem-plans.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { approvedToolCalls } from "../../permissions/gate/commands/command-kinds.ts";
import { FILE_ACCESS_DENIED } from "../../permissions/gate/files/file-call-policy.ts";
import { plannedFileActions } from "../../permissions/gate/files/scoped-file-access.ts";
import type { FileTarget } from "../../permissions/security/file-targets.ts";
import { routineTaskContext } from "../../permissions/staging/routine-context.ts";
import type { CommandRun } from "../run/command-run.ts";
import { approvalCoversTargets, assessForRun } from "./assessed-targets.ts";
import { isStopped } from "./authority-snapshot.ts";
import { createAccessChecks, createProjectBatchChecks, fileTicketOf, pathsOf } from "./file-access-check.ts";

export interface FilePlanOptions {
  projectFileBatch?: boolean;
  workspacePathAtEntry: string;
  /** The revision of the grants when the run was let through. */
  grantRevision?: number;
}

export interface FilePlanAuthority {
  accessChecks: FilesystemAccessChecks;
  /** The workspace whose lease the operations take. */
  workspacePath: string;
}

export async function authorizeFilePlans(
  host: CorvantaBackendHost,
  run: CommandRun,
  plans: readonly FilesystemActionPlan[],
  options: FilePlanOptions,
): Promise<{ response: SessionResponse } | { refusal: string } | FilePlanAuthority> {
  const { sessionId } = run;
  // The only wait, so that all the checks hold for the same moment.
  const approved = await plansOfApprovedCalls(host, run);
  const session = host.sessions.get(sessionId);
  const stopped = () => host.composeUnavailableResponse(sessionId, "The file action is paused or cancelled.");
  if (!session || isStopped(host, sessionId)) return { response: stopped() };
  const { decision, targets } = assessForRun(host, plans.flatMap(targetsOfPlan));
  if (decision === "deny") return { refusal: FILE_ACCESS_DENIED };

  const ticket = fileTicketOf(host, sessionId);
  const hasAuthority = approvalCoversTargets(host, ticket, sessionId, targets);
  if (ticket?.filePermission && !hasAuthority) return { response: host.refreshFileApproval(ticket, session) };
  const { grantRevision = host.permissionAccess.revision } = options;
  if (grantRevision !== host.permissionAccess.revision || (decision === "ask" && !hasAuthority)) {
    return { response: host.requestCommandPermissionApproval(session, run.unboundSuggestion, run.turnMessageId) };
  }
  if (ticket && isBoundToCalls(ticket) && !(approved?.ticket === ticket && isSamePlain(approved.plans, plans))) {
    // The likely reason: the calls were planned anew, from a file that somebody has changed while the card waited.
    const differs = "The file operation differs from the original approved tool calls. No file was changed.";
    return { refusal: editedMeanwhile(plans) ?? differs };
  }

  const access = { run, plans, targets };
  if (options.projectFileBatch && isProjectBatch(ticket, plans)) {
    const workspacePath = options.workspacePathAtEntry;
    return { accessChecks: createProjectBatchChecks(host, access, workspacePath), workspacePath };
  }
  return { accessChecks: createAccessChecks(host, access), workspacePath: session.workspacePath };
}

/** What `assertEditedFileIsUnchanged` says of the first edit whose file has changed, or is gone. */
function editedMeanwhile(plans: readonly FilesystemActionPlan[]): string | undefined {
  try {
    for (const plan of plans) if (plan.kind === "write_file") assertEditedFileIsUnchanged(plan);
    return undefined;
  } catch (error) {
    return errorMessage(error);
  }
}

function targetsOfPlan(plan: FilesystemActionPlan): FileTarget[] {
  return pathsOf(plan).map((path) => ({ path, recursive: plan.kind.endsWith("_directory") }));
}

/** An approval of a model's calls allows what those calls say, and nothing that took their place since. */
const isBoundToCalls = ({ kind, filePermission, providerContinuation }: ApprovalRequest) =>
  kind === "command" && !!filePermission && !!providerContinuation;

async function plansOfApprovedCalls(host: CorvantaBackendHost, { sessionId, unboundSuggestion }: CommandRun) {
  const ticket = fileTicketOf(host, sessionId);
  if (!ticket || !isBoundToCalls(ticket)) return null;
  const workspacePath = host.sessions.get(sessionId)?.workspacePath;
  const approved = await buildToolCallHandlingPlan(approvedToolCalls(ticket), workspacePath);
  if (!approved) return null;
  const suggestion = approved.type === "run_command" ? approved.suggestion : unboundSuggestion;
  return { ticket, plans: plannedFileActions(approved, suggestion) };
}

/** The files of a generated project, which one approval of the project covers together. */
function isProjectBatch(ticket: ApprovalRequest | undefined, plans: readonly FilesystemActionPlan[]): boolean {
  const isProjectTicket = ticket?.kind === "node_project" && !ticket.providerContinuation && !ticket.filePermission;
  return (
    !routineTaskContext.getStore() &&
    (!ticket || isProjectTicket) &&
    plans.length > 1 &&
    plans.every(({ kind }) => kind === "write_file")
  );
}
