// A turn that runs a skill is a task: it ends when all its work has, and leaves one receipt of what it produced.
import { isSkillTaskInvocation, type SkillTaskInvocation } from "../../../shared/agent/skill-task-invocation.ts";
import type { StructuredMemoryReceipt } from "../../../shared/context/memory-receipt.ts";
import type { RuntimeState } from "../../../shared/session/progress/runtime-summary.ts";
import { isLiveChain } from "../../../shared/session/progress/task-chain.ts";
import type { Session } from "../../../shared/session/session.ts";
import { buildStructuredReceiptFromSkillSettlement } from "../../context/receipts/receipt-builders.ts";
import { nowIso } from "../../core/clock.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import type { PromptSubmission } from "../../sessions/admission/agent-turn.ts";
import { upsertSkillInvocation } from "../../sessions/replay/session-replay.ts";
import { pendingApprovalOf } from "../../sessions/settlement/pending-approval.ts";
import { changeSession } from "../../sessions/state/live-session.ts";
import { executionRecordsOf } from "../../sessions/state/logged-runs.ts";
import { raiseCursor } from "../../sessions/state/session-events.ts";
import { chosenSkill } from "./turn-skills.ts";

/**
 * A state outside this table gives undefined, which settleSkillTask takes as "not settled yet".
 */
const statusByState: Partial<Record<RuntimeState, "succeeded" | "failed">> = {
  completed: "succeeded",
  failed: "failed",
};

/** Does nothing when the submission chose no skill, or its turn has a task already. */
export function beginSkillTask(host: CorvantaBackendHost, submission: PromptSubmission, turnMessageId: string): void {
  // The prompt may hold a whole expanded skill document, so the goal is taken from what the user
  // saw, and from the prompt only if there is no separate display text.
  const { sessionId, internalTurn, prompt, displayPrompt = prompt } = submission;
  const session = host.sessions.get(sessionId);
  const operationId = host.operationIdBySession.get(sessionId);
  const submissionId = host.submissionIdBySession.get(sessionId);
  // The turn message id identifies a task within its session: a repeated call for the same turn
  // stops at the last test. Both the operation and the submission id must be known, since the
  // record carries them.
  if (internalTurn || !session || !operationId || !submissionId || invocationOf(session, turnMessageId)) return;
  // Comes after the cheaper tests because finding the skill may mean reading the workspace's
  // folders.
  const skill = chosenSkill(host, sessionId, submission);
  if (!skill) return;

  const invocation: SkillTaskInvocation = {
    skillId: skill.id,
    title: skill.name,
    operationId,
    submissionId,
    turnMessageId,
    goal: displayPrompt,
    status: "running",
    createdAt: nowIso(),
  };
  // The id is built from the operation and the turn, so it is the same whenever the same start is
  // logged.
  host.appendSessionEvent(sessionId, "skill.invocation", `skill-start:${operationId}:${turnMessageId}`, { invocation });
  storeInvocation(host, sessionId, invocation);
}

/** Safe to call at every point at which the turn's work may have ended. A forced status settles at once. */
export function settleSkillTask(
  host: CorvantaBackendHost,
  sessionId: string,
  turnMessageId: string,
  state: RuntimeState,
  forcedStatus?: "cancelled" | "failed",
): void {
  const session = host.sessions.get(sessionId);
  const running = session && invocationOf(session, turnMessageId);
  // Only a running task can settle. A later call for the same turn finds the final status and
  // returns, so neither the status nor the receipt is written twice.
  if (!session || running?.status !== "running") return;

  const latestChain = host.taskChains.getChain(sessionId);
  // The session's latest chain may have begun with another turn; it then says nothing about this
  // task.
  const chain = latestChain?.rootTurnMessageId === turnMessageId ? latestChain : null;
  const waiting = [pendingApprovalOf(host, sessionId), session.pendingIntent];
  // Approvals and intents are kept by session, so each is matched against the turn: one that
  // belongs to another turn doesn't hold this task open.
  const goesOn = isLiveChain(chain) || waiting.some((work) => work?.turnMessageId === turnMessageId);
  // With the state "completed", a live chain gives undefined and the task keeps running; a chain
  // that failed gives "failed", even though the turn itself completed; no chain and nothing
  // waiting gives "succeeded". A forced "cancelled" wins over all of these, also while an approval
  // is waiting.
  const status = forcedStatus ?? (goesOn ? undefined : statusByState[chain?.state === "failed" ? "failed" : state]);
  if (!status) return;

  const invocation = { ...running, status };
  const receipt = buildStructuredReceiptFromSkillSettlement({
    sessionId,
    workspacePath: session.workspacePath,
    invocation,
    records: executionRecordsOf(host, sessionId),
    relatedTurnMessageIds: chain?.turnMessageIds,
    createdAt: nowIso(),
  });
  // The log comes first and the session last: if logging throws, the session still shows a running
  // task, and a later call can settle it.
  logSettlement(host, invocation, receipt);
  host.workspaceMemory.append(receipt);
  storeInvocation(host, sessionId, invocation);
}

/**
 * Entries that aren't skill tasks are dropped here, and therefore also from the list that
 * storeInvocation writes back.
 */
const invocationsOf = (session: Session) => (session.skillInvocations ?? []).filter(isSkillTaskInvocation);

function invocationOf(session: Session, turnMessageId: string): SkillTaskInvocation | undefined {
  return invocationsOf(session).find((invocation) => invocation.turnMessageId === turnMessageId);
}

function storeInvocation(host: CorvantaBackendHost, sessionId: string, invocation: SkillTaskInvocation): void {
  // The list is built from the session handed to the callback, not from one that the caller read
  // earlier.
  changeSession(host, sessionId, (session) => ({
    skillInvocations: upsertSkillInvocation(invocationsOf(session), invocation),
  }));
  host.schedulePersist();
}

/** One batch with derived ids: a crash can't part the two events, and a repeat adds nothing. */
function logSettlement(host: CorvantaBackendHost, invocation: SkillTaskInvocation, receipt: StructuredMemoryReceipt) {
  const { sessionId, receiptId, createdAt: at } = receipt;
  // One id serves as both event and mutation id, and both events carry the receipt's time.
  const event = (type: string, id: string, payload: Record<string, unknown>) => ({
    eventId: id,
    mutationId: id,
    sessionId,
    type,
    at,
    payload,
  });
  const log = host.getSessionEventLog(sessionId);
  log.appendBatch([
    event("receipt.upsert", `skill-receipt:${receiptId}`, { receipt }),
    event("skill.invocation", `skill-settle:${invocation.operationId}:${invocation.turnMessageId}`, { invocation }),
  ]);
  // The batch went straight to the log instead of through appendSessionEvent, so the session's
  // cursor is moved up to the last sequence here.
  raiseCursor(host, sessionId, log.lastSequence());
}
