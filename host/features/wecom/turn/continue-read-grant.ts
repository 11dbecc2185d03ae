/*
 * Resumes a turn whose reads were held, either for the user's grant or for an authorization. The
 * grant is set first, then the reads run together, and their results either stage a further wait
 * or go to the model with a record of the approval. Nothing is recorded or checkpointed until it
 * is clear that no further authorization is needed.
 */
import type { ExecutionRecord } from "../../../../shared/agent/execution-record.ts";
import type { ApprovalRequest } from "../../../../shared/approvals/approval-request.ts";
import type { Session } from "../../../../shared/session/session.ts";
import type { SessionResponse } from "../../../../shared/session/session-response.ts";
import { addToHistory } from "../../../actions/executor/execution-history.ts";
import { nowIso } from "../../../core/clock.ts";
import type { CorvantaBackendHost as Host } from "../../../corvanta-backend-host.ts";
import { currentResponse } from "../../../sessions/state/live-session.ts";
import { asPartOfCheck, isStillWanted } from "../waits/running-check.ts";
import { endWaitAsAuthorized, failWith, heldCalls, promptContextOf, turnOf } from "./held-calls.ts";

/** Lets the turn read WeCom, runs the reads that were held, and hands their results to the model. */
export async function continueWecomReadGrantApproval(
  host: Host,
  session: Session,
  approval: ApprovalRequest,
): Promise<SessionResponse> {
  const held = heldCalls(host, approval);
  // Writes held beside the reads aren't run here. An approval without a single read has nothing to
  // grant and fails.
  const reads = held?.calls.filter(({ name }) => name === "wecom_read") ?? [];
  if (!held || reads.length === 0)
    return failWith(host, session, approval, "The WeCom read approval is no longer valid.");
  const turnMessageId = turnOf(session, approval);
  // Must come before the reads run: wecomReadNeedsGrant asks again until the session's entry
  // equals this turn's id. The next turn has another id, so the grant ends by itself.
  host.wecomReadGrants.set(session.id, turnMessageId);
  host.setRuntimeTurnMessageId(turnMessageId);

  const promptContext = await promptContextOf(host, session.id, held.policy);
  // Taken before the reads, so a wait is tied to the login they started with.
  const binding = await host.storedWecomBinding();
  const results = await asPartOfCheck(host, session.id, () =>
    Promise.all(reads.map((read) => host.executeProviderInfoToolCall(read, promptContext))),
  );
  const isWait = approval.kind === "wecom_authorization";
  // The user may have cancelled the wait while the reads ran. Their results are then dropped, and
  // the thread stays as it is.
  if (isWait && !isStillWanted(host, approval)) return currentResponse(host, session.id);
  const waiting = await host.stageWecomReadAuthorization(session, held.continuation, results, turnMessageId, binding);
  // A new or continued wait answers for the turn. The old one must not be ended as authorized
  // here.
  if (waiting) return waiting;

  const record = grantRecord(approval, turnMessageId, reads.map(({ input }) => input.operation).join(", "));
  // Only a wait adds its record here; for a plain grant it is just handed on below.
  if (isWait) addToHistory(host, session.id, record);
  host.checkpointToolResults(approval, results);
  endWaitAsAuthorized(host, session.id);
  return host.continueRunCommandApproval(session, approval, record, results);
}

/**
 * Describes the consent, not what was read, so stdout stays empty. The time runs from the question
 * to the answer.
 */
const grantRecord = ({ id, createdAt }: ApprovalRequest, turnMessageId: string, command: string): ExecutionRecord => ({
  executionId: `wecom-read-${id}`,
  commandId: id,
  turnMessageId,
  label: "WeCom read approval",
  command,
  status: "completed",
  summary: "已批准本轮查看企业微信数据",
  stdout: "",
  stderr: "",
  exitCode: 0,
  startedAt: createdAt ?? nowIso(),
  finishedAt: nowIso(),
  artifacts: [],
});
