import type {
  ExpertSelection,
  SessionSubmissionSnapshot,
  SteeringMessageAnchor,
} from "../../../shared/session/queue/submission.ts";
import { nowIso } from "../../core/clock.ts";
import { getLatestUserTurnMessageId } from "../../core/records/session-message.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { requireSession } from "../admission/session-operation.ts";
import { pendingApprovalOf } from "../settlement/pending-approval.ts";

/** The turn that a steered prompt would join. */
interface SteerableTurn {
  /** Null while the turn waits for an approval, whose answer takes the prompt along. */
  operationId: string | null;
  turnMessageId: string | null;
  expert: ExpertSelection | null;
}

/** Returns null when no turn runs or waits for an approval, or when it is the given submission's own. */
export function steerableTurnBeside(
  host: CorvantaBackendHost,
  sessionId: string,
  submissionId: string,
): SteerableTurn | null {
  const session = requireSession(host, sessionId);
  const runtime = host.sessionRuntimeRegistry.get(sessionId);
  const { items } = host.getSessionInbox(sessionId).snapshot();
  const active = items.find(({ status }) => status === "claimed" || status === "running");
  const operationId =
    active?.operationId ?? runtime?.getOperationId() ?? host.operationIdBySession.get(sessionId) ?? null;
  const waitingTurnId = pendingApprovalOf(host, sessionId)?.turnMessageId;
  if ((!operationId && !waitingTurnId) || active?.submissionId === submissionId) return null;

  const turnMessageId =
    runtime?.getTurnContext().turnMessageId ??
    active?.turnMessageId ??
    waitingTurnId ??
    getLatestUserTurnMessageId(session);
  const opener =
    active ??
    host.directPromptTurns.get(sessionId)?.submission ??
    session.messages.findLast(({ id }) => id === turnMessageId);
  return { operationId, turnMessageId, expert: opener?.expertContext ?? null };
}

/** Says why the prompt can't join the turn; null when it can. */
export function steeringRefusal(
  { expertContext, skillId }: SessionSubmissionSnapshot,
  turn: SteerableTurn,
): string | null {
  if (expertContext && !isSameExpert(expertContext, turn.expert)) {
    return "A different expert is selected. This prompt stays queued as a separate follow-up after the current turn.";
  }
  return skillId
    ? "A skill is selected. This prompt stays queued as a separate follow-up after the current turn."
    : null;
}

/** Where the page places the steering message: behind all that the turn has shown so far. */
export function steeringAnchor(
  host: CorvantaBackendHost,
  sessionId: string,
  turnMessageId: string,
): SteeringMessageAnchor {
  const shown = host
    .taskTimelineStoreForSession(sessionId)
    .entries.filter((entry) => entry.turnMessageId === turnMessageId);
  return { turnMessageId, afterSequence: Math.max(0, ...shown.map(({ sequence }) => sequence)), submittedAt: nowIso() };
}

export function isSameExpert(left: ExpertSelection, right: ExpertSelection | null): boolean {
  return (
    left.expertId === right?.expertId &&
    left.expertVersion === right.expertVersion &&
    left.profileDigest === right.profileDigest
  );
}
