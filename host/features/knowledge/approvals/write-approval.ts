/*
 * Makes the proposals for knowledge-base writes and the approvals that show them to the user. A
 * proposal is held by host.knowledgeBase under its id, while the approval carries the id, the
 * digests and the diff. Staging fetches the editable text by that id, so a proposal must not be
 * forgotten before its approval is staged. Single writes and batches take the same path, since
 * writeItemsOf presents both as a list.
 */
import type { KnowledgeBaseWriteApproval, KnowledgeWriteItem } from "../../../../shared/approvals/approval-payloads.ts";
import type { ApprovalRequest } from "../../../../shared/approvals/approval-request.ts";
import type { ArticleList } from "../../../../shared/knowledge/write-report.ts";
import { articleListOf } from "../../../../shared/knowledge/write-report.ts";
import type { SessionResponse } from "../../../../shared/session/session-response.ts";
import { nowIso, timedId } from "../../../core/clock.ts";
import { shorten } from "../../../core/cut-text.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import type { KnowledgeWriteIntent } from "../intents/write-intent.ts";
import { linesLostIn } from "../promotion/promoted-articles.ts";
import { contentDigest, readTextIfPresent } from "../vault/vault-files.ts";
import type { KnowledgeBaseWriteProposal } from "../writes/vault-writer.ts";

/**
 * Limits the text of the lost lines only; their number is given in full.
 */
const SHOWN_LOST_CHARS = 10_000;

/**
 * A write without a batch, or with an empty one, is its own single item. Callers can therefore
 * loop over the result without telling the two apart.
 */
export const writeItemsOf = (write: KnowledgeBaseWriteApproval): KnowledgeWriteItem[] =>
  write.batch?.length ? write.batch : [write];

/**
 * Replaces the content by its digest, which is enough to tell later whether a renewed write would
 * have the same result.
 */
export function writeItemOf({
  proposalId,
  articleId,
  targetPath,
  baseDigest,
  content,
}: KnowledgeBaseWriteProposal): KnowledgeWriteItem {
  return { proposalId, articleId, targetPath, baseDigest, contentDigest: contentDigest(content) };
}

/**
 * The number is the total, not the remainder: 12 articles of which a, b and c are named give
 * "a、b、c 等 12 篇".
 */
export function listArticleIds({ count, named }: ArticleList): string {
  return named.join("、") + (count > named.length ? ` 等 ${count} 篇` : "");
}

/**
 * Registers a proposal and describes it for an approval, without writing the article. Each call
 * leaves a pending proposal that the caller has to stage, carry out or forget.
 */
export async function proposeKnowledgeWrite(
  host: CorvantaBackendHost,
  intent: KnowledgeWriteIntent,
): Promise<KnowledgeBaseWriteApproval> {
  const { content, mode, heading, title, tags } = intent;
  const proposal = await host.knowledgeBase.proposeWrite(intent.articleId, content, { mode, heading, title, tags });
  // Compares the proposed text with the file as it is now, so the user can be warned of lines that
  // would go. A file that doesn't exist counts as empty.
  const lost = linesLostIn((await readTextIfPresent(proposal.targetPath)) ?? "", proposal.content);
  // For an append the fragment is kept beside the digest of the full text, so that renewWrite can
  // add it again to an article that has changed.
  return {
    ...writeItemOf(proposal),
    title: title || `写入我的资料库：${proposal.articleId}`,
    changeKind: proposal.isNew ? "create" : "update",
    diffText: proposal.diff,
    ...(lost.length > 0 && { lost: { lines: lost.length, text: shorten(lost.join("\n"), SHOWN_LOST_CHARS) } }),
    ...(mode === "append" && { append: { content, heading, title, tags } }),
  };
}

/**
 * Only builds the request. It reaches the user through stageKnowledgeApproval, and callers add a
 * continuation themselves.
 */
export function buildWriteApproval(
  sessionId: string,
  write: KnowledgeBaseWriteApproval,
  turnMessageId: string | null,
): ApprovalRequest {
  return {
    id: timedId("approval"),
    kind: "kb_write",
    title: write.title,
    detail: `批准后将${write.changeKind === "create" ? "创建" : "更新"}我的知识库条目：${listArticleIds(articleListOf(writeItemsOf(write)))}。`,
    permissionLabel: "DOZ Ariz 写入审批",
    sessionId,
    turnMessageId,
    knowledgeBase: write,
    createdAt: nowIso(),
  };
}

/** Puts the write to the user, who can edit a single article but not a promotion. */
export function stageKnowledgeApproval(host: CorvantaBackendHost, approval: ApprovalRequest): Promise<SessionResponse> {
  const { proposalId, articleId, batch } = approval.knowledgeBase!;
  // A batch gets no editable text. For a single write the text comes from the pending proposal and
  // is undefined if that is gone.
  const review = !batch && { editableText: host.knowledgeBase.getPendingWrite(proposalId)?.content };
  return host.requestApproval(
    { ...approval, ...review },
    { summary: `Approval requested for My Library item ${articleId}.` },
  );
}

export function forgetProposals(host: CorvantaBackendHost, write: KnowledgeBaseWriteApproval): void {
  // Every item of a batch has a proposal of its own, so forgetting only the first would leave the
  // others pending.
  for (const { proposalId } of writeItemsOf(write)) host.knowledgeBase.forgetWrite(proposalId);
}
