/*
 * Carries out a commit whose approval is held and turns its outcome into a record, a message in
 * the thread and the state of the panels. An answered approval first has its contents read again:
 * when they differ, the request starts over with a new card, otherwise the commit is made. Under
 * full access the request enters at the making itself, with no card before it. Git's commands run
 * one after the other, each after a fresh look at its permission, and what goes wrong on the way
 * becomes a failed record. The thread can disappear while git runs, so it is looked up again
 * before anything is written to it.
 */
import type { CommandSuggestion } from "../../../shared/agent/command-suggestion.ts";
import type { ExecutionRecord } from "../../../shared/agent/execution-record.ts";
import type { ApprovalRequest } from "../../../shared/approvals/approval-request.ts";
import type { Session } from "../../../shared/session/session.ts";
import type { SessionResponse } from "../../../shared/session/session-response.ts";
import { errorMessage } from "../../../shared/text/error-message.ts";
import { attachTaskResultSummary } from "../../context/receipts/result-summary.ts";
import { executionContext } from "../../core/call-contexts.ts";
import { nowIso } from "../../core/clock.ts";
import { trimOutput } from "../../core/cut-text.ts";
import { isGitRepo } from "../../core/programs/git.ts";
import { runProgram } from "../../core/programs/run-program.ts";
import { getLatestUserPrompt, getLatestUserTurnMessageId } from "../../core/records/session-message.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { whileUnderWay } from "../../permissions/approvals/interrupted-actions.ts";
import { approvalGone, changeThread, saveAndRespond } from "../../permissions/approvals/thread-updates.ts";
import { routineTaskContext } from "../../permissions/staging/routine-context.ts";
import { addToHistory, executionMessage, refreshPanels } from "../executor/execution-history.ts";
import { numberedActivity } from "../outline/activity.ts";
import { phases } from "../outline/plan-phases.ts";
import { newExecutionId, type RunIdentity, recordOfRun } from "../results/run-record.ts";
import { registerCommandChild } from "../run/command-registry.ts";
import { commandTimeoutStderr, sideEffectCommandTimeoutMs } from "../run/limits.ts";
import { COMMIT_ID, COMMIT_LABEL, commitCommandSuggestions } from "./commit-commands.ts";
import { commitObstacle, hasOthersStaged, readCommitContents } from "./commit-contents.ts";
import { commitEnvironment } from "./commit-programs.ts";

/** Asks again when the commit would no longer be the one that the user was shown. */
export async function continueCommitApproval(
  host: CorvantaBackendHost,
  session: Session,
  { commitMessage = "", commit: shown }: ApprovalRequest,
): Promise<SessionResponse> {
  // Where it can't be told any more, the new request says why.
  const found = await readCommitContents(session.workspacePath, shown).catch(() => null);
  // Only an empty list of changes lets the commit go on. If the reading failed or gave no list,
  // the length is undefined, which also differs from 0, so doubt leads to a new request.
  if (found?.changed?.length !== 0) {
    // `shown` goes along so that the new card can name the differences and is marked as asked
    // again.
    return host.createCommit({ sessionId: session.id, message: commitMessage }, shown);
  }
  // The choice to leave the project's programs out is kept with the contents that were approved;
  // when it is missing, the programs take part.
  return executeCommitInternal(host, session, commitMessage, shown?.withoutPrograms);
}

/** Makes the commit now; whoever calls it holds the approval. */
export function executeCommitInternal(
  host: CorvantaBackendHost,
  session: Session,
  message: string,
  withoutPrograms = false,
): Promise<SessionResponse> {
  return executionContext.run(session.id, async () => {
    // This comes before anything is shown as running and before git starts, so an approval whose
    // thread has no live owner changes nothing.
    if (!host.getLiveContinuationOwner(session.id)) return approvalGone(host, session.id);
    // This command line is only for display. What runs is built in `commit` as a program with
    // separate arguments, so a quote in the message breaks nothing here.
    const suggestion = { id: COMMIT_ID, label: COMMIT_LABEL, command: `git add -A && git commit -m "${message}"` };
    host.setRuntimeSummary("executing", {
      currentPhase: "Executing commit",
      nextStep: "Wait for git add and git commit to finish.",
      blockingReason: null,
      verificationStatus: "pending",
    });
    host.pushRuntimeStep("command", COMMIT_LABEL, suggestion.command, "active");

    // The id and the start time are set before git runs, because the child processes are
    // registered under the same run that the record later describes.
    const run = { suggestion, executionId: newExecutionId(), startedAt: nowIso() };
    // `commit` gives back a record for a failed run too, so the steps below report success and
    // failure by the same path.
    const record = await whileUnderWay(host, session.id, { kind: "commit", action: message }, () =>
      commit(host, session, message, run, withoutPrograms),
    );
    // The commit has changed what is uncommitted, so the folder is looked at again before the
    // panels are filled.
    await host.refreshWorkspaceContext(getLatestUserPrompt(session) ?? "");
    // If the thread was removed meanwhile, the outcome is written nowhere, though a commit that
    // git has made stays in the repository.
    if (!host.sessions.has(session.id)) return approvalGone(host, session.id);
    addToHistory(host, session.id, record);
    (record.status === "completed" ? reportSuccess : reportFailure)(host, record);
    changeThread(
      host,
      session.id,
      { summary: record.summary },
      { ...executionMessage(record), title: "Commit helper" },
    );
    showInPanels(host, session.id, record);
    return saveAndRespond(host, session.id);
  });
}

async function commit(
  host: CorvantaBackendHost,
  session: Session,
  message: string,
  run: RunIdentity,
  withoutPrograms: boolean,
): Promise<ExecutionRecord> {
  // Kept outside the `try`, so that the output of commands that succeeded is still in the record
  // when a later one fails.
  let stdout = "";
  let failure: string | null = null;
  try {
    if (!(await isGitRepo(session.workspacePath)))
      throw new Error("No git repository is available for this workspace.");
    // The request checked this before the card was shown, but a merge, for instance, can have
    // begun since.
    const obstacle = await commitObstacle(session.workspacePath);
    if (obstacle) throw new Error(obstacle);
    // One environment serves all the commands, so staging and committing treat the project's
    // programs alike.
    const env = await commitEnvironment(session.workspacePath, withoutPrograms);
    // This has to be known before the first command runs, since staging changes the index that it
    // looks at.
    const besideOthers = await hasOthersStaged(session.workspacePath);
    // The first command that fails ends the loop, so a failed staging isn't followed by a commit.
    for (const command of commitCommandSuggestions(host, session, message, besideOthers)) {
      stdout += await runGitCommand(host, session, command, run, env);
    }
  } catch (error) {
    failure = errorMessage(error);
  }
  // Success is told by `failure` being null, so an error with an empty message still counts as
  // failed. The exit code is made from that and isn't git's own: an exit with 128 is recorded as
  // 1.
  const record = recordOfRun(run, {
    status: failure === null ? "completed" : "failed",
    summary: `${failure === null ? "Created commit with" : "Commit failed for"} message "${message}".`,
    stdout: trimOutput(stdout, 4_000),
    stderr: trimOutput(failure ?? "", 4_000),
    exitCode: failure === null ? 0 : 1,
  });
  const turnMessageId = getLatestUserTurnMessageId(session);
  return attachTaskResultSummary({ ...record, ...(turnMessageId && { turnMessageId }) });
}

/** Returns git's output; throws where the command may no longer run or fails. */
async function runGitCommand(
  host: CorvantaBackendHost,
  session: Session,
  command: CommandSuggestion,
  run: RunIdentity,
  env: NodeJS.ProcessEnv,
): Promise<string> {
  // Looked up for each command, since the rules can change while the card waits or between two
  // commands. After a click, "ask" is enough because the user has answered it; a routine task,
  // which nobody was asked about, needs "allow" and full access that still holds.
  const decision = host.commandPermission(session, command)?.decision;
  const isAllowed = routineTaskContext.getStore()
    ? decision === "allow" && host.routineTaskFullAccess(session.id)
    : decision !== "deny";
  if (!isAllowed || !host.sessions.has(session.id)) {
    throw new Error("Git command authority changed before native access.");
  }
  const { stdout, stderr, exitCode, timedOut, startError } = await runProgram(command.executable, command.args, {
    env,
    timeoutMs: sideEffectCommandTimeoutMs,
    onStart: (program) => registerCommandChild(host, program, { ...run, sessionId: session.id }),
  });
  if (exitCode === 0) return stdout;
  // A run that was cut off is reported as such before its output is considered, as that may be
  // incomplete.
  if (timedOut) throw new Error(commandTimeoutStderr(sideEffectCommandTimeoutMs));
  // "nothing to commit" comes on stdout.
  throw startError ?? new Error(stderr.trim() || stdout.trim() || `${command.command} did not finish.`);
}

function reportSuccess(host: CorvantaBackendHost, { summary }: ExecutionRecord): void {
  host.setRuntimeSummary("completed", {
    currentPhase: "Completed",
    nextStep: "Continue with a follow-up task or open a new thread.",
    blockingReason: null,
    verificationStatus: "passed",
  });
  host.pushRuntimeStep("verification", "Commit recorded", summary, "done");
  const detail = "Commit finished. Queue a verification pass before the next thread step.";
  // The queue is optional; without it the success is only shown in the runtime state.
  host.enqueueAutomationTask?.("verification", "Post-commit verification", detail, "queued");
}

/**
 * Takes the same arguments as `reportSuccess`, so the caller can pick either by the record's
 * status. The summary also serves as the blocking reason.
 */
function reportFailure(host: CorvantaBackendHost, { summary }: ExecutionRecord): void {
  host.setRuntimeSummary("failed", {
    currentPhase: "Commit failed",
    nextStep: "Inspect the commit output and decide whether to retry.",
    blockingReason: summary,
    verificationStatus: "failed",
  });
  host.pushRuntimeStep("command", "Commit failed", summary, "failed");
  const detail = "Commit failed. Review output and retry after fixes.";
  host.enqueueAutomationTask?.("recovery", "Commit recovery check", detail, "failed");
}

function showInPanels(host: CorvantaBackendHost, sessionId: string, record: ExecutionRecord): void {
  const isMade = record.status === "completed";
  refreshPanels(host, sessionId);
  // Set after `refreshPanels`, which is also what takes the last outcome off show when the folder
  // has changed; set earlier, the summary could be lost.
  host.commitHelper = { ...host.commitHelper, lastCommitSummary: record.summary };
  // After a failure the commit stays the active phase, since it can be tried again, while the
  // phases before it count as done either way.
  host.planPhases = phases({
    "Review workspace changes": "done",
    "Prepare commit message": "done",
    "Create local commit": isMade ? "done" : "active",
    "Continue next task": "next",
  });
  // A failed run shows the staging as running and the commit as queued, whichever of the two
  // commands failed; the record's summary tells the outcome.
  host.activity = numberedActivity(record.executionId, [
    {
      title: "Stage tracked changes",
      detail: "Added current workspace changes for commit.",
      status: isMade ? "done" : "running",
    },
    { title: "Create local commit", detail: record.summary, status: isMade ? "done" : "queued" },
  ]);
}
