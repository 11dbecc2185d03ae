// The lasting record of an expert's turn whose skills have to be installed or enabled first.
import { z } from "zod";
import type { ApprovalRequest } from "../../../../shared/approvals/approval-request.ts";
import { FrozenProviderRoute } from "../../../../shared/providers/frozen-provider-route.ts";
import { nonEmptyText, timestamp } from "../../../../shared/schemas.ts";
import { ExpertSelection, PromptAttachmentSnapshot } from "../../../../shared/session/queue/submission.ts";
import {
  isSameFrozenInstall,
  isSkillFrozenInstall,
  SkillFrozenInstall,
} from "../../../../shared/skills/skill-install.ts";
import { isSamePackage, SkillPackageIdentity } from "../../../../shared/skills/skill-package.ts";
import { SkillInstallReceipt } from "../../../../shared/skills/skill-receipts.ts";

const attemptNumber = z.int().min(1);

const PreparationFields = z.object({
  schemaVersion: z.literal(1),
  id: nonEmptyText,
  sessionId: nonEmptyText,
  attempt: attemptNumber,
  /** When the turn began its model call. From then on it can't be run again. */
  providerStartedAt: timestamp.nullable(),
  /** Replaced when a recovery or a retry takes the preparation over. */
  operationId: nonEmptyText,
  submissionId: nonEmptyText,
  turnMessageId: nonEmptyText,
  workspacePath: z.string(),
  /** Its other members are kept as they came. */
  submission: z.object({
    sessionId: nonEmptyText,
    prompt: nonEmptyText,
    displayPrompt: z.string().optional(),
    skillId: nonEmptyText.nullish(),
    expertContext: ExpertSelection,
    attachments: z.array(PromptAttachmentSnapshot).readonly(),
    frozenRoute: FrozenProviderRoute.nullable(),
  }),
  requirements: z.array(SkillPackageIdentity).min(1),
  /** One plan for each package that wasn't ready. */
  previews: z.array(SkillFrozenInstall).min(1),
  frozenVisionRoute: FrozenProviderRoute.nullish(),
  revisionAttachments: z.array(PromptAttachmentSnapshot).optional(),
  state: z.enum(["awaiting_approval", "installing", "ready", "provider_started", "completed", "failed", "cancelled"]),
  approvalId: nonEmptyText.nullable(),
  approvedAt: timestamp.nullable(),
  receipts: z.array(SkillInstallReceipt),
  createdAt: timestamp,
  updatedAt: timestamp,
  retryFromAttempt: attemptNumber.optional(),
  retryMutationId: nonEmptyText.optional(),
  parentOperationId: nonEmptyText.optional(),
});
export type ExpertPreparation = Readonly<z.infer<typeof PreparationFields>>;

/** The times and ids that a record must have in each state. */
const requiredByState: Partial<Record<ExpertPreparation["state"], (keyof ExpertPreparation)[]>> = {
  awaiting_approval: ["approvalId"],
  installing: ["approvedAt"],
  ready: ["approvedAt"],
  provider_started: ["approvedAt", "providerStartedAt"],
};

export function isExpertPreparation(value: unknown, sessionId: string): value is ExpertPreparation {
  const record = PreparationFields.safeParse(value).data;
  if (record?.sessionId !== sessionId || record.submission.sessionId !== sessionId) return false;
  const { state, attempt, retryFromAttempt = 0, retryMutationId, requirements, previews } = record;
  return (
    (requiredByState[state] ?? []).every((member) => record[member] !== null) &&
    (retryFromAttempt === 0) === (retryMutationId === undefined) &&
    retryFromAttempt < attempt &&
    new Set(requirements.map(({ packageId }) => packageId)).size === requirements.length &&
    previews.every(({ identity }) => requirements.some((required) => isSamePackage(required, identity)))
  );
}

/** True from the approval until the turn reaches the model. */
export const isUnderWay = ({ state }: ExpertPreparation): boolean => state === "installing" || state === "ready";

export const hasEnded = ({ state }: ExpertPreparation): boolean => ["completed", "failed", "cancelled"].includes(state);

/** True if the approval is the one that the preparation waits for. */
export function matchesPreparationOwner(preparation: ExpertPreparation, approval: ApprovalRequest): boolean {
  const listed = approval.skillInstall?.previews ?? [];
  const owners = ["sessionId", "operationId", "submissionId", "turnMessageId"] as const;
  return (
    preparation.state === "awaiting_approval" &&
    approval.kind === "skill_install" &&
    approval.skillInstall?.preparationId === preparation.id &&
    owners.every((member) => approval[member] === preparation[member]) &&
    listed.length > 0 &&
    listed.every(
      (plan) => isSkillFrozenInstall(plan) && preparation.previews.some((own) => isSameFrozenInstall(own, plan)),
    )
  );
}
