/*
 * Withdraws the permission to install into one folder, together with the work that relies on it.
 * Matching grants leave the host's list first. Then each preparation that has not ended, has not
 * reached the provider and has a preview for the folder is cancelled, its session's tasks are
 * aborted and its open approval is rejected. The returned promise does not wait for those
 * rejections.
 */
import type { SkillFrozenInstall } from "../../../shared/skills/skill-install.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { submissionJobId } from "../../sessions/admission/agent-turn.ts";
import { pendingApprovalOf } from "../../sessions/settlement/pending-approval.ts";
import { isSamePath } from "../packages/package-paths.ts";
import { type ExpertPreparation, hasEnded } from "./preparation/preparation-record.ts";
import { cancelExpertPreparation } from "./preparation/preparation-state.ts";

/** Drops the grants for a package's folder, and calls off the preparations that would install there. */
export function revokeExpertSkillAuthorizations(host: CorvantaBackendHost, targetPath: string): Promise<void> {
  const targetsFolder = (plan: SkillFrozenInstall) => isSamePath(plan.targetPath, targetPath);
  host.expertSkillAuthorizations = host.expertSkillAuthorizations.filter(({ preview }) => !targetsFolder(preview));
  for (const preparation of host.expertPreparations.values()) {
    const isBeforeModel = !hasEnded(preparation) && preparation.providerStartedAt === null;
    if (isBeforeModel && preparation.previews.some(targetsFolder)) callOff(host, preparation);
  }
  return host.saved();
}

function callOff(host: CorvantaBackendHost, { id, sessionId, submissionId }: ExpertPreparation): void {
  cancelExpertPreparation(host, sessionId);
  for (const task of host.interruptibleSessionTasks.get(sessionId) ?? [])
    task.controller.abort("skill_authorization_revoked");
  // The job is cancelled only while this preparation's submission is the session's current one, so
  // that another submission keeps its job.
  if (host.submissionIdBySession.get(sessionId) === submissionId)
    host.inferenceScheduler.cancel(submissionJobId(submissionId));

  const approval = pendingApprovalOf(host, sessionId);
  // An approval that belongs to another preparation, or to no skill install, stays open.
  if (approval?.skillInstall?.preparationId !== id) return;
  host
    .resolveApproval({ sessionId, approvalId: approval.id, decision: "reject" })
    .catch((error) => console.warn("[skills] The approval of a revoked skill could not be withdrawn.", error));
}
