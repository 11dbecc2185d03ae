// The approvals of calls that reach into the user's WeCom or Feishu.
import { randomUUID } from "node:crypto";
import { toolErrorResult } from "../../../shared/agent/tool-input.ts";
import type { ToolCallUse } from "../../../shared/agent/tool-records.ts";
import type { ApprovalRequest } from "../../../shared/approvals/approval-request.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { documentFingerprint } from "../approvals/continuations/feishu-document-approval.ts";
import { continuationAwaiting, feedback, type JudgedReply, refuse, refuseForCorrection } from "./judged-reply.ts";
import { isOutcomeOpen } from "./open-outcome.ts";
import { mayCorrect, type SideEffectStagingResult } from "./staging-records.ts";

/**
 * Null means that the reply holds no call of the kind, and then the reply is left unchanged.
 * Otherwise the result is an approval to wait for, a final message, or feedback that lets the
 * model try again.
 */
type Outcome = Promise<SideEffectStagingResult | null>;

/** The authorization that a WeCom call lacked. */
export interface WecomAuthorizationNeed {
  /** The login under which the call failed. */
  binding: string | null;
  operation: string;
  errorCode: string;
  authorizationUrl: unknown;
}

/**
 * A question comes without a session id because `ask` adds it, together with the turn and the
 * continuation.
 */
export type PreparedWecomWrite =
  | { type: "question"; question: Omit<ApprovalRequest, "sessionId"> }
  | { type: "unauthorized"; need: WecomAuthorizationNeed }
  /** `message` is for the user; `correction` tells the model how to mend its call, where it can. */
  | { type: "refused"; message: string; correction?: string | undefined };

export async function holdWecomReads(host: CorvantaBackendHost, reply: JudgedReply): Outcome {
  const { session, turnMessageId, calls, results } = reply;
  // A call that already has a result is settled and must not be put to the user again.
  const reads = calls.filter(
    (call) => !results.has(call.id) && host.wecomReadNeedsGrant(call, session.id, turnMessageId),
  );
  if (reads.length === 0) return null;
  // The approval covers the reads alone, so side effects in the same reply are turned down and the
  // model has to send them again once it has seen the data. This comes before `ask`, which builds
  // the continuation from the same reply.
  refuse(
    reply,
    reply.sideEffects,
    "Not run: viewing WeCom data needs the user's approval first. Send this call again after the WeCom read results arrive.",
  );
  return ask(host, reply, reads, {
    id: `approval-wecom-read-${randomUUID()}`,
    kind: "wecom_read_grant",
    title: "查看企业微信数据",
    detail: host.buildWecomReadGrantDetail(reads),
    permissionLabel: "WeCom read approval",
  });
}

/** The connector binds the write to its account and targets, or first asks for the authorization that it lacks. */
export async function stageWecomWrite(host: CorvantaBackendHost, reply: JudgedReply): Outcome {
  // Takes the first such call, and the approval that follows names just that one.
  const write = reply.sideEffects.find(({ name }) => name === "wecom_write");
  if (!write) return null;
  const { session, turnMessageId } = reply;
  const prepared = await host.prepareWecomWrite(session.id, write, reply.policyContext);
  if (prepared.type === "question") return ask(host, reply, [write], prepared.question);
  if (prepared.type === "unauthorized") {
    // The continuation waits for the same write, so the authorization is tied to the call that
    // lacked it.
    const continuation = continuationAwaiting(host, reply, [write]);
    const response = await host.stageWecomAuthorizationApproval(session, continuation, turnMessageId, prepared.need);
    return { type: "approval", response };
  }
  // Without a correction, or when `mayCorrect` turns it down, the user gets the message and the
  // model gets no further try from here.
  if (!prepared.correction || !mayCorrect(reply.correction, [prepared.correction])) {
    return { type: "terminal", content: prepared.message };
  }
  // Puts the exact reason on the failed write itself before the reply as a whole is refused for
  // correction.
  reply.results.set(write.id, toolErrorResult(write, prepared.correction));
  refuseForCorrection(reply);
  return feedback(reply, "correction");
}

export async function stageFeishuDocument(host: CorvantaBackendHost, reply: JudgedReply): Outcome {
  const create = reply.sideEffects.find(({ name }) => name === "feishu_doc_create");
  if (!create) return null;
  // A document next to one other side effect makes a length of 2 and goes back to the model, with
  // no question to the user.
  if (reply.sideEffects.length > 1 || !host.feishuWorkspaceConnector) {
    const reason =
      "Feishu document creation must be the only write in the approval batch and requires an available Connector.";
    reply.results.set(create.id, toolErrorResult(create, reason));
    refuseForCorrection(reply);
    return feedback(reply, "correction");
  }
  const title = String(create.input.title);
  const body = String(create.input.body);
  // The title and body shown are the same strings that the request carries for creation. The
  // account is looked up now and recorded with the approval. The fingerprint uses the title alone,
  // so a document with the same title and another body still counts as a possible double.
  return ask(host, reply, [create], {
    id: `approval-feishu-create-${randomUUID()}`,
    kind: "feishu_doc_create",
    title: `新建飞书文档：${title}`,
    detail: `目标：飞书个人文档库。批准后创建新文档，不修改已有文档。\n\n标题：${title}\n\n正文：\n${body}`,
    permissionLabel: "Feishu remote create approval",
    feishuDocumentCreate: { title, body },
    feishuAccountId: await host.feishuWorkspaceConnector.accountId(),
    mayBeDouble: isOutcomeOpen(host, documentFingerprint({ title })),
  });
}

async function ask(
  host: CorvantaBackendHost,
  reply: JudgedReply,
  approved: ToolCallUse[],
  question: Omit<ApprovalRequest, "sessionId">,
): Outcome {
  // `approved` lists the calls that the user's answer covers. The session, turn and continuation
  // are spread last, so they win over members of the question.
  const { session, turnMessageId } = reply;
  const providerContinuation = continuationAwaiting(host, reply, approved);
  const approval = { ...question, sessionId: session.id, turnMessageId, providerContinuation };
  return { type: "approval", response: await host.requestApproval(approval, { summary: question.title }) };
}
