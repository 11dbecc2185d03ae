/*
 * Decides whether an expert's prompt can run at once or first needs skills installed or enabled.
 * The prompt is put into the thread, then the expert's pinned packages are inspected one by one,
 * and those that aren't loaded yield install plans. Without plans the caller goes on with the
 * turn. Otherwise a preparation record is built from the plans and stored under its session, and
 * it either waits for an approval or goes straight to installation when existing grants cover
 * every plan. The abort signal is checked between the awaited steps of planning, before the record
 * is stored.
 */
import { randomUUID } from "node:crypto";
import type { ApprovalRequest } from "../../../../shared/approvals/approval-request.ts";
import type { ExpertSelection } from "../../../../shared/session/queue/submission.ts";
import type { SessionResponse } from "../../../../shared/session/session-response.ts";
import { freezeSkillPreview, type SkillInstallPreview } from "../../../../shared/skills/skill-install.ts";
import type { SkillPackageIdentity } from "../../../../shared/skills/skill-package.ts";
import { showPrompt } from "../../../agent/turn/preparation/prepare-turn.ts";
import { type TurnOwner, turnOwner } from "../../../agent/turn/turn-record.ts";
import { executionAbortContext } from "../../../core/call-contexts.ts";
import { nowIso } from "../../../core/clock.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import type { PromptSubmission, TurnOptions } from "../../../sessions/admission/agent-turn.ts";
import { availableSession } from "../../../sessions/state/live-session.ts";
import { isSameExpert } from "../../../sessions/steering/steerable-turn.ts";
import { verifyExpertDependencyFacts } from "../dependency-facts.ts";
import { getExpertPromptProfile } from "../expert-catalog.ts";
import { installAndContinueExpertPreparation } from "../install-and-continue.ts";
import { grantFor } from "./install-coverage.ts";
import { RequiredSkillError, tellPreparationFailure } from "./preparation-failure.ts";
import type { ExpertPreparation } from "./preparation-record.ts";
import { canonicalRequirements, inspectRequiredPackage, isLoaded, planRequiredPackage } from "./required-packages.ts";

type ExpertSubmission = PromptSubmission & { expertContext: ExpertSelection };

const approvalTitle = "安装并继续";

/**
 * Makes the skills of the submission's expert ready. Returns null when the turn can simply go on; a response when the
 * user is asked first, or when the skills were installed and the turn has run.
 */
export async function prepareExpertSubmission(
  host: CorvantaBackendHost,
  prompt: PromptSubmission,
  options: TurnOptions,
): Promise<SessionResponse | null> {
  const expertContext = host.validateExpertSelection(prompt.expertContext);
  if (!expertContext) return null;
  // Taken from the surrounding call's context, so it is undefined when no abortable execution
  // encloses this call; hence the optional checks below.
  const signal = executionAbortContext.getStore();
  signal?.throwIfAborted();
  const submission = { ...prompt, expertContext };
  const owner = turnOwner(submission.sessionId, options.turnMessageId, options);
  const requirements = canonicalRequirements(getExpertPromptProfile(expertContext.expertId)?.requiredSkills ?? []);
  // Comes before planning, so that a failure message appended by tellPreparationFailure stands
  // below the prompt it belongs to.
  persistExpertOriginalTurn(host, submission, owner);

  // An abort is passed on without a message in the thread; any other planning error is shown there
  // first. Both are rethrown, so no preparation is stored.
  const plans = await planRequirements(host, requirements, signal).catch((error: unknown) => {
    if (!signal?.aborted) tellPreparationFailure(host, owner.sessionId, error);
    throw error;
  });
  if (plans.length === 0) {
    await verifyExpertDependencyFacts(host, owner.sessionId, owner.turnMessageId, expertContext);
    return null;
  }

  // The record keeps the plans of all packages that aren't loaded, including those already
  // granted. The approval lists just the ungranted ones, which still passes
  // matchesPreparationOwner because it asks for a subset of the record's previews.
  const waiting = createPreparation(host, submission, owner, requirements, plans);
  const unapproved = plans.filter((plan) => !grantFor(host, plan));
  if (unapproved.length > 0) {
    // Stored before the approval is requested, since the approval refers to this record by its id
    // and is later matched against it.
    host.expertPreparations.set(owner.sessionId, waiting);
    return host.requestApproval(installApproval(waiting, unapproved), { title: approvalTitle });
  }
  // Every plan has a grant here and there is at least one plan, so both assertions hold. The
  // record takes the id and time of the first plan's grant in place of its own fresh approval id;
  // a null approvedAt would make an installing record invalid when it is read back.
  const { approvalId, approvedAt } = grantFor(host, plans[0]!)!;
  const installing: ExpertPreparation = { ...waiting, state: "installing", approvalId, approvedAt };
  host.expertPreparations.set(owner.sessionId, installing);
  return installAndContinueExpertPreparation(host, installing, approvalId);
}

/** The prompt is shown in the thread, with its expert, whatever becomes of the preparation. */
function persistExpertOriginalTurn(host: CorvantaBackendHost, submission: ExpertSubmission, owner: TurnOwner): void {
  const { sessionId, turnMessageId } = owner;
  const { attachments, expertContext } = submission;
  const session = host.sessions.get(sessionId);
  if (!session || !turnMessageId.trim()) throw new Error("EXPERT_PREPARATION_OWNER_UNAVAILABLE");

  // A repeat with the same turn message id finds the message and doesn't show the prompt twice.
  // The id must then belong to a user message with the same expert, or the turn would run under
  // somebody else's prompt.
  const known = session.messages.find(({ id }) => id === turnMessageId);
  if (known && (known.role !== "user" || !isSameExpert(expertContext, known.expertContext ?? null))) {
    throw new Error("EXPERT_TURN_CONFLICT");
  }
  if (!known) showPrompt(host, owner, submission, attachments);
  host.setRuntimeTurnMessageId(turnMessageId);
}

/**
 * Works through the packages in order and stops at the first that can't be planned, so the result
 * is either complete or an error. An empty result means that everything is loaded.
 */
async function planRequirements(
  host: CorvantaBackendHost,
  requirements: readonly SkillPackageIdentity[],
  signal?: AbortSignal,
): Promise<SkillInstallPreview[]> {
  const plans: SkillInstallPreview[] = [];
  for (const identity of requirements) {
    const inspection = await inspectRequiredPackage(host, identity);
    // Neither the inspection nor the planning is handed the signal, so an abort during them takes
    // effect here, once they return.
    signal?.throwIfAborted();
    if (isLoaded(inspection)) continue;
    // A package can be "ready" and still get here, when the digest it was loaded with isn't the
    // pinned one. It is then reported as "skill_changed" and not installed over.
    if (inspection.status !== "missing" && inspection.status !== "disabled") {
      throw RequiredSkillError.of(inspection);
    }
    const plan = await planRequiredPackage(host, inspection);
    signal?.throwIfAborted();
    if (plan.conflicts.length > 0)
      throw new RequiredSkillError("skill_in_conflict", plan.name, "EXPERT_SKILL_CONFLICT");
    plans.push(plan);
  }
  return plans;
}

/**
 * Builds the first attempt's record without storing it. It starts as awaiting approval with a new
 * approval id, which that state requires; the caller overrides state and approval when grants
 * suffice.
 */
function createPreparation(
  host: CorvantaBackendHost,
  submission: ExpertSubmission,
  { sessionId, operationId, submissionId, turnMessageId }: TurnOwner,
  requirements: SkillPackageIdentity[],
  plans: SkillInstallPreview[],
): ExpertPreparation {
  const { workspacePath, attachmentMemory = [] } = availableSession(host, sessionId);
  const { attachments = [], frozenRoute = null } = submission;
  const now = nowIso();
  // The submission is cloned, so later changes to the prompt don't reach the record, and its
  // attachments and route are filled in because the schema allows neither to be absent. Revision
  // attachments are merged by id: with a and b in the session's memory and a newer b and c in the
  // prompt, the result is a, the newer b, c.
  return {
    schemaVersion: 1,
    id: `expert-prepare-${randomUUID()}`,
    sessionId,
    attempt: 1,
    providerStartedAt: null,
    operationId,
    submissionId,
    turnMessageId,
    workspacePath,
    submission: structuredClone({ ...submission, attachments, frozenRoute }),
    requirements,
    previews: plans.map(freezeSkillPreview),
    frozenVisionRoute: host.providerService.captureVisionRoute(),
    revisionAttachments: [...new Map([...attachmentMemory, ...attachments].map((one) => [one.id, one])).values()],
    state: "awaiting_approval",
    approvalId: `approval-${randomUUID()}`,
    approvedAt: null,
    receipts: [],
    createdAt: now,
    updatedAt: now,
  };
}

/**
 * Carries the four owner ids and the preparation's id that matchesPreparationOwner compares later.
 * Dropping one of them would leave the preparation without an approval it recognizes.
 */
function installApproval(preparation: ExpertPreparation, plans: SkillInstallPreview[]): ApprovalRequest {
  const { id: preparationId, approvalId, sessionId, operationId, submissionId, turnMessageId, createdAt } = preparation;
  const lines = plans.map(
    ({ name, identity, needsEnable }) => `- ${name} (${identity.version})${needsEnable ? "，同时启用" : ""}`,
  );
  const enablesAny = preparation.previews.some(({ needsEnable }) => needsEnable);
  return {
    id: approvalId!,
    kind: "skill_install",
    title: approvalTitle,
    detail: ["为当前任务准备以下个人技能：", ...lines, "安装和加载完成后自动继续。"].join("\n"),
    permissionLabel: enablesAny ? "安装或启用列出的技能" : "安装列出的技能",
    sessionId,
    operationId,
    submissionId,
    turnMessageId,
    skillInstall: { preparationId, previews: plans.map(freezeSkillPreview) },
    createdAt,
  };
}
