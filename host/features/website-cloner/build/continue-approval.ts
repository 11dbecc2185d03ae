/*
 * Takes an approval that was granted and moves a project's build loop on from the point where it
 * waited. The loop is looked up among the waiting ones, else rebuilt from the card for install and
 * build; failing both, the approval may belong to a repair that outlived a restart. A found loop
 * then does one of three things: run an approved build, write a repair and build again, or install
 * and build. The steps leave their results in the host, so the response is read from the thread
 * afterwards.
 */
import { randomUUID } from "node:crypto";
import type { CommandSuggestion } from "../../../../shared/agent/command-suggestion.ts";
import type { ApprovalRequest } from "../../../../shared/approvals/approval-request.ts";
import type { SessionResponse } from "../../../../shared/session/session-response.ts";
import { errorMessage } from "../../../../shared/text/error-message.ts";
import { repairVerificationPhase } from "../../../../shared/website-cloner/website-phases.ts";
import { recordOfCommand } from "../../../actions/executor/execution-history.ts";
import { timedId } from "../../../core/clock.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { continueByKind } from "../../../permissions/approvals/continuations/continue-by-kind.ts";
import { approvalGone } from "../../../permissions/approvals/thread-updates.ts";
import { requireSession } from "../../../sessions/admission/session-operation.ts";
import { pendingApprovalOf } from "../../../sessions/settlement/pending-approval.ts";
import { currentResponse } from "../../../sessions/state/live-session.ts";
import { enterClonePhase, runProjectStep } from "../project-task.ts";
import {
  awaitApproval,
  continuationFor,
  isCurrent,
  newLoop,
  type WebsiteClonerBuildContinuation,
} from "./continuations.ts";
import { failVerification, loopRunOptions, runLoop, setChainWaiting, wasStopped } from "./loop-steps.ts";
import { repairTurnWaits } from "./repair-turn.ts";
import { REPAIR_INTENT } from "./stage-repairs.ts";
import {
  installAndVerify,
  REPAIR_VERIFICATION_STEP,
  runBuild,
  verifyWebsiteClonerBuildAfterRepair,
} from "./verify-build.ts";

/** Carries out an approval for which a project's build waits, and goes on with the loop. Null for any other approval. */
export async function continueWebsiteClonerBuild(
  host: CorvantaBackendHost,
  approval: ApprovalRequest,
): Promise<SessionResponse | null> {
  // The order matters: `restoredLoop` enters the build phase and registers a new loop, which must
  // not happen while one is still waiting.
  const continuation = continuationFor(host, approval) ?? restoredLoop(host, approval);
  if (!continuation) return continueRestoredRepair(host, approval);
  const { sessionId, approvedBuildSuggestion, resumeBuildSuggestion } = continuation;
  const { directSuggestion: install, retrySuggestion: build } = approval;
  await runLoop(host, sessionId, async () => {
    setChainWaiting(host, sessionId, false);
    // The loop's own fields decide first. The approval's install and build count only when neither
    // is set, which marks the first card.
    if (approvedBuildSuggestion)
      await runBuild(host, continuation, approvedBuildSuggestion, continuation.repairVerifyStepId);
    else if (resumeBuildSuggestion) await writeRepair(host, continuation, approval, resumeBuildSuggestion);
    else if (install && build) await installAndVerify(host, continuation, install, build);
  });
  // Commands and model turns can take long, and the thread may be gone by the time they end.
  return host.getLiveContinuationOwner(sessionId) ? currentResponse(host, sessionId) : approvalGone(host, sessionId);
}

/** The card for install and build says all that a loop begins with. */
function restoredLoop(
  host: CorvantaBackendHost,
  approval: ApprovalRequest,
): WebsiteClonerBuildContinuation | undefined {
  const { sessionId, turnMessageId, directSuggestion: install, retrySuggestion: build } = approval;
  const projectDirectory = install?.workingDirectory;
  // Without the folder, the build or the turn there is nothing to rebuild the loop from. An
  // approval outside an interrupted clone is left to other code.
  if (!projectDirectory || !build || !turnMessageId || !isOfInterruptedClone(host, approval)) return undefined;
  enterClonePhase(host, { sessionId, turnMessageId }, "build", 88);
  // A new loop starts its repair count at 0, so repairs made before the restart don't use up the
  // limit.
  return awaitApproval(host, newLoop(sessionId, turnMessageId, projectDirectory), approval);
}

/** No loop outlives a restart, so the project whose repair is written now begins one again. */
async function continueRestoredRepair(
  host: CorvantaBackendHost,
  approval: ApprovalRequest,
): Promise<SessionResponse | null> {
  const intent = host.getLiveContinuationOwner(approval.sessionId)?.session.pendingIntent;
  // The prefix marks a batch of repairs, and the command must match too, so a pending intent for
  // something else isn't taken for this approval.
  const isBatch = intent?.id.startsWith(REPAIR_INTENT) && intent.commandSuggestion?.id === approval.commandId;
  // A model that repairs a clone asks as in any other turn.
  const isOfModel = approval.providerContinuation && isOfInterruptedClone(host, approval);
  if (!isBatch && !isOfModel) return null;
  return runProjectStep(host, approval, async ({ sessionId, turnMessageId }) => {
    // Carried out before the clone goes on, because the new build has to see the repaired file.
    const response = await continueByKind(host, requireSession(host, sessionId), approval);
    const isWritten = recordOfCommand(response, approval.commandId ?? "")?.status === "completed";
    // The model may ask for a further file first.
    const goesOn = isWritten && !pendingApprovalOf(host, sessionId);
    // When the write didn't complete, another approval waits, or the clone has nothing to resume,
    // the response of the write itself is returned.
    return (goesOn && (await host.resumeWrittenClone(sessionId, turnMessageId))) || response;
  });
}

/** An end of the application ends the chain of a clone. Had the clone itself failed, no approval of it would wait. */
function isOfInterruptedClone(host: CorvantaBackendHost, { sessionId, turnMessageId }: ApprovalRequest): boolean {
  const chain = host.taskChains.getChain(sessionId);
  // The turn is compared as well, so an approval from another turn of the same thread isn't drawn
  // into the clone.
  return chain?.kind === "website-cloner" && chain.state === "failed" && chain.rootTurnMessageId === turnMessageId;
}

/**
 * Writes the repair in one of two ways: as part of the model's own turn if the model asked for it,
 * or as a single command for a collected batch. Both lead to the same build.
 */
async function writeRepair(
  host: CorvantaBackendHost,
  continuation: WebsiteClonerBuildContinuation,
  approval: ApprovalRequest,
  build: CommandSuggestion,
): Promise<void> {
  const { sessionId, commandId = "" } = approval;
  if (approval.providerContinuation) {
    // The model asked, so it hears the result and finishes its repair before the next build.
    await continueByKind(host, requireSession(host, sessionId), approval);
    // The model wants something further approved, so the build is put off until that is answered.
    if (repairTurnWaits(host, continuation, build)) return;
  } else {
    const response = await host.runSuggestedCommand({ sessionId, commandId, approved: true }, loopRunOptions);
    // A write that asks again or didn't complete leaves the project unrepaired, and building it
    // would waste an attempt.
    if (response.pendingApproval || recordOfCommand(response, commandId)?.status !== "completed") return;
  }
  // Checked again after the wait, since a stop or a newer loop may have replaced this one.
  if (isCurrent(host, continuation)) await verifyRepair(host, continuation, build);
}

async function verifyRepair(
  host: CorvantaBackendHost,
  continuation: WebsiteClonerBuildContinuation,
  build: CommandSuggestion,
): Promise<void> {
  const { turnMessageId, repairAttempt, maxRepairAttempts } = continuation;
  // The active step and a later failure share this id, so both reports concern the same step.
  const stepId = `${timedId("verify")}-${randomUUID().slice(0, 8)}`;
  const detail = `修复轮 ${repairAttempt}/${maxRepairAttempts} 写盘完成，正在重新执行构建验证。`;
  host.setRuntimeTurnMessageId(turnMessageId);
  host.pushRuntimeStepWithId(stepId, "verification", REPAIR_VERIFICATION_STEP, detail, "active");
  host.setRuntimeSummary("verifying", {
    currentPhase: repairVerificationPhase(repairAttempt, maxRepairAttempts),
    verificationStatus: "pending",
  });
  try {
    await verifyWebsiteClonerBuildAfterRepair(host, continuation, build, stepId);
  } catch (error) {
    // A stopped or replaced loop must not mark the verification as failed, so its error is passed
    // on. Otherwise the error is recorded on the step and ends the verification.
    if (wasStopped() || !isCurrent(host, continuation)) throw error;
    host.pushRuntimeStepWithId(
      stepId,
      "verification",
      "Build repair verification failed to start",
      errorMessage(error),
      "failed",
    );
    failVerification(host, errorMessage(error));
  }
}
