// Builds the active thread's project, or at least looks at its changes, and reports in that thread.
import type { CommandSuggestion } from "../../../shared/agent/command-suggestion.ts";
import { type ExecutionRecord, MAX_EXECUTION_RECORDS } from "../../../shared/agent/execution-record.ts";
import type { Session } from "../../../shared/session/session.ts";
import type { AutomationTask } from "../../../shared/session/workbench-records.ts";
import { deriveExecutionOutline } from "../../actions/outline/outline.ts";
import {
  buildVerificationCommands,
  isBuildVerificationSuggestion,
  isVerificationCommand,
} from "../../actions/outline/suggested-commands.ts";
import { buildExecutionBlocks, buildExecutionSummary } from "../../actions/results/execution-message.ts";
import { newExecutionId, recordOfRun } from "../../actions/results/run-record.ts";
import { withHarmlessGit } from "../../actions/run/git-inspection.ts";
import { buildStructuredReceiptFromVerificationSettlement } from "../../context/receipts/receipt-builders.ts";
import { attachTaskResultSummary } from "../../context/receipts/result-summary.ts";
import { lookAtWorkspace } from "../../context/workspace/look-at-workspace.ts";
import { executionContext } from "../../core/call-contexts.ts";
import { nowIso } from "../../core/clock.ts";
import { trimOutput } from "../../core/cut-text.ts";
import { runProgram } from "../../core/programs/run-program.ts";
import { createMessage } from "../../core/records/session-message.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import {
  finalizeAutomationFailure,
  queueRepairLoop,
  updateAutomationTask,
} from "../../sessions/automation/task-queue.ts";
import { hasTurnInProgress } from "./turns-in-progress.ts";

/**
 * Ten minutes for the one command of a verification.
 */
const VERIFICATION_TIMEOUT_MS = 600_000;
/**
 * Limits the output kept in the record. For a failure that covers the command line and both
 * streams together.
 */
const MAX_OUTPUT_LENGTH = 4_000;

/** A diff summary shows what has changed, not that it works: only a build verifies. */
const outcomes = {
  built: {
    summary: "finished successfully through the automation agent.",
    state: "completed",
    currentPhase: "Verification passed",
    nextStep: "Verification agent finished. Continue the next slice or open a fresh thread.",
    verificationStatus: "passed",
    stepTitle: "Verification agent completed",
    note: "Verification passed through the automation agent.",
  },
  summarized: {
    summary: "completed; no build or typecheck was executed, so the workspace is NOT yet verified.",
    // Not "planning", which host and page both show as a thread at work.
    state: "completed",
    currentPhase: "Change summary checked (no build run)",
    nextStep: "Run the project build or typecheck to actually verify the workspace.",
    verificationStatus: "pending",
    stepTitle: "Change summary check completed (no build executed)",
    note: "Change summary checked through the automation agent; build verification is still pending.",
  },
  failed: {
    summary: "failed through the automation agent.",
    state: "failed",
    currentPhase: "Verification failed",
    nextStep: "Verification agent failed. Inspect output and recover before continuing.",
    verificationStatus: "failed",
    stepTitle: "Verification agent failed",
    note: "Verification failed through the automation agent.",
  },
} as const;

/**
 * One of the three entries above. Their literal types survive through "as const", so a misspelt
 * state or status fails to compile.
 */
type Outcome = (typeof outcomes)[keyof typeof outcomes];

/** Returns the end of the task's result message. */
export async function executeVerificationAutomation(host: CorvantaBackendHost, task: AutomationTask): Promise<string> {
  // The session is settled here, once. Running verify in its context lets rescanWorkspace ask
  // about the turns of this session even when the user has opened another thread meanwhile.
  const session = host.sessions.get(host.activeSessionId ?? "");
  if (session) return executionContext.run(session.id, verify, host, task, session);
  finalizeAutomationFailure(host, task, `${task.detail} No active session is available.`);
  return "was discarded because no session is available.";
}

/** The command that would verify the session in whose context this runs. */
export function verificationCommand(host: CorvantaBackendHost): CommandSuggestion | undefined {
  // A suggestion of the current outline goes first. Without one, the first command built from the
  // workspace context counts, and an empty list gives undefined, which verify reports as a
  // failure.
  return (
    host.executionOutline.suggestedCommands.find(isVerificationCommand) ??
    buildVerificationCommands(host.workspaceContext)[0]
  );
}

/**
 * Looks at the project's folder again and replaces the context and the outline derived from it,
 * unless a turn of the calling session is in progress once the look is done.
 */
export async function rescanWorkspace(host: CorvantaBackendHost): Promise<void> {
  // Read before the await, so that the folder looked at and the project in the outline are the
  // same one.
  const { activeProject } = host;
  const context = await lookAtWorkspace(host, activeProject.path);
  // A turn that began meanwhile keeps its own outline: its approvals look their commands up there.
  if (hasTurnInProgress(host, executionContext.getStore() ?? "")) return;
  // No await stands between the two assignments, so other code doesn't meet a new context beside
  // an old outline.
  host.workspaceContext = context;
  host.executionOutline = deriveExecutionOutline(activeProject, context, host.getLatestPromptSummary());
}

/**
 * Checks the preconditions, runs the command, then settles three places: the workspace memory gets
 * a receipt, the thread a report and the task its status. Every exit settles the task and returns
 * the end of its result message.
 */
async function verify(host: CorvantaBackendHost, task: AutomationTask, session: Session): Promise<string> {
  const fail = (note: string) => finalizeAutomationFailure(host, task, `${task.detail} ${note}`);
  const { path: folder } = host.activeProject;
  const suggestion = verificationCommand(host);
  if (!folder) {
    fail("No workspace is selected, so verification could not run.");
    host.pushRuntimeStep(
      "verification",
      "Verification agent blocked",
      "Select a workspace before running automation verification.",
      "failed",
    );
    return "could not run because no workspace is selected.";
  }
  if (!suggestion) {
    fail("No verification command was available for the current workspace.");
    return "could not find a verification command.";
  }
  // Only an outright denial stops the run here; another decision, or none, lets it go on.
  if (host.commandPermission(session, suggestion)?.decision === "deny") {
    fail("Security Center denies the verification command.");
    return "could not run because Security Center denies its command.";
  }

  // Has to come before the command, which may change the workspace.
  host.pushSessionCheckpoint(session, "Before verification agent");
  const { record, outcome } = await runVerification(suggestion, folder, host.automationAbort.signal);
  // The command may have written files whether it passed or failed, so both outcomes need a new
  // look. A disposed host needs none.
  if (!host.disposed) await rescanWorkspace(host);
  // The run can last minutes, in which the thread may be deleted or gain messages. Reporting into
  // the older session object would bring back the deleted thread or drop those messages.
  const current = host.sessions.get(session.id);
  // Disposal aborts the command, so its failure then says nothing about the project: the record is
  // dropped, with no receipt, report or repair.
  if (!current || host.disposed) {
    fail("Its session is no longer available.");
    return "was discarded because its session is no longer available.";
  }

  // The thread's own workspace goes first; the folder of the run stands in where the thread names
  // none.
  const owner = { sessionId: session.id, workspacePath: current.workspacePath || folder };
  host.workspaceMemory.append(
    buildStructuredReceiptFromVerificationSettlement({ ...owner, record, operationId: `verification:${task.id}` }),
  );
  reportInThread(host, current, record, outcome);
  // A change summary ends up here too: the task is done, though no build ran. The note tells the
  // two apart, and the thread's verification status stays "pending".
  if (record.status === "completed") {
    updateAutomationTask(host, task.id, {
      status: "done",
      detail: `${task.detail} ${outcome.note}`,
      retryable: false,
      lastResult: record.summary,
    });
    return "completed verification successfully.";
  }
  // Only a failed command queues a repair loop. The exits above lack a folder, a command, a
  // permission or a session, which no repair of the code would supply.
  fail(outcome.note);
  queueRepairLoop(host, "Verification agent failure detected.");
  return "reported a verification failure.";
}

/**
 * Turns the run into a record and the outcome that words it. A non-zero exit code, a missing one
 * and a failed start all give the failed outcome instead of an exception.
 */
async function runVerification(
  suggestion: CommandSuggestion,
  cwd: string,
  signal: AbortSignal,
): Promise<{ record: ExecutionRecord; outcome: Outcome }> {
  // Only the record's label is marked. For a suggestion labelled "Build" it reads "Build
  // (Automation)", while the summary starts with plain "Build". The start time must be taken
  // before the run.
  const identity = {
    suggestion: { ...suggestion, label: `${suggestion.label} (Automation)` },
    executionId: newExecutionId(),
    startedAt: nowIso(),
  };
  // The second handler takes a rejection of withHarmlessGit and gives it the shape of a run
  // without an exit code, so that the code below needs one path for both.
  const run = await withHarmlessGit(suggestion, cwd).then(
    ({ args, env }) =>
      runProgram(suggestion.executable, args, { cwd, env, signal, timeoutMs: VERIFICATION_TIMEOUT_MS }),
    (startError: Error) => ({ stdout: "", stderr: "", exitCode: null, startError }),
  );
  const passed = run.exitCode === 0;
  const outcome = passed
    ? outcomes[isBuildVerificationSuggestion(suggestion) ? "built" : "summarized"]
    : outcomes.failed;
  // Compilers print their errors on either stream.
  const failure = [`Command failed: ${suggestion.command}`, run.startError?.message, run.stderr, run.stdout]
    .filter(Boolean)
    .join("\n");
  // A failure keeps all its text in stderr: command, start error, stderr, then stdout, with empty
  // parts left out. Its exit code becomes 1, so a run that ended with 2 and one that never started
  // are both stored as 1.
  const record = recordOfRun(identity, {
    status: passed ? "completed" : "failed",
    summary: `${suggestion.label} ${outcome.summary}`,
    stdout: passed ? trimOutput(run.stdout, MAX_OUTPUT_LENGTH) : "",
    stderr: passed ? "" : trimOutput(failure, MAX_OUTPUT_LENGTH),
    exitCode: passed ? 0 : 1,
  });
  return { record: attachTaskResultSummary(record, "verification"), outcome };
}

/**
 * Stores the record and a message in the thread, then updates its runtime state, then attaches
 * that state to the stored session. The order matters: attaching first would miss the new state.
 */
function reportInThread(host: CorvantaBackendHost, session: Session, record: ExecutionRecord, outcome: Outcome): void {
  const { summary } = record;
  const { state, currentPhase, nextStep, verificationStatus, stepTitle } = outcome;
  const hasFailed = state === "failed";
  const message = createMessage(
    "system",
    "Verification agent",
    buildExecutionSummary(record),
    buildExecutionBlocks(record),
  );
  // Records stand newest first, so the cut at the maximum drops the oldest. Messages stand oldest
  // first, so the report goes to the end.
  host.sessions.set(session.id, {
    ...session,
    summary,
    lastVerificationSummary: summary,
    executionHistory: [record, ...session.executionHistory].slice(0, MAX_EXECUTION_RECORDS),
    messages: [...session.messages, message],
  });
  // The state and the steps of a thread belong to its turn while it has one.
  if (!hasTurnInProgress(host, session.id)) {
    host.setRuntimeSummary(state, {
      currentPhase,
      nextStep,
      verificationStatus,
      blockingReason: hasFailed ? summary : null,
    });
    host.pushRuntimeStep("verification", stepTitle, summary, hasFailed ? "failed" : "done");
  }
  // The parameter still lacks the record and the message, so the stored session is read again; the
  // parameter serves only if that one is gone.
  const reported = host.attachRuntime(host.sessions.get(session.id) ?? session);
  host.sessions.set(session.id, reported);
  host.upsertRecentSession(reported, nowIso());
  // The user may have changed threads during the run, and the ambient history must follow the
  // thread that is open.
  if (session.id === host.activeSessionId) host.ambientExecutionHistory = reported.executionHistory;
}
