// Which installs the user's approvals cover. A grant serves every session until its skill is disabled or removed.
import { z } from "zod";
import { nonEmptyText, timestamp } from "../../../../shared/schemas.ts";
import { isSameFrozenInstall, SkillFrozenInstall } from "../../../../shared/skills/skill-install.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import type { SkillInstallAuthority } from "../../management/service-options.ts";

export const ExpertSkillGrant = z.object({
  preview: SkillFrozenInstall,
  approvalId: nonEmptyText,
  approvedAt: timestamp,
});
export type ExpertSkillGrant = z.infer<typeof ExpertSkillGrant>;

/** An approval also covers a later plan of the very same install. */
export function approvedInstallCovers(approved: SkillFrozenInstall, next: SkillFrozenInstall): boolean {
  return isSameFrozenInstall(approved, { ...next, planId: approved.planId });
}

export function grantFor(host: CorvantaBackendHost, plan: SkillFrozenInstall): ExpertSkillGrant | undefined {
  return host.expertSkillAuthorizations.find(({ preview }) => approvedInstallCovers(preview, plan));
}

export function areGranted(host: CorvantaBackendHost, plans: readonly SkillFrozenInstall[]): boolean {
  return plans.every((plan) => grantFor(host, plan));
}

/** True while the preparation that the authority names is installing under that approval. */
export function isApprovedByTask(
  host: CorvantaBackendHost,
  authority: Extract<SkillInstallAuthority, { kind: "task-approval" }>,
): boolean {
  const preparation = host.expertPreparations.get(authority.sessionId);
  const owners = ["approvalId", "submissionId", "operationId", "turnMessageId"] as const;
  return (
    preparation?.state === "installing" &&
    preparation.approvedAt !== null &&
    owners.every((member) => preparation[member] === authority[member]) &&
    areGranted(host, authority.previews)
  );
}
