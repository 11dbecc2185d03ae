/*
 * Finds the turn that a new prompt could be steered into, tells why the prompt may not join it,
 * and fixes where its message appears. The turn found by runningTurnBeside is what steeringRefusal
 * judges a submission against. The queue, the runtime and the host's maps are read afresh on each
 * call, so a result describes only that moment.
 */
import type {
  ExpertSelection,
  SessionSubmissionSnapshot,
  SteeringMessageAnchor,
} from "../../../shared/session/queue/submission.ts";
import { nowIso } from "../../core/clock.ts";
import { getLatestUserTurnMessageId } from "../../core/records/session-message.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { requireSession } from "../admission/session-operation.ts";

/** The turn that a steered prompt would join. */
export interface RunningTurn {
  operationId: string;
  turnMessageId: string | null;
  /**
   * Null both when the turn was opened without an expert and when its opener isn't found.
   */
  expert: ExpertSelection | null;
}

/** Returns null when nothing runs, or when it is the given submission itself that does. */
export function runningTurnBeside(
  host: CorvantaBackendHost,
  sessionId: string,
  submissionId: string,
): RunningTurn | null {
  const session = requireSession(host, sessionId);
  const runtime = host.sessionRuntimeRegistry.get(sessionId);
  const { items } = host.getSessionInbox(sessionId).snapshot();
  const active = items.find(({ status }) => status === "claimed" || status === "running");
  // The queue's own entry counts first; the other two sources cover a turn that no claimed or
  // running submission stands for.
  const operationId = active?.operationId ?? runtime?.getOperationId() ?? host.operationIdBySession.get(sessionId);
  if (!operationId || active?.submissionId === submissionId) return null;

  const turnMessageId =
    runtime?.getTurnContext().turnMessageId ?? active?.turnMessageId ?? getLatestUserTurnMessageId(session);
  // The expert comes from what opened the turn: the active submission, else a prompt sent
  // directly, else the message with the turn's id.
  const opener =
    active ??
    host.directPromptTurns.get(sessionId)?.submission ??
    session.messages.findLast(({ id }) => id === turnMessageId);
  return { operationId, turnMessageId, expert: opener?.expertContext ?? null };
}

/** Says why the prompt can't join the turn; null when it can. */
export function steeringRefusal(
  { expertContext, skillId }: SessionSubmissionSnapshot,
  turn: RunningTurn,
): string | null {
  // A prompt without an expert joins whatever expert the turn has; one with an expert needs an
  // exact match, so it can't join a turn that has none.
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
  // The 0 keeps the result finite when nothing is shown yet. Entries numbered 3 and 7 give 7.
  return { turnMessageId, afterSequence: Math.max(0, ...shown.map(({ sequence }) => sequence)), submittedAt: nowIso() };
}

export function isSameExpert(left: ExpertSelection, right: ExpertSelection | null): boolean {
  // With null on the right the first comparison fails, so the later ones never read from null.
  return (
    left.expertId === right?.expertId &&
    left.expertVersion === right.expertVersion &&
    left.profileDigest === right.profileDigest
  );
}
