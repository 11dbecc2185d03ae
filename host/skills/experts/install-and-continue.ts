/*
 * Carries an expert's turn from the user's approval through the installs to the model. The
 * approval is stored as grants and the preparation set to installing; the packages are then
 * installed one after another and verified together before the turn continues. The preparation
 * record in the host is the shared state: after a wait the code reads it again, since a pause,
 * revocation or other call may have changed it. The outcome, or the failure, is written back to
 * the same record, where a retry or the next start picks it up.
 */
import type { ApprovalRequest } from "../../../shared/approvals/approval-request.ts";
import type { Session } from "../../../shared/session/session.ts";
import type { SessionResponse } from "../../../shared/session/session-response.ts";
import { freezeSkillPreview, type SkillFrozenInstall } from "../../../shared/skills/skill-install.ts";
import { errorMessage } from "../../../shared/text/error-message.ts";
import { executionAbortContext, providerRouteContext } from "../../core/call-contexts.ts";
import { nowIso } from "../../core/clock.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { pendingApprovalOf } from "../../sessions/settlement/pending-approval.ts";
import { verifyExpertDependencyFacts } from "./dependency-facts.ts";
import { approvedInstallCovers } from "./preparation/install-coverage.ts";
import { type ExpertPreparation, matchesPreparationOwner } from "./preparation/preparation-record.ts";
import { changePreparation, livePreparation } from "./preparation/preparation-state.ts";
import {
  expertInstallRequestId,
  hasLoadedInstallation,
  inspectRequiredPackage,
  isLoaded,
  planRequiredPackage,
} from "./preparation/required-packages.ts";

/** Records what the user granted, installs it and goes on with the turn that asked. */
export async function continueSkillInstallApproval(
  host: CorvantaBackendHost,
  session: Session,
  approval: ApprovalRequest,
): Promise<SessionResponse> {
  // An approval that belongs to an earlier preparation of this session is refused before anything
  // is written.
  const preparation = host.expertPreparations.get(session.id);
  if (!preparation || !matchesPreparationOwner(preparation, approval)) throw new Error("EXPERT_PREPARATION_STALE");
  const consent = { approvalId: approval.id, approvedAt: nowIso() };
  // One grant per listed package, all with the same approval id and time.
  const grants = approval.skillInstall!.previews.map((preview) => ({ preview, ...consent }));
  host.expertSkillAuthorizations = [...host.expertSkillAuthorizations, ...grants];
  // The install authority is accepted only while the state is installing, the approval time is set
  // and the grants exist, so all of this has to precede the first install.
  changePreparation(host, preparation, { state: "installing", ...consent });
  return installAndContinueExpertPreparation(host, preparation, approval.id);
}

/** Runs in the operation that owns the preparation. A failure is recorded, for a retry, and thrown. */
export async function installAndContinueExpertPreparation(
  host: CorvantaBackendHost,
  preparation: ExpertPreparation,
  approvalId: string,
): Promise<SessionResponse> {
  try {
    // On disk before the library changes, so that the next start finishes what a crash interrupts.
    await host.saved();
    await installPackages(host, preparation, approvalId);
    changePreparation(host, preparation, { state: "ready" });
    host.pushRuntimeStep("runtime", "继续原任务", "所需技能已安装并加载。", "done");
    // The turn goes on under the route frozen at submission, even if the user has picked another
    // since.
    const response = await providerRouteContext.run(preparation.submission.frozenRoute, () =>
      host.continuePreparedPromptForHost(preparation),
    );
    recordOutcome(host, preparation, response);
    return response;
  } catch (error) {
    // Quitting leaves the record to the next start.
    if (!host.disposed) recordFailure(host, preparation, error);
    throw error;
  }
}

async function installPackages(host: CorvantaBackendHost, preparation: ExpertPreparation, approvalId: string) {
  const { sessionId, turnMessageId, previews, requirements, submission } = preparation;
  // One at a time and in order; with three packages the second shows as 2/3. The first failure
  // ends the loop, and packages already installed stay.
  for (const [index, approved] of previews.entries()) {
    const position = `${index + 1}/${previews.length}`;
    const { packageId } = approved.identity;
    host.pushRuntimeStep("runtime", `准备技能 ${position}`, packageId, "active");
    await installPackage(host, preparation, approved, approvalId);
    host.pushRuntimeStep("runtime", `技能 ${position} 已准备`, packageId, "done");
  }
  assertOwner(host, preparation);
  // Goes by the requirements and not the previews, so a package that needed no install is checked
  // too, as is one that changed while later ones were installed.
  for (const identity of requirements) {
    if (!isLoaded(await inspectRequiredPackage(host, identity))) throw new Error("EXPERT_SKILL_NOT_READY");
  }
  await verifyExpertDependencyFacts(host, sessionId, turnMessageId, submission.expertContext);
  // Both checks above wait, so the work may have been called off in the meantime.
  assertOwner(host, preparation);
}

async function installPackage(
  host: CorvantaBackendHost,
  preparation: ExpertPreparation,
  approved: SkillFrozenInstall,
  approvalId: string,
): Promise<void> {
  // Taken from the live record, because the attempt may have moved on since the caller received
  // its copy.
  const { id, attempt, sessionId, operationId, submissionId, turnMessageId } = assertOwner(host, preparation);
  const inspection = await inspectRequiredPackage(host, approved.identity);
  // An earlier attempt or another session has installed it.
  if (isLoaded(inspection)) return;
  // Planned afresh, because the library may have changed since the user was asked. A new plan id
  // is accepted; another difference in the frozen install is not covered by the approval.
  const plan = freezeSkillPreview(await planRequiredPackage(host, inspection));
  if (!approvedInstallCovers(approved, plan)) throw new Error("EXPERT_SKILL_APPROVAL_CHANGED");

  // Built from the preparation, package and attempt, so a run repeated after a crash has the same
  // id and can meet the receipt of the run before it.
  const requestId = expertInstallRequestId(id, plan.identity, attempt);
  const owner = { approvalId, sessionId, operationId, submissionId, turnMessageId };
  const authority = { kind: "task-approval" as const, ...owner, previews: [plan] };
  const receipt = await host.skillManagement.apply(plan.planId, requestId, authority, executionAbortContext.getStore());
  // Throws if this run was called off during the install, which is what lets the next check read a
  // cancelled receipt as an older one.
  const { receipts } = assertOwner(host, preparation);
  // Nothing has cancelled this run: the receipt is that of a run which the application's exit cut short.
  if (receipt.status === "cancelled") {
    // A higher attempt gives a new request id: attempt 1 meets the old cancellation, attempt 2
    // installs. The repeated call reads the new number from the live record.
    changePreparation(host, preparation, { attempt: attempt + 1 });
    return installPackage(host, preparation, approved, approvalId);
  }
  // A failed receipt is recorded too, before the throw below; one already known isn't added twice.
  if (!receipts.some((known) => known.requestId === requestId)) {
    changePreparation(host, preparation, { receipts: [...receipts, receipt] });
  }
  if (!hasLoadedInstallation(plan.identity, receipt)) throw new Error("EXPERT_SKILL_LOAD_NOT_VERIFIED");
}

/** Returns the record as it stands now, unless the work was called off during a wait. */
function assertOwner(host: CorvantaBackendHost, preparation: ExpertPreparation): ExpertPreparation {
  // Outside an execution there is no signal, and the record alone decides.
  executionAbortContext.getStore()?.throwIfAborted();
  const live = livePreparation(host, preparation);
  // A deleted session gives undefined here and so counts as cancelled, like one that moved to
  // another workspace.
  const isInWorkspace = host.sessions.get(preparation.sessionId)?.workspacePath === preparation.workspacePath;
  if (!live || live.state === "cancelled" || !isInWorkspace) throw new Error("EXPERT_PREPARATION_CANCELLED");
  return live;
}

/**
 * An open approval or a pause: the turn has returned but isn't over.
 */
export function turnIsWaiting(host: CorvantaBackendHost, sessionId: string): boolean {
  return pendingApprovalOf(host, sessionId) !== null || host.pausedPromptSessions.has(sessionId);
}

function recordOutcome(host: CorvantaBackendHost, preparation: ExpertPreparation, response: SessionResponse): void {
  if (turnIsWaiting(host, preparation.sessionId)) {
    // Keeps the time of the first start when the turn stops more than once.
    const providerStartedAt = livePreparation(host, preparation)?.providerStartedAt ?? nowIso();
    changePreparation(host, preparation, { state: "provider_started", providerStartedAt });
  } else {
    changePreparation(host, preparation, {
      state: response.runtimeSummary.state === "failed" ? "failed" : "completed",
    });
  }
}

/**
 * An abort or a revoked preparation also arrives here as an error, but is recorded as cancelled.
 */
function recordFailure(host: CorvantaBackendHost, preparation: ExpertPreparation, error: unknown): void {
  const isCancelled =
    executionAbortContext.getStore()?.aborted || livePreparation(host, preparation)?.state === "cancelled";
  changePreparation(host, preparation, { state: isCancelled ? "cancelled" : "failed" });
  // The record is updated even if the session is gone; only the summary needs a session to show
  // it.
  if (!host.sessions.has(preparation.sessionId)) return;
  host.setRuntimeSummary("failed", {
    currentPhase: isCancelled ? "技能准备已取消" : "技能准备失败",
    nextStep: "原任务材料已保留，请检查错误后重试。",
    blockingReason: errorMessage(error),
    verificationStatus: "failed",
  });
}
