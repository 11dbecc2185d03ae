// One approval for exactly the file operations of a reply, kept true when rules or paths change.

import { randomUUID } from "node:crypto";
import { toolErrorResult } from "../../../../shared/agent/tool-input.ts";
import type { ProviderContinuation, ToolCallUse } from "../../../../shared/agent/tool-records.ts";
import type { ApprovalRequest, FileAccessOperation } from "../../../../shared/approvals/approval-request.ts";
import type { Session } from "../../../../shared/session/session.ts";
import type { SessionResponse } from "../../../../shared/session/session-response.ts";
import type { TurnEvidenceLedger } from "../../../context/evidence/ledger.ts";
import { executionAbortContext } from "../../../core/call-contexts.ts";
import { nowIso } from "../../../core/clock.ts";
import { getLatestUserTurnMessageId } from "../../../core/records/session-message.ts";
import { mapInSlices } from "../../../core/time-slices.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import type { ProviderCompletion } from "../../../providers/service/provider-completion.ts";
import { currentResponse } from "../../../sessions/state/live-session.ts";
import { recordDecision } from "../../approvals/approval-history.ts";
import { failTaskChain, saveAndRespond } from "../../approvals/thread-updates.ts";
import type { FileCallAccess } from "../../gate/files/file-operation.ts";
import { isPptHtmlDelivery } from "../../reviews/ppt-workflow.ts";
import { assessFileTargets } from "../../security/assess-file-targets.ts";
import { canonicalSecurityPath } from "../../security/canonical-path.ts";
import { fileRulesOf } from "../../security/file-rules.ts";
import type { TurnContinuation } from "../staging-records.ts";
import { changesFiles, describeOperations, reviewOfChanges, writtenPathBindings } from "./file-batch-texts.ts";

const incompletePreflight = "The bounded preflight could not check the entire tree.";

/**
 * Made anew at each asking, also when an old approval is asked again, so that the id tells one
 * version of the question from the next.
 */
export const newFileApprovalId = (): string => `approval-file-${randomUUID()}`;

/** Null when the reply's file calls need nothing of the kind: no refusal, no grant and no answer of the user. */
export async function stageFileAccessApproval(
  host: CorvantaBackendHost,
  session: Session,
  { content, toolCalls = [] }: Pick<ProviderCompletion, "content" | "toolCalls">,
  turn: TurnContinuation,
  ledger: TurnEvidenceLedger | null,
): Promise<SessionResponse | null> {
  if (!turn.policyContext) return null;
  const { workspacePath } = turn.policyContext;
  // A reply can have thousands of calls, each of which is looked up on the disk.
  const accesses = await mapInSlices(toolCalls, (call) => host.fileOperation(call, workspacePath, ledger));
  // Calls that are no file operation came back as null. `files` can thus be shorter than
  // `toolCalls`, which matters below.
  const files = accesses.filter((file) => file !== null);
  if (files.length === 0) return null;
  // Without a workspace there is no owner, so no grant can apply and a file that needs an answer
  // is asked about.
  const owner = session.workspacePath ? host.permissionOwner(session.id) : null;
  const continuationOf = (approved: readonly ToolCallUse[]): ProviderContinuation => {
    // A result from an earlier reply may bear the id of a call in this one, say `call_0`. If it
    // stayed, `remainingBatch` would take the new `call_0` for done and drop it, so results with
    // approved ids are left out.
    const approvedIds = new Set(approved.map(({ id }) => id));
    return {
      ...turn,
      previousAssistantContent: content,
      previousToolCalls: toolCalls,
      approvedToolCallIds: approved.map(({ id }) => id),
      // Some models number their calls anew in every reply.
      priorToolResults: turn.priorToolResults?.filter((result) => !approvedIds.has(result.tool_use_id)),
      evidenceSnapshot: ledger?.snapshot() ?? turn.evidenceSnapshot,
    };
  };
  // Covers the file calls alone, though its continuation carries the whole reply. The revision
  // records under which rules the batch was judged.
  const batch = () => ({
    kind: "file_access" as const,
    sessionId: session.id,
    turnMessageId: ledger?.turnMessageId ?? getLatestUserTurnMessageId(session),
    createdAt: nowIso(),
    providerContinuation: continuationOf(files.map(({ call }) => call)),
    filePermission: {
      globalSecurityRevision: host.securityCenterSettings.revision,
      operations: files.map(({ operation }) => operation),
    },
  });

  // Comes before grants are looked at, so a grant can't lift a deny. One denied file refuses the
  // whole reply: the continuation is widened from the file calls to all calls, because none of
  // them will run.
  if (files.some(({ assessment }) => assessment.decision === "deny")) {
    const { filePermission: _, ...turnOfBatch } = batch();
    return answerDeniedBatch(host, session, { ...turnOfBatch, providerContinuation: continuationOf(toolCalls) });
  }
  const isGranted = (file: FileCallAccess) => owner !== null && host.scopedFileAllowed(owner, file);
  // Runs without a question if the reply has nothing but file calls, at least one changes a file
  // and each is granted. Two granted reads fail the second test, and a granted edit beside a call
  // of another kind fails the first; both then reach `needsUser`, which is false for them, and the
  // result is null.
  const runsAtOnce = files.length === toolCalls.length && toolCalls.some(changesFiles) && files.every(isGranted);
  // A deck is written into a folder of its own, which only the staging of writes knows.
  if (runsAtOnce && !isPptHtmlDelivery(host, session.id, batch().turnMessageId ?? "")) {
    const words = {
      title: "Authorized file actions",
      detail: "Scoped permission",
      permissionLabel: "Scoped permission",
    };
    const granted = { ...batch(), ...words, id: `file-scoped-${randomUUID()}` };
    // The grants' revision is stored under this very object, so the same object, not a copy, has
    // to be passed on.
    host.scopedFileAuthorityRevisions.set(granted, host.permissionAccess.revision);
    return host.continueFileAccessApproval(session, granted);
  }

  // A write or a transfer that asks gets an approval of its own kind.
  const needsUser = (file: FileCallAccess) =>
    file.assessment.decision === "ask" &&
    !["write_file", "run_command"].includes(file.call.name) &&
    !isGranted(file) &&
    !host.continuationCoversFileOperation(session, file);
  // One such file is enough, and the approval then covers every file call of the reply, including
  // writes that would not have led to it.
  if (!files.some(needsUser)) return null;

  // The question is spread second: its `filePermission` replaces that of the batch and adds the
  // path bindings.
  host.createPendingApproval({ ...batch(), ...fileAccessQuestion(host, files, toolCalls, workspacePath) });
  return saveAndRespond(host, session.id);
}

/** What the user is asked; `calls` name the files as the model wrote them. */
export function fileAccessQuestion(
  host: CorvantaBackendHost,
  files: readonly FileCallAccess[],
  calls: readonly ToolCallUse[],
  workspacePath: string | null,
) {
  const operations = files.map(({ operation }) => operation);
  // A single tree that wasn't fully checked adds the warning to the text, so the user knows that
  // the list may not tell everything.
  const isComplete = files.every(({ assessment }) => assessment.recursivePreflight.complete);
  const lines = describeOperations(operations, " (including descendants)");
  return {
    id: newFileApprovalId(),
    kind: "file_access" as const,
    title: "Approve file access",
    detail: isComplete ? lines : `${lines}\n${incompletePreflight}`,
    permissionLabel: "File access approval (once)",
    ...reviewOfChanges(files.map(({ call }) => call)),
    filePermission: {
      globalSecurityRevision: host.securityCenterSettings.revision,
      operations,
      pathBindings: writtenPathBindings(calls, workspacePath),
    },
  };
}

function answerDeniedBatch(
  host: CorvantaBackendHost,
  session: Session,
  batch: Pick<ApprovalRequest, "sessionId" | "turnMessageId"> & { providerContinuation: ProviderContinuation },
): Promise<SessionResponse> {
  // Never becomes a pending approval. It goes straight on with an error result for each call, so
  // the model learns of the refusal and the user isn't asked.
  const denied: ApprovalRequest = {
    ...batch,
    id: `file-denied-${randomUUID()}`,
    kind: "command",
    title: "File access denied",
    detail: "Security Center denied this batch.",
    permissionLabel: "Denied",
  };
  const reason = "Security Center denied this file batch. No file action was executed.";
  const results = batch.providerContinuation.previousToolCalls.map((call) => toolErrorResult(call, reason));
  return host.continueRunCommandApproval(session, denied, undefined, results);
}

/** Judges a stale approval again: it is asked anew under another id, or ends the task when it is denied now. */
export function refreshFileApproval(
  host: CorvantaBackendHost,
  approval: ApprovalRequest,
  session: Session,
): SessionResponse {
  const { operations = [], pathBindings } = approval.filePermission ?? {};
  const rules = fileRulesOf(host);
  const assessed = operations.map((operation) => {
    // The stored targets are judged by today's rules, and the targets that come back replace them.
    // The new question therefore shows where the paths lead now.
    const assessment = assessFileTargets(operation.targets, rules, { signal: executionAbortContext.getStore() });
    return { assessment, operation: { ...operation, targets: assessment.targets } satisfies FileAccessOperation };
  });
  if (assessed.some(({ assessment }) => assessment.decision === "deny")) endDeniedTask(host, approval, session);
  else {
    const current = assessed.map(({ operation }) => operation);
    const isComplete = assessed.every(({ assessment }) => assessment.recursivePreflight.complete);
    // Keeps the continuation and the title of the old approval but renews what may have gone
    // stale: the targets, the revision and what each written path stands for. The written paths
    // stay as they were, since they are matched to the calls later.
    host.createPendingApproval({
      ...approval,
      id: newFileApprovalId(),
      askedAgain: true,
      detail: [
        "File targets or security settings changed. Review these exact operations again.",
        describeOperations(current, ""),
        ...(isComplete ? [] : [incompletePreflight]),
      ].join("\n"),
      filePermission: {
        globalSecurityRevision: host.securityCenterSettings.revision,
        operations: current,
        pathBindings: pathBindings?.map(({ path }) => ({ path, canonicalPath: canonicalSecurityPath(path) })),
      },
      createdAt: nowIso(),
    });
  }
  host.schedulePersist();
  return currentResponse(host, session.id);
}

function endDeniedTask(host: CorvantaBackendHost, approval: ApprovalRequest, session: Session): void {
  // Another approval may be waiting by now. It must not be cleared, nor a rejection recorded, on
  // account of this one; the task fails in either case.
  if (host.pendingApprovalBySession.get(session.id)?.id === approval.id) {
    host.clearPendingApproval(session.id, approval.id);
    recordDecision(host, approval, "rejected");
  }
  host.setRuntimeSummary("failed", {
    currentPhase: "File access denied",
    nextStep: "Choose a permitted file path.",
    blockingReason: "Security Center denies the requested file operation.",
  });
  if (session.workspacePath && approval.turnMessageId) {
    // The turn's message id stands in where the owner has no task id.
    const { taskId } = host.permissionOwner(session.id, approval.turnMessageId);
    host.permissionAccess.completeTask(session.id, taskId ?? approval.turnMessageId);
  }
  failTaskChain(host, session.id, "file-denied");
}
