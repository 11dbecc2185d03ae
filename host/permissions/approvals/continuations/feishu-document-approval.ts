// Creates an approved Feishu document, once: a request whose outcome is unknown is never repeated.
import { hash } from "node:crypto";
import type { ExecutionRecord } from "../../../../shared/agent/execution-record.ts";
import type { FeishuDocumentApproval } from "../../../../shared/approvals/approval-payloads.ts";
import type { ApprovalRequest } from "../../../../shared/approvals/approval-request.ts";
import type { Session } from "../../../../shared/session/session.ts";
import type { SessionResponse } from "../../../../shared/session/session-response.ts";
import { errorMessage } from "../../../../shared/text/error-message.ts";
import { addToHistory } from "../../../actions/executor/execution-history.ts";
import { validateProviderToolCall } from "../../../agent/policy/validate-tool-call.ts";
import { nowIso } from "../../../core/clock.ts";
import { createMessage } from "../../../core/records/session-message.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { providerToolTimelineRef } from "../../../sessions/timeline/tool-references.ts";
import { approvedToolCalls } from "../../gate/commands/command-kinds.ts";
import { changeThread, failTaskChain, saveAndRespond } from "../thread-updates.ts";

/**
 * Kept whole as JSON in the stdout of the execution record, which is how the link and warnings
 * reach the model.
 */
export interface FeishuDocumentReceipt {
  documentId: string;
  revisionId: string | number;
  url: string;
  warnings: string[];
}

const CREATE_RECEIPT_LABEL = "Feishu document create receipt";

/** Fails with an error whose message is a code. */
interface FeishuDocumentCreator {
  createDocument(
    input: FeishuDocumentApproval,
    options: { signal: AbortSignal; accountId?: string | undefined },
  ): Promise<FeishuDocumentReceipt>;
}

/** Holds the receipt, or else the code of the failure. */
interface Attempt {
  receipt: FeishuDocumentReceipt | null;
  code: string | null;
}

/**
 * Shared by two outcomes. A created document gets this text when the turn was aborted although the
 * receipt arrived; an unknown one gets it because a second request could create a duplicate.
 */
const needsReview = {
  currentPhase: "Feishu create needs review",
  nextStep: "Check Feishu before another create request.",
};

const outcomes = {
  created: { title: "飞书文档已创建", summary: "Feishu document created.", advice: "", ...needsReview },
  not_created: {
    title: "飞书文档未创建",
    summary: "Feishu document was not created because required permissions are missing.",
    advice: "飞书文档权限不足，本次未发送创建请求，未创建文档。请完成文档授权后重新提交。",
    currentPhase: "Feishu create blocked by permissions",
    nextStep: "Complete Feishu document authorization, then submit a new create request.",
  },
  other_account: {
    title: "飞书文档未创建",
    summary: "Feishu document was not created because another account is signed in.",
    advice: "飞书账号已变化，本次未发送创建请求，未创建文档。请在当前账号下重新提交。",
    currentPhase: "Feishu create was not sent",
    nextStep: "Submit a new create request for the account that is signed in now.",
  },
  not_sent: {
    title: "飞书文档未创建",
    summary: "Feishu document was not created because the request could not be sent.",
    advice: "飞书未连接或授权未完成，本次未发送创建请求，未创建文档。请检查网络和飞书连接后重新提交。",
    currentPhase: "Feishu create was not sent",
    nextStep: "Check the Feishu connection, then submit a new create request.",
  },
  unknown: {
    title: "飞书创建待核查",
    summary: "Feishu creation could not be confirmed; check Feishu before creating again.",
    advice: "无法确认创建结果，请先到飞书核对，不要重复创建。",
    ...needsReview,
  },
};

/**
 * The null key is success, since an attempt without a code has a receipt. A code that is not
 * listed, such as FEISHU_REMOTE_OUTCOME_UNKNOWN, falls back to the unknown outcome, which warns
 * against repeating.
 */
const outcomeByCode = new Map<string | null, keyof typeof outcomes>([
  [null, "created"],
  ["FEISHU_PERMISSION_REQUIRED", "not_created"],
  ["FEISHU_ACCOUNT_CHANGED", "other_account"],
  ["FEISHU_NOT_SENT", "not_sent"],
]);

/** A model that is asked again words the text anew, so the title tells which document it is. */
export const documentFingerprint = ({ title }: Pick<FeishuDocumentApproval, "title">): string => hash("sha256", title);

/**
 * Checks the input again, claims the request, sends it, and then records the outcome in the
 * history, in the claim and as a message. With a receipt and no abort the model turn goes on with
 * the record; in the other cases the task chain fails and the thread is saved.
 */
export async function continueFeishuDocumentCreateApproval(
  host: CorvantaBackendHost,
  session: Session,
  approval: ApprovalRequest,
): Promise<SessionResponse> {
  const { id, sessionId } = approval;
  const input = validatedInput(approval);
  const connector: FeishuDocumentCreator | null = host.feishuWorkspaceConnector;
  if (!input || !connector) {
    const reason = "Feishu document creation is unavailable or no longer valid.";
    return host.finalizeCommandFailure(session, id, approval.title, "", reason);
  }

  const controller = new AbortController();
  // The claim and its settlement must use the same identity. It is built from the approval's id,
  // so it stays the same however often this approval is continued.
  const identity = { actionId: `feishu-create-${id}`, fingerprint: documentFingerprint(input) };
  const unknown = { receipt: null, code: "FEISHU_REMOTE_OUTCOME_UNKNOWN" };
  const [call] = approvedToolCalls(approval);
  const toolRef = call && providerToolTimelineRef(call);
  // Each call passes the same step id, so the progress and the result belong to one step.
  const show = (detail: string, status: "active" | "done" | "failed") =>
    host.recordRuntimeStep({ id: identity.actionId, kind: "command", title: approval.title, detail, status, toolRef });
  show("", "active");
  const { receipt, code } = await create(host, sessionId, controller, async () => {
    // Awaited before the send, so a claim that fails means no request goes out. It is made with a
    // record of the unknown outcome, which is the truth for as long as no answer has arrived.
    await host.claimRequest(identity, recordOf(approval, unknown, outcomes.unknown.summary));
    return connector.createDocument(input, { signal: controller.signal, accountId: approval.feishuAccountId });
  });
  show(code ?? "", receipt ? "done" : "failed");
  const outcome = outcomeByCode.get(code) ?? "unknown";
  const { title, summary, advice, currentPhase, nextStep } = outcomes[outcome];
  const warnings = receipt?.warnings ?? [];
  host.logDebugEvent("feishu_doc_create_result", sessionId, { approvalId: id, outcome, errorCode: code, warnings });
  const record = recordOf(approval, { receipt, code }, summary);
  addToHistory(host, sessionId, record);
  // Replaces the unknown outcome of the claim with the real one, under the same identity.
  await host.settleSideEffect(identity, record);
  const text = receipt ? describeReceipt(receipt) : `${code}：${advice}`;
  changeThread(host, sessionId, { summary }, createMessage("system", title, text));

  // An abort after the document was created keeps the receipt in history and message, but the
  // model turn must not continue.
  if (receipt && !controller.signal.aborted) {
    const saved = await saveAndRespond(host, sessionId);
    return host.continueRunCommandApproval(saved.session, approval, record);
  }
  // Pending means that the document exists and still has to be looked at, failed that there is no
  // receipt.
  const verificationStatus = receipt ? "pending" : "failed";
  host.setRuntimeSummary("failed", { currentPhase, nextStep, blockingReason: code, verificationStatus });
  failTaskChain(host, sessionId, "feishu-create-needs-review");
  return saveAndRespond(host, sessionId);
}

/**
 * Judges the confirmed text by the rules that hold for a model's tool call, under the policy
 * context of the waiting turn. Returns null when the payload, the context or a valid call is
 * lacking, and then nothing is sent.
 */
function validatedInput({ id, feishuDocumentCreate, providerContinuation }: ApprovalRequest) {
  const context = providerContinuation?.policyContext;
  if (!feishuDocumentCreate || !context) return null;
  const checked = validateProviderToolCall(
    { id, name: "feishu_doc_create", input: { ...feishuDocumentCreate } },
    context,
  );
  // Takes title and body from the checked call and not from the approval, so what is sent is what
  // passed validation.
  return checked.ok ? { title: String(checked.toolCall.input.title), body: String(checked.toolCall.input.body) } : null;
}

/**
 * Turns the outcome of the send into a value, so that the caller can record failures the same way
 * as receipts.
 */
async function create(
  host: CorvantaBackendHost,
  sessionId: string,
  controller: AbortController,
  send: () => Promise<FeishuDocumentReceipt>,
): Promise<Attempt> {
  // Registered under the session before the send, so that code which stops the session can abort
  // the request.
  host.providerRequestAbortBySession.set(sessionId, controller);
  try {
    host.activateApprovedCommandChain(sessionId);
    const nextStep = "Wait for the created document link.";
    host.setRuntimeSummary("executing", { currentPhase: "Creating Feishu document", nextStep });
    return { receipt: await send(), code: null };
  } catch (error) {
    const code = errorMessage(error);
    // An unfamiliar message, say "socket hang up", does not tell whether the request arrived, so
    // it becomes the unknown code and not a plain failure.
    const isKnown = outcomeByCode.has(code) || code === "FEISHU_INVALID_INPUT";
    return { receipt: null, code: isKnown ? code : "FEISHU_REMOTE_OUTCOME_UNKNOWN" };
  } finally {
    // Another request of the session may have registered its own controller meanwhile, and that
    // one must stay.
    if (host.providerRequestAbortBySession.get(sessionId) === controller) {
      host.providerRequestAbortBySession.delete(sessionId);
    }
  }
}

function describeReceipt({ url, revisionId, warnings }: FeishuDocumentReceipt): string {
  // Warnings do not undo the creation. The text keeps the link and asks the user to check that
  // document instead of creating another.
  const caution = warnings.length > 0 ? "\n回读或内容尚未确认，请打开已有链接核对，不要重复创建。" : "";
  return `已创建：${url}\nRevision: ${revisionId}${caution}`;
}

/**
 * Serves both the claim and the final result, so the two share one execution id. For the claim it
 * gives status failed and exit code 1, as there is no receipt yet.
 */
function recordOf(approval: ApprovalRequest, { receipt, code }: Attempt, summary: string): ExecutionRecord {
  // Stands for the finish, and for the start as well if the approval has no creation time.
  // Otherwise the record's span includes the wait for the user.
  const now = nowIso();
  return {
    executionId: `feishu-create-${approval.id}`,
    commandId: approval.id,
    turnMessageId: approval.turnMessageId ?? undefined,
    label: CREATE_RECEIPT_LABEL,
    command: "",
    status: receipt ? "completed" : "failed",
    summary,
    stdout: receipt ? JSON.stringify(receipt) : "",
    stderr: code ?? "",
    exitCode: receipt ? 0 : 1,
    startedAt: approval.createdAt ?? now,
    finishedAt: now,
    artifacts: [],
  };
}
