/*
 * Carries out a knowledge-base write that the user has confirmed and settles what the thread does
 * next. The write is first renewed, and the articles are written only if it still does what was
 * approved; the result is a report of what was written, skipped or left. From the report follow
 * the summary and the ending: a failed turn, another approval, the model's turn going on, or a
 * plain saved response. A promotion runs as source work with progress and a stop, a single article
 * runs without them.
 */
import { knowledgeMembers } from "../../../../bridge/channels/knowledge.ts";
import { toolErrorResult } from "../../../../shared/agent/tool-input.ts";
import type { KnowledgeBaseWriteApproval } from "../../../../shared/approvals/approval-payloads.ts";
import type { ApprovalRequest } from "../../../../shared/approvals/approval-request.ts";
import type { KnowledgeWriteReport } from "../../../../shared/knowledge/write-report.ts";
import { articleListOf } from "../../../../shared/knowledge/write-report.ts";
import type { Session } from "../../../../shared/session/session.ts";
import type { SessionResponse } from "../../../../shared/session/session-response.ts";
import { errorMessage } from "../../../../shared/text/error-message.ts";
import { recordPanelAction } from "../../../context/recording/host-action.ts";
import { executionAbortContext } from "../../../core/call-contexts.ts";
import { createMessage } from "../../../core/records/session-message.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { changeThread, saveAndRespond } from "../../../permissions/approvals/thread-updates.ts";
import { approvedToolCalls } from "../../../permissions/gate/commands/command-kinds.ts";
import { completeResults } from "../../../permissions/staging/tool-answers.ts";
import { refreshIndex } from "../questions/refresh-index.ts";
import type { WorkControl } from "../sources/source-work.ts";
import { readTextIfPresent } from "../vault/vault-files.ts";
import { renewWrite } from "./renew-write.ts";
import {
  buildWriteApproval,
  forgetProposals,
  listArticleIds,
  stageKnowledgeApproval,
  writeItemsOf,
} from "./write-approval.ts";
import { listWrittenMeanwhile, writeArticles } from "./write-articles.ts";

/**
 * The write is the renewed one where renewal succeeded, so its article id, text and proposal can
 * differ from those in the approval.
 */
interface CarriedOut {
  write: KnowledgeBaseWriteApproval;
  report: KnowledgeWriteReport;
}

/**
 * Expects an approval that carries a knowledgeBase payload.
 */
export async function continueKnowledgeBaseWriteApproval(
  host: CorvantaBackendHost,
  session: Session,
  approval: ApprovalRequest,
): Promise<SessionResponse> {
  const { write, report } = await (approval.knowledgeBase!.sourcePromotion
    ? carryOutPromotion(host, session, approval)
    : carryOutArticle(host, session, approval));
  const summary = describe(report);
  // A run that wrote nothing counts as failed even if its outcome is "written", for example when
  // every article was changed meanwhile and skipped. Being stopped or asked again is no failure.
  const hasFailed = report.outcome === "failed" || (report.outcome === "written" && report.written.count === 0);
  // A promotion belongs to no turn.
  const isOfTurn = !write.sourcePromotion && Boolean(approval.turnMessageId);
  // Returns before the report message is added, because failTurn settles the turn with the same
  // summary. A failed promotion has no turn to fail and goes on to the message.
  if (hasFailed && isOfTurn) return failTurn(host, session, approval, summary);

  const message = createMessage("system", "DOZ Ariz", summary, [{ kind: "knowledge_write", report }]);
  changeThread(host, session.id, { summary }, message);
  if (write.sourcePromotion) recordPanelAction(host, session.id, summary);
  // Has to come before the continuation: the model's turn must wait for the second answer, and
  // askAgain hands the continuation on.
  if (report.outcome === "asked_again") return askAgain(host, approval, write);
  if (approval.providerContinuation) return continueTurn(host, session, approval, write);
  host.setRuntimeSummary(hasFailed ? "failed" : "completed");
  return saveAndRespond(host, session.id);
}

async function carryOutArticle(host: CorvantaBackendHost, session: Session, approval: ApprovalRequest) {
  const carriedOut = await carryOut(host, session, approval);
  const { write, report } = carriedOut;
  if (report.written.count === 0) return carriedOut;
  // Only an unedited full text is noted as known to the thread. After an append or an edit the
  // file can hold text that the model has neither read nor written.
  if (!write.append && !isEdited(write, approval)) {
    const text = await readTextIfPresent(write.targetPath);
    host.knownTexts.noteWhole(session.id, write.targetPath, Buffer.from(text ?? ""));
  }
  // Awaited, so the index is refreshed before the turn goes on.
  await refreshIndex(host);
  return carriedOut;
}

/**
 * Compares digests of the full text. For an append these can differ just because the article
 * changed, so callers check for an append first.
 */
const isEdited = ({ contentDigest }: KnowledgeBaseWriteApproval, { knowledgeBase: proposed }: ApprovalRequest) =>
  contentDigest !== proposed?.contentDigest;

/** The panel's stop and the thread's both end it. */
async function carryOutPromotion(host: CorvantaBackendHost, session: Session, approval: ApprovalRequest) {
  const carriedOut = await host.sourceWork.run("writing", ({ signal, onProgress }) => {
    // Without an abort signal in the context the panel's own takes its place, and the combination
    // below still works.
    const signals = [signal, executionAbortContext.getStore() ?? signal];
    // Reported before the renewal, so the page knows the total while the proposals are made again:
    // 0 of 12 for a batch of twelve.
    onProgress(0, writeItemsOf(approval.knowledgeBase!).length);
    return carryOut(host, session, approval, { signal: AbortSignal.any(signals), onProgress });
  });
  // Also sent for a renewal that failed, since carryOut returns that as a report and doesn't
  // throw.
  host.options.sendToPage?.(knowledgeMembers.onLlmWikiPromotionEnd.channel, carriedOut.report);
  // Embedding many articles takes long, and a search finds them by their words meanwhile.
  if (carriedOut.report.written.count > 0 && !host.disposed) void refreshIndex(host);
  return carriedOut;
}

/**
 * Renews the write, then writes the articles if nothing changed. The renewed proposals are
 * forgotten after the writing; if the user is to be asked again they stay, because the next
 * approval needs them.
 */
async function carryOut(
  host: CorvantaBackendHost,
  session: Session,
  approval: ApprovalRequest,
  control?: WorkControl,
): Promise<CarriedOut> {
  const approved = approval.knowledgeBase!;
  const none = articleListOf([]);
  const untouched = { written: none, changed: none, unwritten: articleListOf(writeItemsOf(approved)) };
  // A failure turns into its message here, so a string below means that there is no renewed write.
  const renewed = await renewWrite(host, approved, approval.editableText).catch(errorMessage);
  if (typeof renewed === "string") {
    // A failed renewal is not yet a failed write. If a list comes back, its articles are reported
    // as written; only otherwise is the reason reported, with all items unwritten.
    const written = await listWrittenMeanwhile(host, approved);
    if (written) return { write: approved, report: { outcome: "written", written, changed: none, unwritten: none } };
    return { write: approved, report: { outcome: "failed", ...untouched, reason: renewed } };
  }

  const { write, isAsApproved } = renewed;
  // Nothing is listed as unwritten, because the same question goes back to the user and is still
  // open.
  if (!isAsApproved) return { write, report: { outcome: "asked_again", ...untouched, unwritten: none } };
  // The renewed write replaces the approved one, whose proposals renewWrite has already forgotten.
  const report = await writeArticles(host, session, { ...approval, knowledgeBase: write }, control);
  forgetProposals(host, write);
  return { write, report };
}

/** For the thread's summary and the model. The page words the report itself. */
function describe({ outcome, written, changed, unwritten, untagged, reason }: KnowledgeWriteReport): string {
  if (outcome === "asked_again") return "等待确认期间，知识库的内容有了变化，这次没有写入。请检查后再确认一次。";
  const lines = [
    outcome === "stopped" ? "已停止写入。" : reason,
    written.count > 0 && `已写入我的知识库：${listArticleIds(written)}。`,
    changed.count > 0 && `期间被修改过，已跳过：${listArticleIds(changed)}。`,
    unwritten.count > 0 && `未写入：${listArticleIds(unwritten)}。`,
    untagged && `其中 ${untagged} 篇没有标签和摘要，可以稍后补充。`,
  ];
  // Parts that don't apply are false or undefined and drop out: 3 written and 1 skipped give two
  // lines.
  return lines.filter(Boolean).join("\n");
}

/**
 * Builds a new approval from the renewed write. The continuation has to be added by hand, since
 * buildWriteApproval doesn't take one, and without it the model's turn could not go on after the
 * second answer.
 */
function askAgain(
  host: CorvantaBackendHost,
  { sessionId, turnMessageId = null, providerContinuation }: ApprovalRequest,
  write: KnowledgeBaseWriteApproval,
): Promise<SessionResponse> {
  return stageKnowledgeApproval(host, {
    ...buildWriteApproval(sessionId, { ...write, isAskedAgain: true }, turnMessageId),
    ...(providerContinuation && { providerContinuation }),
  });
}

/**
 * Tells the model where the result differs from what it proposed: edited, appended, or stored
 * under another id. Otherwise it would go on as if its own text stood in the article it named.
 */
function continueTurn(
  host: CorvantaBackendHost,
  session: Session,
  approval: ApprovalRequest,
  write: KnowledgeBaseWriteApproval,
): Promise<SessionResponse> {
  const { articleId: askedId, placement = "replace" } = approval.knowledgeBase!;
  const facts = [
    `Written to the knowledge base: ${write.articleId}.`,
    !write.append && isEdited(write, approval) && "The user edited the text before confirming it.",
    placement === "append" && "The user had it added to the article, which keeps its earlier text.",
    placement === "separate" && `The user made it an article of its own, and ${askedId} stays as it was.`,
  ];
  const content = facts.filter(Boolean).join(" ");
  // Each approved call gets a result under its own id, all with the same text.
  const results = approvedToolCalls(approval).map(({ id }) => ({ tool_use_id: id, content }));
  return host.continueRunCommandApproval(session, approval, null, results);
}

function failTurn(
  host: CorvantaBackendHost,
  session: Session,
  approval: ApprovalRequest,
  reason: string,
): Promise<SessionResponse> {
  const { id, title, turnMessageId, providerContinuation } = approval;
  // The next prompt's model has to know that nothing was written.
  if (providerContinuation && turnMessageId) {
    // The failure is recorded as the answer to the calls of the continuation, so they don't stay
    // open in the history.
    host.recordContinuation(
      session.id,
      turnMessageId,
      completeResults(providerContinuation, (call) => toolErrorResult(call, reason)),
    );
  }
  return host.finalizeCommandFailure(session, id, title, "kb_propose_write", reason);
}
