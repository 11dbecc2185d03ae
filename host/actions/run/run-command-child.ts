/*
 * Takes one command from its permission to its final record. `launch` does the running and calls
 * back at three points: just before the start for the last checks, right after it to register the
 * program and begin the live displays, and for each progress payload. Whatever goes wrong on the
 * way becomes a failed record, and the finished output is then cut or retained.
 */
import type { ExecutionRecord } from "../../../shared/agent/execution-record.ts";
import type { SessionResponse } from "../../../shared/session/session-response.ts";
import { errorMessage } from "../../../shared/text/error-message.ts";
import type { RunningProgram } from "../../core/programs/start-program.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { routineTaskContext } from "../../permissions/staging/routine-context.ts";
import { recheckBeforeStart } from "../authority/command-recheck.ts";
import { describeStreamingProgress } from "../results/progress-text.ts";
import { recordOfRun } from "../results/run-record.ts";
import { buildRunningToolActionProgressResult } from "../results/tool-action-result.ts";
import { withRetainedOutput, withTrimmedOutput } from "./capped-output.ts";
import { registerCommandChild } from "./command-registry.ts";
import type { CommandRun } from "./command-run.ts";
import { showLatestOutput } from "./latest-output.ts";
import { launch } from "./launch.ts";
import { sideEffectCommandTimeoutMs } from "./limits.ts";

const HEARTBEAT_MS = 1_000;

/** Runs a command to its end. Never rejects; the answer is a response when a last check stops the run before it starts. */
export async function runCommandChild(
  host: CorvantaBackendHost,
  run: CommandRun,
  timeoutMs = sideEffectCommandTimeoutMs,
): Promise<ExecutionRecord | SessionResponse> {
  // Set from within `beforeStart`, this tells the catch block a stop that has its own response
  // from a real failure.
  let interruption: SessionResponse | null = null;
  let record: ExecutionRecord;
  // Without a permission both stay undefined, so only full access can then give the command the
  // whole search path.
  const { decision, allowSession } = run.permission?.decision ?? {};
  const isFullAccess = host.permissionAccess.isFullAccess();
  try {
    record = await launch(host, {
      ...run,
      timeoutMs,
      isUnasked: decision === "allow",
      isFullAccess,
      // What a grant has let through keeps its `allowSession`.
      usesWholePath: decision === "ask" || allowSession || isFullAccess,
      cwd: run.suggestion.workingDirectory || host.activeProject.path || process.cwd(),
      // `launch` calls this without awaiting anything between it and the start, so a rule changed
      // while the command was being prepared still counts. It has to stay synchronous.
      beforeStart() {
        interruption = lastChecks(host, run);
        // Throwing is the only way to keep `launch` from starting the program. The text reaches
        // nobody, since the catch block returns the response instead.
        if (interruption) throw new Error("The run was interrupted before its start.");
      },
      onStart(program) {
        registerCommandChild(host, program, run);
        showPhaseWhileRunning(host, run, program);
        showLatestOutput(host, run, program);
      },
      onProgress: (payload) => showProgress(host, run, payload),
    });
  } catch (error) {
    if (interruption) return interruption;
    const stderr = errorMessage(error);
    record = recordOfRun(run, {
      status: "failed",
      summary: `Failed to run ${run.suggestion.label}: ${stderr}`,
      stderr,
    });
  }

  // A run without a permission gets no retained files, only its trimmed record.
  if (!run.permission) return withTrimmedOutput(record);
  const retained = await withRetainedOutput(host, run.sessionId, record);
  // The artifacts are added to the array of the run itself, so whoever holds the run can read them
  // after the record is returned.
  run.retainedArtifacts.push(...retained.artifacts);
  return retained.record;
}

/** Returns the response with which the run ends, throws where it fails, and returns null where it may start. */
function lastChecks(host: CorvantaBackendHost, run: CommandRun): SessionResponse | null {
  // Outside a routine task the context is empty and the owner isn't checked.
  if (routineTaskContext.getStore() && !host.routineTaskOwnerIsCurrent(run.sessionId)) {
    return host.composeUnavailableResponse(run.sessionId, "The routine command owner is no longer current.");
  }
  const approvalRequest = recheckBeforeStart(host, run);
  // The guard runs only when no approval is due. If it throws, the run ends as a failed record
  // with the guard's message.
  if (!approvalRequest) run.documentGuard?.();
  return approvalRequest;
}

function showPhaseWhileRunning(host: CorvantaBackendHost, run: CommandRun, program: RunningProgram): void {
  const { runtimePhase, suggestion } = run;
  if (!runtimePhase) return;
  const beat = () => {
    host.setRuntimeSummary("executing", {
      currentPhase: runtimePhase,
      nextStep: `Wait for ${suggestion.label} to finish and inspect the result.`,
      blockingReason: null,
      verificationStatus: "pending",
    });
    host.pushRuntimeStep("command", runtimePhase, suggestion.command, "active");
  };
  // The first beat comes at once, as the interval would leave the phase unshown for a second.
  beat();
  const heartbeat = setInterval(beat, HEARTBEAT_MS);
  // Without this the timer would go on reporting the phase as active after the program has closed.
  void program.closed.then(() => clearInterval(heartbeat));
}

function showProgress(host: CorvantaBackendHost, run: CommandRun, progress: Record<string, unknown>): void {
  const { suggestion, executionId, startedAt, turnMessageId } = run;
  const description = describeStreamingProgress(suggestion, progress);
  // A payload that yields no description is dropped without a step.
  if (!description) return;
  const { title, detail, summary } = description;
  const metadata = { displayTitle: title, progressDetail: detail, progress };
  // The execution id and start time are those of the run, so each progress result belongs to the
  // same execution as the final record.
  const result = buildRunningToolActionProgressResult(
    suggestion,
    executionId,
    startedAt,
    turnMessageId,
    summary,
    metadata,
  );
  host.pushToolActionStep("tool_progress", result, title, detail);
}
