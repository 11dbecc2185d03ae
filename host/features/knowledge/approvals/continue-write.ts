import { toolErrorResult } from "../../../../shared/agent/tool-input.ts";
import type { KnowledgeBaseWriteApproval, KnowledgeWriteItem } from "../../../../shared/approvals/approval-payloads.ts";
import type { ApprovalRequest } from "../../../../shared/approvals/approval-request.ts";
import type { Session } from "../../../../shared/session/session.ts";
import type { SessionResponse } from "../../../../shared/session/session-response.ts";
import { errorMessage } from "../../../../shared/text/error-message.ts";
import { createMessage, getLatestUserTurnMessageId } from "../../../core/records/session-message.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { changeThread, saveAndRespond } from "../../../permissions/approvals/thread-updates.ts";
import { approvedToolCalls } from "../../../permissions/gate/commands/command-kinds.ts";
import { routineTaskContext } from "../../../permissions/staging/routine-context.ts";
import { routineTaskFullAccess, routineTaskPolicy } from "../../../permissions/staging/routine-tasks.ts";
import { completeResults } from "../../../permissions/staging/tool-answers.ts";
import { refreshIndex } from "../questions/refresh-index.ts";
import { markLlmWikiSourcesPromoted } from "../sources/operations.ts";
import { type RenewedWrite, renewWrite } from "./renew-write.ts";
import {
  buildWriteApproval,
  forgetProposals,
  listArticleIds,
  stageKnowledgeApproval,
  writeItemsOf,
} from "./write-approval.ts";

export async function continueKnowledgeBaseWriteApproval(
  host: CorvantaBackendHost,
  session: Session,
  approval: ApprovalRequest,
): Promise<SessionResponse> {
  let renewed: RenewedWrite;
  try {
    renewed = await renewWrite(host, approval.knowledgeBase!, approval.editableText);
  } catch (error) {
    return reportFailure(host, session, approval, errorMessage(error));
  }
  const { write, isAsApproved } = renewed;
  if (!isAsApproved) return askAgain(host, approval, write);

  const failure = await writeItems(host, session, approval, write);
  forgetProposals(host, write);
  await refreshIndex(host);
  return failure ? reportFailure(host, session, approval, failure) : reportWritten(host, session, approval, write);
}

function askAgain(
  host: CorvantaBackendHost,
  { sessionId, turnMessageId = null, providerContinuation }: ApprovalRequest,
  write: KnowledgeBaseWriteApproval,
): Promise<SessionResponse> {
  const approval = {
    ...buildWriteApproval(sessionId, write, turnMessageId),
    ...(providerContinuation && { providerContinuation }),
  };
  return stageKnowledgeApproval(
    host,
    approval,
    `等待确认期间，知识库的内容有了变化，这次没有写入。请检查后再确认一次。${approval.detail}`,
  );
}

/** Stops at the first item that fails, and returns what the user has to know then. */
async function writeItems(
  host: CorvantaBackendHost,
  session: Session,
  approval: ApprovalRequest,
  write: KnowledgeBaseWriteApproval,
): Promise<string | null> {
  const items = writeItemsOf(write);
  const written: KnowledgeWriteItem[] = [];
  try {
    for (const item of items) {
      requireWriteAuthority(host, session, { ...approval, knowledgeBase: { ...write, ...item, batch: undefined } });
      await host.knowledgeBase.confirmWrite(item.proposalId);
      written.push(item);
      if (item.sourceIds) await markLlmWikiSourcesPromoted(host, item.sourceIds, item.articleId);
    }
    return null;
  } catch (error) {
    if (written.length === 0) return errorMessage(error);
    return `${errorMessage(error)}\n已写入：${listArticleIds(written)}。\n未写入：${listArticleIds(items.slice(written.length)) || "无"}。`;
  }
}

function requireWriteAuthority(host: CorvantaBackendHost, session: Session, approval: ApprovalRequest): void {
  const policy = routineTaskPolicy(host, session, approval);
  if (policy === "deny") throw new Error("Library file access denied by Security Center.");
  const isUnasked = routineTaskContext.getStore()?.approval.id === approval.id;
  if (isUnasked && (policy !== "allow" || !routineTaskFullAccess(host, session.id))) {
    throw new Error("Library file authority changed before write.");
  }
}

async function reportWritten(
  host: CorvantaBackendHost,
  session: Session,
  approval: ApprovalRequest,
  write: KnowledgeBaseWriteApproval,
): Promise<SessionResponse> {
  const articles = listArticleIds(writeItemsOf(write));
  const summary = `已写入我的知识库：${articles}。`;
  changeThread(host, session.id, { summary }, createMessage("system", "DOZ Ariz", summary));
  if (!isAwaitedByTurn(session, approval)) {
    host.setRuntimeSummary("completed");
    return saveAndRespond(host, session.id);
  }
  const isEdited = write.contentDigest !== approval.knowledgeBase?.contentDigest && !write.append;
  const content = `Written to the knowledge base: ${articles}.${isEdited ? " The user edited the text before confirming it." : ""}`;
  const results = approvedToolCalls(approval).map(({ id }) => ({ tool_use_id: id, content }));
  return host.continueRunCommandApproval(session, approval, null, results);
}

function reportFailure(
  host: CorvantaBackendHost,
  session: Session,
  approval: ApprovalRequest,
  reason: string,
): Promise<SessionResponse> {
  const { id, title, turnMessageId, providerContinuation } = approval;
  // The next prompt's model has to know that nothing was written.
  if (providerContinuation && turnMessageId) {
    host.recordContinuation(
      session.id,
      turnMessageId,
      completeResults(providerContinuation, (call) => toolErrorResult(call, reason)),
    );
  }
  return host.finalizeCommandFailure(session, id, title, "kb_propose_write", reason);
}

/** Once the user has discussed the review in later turns, the one that proposed it is over. */
function isAwaitedByTurn(session: Session, { providerContinuation, turnMessageId }: ApprovalRequest): boolean {
  return providerContinuation !== undefined && turnMessageId === getLatestUserTurnMessageId(session);
}
