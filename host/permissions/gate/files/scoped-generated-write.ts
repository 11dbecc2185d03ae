// Writes the model's files at once where grants or full access cover them.
import { randomUUID } from "node:crypto";
import { join } from "node:path";
import type { CommandSuggestion } from "../../../../shared/agent/command-suggestion.ts";
import type { GeneratedFile, PendingIntent } from "../../../../shared/agent/pending-intent.ts";
import type { ProviderContinuation } from "../../../../shared/agent/tool-records.ts";
import type { ApprovalRequest } from "../../../../shared/approvals/approval-request.ts";
import type { Session } from "../../../../shared/session/session.ts";
import type { SessionResponse } from "../../../../shared/session/session-response.ts";
import type { CommandExecutionOptions } from "../../../actions/executor/execution-options.ts";
import { replacesUnknownText } from "../../../actions/files/known-texts.ts";
import { type FileHandlingPlan, filesOfPlan } from "../../../actions/generated-content.ts";
import type { FilesystemActionPlan } from "../../../agent/side-effects/filesystem-action-plan.ts";
import { digestInSlices } from "../../../core/canonical-digest.ts";
import { nowIso } from "../../../core/clock.ts";
import { mapInSlices } from "../../../core/time-slices.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { assessFileTargets } from "../../security/assess-file-targets.ts";
import { fileRulesOf } from "../../security/file-rules.ts";
import { fileApprovalTicketContext } from "../call-contexts.ts";
import { RUN_WITHIN_MODEL_TURN } from "../commands/allowed-provider-command.ts";
import { permissionOwner } from "../permission-owner.ts";
import { FILE_ACCESS_DENIED } from "./file-call-policy.ts";
import { fileOperation, plannedFileOperation } from "./file-operation.ts";
import { plannedFileActions, scopedFileAllowed } from "./scoped-file-access.ts";

const destinationOf = ({ destinationDirectory, filename }: GeneratedFile) => join(destinationDirectory, filename);

/**
 * Decides for the whole plan at once: a single file that isn't covered makes the answer false, so
 * a plan is never split into files that are written and files that wait for the user.
 */
export function generatedPlanAllowed(
  host: CorvantaBackendHost,
  session: Session,
  plan: FileHandlingPlan,
  turnMessageId: string,
): boolean {
  const files = filesOfPlan(plan);
  // The check below holds for an empty list by itself, so a plan without files has to be turned
  // away here or it would count as allowed. A session without a workspace has no folder to judge
  // the paths by.
  if (!session.workspacePath || files.length === 0) return false;
  const owner = permissionOwner(host, session.id, turnMessageId);
  return files.every((file, index) => {
    const input = { path: destinationOf(file) };
    // Each file is judged as if the model had called write_file with its path. The index keeps the
    // ids of these made-up calls apart.
    const access = fileOperation(host, { id: `generated-${index}`, name: "write_file", input }, session.workspacePath);
    // A destination for which no operation can be built counts as not allowed.
    return access !== null && scopedFileAllowed(host, owner, access);
  });
}

/** Null when the plan needs the user's approval, which the caller then stages. */
export async function executeScopedGeneratedPlan(
  host: CorvantaBackendHost,
  session: Session,
  plan: FileHandlingPlan,
  suggestion: CommandSuggestion,
  turnMessageId: string,
  providerContinuation?: ProviderContinuation,
): Promise<SessionResponse | null> {
  const targets = filesOfPlan(plan).map((file) => ({ path: destinationOf(file) }));
  if (targets.length === 0) return null;
  // A deny ends the command as failed instead of returning null, because null would make the
  // caller ask the user for something that the rules forbid.
  if (assessFileTargets(targets, fileRulesOf(host)).decision === "deny") {
    return host.finalizeCommandFailure(
      session,
      suggestion.id,
      suggestion.label,
      suggestion.command,
      FILE_ACCESS_DENIED,
    );
  }
  // Kept as a function, since the answer has to be worked out again after the await below.
  const isAllowed = () => generatedPlanAllowed(host, session, plan, turnMessageId);
  if (!isAllowed()) return null;
  await mapInSlices(plannedFileActions(plan, suggestion), digestInSlices);
  // A grant can end meanwhile.
  if (!isAllowed()) return null;
  // A model that waits for the result is told to read the file first; without one the user decides.
  const isUnread = (write: FilesystemActionPlan) => replacesUnknownText(host, session.id, write);
  // One such write is enough to hold back the whole plan, even if its other files are new.
  if (!providerContinuation && plannedFileActions(plan, suggestion).some(isUnread)) return null;

  const ticket = scopedTicket(host, session.id, plan, suggestion, turnMessageId);
  // The revision is filed under this very object, which is also the one that the run gets as its
  // context below. The copy in ofTurn would be another key.
  host.scopedFileAuthorityRevisions.set(ticket, host.permissionAccess.revision);
  const intentId = `pending-scoped-generated-${randomUUID()}`;
  const pendingIntent = writeIntent(intentId, plan, suggestion, turnMessageId);
  // The session may have been replaced in the map during the await. Spreading the argument instead
  // would undo such a change, so it only serves when the map has no entry.
  const writing = { ...(host.sessions.get(session.id) ?? session), pendingIntent };
  host.sessions.set(session.id, writing);

  const ofTurn = { ...ticket, providerContinuation };
  // Spreading undefined adds nothing, so the settings for a run within the model's turn are there
  // only when a model waits for the result.
  const options: CommandExecutionOptions = {
    turnMessageId,
    ...(providerContinuation && RUN_WITHIN_MODEL_TURN),
    onPausedFileAction: (record) => host.checkpointRun(ofTurn, record),
  };
  // The ticket isn't among the arguments; the nested code gets at it through this context, so the
  // call has to be made inside it.
  const response = await fileApprovalTicketContext.run(ticket, () =>
    host.executeSuggestedCommandInternal(writing, suggestion, options),
  );
  const record = response.executionHistory.find(({ commandId }) => commandId === suggestion.id);
  // The response goes back as it is when no model waits, when the run stopped at a further
  // approval, or when the history has no record of this suggestion. Otherwise the record is handed
  // on, so that the waiting model's run continues.
  if (!providerContinuation || response.pendingApproval || !record) return response;
  return host.continueRunCommandApproval(response.session, ofTurn, record);
}

/**
 * Builds the ticket that the run carries in place of a user's answer. It lists the operation of
 * each planned file and the revision of the rules at this moment.
 */
function scopedTicket(
  host: CorvantaBackendHost,
  sessionId: string,
  plan: FileHandlingPlan,
  suggestion: CommandSuggestion,
  turnMessageId: string,
): ApprovalRequest {
  const operations = plannedFileActions(plan, suggestion).map(plannedFileOperation);
  return {
    id: `scoped-generated-${randomUUID()}`,
    kind: "command",
    sessionId,
    turnMessageId,
    title: suggestion.label,
    detail: suggestion.reason,
    permissionLabel: "Scoped permission",
    createdAt: nowIso(),
    filePermission: { globalSecurityRevision: host.securityCenterSettings.revision, operations },
  };
}

/**
 * A single file fills the flat fields, several files go into the list. A write_files plan with two
 * files gives the kind save_generated_files, null for content, directory, filename and content
 * kind, and two entries in files.
 */
function writeIntent(
  id: string,
  plan: FileHandlingPlan & Pick<PendingIntent, "approvalScope">,
  suggestion: CommandSuggestion,
  turnMessageId: string,
): PendingIntent {
  const file = plan.type === "write_file" ? plan : null;
  return {
    id,
    kind: file ? "save_generated_file" : "save_generated_files",
    title: suggestion.label,
    detail: suggestion.reason,
    commandSuggestion: suggestion,
    sourceMessageId: null,
    turnMessageId,
    content: file?.content ?? null,
    destinationDirectory: file?.destinationDirectory ?? null,
    filename: file?.filename ?? null,
    contentKind: file?.contentKind ?? null,
    ...(file?.editedFrom !== undefined && { editedFrom: file.editedFrom }),
    ...(plan.type === "write_files" && { files: [...plan.files] }),
    ...(plan.approvalScope && { approvalScope: plan.approvalScope }),
    createdAt: nowIso(),
  };
}
