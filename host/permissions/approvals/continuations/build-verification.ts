// The approved commands of a generated project: its build, or the files of a repair after which it is built again.

import { randomUUID } from "node:crypto";
import type { CommandSuggestion } from "../../../../shared/agent/command-suggestion.ts";
import type { ApprovalRequest } from "../../../../shared/approvals/approval-request.ts";
import type { Session } from "../../../../shared/session/session.ts";
import type { SessionResponse } from "../../../../shared/session/session-response.ts";
import { errorMessage } from "../../../../shared/text/error-message.ts";
import { timedId } from "../../../core/clock.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { currentResponse } from "../../../sessions/state/live-session.ts";
import { approvedCommandId } from "../pending-approval.ts";
import { approvalGone } from "../thread-updates.ts";

/** Kept under the id of the approval that it waits for. */
export interface BuildVerificationContinuation {
  sessionId: string;
  turnMessageId?: string | null;
  /**
   * Counts from 1 when absent, with a maximum of 2, so a continuation without these fields is
   * shown as round "1/2".
   */
  repairAttempt?: number;
  maxRepairAttempts?: number;
  /**
   * Set when the approved command is the build itself. It takes precedence over
   * resumeBuildSuggestion, which is the build to run after an approved repair.
   */
  approvedBuildSuggestion?: CommandSuggestion;
  resumeBuildSuggestion?: CommandSuggestion;
  repairVerifyStepId?: string;
}

/**
 * Runs the approved command and then takes one of three ways: a build is settled with its result,
 * a completed repair starts the build again, and anything else drops the continuation. If the
 * command leads to a further approval, that one is returned first and none of the three happens
 * yet.
 */
export async function continueBuildVerification(
  host: CorvantaBackendHost,
  approval: ApprovalRequest,
  build: BuildVerificationContinuation,
): Promise<SessionResponse> {
  const { id, sessionId } = approval;
  const { approvedBuildSuggestion: approvedBuild, resumeBuildSuggestion: nextBuild } = build;
  const commandId = approvedCommandId(approval) ?? "";
  const response = await host.runSuggestedCommand(
    { sessionId, commandId, approved: true },
    { suppressDependencyRepairApproval: approvedBuild !== undefined },
  );
  // Looked up afresh because the thread may have been deleted while the command ran.
  const session = host.getLiveContinuationOwner(sessionId)?.session;
  if (!session) return approvalGone(host, sessionId);
  if (response.pendingApproval) {
    // The build now waits for another approval, so it is handed over from the old approval's id to
    // the new one.
    if (approvedBuild) host.retainWebsiteClonerBuildApproval?.(session, id, approvedBuild, response.pendingApproval);
    return response;
  }

  // The rebuild needs proof that this very command succeeded. If the newest record belongs to
  // another command, or has failed, the continuation is deleted instead.
  const [newest] = session.executionHistory;
  if (approvedBuild) {
    await host.settleWebsiteClonerBuildResult?.(session, id, approvedBuild, build.repairVerifyStepId, build);
  } else if (nextBuild && newest?.commandId === commandId && newest.status === "completed") {
    // Not awaited, so the page has its response while the build is still running. That is why
    // verifyRepair catches the errors of the build itself.
    void verifyRepair(host, session, id, nextBuild, build);
  } else {
    host.buildVerificationContinuations?.delete(id);
  }
  return host.getLiveContinuationOwner(sessionId) ? currentResponse(host, sessionId) : approvalGone(host, sessionId);
}

async function verifyRepair(
  host: CorvantaBackendHost,
  session: Session,
  key: string,
  suggestion: CommandSuggestion,
  { turnMessageId = null, repairAttempt = 1, maxRepairAttempts = 2 }: BuildVerificationContinuation,
): Promise<void> {
  // The active step, the verification and a failure report all use this id, which ties them to one
  // step. The random part keeps ids apart that were made at the same time.
  const stepId = `${timedId("verify")}-${randomUUID().slice(0, 8)}`;
  const round = `${repairAttempt}/${maxRepairAttempts}`;
  const title = "Repair build verification running";
  host.setRuntimeTurnMessageId(turnMessageId);
  host.pushRuntimeStepWithId(
    stepId,
    "verification",
    title,
    `修复轮 ${round} 写盘完成，正在重新执行构建验证。`,
    "active",
  );
  host.setRuntimeSummary("verifying", { currentPhase: `${title} (repair turn ${round})` });
  try {
    if (!host.verifyWebsiteClonerBuildAfterRepair) throw new Error("Build verification is not available yet.");
    await host.verifyWebsiteClonerBuildAfterRepair(session, key, suggestion, stepId);
  } catch (error) {
    // Without a live thread there is nothing left to show the failure on.
    if (!host.getLiveContinuationOwner(session.id)) return;
    const reason = errorMessage(error);
    host.pushRuntimeStepWithId(stepId, "verification", "Build repair verification failed to start", reason, "failed");
    host.setRuntimeSummary("failed", { currentPhase: "Build verification failed", blockingReason: reason });
    // A verification that could not be carried out must not stay registered under the approval's
    // id.
    host.buildVerificationContinuations?.delete(key);
    host.schedulePersist();
  }
}
