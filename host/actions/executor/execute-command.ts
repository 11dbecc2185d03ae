// Carries out one command that somebody has allowed. Rules, grants and files can change at every wait on the way, so
// its authority is checked again after each.
import type { CommandSuggestion } from "../../../shared/agent/command-suggestion.ts";
import type { ExecutionRecord } from "../../../shared/agent/execution-record.ts";
import type { Session } from "../../../shared/session/session.ts";
import type { SessionResponse } from "../../../shared/session/session-response.ts";
import { snapshotWorkspaceArtifactMtimes } from "../../agent/artifact-runs/artifact-delta.ts";
import { filesystemActionPlansForExecution } from "../../agent/side-effects/execution-plans.ts";
import { executionContext } from "../../core/call-contexts.ts";
import { nowIso } from "../../core/clock.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { whileUnderWay } from "../../permissions/approvals/interrupted-actions.ts";
import { authorizeFilePlans } from "../authority/file-plans.ts";
import { runFilePlansOnce } from "../files/run-once.ts";
import { executeNativeCommand } from "../native/native-command.ts";
import { buildManagedPythonRuntimeFailureRecord } from "../platform/managed-python.ts";
import { recordOfRun } from "../results/run-record.ts";
import { buildToolActionResultFromSuggestion } from "../results/tool-action-result.ts";
import { logPhoneCommand } from "../run/phone-commands.ts";
import { runCommandChild } from "../run/run-command-child.ts";
import type { CommandExecutionOptions } from "./execution-options.ts";
import { finishRecord, type Outcome } from "./finish-record.ts";
import { type PreparedRun, prepareRun } from "./prepare-run.ts";
import { settleRun } from "./settle-run.ts";

/**
 * Only for a command that the user or a rule has allowed: under untouched rules it asks no more. A response with a
 * pending approval means that the run stopped there.
 */
export async function executeSuggestedCommandInternal(
  host: CorvantaBackendHost,
  session: Session,
  suggestion: CommandSuggestion,
  options: CommandExecutionOptions = {},
): Promise<SessionResponse> {
  // The first call re-enters itself inside the session's context, and the second finds the id in
  // place and goes on. Async context lasts across awaits, so what reads it further down sees this
  // session.
  if (executionContext.getStore() !== session.id) {
    return executionContext.run(session.id, () => executeSuggestedCommandInternal(host, session, suggestion, options));
  }
  // Held so that the `finally` can put it back, whether the run ends, stops for an approval or
  // throws.
  const turnAtEntry = host.activeRuntimeTurnMessageId;
  try {
    const run = await prepareRun(host, session, suggestion, options);
    // A `session` key marks a response, which means that the run was stopped and there is nothing
    // to carry out.
    if ("session" in run) return run;
    // Must come before the action: `finishRecord` compares the folder with these times to find
    // what changed, and a later snapshot would hide the run's own files.
    const artifactTimes = await snapshotWorkspaceArtifactMtimes(host.activeProject.path);
    const outcome = await act(host, run);
    // A run that stopped midway has no record to finish, so it skips the history, the log entry
    // and the settling.
    if ("session" in outcome) return outcome;
    const record = await finishRecord(host, run, outcome, artifactTimes);
    const { executionId, status, exitCode, stdout, stderr } = record;
    const details = { executionId, status, exitCode, stdout, stderr };
    logPhoneCommand(host, "execution_finished", session.id, run.suggestion, details);
    // The `await` matters: without it the `finally` would put the old turn id back while
    // `settleRun` was still at work.
    return await settleRun(host, run, record);
  } finally {
    host.setRuntimeTurnMessageId(turnAtEntry);
  }
}

/**
 * Announces the action as running, then lets `dispatch` do it. If that brings a response instead
 * of an outcome, or throws, the announced step is closed here. An outcome is handed back without a
 * closing step.
 */
async function act(host: CorvantaBackendHost, run: PreparedRun): Promise<Outcome | SessionResponse> {
  const { suggestion, executionId, startedAt, turnMessageId, runtimePhase } = run;
  const { label, command } = suggestion;
  const started = buildToolActionResultFromSuggestion(suggestion, executionId, "running", turnMessageId, startedAt);
  const nextStep = `Wait for ${label} to finish and inspect the result.`;
  host.setRuntimeSummary("executing", { currentPhase: runtimePhase, nextStep });
  host.pushToolActionStep("tool_started", started, label, command);

  // Whatever keeps the action from starting, the page must not show it running for ever.
  const withdraw = (status: "cancelled" | "failed") =>
    host.pushToolActionStep("tool_failed", { ...started, status, finishedAt: nowIso() }, label, command);
  try {
    const outcome = await dispatch(host, run);
    if (!("session" in outcome)) return outcome;
    withdraw("cancelled");
    return outcome;
  } catch (error) {
    // The error is passed on after the step is closed, so the caller still learns of it.
    withdraw("failed");
    throw error;
  }
}

/**
 * Picks one of three ways: a record at once for a binding error, the file plans, or a command,
 * which the host tries itself before a child process is started.
 */
async function dispatch(host: CorvantaBackendHost, run: PreparedRun): Promise<Outcome | SessionResponse> {
  const { sessionId, suggestion, executionId, startedAt, bindingError, options } = run;
  // The error becomes a record, not an exception, so it passes through `finishRecord` and
  // `settleRun` like the outcome of a run.
  if (bindingError) {
    return { record: buildManagedPythonRuntimeFailureRecord(suggestion, executionId, startedAt, bindingError) };
  }
  const plans = filesystemActionPlansForExecution(run.plan, suggestion);
  if (plans) {
    const { workspacePathAtEntry, grantRevision, approvalId } = run;
    // There are three answers: a response stops the run, a refusal becomes a failed record with
    // the refusal as its error output, and anything else is the authority that the file run gets.
    const authority = await authorizeFilePlans(host, run, plans, { ...options, workspacePathAtEntry, grantRevision });
    if ("response" in authority) return authority.response;
    if ("refusal" in authority) {
      const { refusal } = authority;
      return { record: recordOfRun(run, { status: "failed", summary: refusal, stderr: refusal }) };
    }
    const action = {
      kind: "file_access",
      action: plans.map(({ destinationPath }) => destinationPath).join(", "),
    } as const;
    // Only the file work itself is wrapped. The wait for authority above lies outside, so it
    // doesn't count as an action under way.
    const outcome = await whileUnderWay(host, sessionId, action, () =>
      runFilePlansOnce(host, run, plans, { ...authority, approvalId }),
    );
    // `finishRecord` needs the plans: with them it skips the folder scan, and after a success it
    // records the written files as generated.
    return { ...outcome, plans };
  }
  // Null or undefined from the native side means that the command isn't one of its own. Only then
  // does a child process start, and only that is wrapped as under way.
  const result: ExecutionRecord | SessionResponse =
    (await executeNativeCommand(host, run)) ??
    (await whileUnderWay(host, sessionId, { kind: "command", action: suggestion.command }, () =>
      runCommandChild(host, run),
    ));
  // A record is known by its `executionId`. Anything else is a response and goes back unwrapped,
  // which `act` takes as a stop.
  return "executionId" in result ? { record: result } : result;
}
