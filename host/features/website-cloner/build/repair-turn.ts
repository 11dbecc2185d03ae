/*
 * Takes a failed build or data contract check and runs one repair round, or ends the task once the
 * rounds are used up. A round builds a prompt from the failure output, then either collects the
 * edits of several files for one joint write or lets the model run an ordinary turn in the thread.
 * Both ways lead back to verifyWebsiteClonerBuildAfterRepair, whose failure comes here again, so
 * the recursion is bounded by the repairAttempt count on the shared continuation. When an approval
 * is needed, the round stores the continuation and returns instead of building.
 */
import type { CommandSuggestion } from "../../../../shared/agent/command-suggestion.ts";
import { errorMessage } from "../../../../shared/text/error-message.ts";
import { repairQueuedPhase } from "../../../../shared/website-cloner/website-phases.ts";
import { providerRouteContext } from "../../../core/call-contexts.ts";
import { getLatestUserTurnMessageId } from "../../../core/records/session-message.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { requireSession } from "../../../sessions/admission/session-operation.ts";
import { pendingApprovalOf } from "../../../sessions/settlement/pending-approval.ts";
import { endCloneTask } from "../end-task.ts";
import { buildBuildFailureRepairDisplayPrompt, buildBuildFailureRepairPrompt } from "../repair-prompts/prompts.ts";
import { failedDataContract, websiteClonerBuildRepairTargetFiles } from "../repair-prompts/target-files.ts";
import { collectWebsiteClonerBuildRepairFiles } from "./collect-repairs.ts";
import { awaitApproval, isCurrent, projectOf, type WebsiteClonerBuildContinuation } from "./continuations.ts";
import { failVerification, setChainWaiting, wasStopped } from "./loop-steps.ts";
import { stageWebsiteClonerBuildRepairApproval } from "./stage-repairs.ts";
import { verifyWebsiteClonerBuildAfterRepair } from "./verify-build.ts";

/** Repairs after a failed build or contract check, or ends the task when the repairs are used up. */
export async function queueWebsiteClonerBuildRepairAfterFailure(
  host: CorvantaBackendHost,
  continuation: WebsiteClonerBuildContinuation,
  build: CommandSuggestion,
  failureSummary: string,
  failureOutput: string,
): Promise<void> {
  const { sessionId, maxRepairAttempts } = continuation;
  host.setRuntimeTurnMessageId(continuation.turnMessageId);
  // With a limit of 2, the first two failures find 0 and 1 and start rounds 1 and 2; the third
  // finds 2 and ends the task.
  if (continuation.repairAttempt >= maxRepairAttempts) {
    host.pushRuntimeStep("verification", "Website Cloner build repair limit reached", failureSummary, "failed");
    failVerification(
      host,
      failureSummary,
      "Paste the build output back into the thread or edit the generated project manually.",
    );
    return endCloneTask(host, sessionId, "repair-limit");
  }

  // Counted on the continuation itself and before the first await, so that a failure later in this
  // round already sees the higher number.
  const round = ++continuation.repairAttempt;
  host.setRuntimeSummary("verifying", {
    currentPhase: repairQueuedPhase(round, maxRepairAttempts),
    nextStep: "Wait for the queued repair turn to edit the generated project, then the build will be verified again.",
    blockingReason: failureSummary,
    verificationStatus: "failed",
  });
  const detail = "The latest verification diagnostics were returned to the model for structured file edits.";
  host.pushRuntimeStep("command", `Website Cloner repair turn ${round}/${maxRepairAttempts} queued`, detail, "pending");
  host.taskChains.setPhase(sessionId, `repair-${round}`, { percent: 94 });
  setChainWaiting(host, sessionId, false);
  try {
    // The model gets the full failure output, while the user's steps and summary show the shorter
    // failureSummary. For a contract failure both are the same text.
    const prompt = buildBuildFailureRepairPrompt(projectOf(host, continuation), failureOutput);
    await runWebsiteClonerBuildRepairAndReverify(host, continuation, build, prompt);
  } catch (error) {
    // After a stop, or once another loop has taken over, the error is passed on, so that it
    // doesn't overwrite the runtime summary with a failed repair.
    if (wasStopped() || !isCurrent(host, continuation)) throw error;
    const [title, reason] = ["Build repair turn failed to start", errorMessage(error)];
    host.pushRuntimeStep("command", title, reason, "failed");
    host.setRuntimeSummary("failed", { currentPhase: title, blockingReason: reason, verificationStatus: "failed" });
    endCloneTask(host, sessionId, "command-failed");
  }
}

/**
 * Goes through the joint write if there are several targets or a broken data contract. If that
 * collects no files, it falls through to the ordinary turn, so the round isn't lost.
 */
async function runWebsiteClonerBuildRepairAndReverify(
  host: CorvantaBackendHost,
  continuation: WebsiteClonerBuildContinuation,
  build: CommandSuggestion,
  repairPrompt: string,
): Promise<void> {
  const targets = websiteClonerBuildRepairTargetFiles(projectOf(host, continuation), repairPrompt);
  // Files that depend on each other are collected first and written together.
  if (targets.length > 1 || failedDataContract(repairPrompt)) {
    const files = await collectWebsiteClonerBuildRepairFiles(host, continuation, repairPrompt, targets);
    // Collecting takes time, in which the loop may have been replaced; its files must then not be
    // written.
    if (!isCurrent(host, continuation)) return;
    if (files.length > 0) return stageWebsiteClonerBuildRepairApproval(host, continuation, build, files);
  }

  const { sessionId, projectDirectory } = continuation;
  const turnMessageId = continuation.turnMessageId ?? getLatestUserTurnMessageId(requireSession(host, sessionId)) ?? "";
  // The thread's operation is this loop's own, so the turn runs in it instead of queueing behind it.
  await host.runTurn(
    {
      sessionId,
      prompt: repairPrompt,
      displayPrompt: buildBuildFailureRepairDisplayPrompt(projectDirectory),
      internalTurn: { turnMessageId, allowMultipleWrites: true },
      frozenRoute: providerRouteContext.getStore(),
    },
    {
      turnMessageId,
      submissionId: host.submissionIdBySession.get(sessionId) ?? "",
      operationId: host.operationIdBySession.get(sessionId) ?? "",
    },
  );
  // If the turn stopped at an approval, building now would test the project without the edits that
  // still wait.
  if (!repairTurnWaits(host, continuation, build)) await verifyWebsiteClonerBuildAfterRepair(host, continuation, build);
}

/** Returns true if the model's turn has stopped at an approval, for which the loop then waits too. */
export function repairTurnWaits(
  host: CorvantaBackendHost,
  continuation: WebsiteClonerBuildContinuation,
  build: CommandSuggestion,
): boolean {
  const approval = pendingApprovalOf(host, continuation.sessionId);
  // A loop that is no longer current also gives false. The caller then goes on to the
  // verification, which returns at its own isCurrent check, so no build starts.
  if (!approval || !isCurrent(host, continuation)) return false;
  // runLoop ends the task on return unless it finds a pending approval and a stored continuation
  // for the session. The build is handed over because it still has to run after the files are
  // written.
  awaitApproval(host, continuation, approval, { resumeBuildSuggestion: build });
  host.setRuntimeTurnMessageId(continuation.turnMessageId);
  const detail = "The repair turn generated file edits. Approve them to continue the build verification loop.";
  host.pushRuntimeStep("command", "Website Cloner repair waiting for file approval", detail, "pending");
  setChainWaiting(host, continuation.sessionId, true);
  return true;
}
