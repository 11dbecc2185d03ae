/*
 * Turns a write that the model asks for into one of three answers: a question for the user's card,
 * a need for authorization, or a refusal. The connector looks up the targets while a pending wait
 * may be cancelled, so the code checks for a stop and for a dropped wait before it looks at how
 * the lookup ended. Only when the evidence is complete is an earlier wait ended and the question
 * returned.
 */
import { randomUUID } from "node:crypto";
import type { ToolCallUse, ToolPolicyContext } from "../../../../shared/agent/tool-records.ts";
import { wecomOperationLabel } from "../../../../shared/wecom/operation-labels.ts";
import { isWecomAuthorizationRequired, wecomUserMessage } from "../../../../shared/wecom/user-messages.ts";
import { withConnectorSignal } from "../../../agent/informational/connected/connector-request.ts";
import { executionAbortContext } from "../../../core/call-contexts.ts";
import type { CorvantaBackendHost as Host } from "../../../corvanta-backend-host.ts";
import type { PreparedWecomWrite } from "../../../permissions/staging/connector-approvals.ts";
import { isOutcomeOpen } from "../../../permissions/staging/open-outcome.ts";
import type { WecomRequest } from "../catalog/operation-spec.ts";
import { codeOf } from "../errors.ts";
import { WecomCommandFailure } from "../runtime/decode-failure.ts";
import { buildWecomApprovalDetail } from "../tools/approval-texts.ts";
import { wecomConnectorOptions } from "../tools/connector-options.ts";
import { canonicalWecomRequestHash } from "../tools/request-hash.ts";
import { asPartOfCheck, isStillWanted } from "../waits/running-check.ts";
import { endWaitAsAuthorized, pendingWait } from "./held-calls.ts";

/** The failures that the model can mend, with how. */
const advice: Record<string, string> = {
  WECOM_INVALID_INPUT: "Check the parameters against the tool's description.",
  WECOM_INVALID_CONTENT: "Send plain content, without scripts.",
  WECOM_TARGET_NOT_VERIFIED: "Find the target with wecom_read first, and use the id from its result.",
  WECOM_TARGET_LABEL_REQUIRED: "Read each target with wecom_read first, so that the user can be shown its name.",
  WECOM_FILE_NOT_AUTHORIZED: "Only a file that the user attached, or named by its absolute path, can be sent.",
};

/**
 * Tells the user that the last result of the same operation isn't confirmed and may have taken
 * effect, and to look in WeCom before approving. The line break keeps it on a line of its own
 * above the detail.
 */
const UNCONFIRMED = "注意：上一次同样操作的结果还没有确认，可能已经生效。请先到企业微信核对，再决定是否批准。\n";

/** Gathers the evidence for a write's card. Nothing is sent. */
export async function prepareWecomWrite(
  host: Host,
  sessionId: string,
  call: ToolCallUse,
  policy: ToolPolicyContext,
): Promise<PreparedWecomWrite> {
  const connector = host.wecomWorkspaceConnector;
  const request = call.input as WecomRequest;
  const { operation } = request;
  // Remembered before the first await, so that the check below concerns the wait that was there at
  // the start.
  const wait = pendingWait(host, sessionId);
  // Fetched ahead of the lookup, because a failed lookup yields no fingerprint and the need for
  // authorization must still name the login.
  const binding = await host.storedWecomBinding();
  // allSettled keeps a rejection as a value. Thrown at once, it would get past the two checks
  // below, and a cancelled wait could be staged again.
  const [preparation] = await Promise.allSettled([
    asPartOfCheck(host, sessionId, () =>
      withConnectorSignal(host, (signal) =>
        connector.prepareApproval(request, wecomConnectorOptions(request, policy, { signal, sessionId })),
      ),
    ),
  ]);
  executionAbortContext.getStore()?.throwIfAborted();
  // Matters only if a wait was pending. A first attempt has none and goes straight on.
  if (wait && !isStillWanted(host, wait)) return { type: "refused", message: wecomUserMessage("WECOM_CANCELLED") };

  if (preparation.status === "rejected") {
    const { reason } = preparation;
    const errorCode = codeOf(reason, "WECOM_APPROVAL_PREPARATION_FAILED");
    if (isWecomAuthorizationRequired(errorCode)) {
      // Only this kind of failure carries a link; with any other the wait has none.
      const authorizationUrl = reason instanceof WecomCommandFailure ? reason.authorizationUrl : undefined;
      return { type: "unauthorized", need: { binding, operation, errorCode, authorizationUrl } };
    }
    // Undefined for a failure without advice, so the model gets no hint to try again.
    // WECOM_INVALID_CONTENT gives "wecom_write was not sent (WECOM_INVALID_CONTENT). Send plain
    // content, without scripts."
    const correction = advice[errorCode] && `wecom_write was not sent (${errorCode}). ${advice[errorCode]}`;
    return { type: "refused", message: wecomUserMessage(errorCode, operation), correction };
  }

  // The fingerprint is split off because it has its own field on the approval; the rest is what
  // the card describes and what the connector gets back on sending.
  const { bindingFingerprint, ...evidence } = preparation.value;
  const accountFingerprint = (await connector.accountFingerprint()) ?? "";
  // Comes after the last await that can fail. If the account can't be read, the wait stays
  // pending.
  endWaitAsAuthorized(host, sessionId);
  return {
    type: "question",
    question: {
      id: `approval-wecom-operation-${randomUUID()}`,
      kind: "wecom_operation",
      title: wecomOperationLabel(operation),
      detail:
        (isOutcomeOpen(host, canonicalWecomRequestHash(request)) ? UNCONFIRMED : "") +
        buildWecomApprovalDetail(request, evidence),
      permissionLabel: "WeCom remote operation approval",
      wecomOperation: { request, bindingFingerprint, accountFingerprint, evidence },
    },
  };
}
