// Whether a session, a turn or the page's timed operation is still at work, as the host's records tell it. Runtime steps
// come newest first, so the first step of a turn is its latest.
import type { GalleryItem } from "../../shared/session/message-block.ts";
import type { ImageGalleryDelta, RuntimeEvent } from "../../shared/session/progress/runtime-event.ts";
import type { TaskRuntimeStep } from "../../shared/session/progress/runtime-step.ts";
import type { RuntimeState, RuntimeSummary } from "../../shared/session/progress/runtime-summary.ts";
import { activeStatuses, type SubmissionStatus } from "../../shared/session/queue/submission-rules.ts";

/** Unlike the projection store's `isRunning`, this doesn't count planning. */
export function runtimeSummaryKeepsTurnActive(summary: RuntimeSummary | null | undefined): boolean {
  return summary != null && ["executing", "verifying", "awaiting_approval"].includes(summary.state);
}

export function runtimeSummaryIsTerminal(summary: RuntimeSummary | null | undefined): boolean {
  return summary?.state === "completed" || summary?.state === "failed";
}

export function isActiveRuntimeStatus({ status }: Pick<TaskRuntimeStep, "status">): boolean {
  return status === "active" || status === "pending";
}

/** True when the model has answered: steps that the host left live before it no longer count. */
export function isTerminalProviderStep(step: Pick<TaskRuntimeStep, "kind" | "status" | "title">): boolean {
  const answered = /provider responded|vision route responded|provider agent plan pass/i;
  return step.kind === "provider" && !isActiveRuntimeStatus(step) && answered.test(step.title);
}

export function runtimeActivityKeepsTurnActive(
  steps: readonly TaskRuntimeStep[],
  turnMessageId: string | null | undefined,
): boolean {
  const turnSteps = turnMessageId ? steps.filter((step) => step.turnMessageId === turnMessageId) : [];
  const [latest] = turnSteps;
  if (!latest) return false;
  return isActiveRuntimeStatus(latest) || (!isTerminalProviderStep(latest) && turnSteps.some(isActiveRuntimeStatus));
}

export function runtimeEventKeepsSessionRunning(event: RuntimeEvent): boolean {
  const { step, runtimeSteps = [], runtimeSummary } = event;
  if (event.sessionProjection?.userPaused || runtimeSummaryIsTerminal(runtimeSummary)) return false;
  if (step.status === "active") return true;
  if (event.eventName === "approval_requested" || event.actionResult?.approval?.decision === "pending") return true;
  const turnMessageId = step.turnMessageId ?? runtimeSteps.find(isActiveRuntimeStatus)?.turnMessageId;
  return runtimeActivityKeepsTurnActive(runtimeSteps, turnMessageId) || runtimeSummaryKeepsTurnActive(runtimeSummary);
}

export interface TimedOperation {
  summary: RuntimeSummary | null;
  operationStartedAt: number | null;
  operationTurnMessageId: string | null;
  hasInFlightOperation: boolean;
  eventSessionId: string | null;
  operationSessionId: string | null;
}

export function shouldSettleOperationOnRuntimeEvent(operation: TimedOperation): boolean {
  const { operationStartedAt, operationTurnMessageId, eventSessionId, operationSessionId } = operation;
  if (!runtimeSummaryIsTerminal(operation.summary)) return false;
  if (operationStartedAt === null || operationTurnMessageId === null || operation.hasInFlightOperation) return false;
  return !eventSessionId || !operationSessionId || eventSessionId === operationSessionId;
}

export function imageGalleryDeltaIsTerminal(gallery: Pick<ImageGalleryDelta, "items"> | null | undefined): boolean {
  const isDone = ({ status }: GalleryItem) => status === "completed" || status === "failed";
  return gallery != null && gallery.items.length > 0 && gallery.items.every(isDone);
}

export function shouldSettleImageGalleryTurn({
  gallery,
  chainAllowsSettlement,
}: {
  gallery: Pick<ImageGalleryDelta, "items"> | null;
  chainAllowsSettlement: boolean;
}): boolean {
  return chainAllowsSettlement && imageGalleryDeltaIsTerminal(gallery);
}

export function shouldShowActiveLiveTail({
  operationBelongsToTurn,
  awaitingApproval,
}: {
  operationBelongsToTurn: boolean;
  awaitingApproval: boolean;
}): boolean {
  return operationBelongsToTurn || awaitingApproval;
}

export interface TerminalRuntimeEvent {
  /** The projection store took the event. */
  accepted: boolean;
  runtimeState: RuntimeState | null;
  /** What the event's queue says of its submission. */
  submissionStatus?: SubmissionStatus | null;
  turnMessageId?: string | null;
  operationId?: string | null;
}

/** What the event ends, as a text by which its end is known again; null when it ends nothing. */
export function terminalRuntimeEventIdentity(event: TerminalRuntimeEvent): string | null {
  const { submissionStatus, turnMessageId, operationId } = event;
  if (!event.accepted || (event.runtimeState !== "completed" && event.runtimeState !== "failed")) return null;
  if (submissionStatus && activeStatuses.includes(submissionStatus)) return null;
  if (turnMessageId) return `turn:${turnMessageId}`;
  return operationId ? `operation:${operationId}` : null;
}

/** Puts the identity, and the operation that it also goes by, before those known; the caller cuts the list. */
export function rememberTerminalRuntimeIdentity(
  identities: readonly string[],
  identity: string,
  operationIdentity?: string | null,
): { recentIdentities: string[]; isNew: boolean } {
  const aliases = operationIdentity ? [identity, operationIdentity] : [identity];
  return {
    recentIdentities: [...new Set([...aliases, ...identities])],
    isNew: !aliases.some((alias) => identities.includes(alias)),
  };
}
