// Writes a finished run into its thread and the workbench's panels, and asks about whatever it leads to.
import type { ExecutionRecord } from "../../../shared/agent/execution-record.ts";
import type { SessionResponse } from "../../../shared/session/session-response.ts";
import { getLatestUserPrompt } from "../../core/records/session-message.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { approvedCommandId } from "../../permissions/approvals/pending-approval.ts";
import { changeThread, saveAndRespond } from "../../permissions/approvals/thread-updates.ts";
import { RUN_WITHIN_MODEL_TURN } from "../../permissions/gate/commands/allowed-provider-command.ts";
import { requireSession } from "../../sessions/admission/session-operation.ts";
import { isPaperResourceDownloadCommand } from "../local/command-kinds.ts";
import { deriveActivityAfterCommand } from "../outline/activity.ts";
import { type OutlineAfterCommand, resolveExecutionOutlineAfterCommand } from "../outline/after-command.ts";
import { buildGeneratedArtifactRunPlanPhases, derivePlanPhasesAfterCommand } from "../outline/plan-phases.ts";
import { buildPaperResourcePlanPhases } from "../papers/messages.ts";
import { PREPARATION_FAILED } from "../platform/managed-python.ts";
import { buildToolActionResultFromCommandRecord } from "../results/tool-action-result.ts";
import { tellCompletion } from "./completion-messages.ts";
import { addToHistory, executionMessage, refreshPanels, settleIntents } from "./execution-history.ts";
import { offerDependencyRepair, offerFollowUp } from "./follow-ups.ts";
import type { PreparedRun } from "./prepare-run.ts";
import { showSummaryAfterRun } from "./runtime-summary-after-run.ts";

/**
 * The thread is written first, then the outline and summary, and questions come last. A dependency
 * repair ends the settling early, so completion messages, the queued verification and follow-ups
 * are left out until its command has run.
 */
export async function settleRun(
  host: CorvantaBackendHost,
  run: PreparedRun,
  record: ExecutionRecord,
): Promise<SessionResponse> {
  const { sessionId } = run;
  // The generator of a project says itself what follows a write that has succeeded.
  const isProjectWrite = run.capturedIntent?.approvalScope && record.status === "completed";
  // The spread comes second, so its values win over the caller's. `waitOutPause` still reads the
  // options of the run itself.
  const options = isProjectWrite ? { ...run.options, ...RUN_WITHIN_MODEL_TURN } : run.options;
  const ownerGone = () =>
    host.composeUnavailableResponse(sessionId, "The requested command owner is no longer available.");
  // The owner can disappear during any wait, so this is asked again after the pause and after the
  // completion messages. Without an owner, nothing more is written.
  if (!host.getLiveContinuationOwner(sessionId)) return ownerGone();
  enterInThread(host, run, record);
  if (host.userPausedSessions.has(sessionId)) await waitOutPause(host, run, record);
  // Awaited before the outline is worked out, which reads the host's project and workspace
  // context.
  await host.noticeWorkspaceChanges(sessionId);
  if (!host.getLiveContinuationOwner(sessionId)) return ownerGone();

  // `after` also tells whether the command was a verification or a read, on which the summary, the
  // queue and the plan phases below depend.
  const after = showOutline(host, run, record);
  showSummaryAfterRun(host, record, after);
  const repair = !options.suppressDependencyRepairApproval && (await offerDependencyRepair(host, run, record));
  if (repair) return repair;

  if (!options.suppressUserFacingCompletionMessages) await tellCompletion(host, run, record);
  if (!host.getLiveContinuationOwner(sessionId)) return ownerGone();
  // A command that was itself a verification queues no second one, and a failed run queues none at
  // all.
  if (record.status === "completed" && !options.suppressWorkspaceVerification && !after.verificationCommand) {
    const detail = "Queued after successful command runs to validate repository state.";
    host.enqueueAutomationTask?.("verification", "Workspace verification pass", detail, "queued");
  }
  // Set before the follow-up is offered, because a staged script replaces these phases with its
  // own.
  host.planPhases = planPhasesAfter(record, after);
  host.activity = deriveActivityAfterCommand(record, after.verificationCommand, after.readActionCommand);
  refreshPanels(host, sessionId);
  const followUp = !options.suppressRunnableArtifactFollowUp && (await offerFollowUp(host, run, record));
  // With no follow-up the value is false or null, and the session is saved and returned as it
  // stands.
  return followUp || saveAndRespond(host, sessionId);
}

/** Before any further wait, so that a run that has happened is never missing from its thread. */
function enterInThread(host: CorvantaBackendHost, run: PreparedRun, record: ExecutionRecord): void {
  const { sessionId, suggestion, turnMessageId } = run;
  const { label, status, summary, startedAt, finishedAt } = record;
  // The history, the action step and the message all come from the same record, with nothing
  // awaited between them.
  addToHistory(host, sessionId, record);
  // A record that the ledger replays has the id of its first run, but ends the action that this one started.
  const result = { ...buildToolActionResultFromCommandRecord(record, suggestion), actionId: run.executionId };
  // The model is told that the run failed to finish. The user, who stopped it, is shown no error.
  const wasStopped = status === "failed" && record.exitCode === null && host.userPausedSessions.has(sessionId);
  const shown = wasStopped ? { ...result, status: "cancelled" as const, error: null } : result;
  host.pushToolActionStep(status === "completed" ? "tool_completed" : "tool_failed", shown, label, summary);
  // A model that asked for the run gets its output as the result of its call.
  if (turnMessageId && !host.approvalContinuationsBySession.get(sessionId)?.providerContinuation) {
    host.recordHostAction(sessionId, turnMessageId, record);
  }
  // The captured intent is settled once the result has been recorded, whether the run succeeded or
  // failed.
  settleIntents(host, sessionId, run.capturedIntent);

  const { turnElapsedMs } = requireSession(host, sessionId);
  // The longer time wins and the two aren't added up. If the turn stands at 5000 ms, a run of 3200
  // ms leaves it there, while one of 8000 ms raises it to 8000. Without a turn, nothing is spread
  // in.
  const elapsed = turnMessageId && {
    [turnMessageId]: Math.max(turnElapsedMs[turnMessageId] ?? 0, Date.parse(finishedAt) - Date.parse(startedAt)),
  };
  changeThread(host, sessionId, { summary, turnElapsedMs: { ...turnElapsedMs, ...elapsed } }, executionMessage(record));
}

/** The waiting turn gets its results first: the pause may never end. */
async function waitOutPause(host: CorvantaBackendHost, run: PreparedRun, record: ExecutionRecord): Promise<void> {
  const { sessionId, options, suggestion } = run;
  const approval = host.approvalContinuationsBySession.get(sessionId);
  // A caller with its own callback takes the record and no checkpoint is made. Otherwise it is
  // stored with the continuing approval, but only if that approval was for this command.
  if (options.onPausedFileAction) options.onPausedFileAction(record);
  else if (approval && approvedCommandId(approval) === suggestion.id) host.checkpointRun(approval, record);
  // Saving is awaited before the pause, which may last longer than the host does.
  await host.saved();
  await host.waitForSessionResume(sessionId);
}

/**
 * Puts the outline that follows from the run on the host. The caller gets `after` unchanged, so
 * its outline can differ from the host's when a retry is offered.
 */
function showOutline(host: CorvantaBackendHost, run: PreparedRun, record: ExecutionRecord): OutlineAfterCommand {
  const { sessionId, suggestion, unboundSuggestion, bindingError } = run;
  const after = resolveExecutionOutlineAfterCommand({
    record,
    suggestionId: suggestion.id,
    suggestionLabel: suggestion.label,
    suggestionCommand: suggestion.command,
    activeProject: host.activeProject,
    workspaceContext: host.workspaceContext,
    latestPrompt: getLatestUserPrompt(requireSession(host, sessionId)) ?? "",
  });
  // A copy of the unbound command with the same id. `findSuggestion` can find it again, and a new
  // run binds its Python afresh.
  const retry = { ...unboundSuggestion, label: "重试", reason: "重新下载并准备 Python 运行环境，然后继续原任务。" };
  // Only the beginning is compared, so the rest of the error may differ from case to case.
  const needsRetry = bindingError?.startsWith(PREPARATION_FAILED);
  // The retry replaces all other suggestions.
  host.executionOutline = needsRetry ? { ...after.outline, suggestedCommands: [retry] } : after.outline;
  return after;
}

/**
 * The kind of command is checked before the general rule: a download and a follow-up script have
 * their own phases. For both, any status but "completed" counts as "failed".
 */
function planPhasesAfter(record: ExecutionRecord, { readActionCommand }: OutlineAfterCommand) {
  const ending = record.status === "completed" ? "completed" : "failed";
  if (isPaperResourceDownloadCommand(record)) return buildPaperResourcePlanPhases(ending);
  if (record.commandId.startsWith("followup-run-")) return buildGeneratedArtifactRunPlanPhases(ending);
  return derivePlanPhasesAfterCommand(record, readActionCommand);
}
