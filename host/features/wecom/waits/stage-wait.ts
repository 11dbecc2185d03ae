// A call that lacks an authorization doesn't fail its turn: the turn waits, and the host checks by itself.
import { randomUUID } from "node:crypto";
import { toolErrorResult } from "../../../../shared/agent/tool-input.ts";
import type { ProviderContinuation, ToolCallResult } from "../../../../shared/agent/tool-records.ts";
import type { WecomOperationApproval } from "../../../../shared/approvals/approval-payloads.ts";
import type { ApprovalRequest } from "../../../../shared/approvals/approval-request.ts";
import { canonicalJson } from "../../../../shared/canonical-json.ts";
import type { Session } from "../../../../shared/session/session.ts";
import type { SessionResponse } from "../../../../shared/session/session-response.ts";
import { isWecomAuthorizationUrl, WECOM_AUTHORIZATION_HELP_URL } from "../../../../shared/wecom/authorization-url.ts";
import { wecomOperationLabel } from "../../../../shared/wecom/operation-labels.ts";
import {
  CAPABILITY_REQUIRED,
  isWecomAuthorizationRequired,
  wecomUserMessage,
} from "../../../../shared/wecom/user-messages.ts";
import { executionAbortContext } from "../../../core/call-contexts.ts";
import { nowIso } from "../../../core/clock.ts";
import type { CorvantaBackendHost as Host } from "../../../corvanta-backend-host.ts";
import type { WecomAuthorizationNeed } from "../../../permissions/staging/connector-approvals.ts";
import { resultsById } from "../../../permissions/staging/tool-answers.ts";
import { currentResponse } from "../../../sessions/state/live-session.ts";
import { RECEIPT_LABEL } from "../files/media-choice.ts";
import { membersOf, parseJson } from "../json.ts";
import { pendingWait } from "../turn/held-calls.ts";
import { updateWait } from "./update-wait.ts";

/**
 * Stands as the error result of each call in the batch that has no result of its own, so that the
 * model asks for it again instead of taking it as done.
 */
const NOT_RUN =
  "Not run: waiting for WeCom capability authorization. Request this operation again after the held reads finish.";

/** Returns null when none of the reads lacks an authorization. */
export async function stageWecomReadAuthorization(
  host: Host,
  session: Session,
  continuation: ProviderContinuation,
  results: readonly ToolCallResult[],
  turnMessageId: string,
  binding: string | null,
): Promise<SessionResponse | null> {
  // An aborted execution gets no wait from here; its answer is the same null as for reads that
  // lack nothing.
  if (executionAbortContext.getStore()?.aborted) return null;
  const batch = resultsById(results);
  // The calls are walked in the order the model made them, so waiting[0] is the first read that
  // lacks an authorization, whatever the order of the results.
  const waiting = continuation.previousToolCalls.flatMap(({ id, name, input }) => {
    const result = batch.get(id);
    // Looks only at this batch: a read without a result in it, or with a successful one, isn't
    // held.
    if (name !== "wecom_read" || !result?.is_error) return [];
    // The error's JSON is expected on the first line of the content; later lines are ignored.
    // split gives at least one element even for empty content, so the assertion holds.
    const { errorCode, outcome, data } = membersOf(parseJson(result.content.split("\n")[0]!));
    // The code alone isn't enough. Only a read reported as failed or not sent is held; with
    // another outcome it keeps the result it has.
    if (!isWecomAuthorizationRequired(errorCode) || (outcome !== "failed" && outcome !== "not_sent")) return [];
    const { authorizationUrl } = membersOf(data);
    return { id, need: { binding, operation: String(input.operation), errorCode, authorizationUrl } };
  });
  if (!waiting[0]) return null;

  // Earlier results join in, so that a call answered before this batch isn't marked as not run
  // below.
  const known = resultsById([...(continuation.priorToolResults ?? []), ...results]);
  for (const call of continuation.previousToolCalls) {
    if (!known.has(call.id)) known.set(call.id, toolErrorResult(call, NOT_RUN));
  }
  // Has to follow the loop above, which would otherwise fill the gaps with NOT_RUN. With read A
  // refused, read B done and write C without a result, the continuation keeps B's result and C's
  // NOT_RUN, has none for A, and lists A as approved.
  for (const { id } of waiting) known.delete(id);
  const approvedToolCallIds = waiting.map(({ id }) => id);
  const held = { ...continuation, priorToolResults: [...known.values()], approvedToolCallIds };
  // One wait stands for all held reads, and its title, text and link come from the first one's
  // need.
  return stageWecomAuthorizationApproval(host, session, held, turnMessageId, waiting[0].need);
}

/**
 * Opens the session's wait or renews the pending one. A renewal keeps the id and each member that
 * isn't set anew here. A caller that holds back a write passes it as `approvedOperation`, which is
 * cloned into the wait so that later changes to the caller's object don't reach it.
 */
export async function stageWecomAuthorizationApproval(
  host: Host,
  { id: sessionId }: Session,
  providerContinuation: ProviderContinuation,
  turnMessageId: string,
  need: WecomAuthorizationNeed,
  approvedOperation?: WecomOperationApproval,
): Promise<SessionResponse> {
  const earlier = pendingWait(host, sessionId);
  // Both outlive a renewal. The earlier link serves when this refusal brings no valid one, and a
  // newly drawn retry id would make the comparison at the end find a change each time.
  const { authorizationUrl: earlierUrl, retryOperationId } = earlier?.wecomAuthorization ?? {};
  const verificationOnly = !approvedOperation && readsBackWrite(host, sessionId, turnMessageId, providerContinuation);
  const wait: ApprovalRequest = {
    ...earlier,
    id: earlier?.id ?? `approval-wecom-authorization-${randomUUID()}`,
    kind: "wecom_authorization",
    title: verificationOnly ? "操作已完成，核验需要授权" : `授权企业微信能力：${wecomOperationLabel(need.operation)}`,
    detail: (verificationOnly ? "远程操作已成功提交，当前仅等待授权后继续读取核验。" : "") + whatToDo(need),
    permissionLabel: "WeCom capability authorization",
    sessionId,
    turnMessageId,
    providerContinuation,
    wecomAuthorization: {
      ...earlier?.wecomAuthorization,
      bindingFingerprint: need.binding ?? "unconnected",
      connectionRequired: need.errorCode !== CAPABILITY_REQUIRED,
      verificationOnly,
      reauthorize: need.errorCode === "WECOM_AUTH_EXPIRED",
      authorizationUrl:
        [need.authorizationUrl, earlierUrl].find(isWecomAuthorizationUrl) ?? WECOM_AUTHORIZATION_HELP_URL,
      ...(approvedOperation && {
        approvedOperation: structuredClone(approvedOperation),
        retryOperationId: retryOperationId ?? `wecom-authorization-retry-${randomUUID()}`,
      }),
    },
  };
  // Only the first staging asks and starts the check. The request comes first: if it throws, no
  // check has been scheduled for a wait that doesn't exist.
  if (!earlier) {
    const response = await host.requestApproval(wait, { title: "等待企业微信授权", summary: wait.title });
    host.scheduleWecomAuthorizationCheck(sessionId);
    return response;
  }
  // A wait may last all night, and a check that finds nothing new has nothing to log or redraw.
  if (canonicalJson(wait) !== canonicalJson(earlier)) updateWait(host, { ...wait, createdAt: nowIso() }, "update");
  return currentResponse(host, sessionId);
}

/**
 * True when this turn has already completed a write and nothing but reads are held. After a write
 * with a completed receipt, a held read gives true, so the wait says that the operation is done; a
 * held second write gives false.
 */
function readsBackWrite(host: Host, sessionId: string, turnId: string, continuation: ProviderContinuation): boolean {
  // Without a list of approved ids no call counts as held, and the receipts alone decide.
  const { previousToolCalls, approvedToolCallIds } = continuation;
  const isHeldWrite = previousToolCalls.some(
    ({ id, name }) => name !== "wecom_read" && approvedToolCallIds?.includes(id),
  );
  // A receipt from another turn, or one that isn't completed, doesn't count. A session that is
  // gone has no history and gives false.
  const hasWritten = (host.sessions.get(sessionId)?.executionHistory ?? []).some(
    ({ label, status, turnMessageId }) => label === RECEIPT_LABEL && status === "completed" && turnMessageId === turnId,
  );
  return hasWritten && !isHeldWrite;
}

function whatToDo({ errorCode, operation, authorizationUrl }: WecomAuthorizationNeed): string {
  // The same test sets `connectionRequired`, so the text about scanning the code and that flag go
  // together.
  if (errorCode !== CAPABILITY_REQUIRED) {
    return "企业微信连接尚未授权或登录授权已失效。请在打开的企业微信页面扫码，连接完成后任务会自动继续。";
  }
  const message = wecomUserMessage(errorCode, operation);
  // A link that is missing or fails the check adds the sentence that points to the general
  // instructions.
  return isWecomAuthorizationUrl(authorizationUrl)
    ? message
    : `${message}\n服务端未提供专属链接，可打开企业微信授权说明，按指引到机器人管理页面申请或续期。`;
}
