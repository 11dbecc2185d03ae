// While an approval waits, a restart loses its proposals and others can change its articles. So an approved write is
// always proposed again, and goes ahead only if it still does what the user was shown.
import { existsSync } from "node:fs";
import type { KnowledgeBaseWriteApproval, SourcePromotion } from "../../../../shared/approvals/approval-payloads.ts";
import { isNonBlank } from "../../../../shared/rules.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { proposePromotion } from "../promotion/propose-promotion.ts";
import { firstFreeName, lastSegment, pathForArticle, slugForArticle } from "../vault/article-id.ts";
import { parseNote } from "../vault/read-article.ts";
import { contentDigest } from "../vault/vault-files.ts";
import { normalizeAppendFragment } from "../writes/append-content.ts";
import { forgetProposals, proposeKnowledgeWrite, writeItemsOf } from "./write-approval.ts";

/**
 * If isAsApproved is false, the write is a fresh proposal that has to go to the user before
 * anything is written.
 */
export interface RenewedWrite {
  write: KnowledgeBaseWriteApproval;
  isAsApproved: boolean;
}

/**
 * Throws if the write can't be proposed again; the caller turns that into a failed report.
 */
export async function renewWrite(
  host: CorvantaBackendHost,
  approved: KnowledgeBaseWriteApproval,
  reviewedText?: string,
): Promise<RenewedWrite> {
  // Has to be read before the proposals are forgotten. After a restart it is undefined, and only
  // the text kept in the approval is left.
  const proposedText = host.knowledgeBase.getPendingWrite(approved.proposalId)?.content;
  forgetProposals(host, approved);
  if (!approved.sourcePromotion) return renewArticle(host, approved, reviewedText ?? proposedText, proposedText);

  // The comparison is made without the meeting date, as content proposed with it need not have the
  // approved digests. Only after a match is the promotion proposed again with the date, and the
  // proposals of the comparison are dropped.
  const { meetingDate, ...shown } = approved.sourcePromotion;
  const write = await requirePromotion(host, shown);
  const isAsApproved = effectOf(write) === effectOf(approved);
  if (!isAsApproved || !meetingDate) return { write, isAsApproved };
  forgetProposals(host, write);
  return { write: await requirePromotion(host, approved.sourcePromotion), isAsApproved };
}

async function requirePromotion(
  host: CorvantaBackendHost,
  promotion: SourcePromotion,
): Promise<KnowledgeBaseWriteApproval> {
  const write = await proposePromotion(host, promotion);
  if (!write) throw new Error("没有可入库的资料。");
  return write;
}

/**
 * Leaves out the proposal ids, which say nothing about the effect. The base digest shows a changed
 * article, the content digest a changed result. Order counts too: the same items in another
 * sequence are not equal.
 */
function effectOf(write: KnowledgeBaseWriteApproval): string {
  return JSON.stringify(writeItemsOf(write).map((item) => [item.articleId, item.baseDigest, item.contentDigest]));
}

async function renewArticle(
  host: CorvantaBackendHost,
  approved: KnowledgeBaseWriteApproval,
  text: string | undefined,
  proposedText = "",
): Promise<RenewedWrite> {
  const { articleId, title, append, placement } = approved;
  if (text === undefined) throw new Error(`Unknown knowledge-base write proposal: ${approved.proposalId}`);
  // Neither placement replaces the present text, so a change to the article meanwhile is no reason
  // to ask again.
  if (placement === "append" || placement === "separate")
    return { write: await proposeBeside(host, approved, text, placement), isAsApproved: true };
  const appending = (content: string) => proposeKnowledgeWrite(host, { ...append, articleId, mode: "append", content });
  // The user left the text alone, so the fragment is simply added to the article as it is now,
  // whatever has changed in it.
  if (append && contentDigest(text) === approved.contentDigest)
    return { write: await appending(append.content), isAsApproved: true };

  const write = await proposeKnowledgeWrite(host, { articleId, title, content: text });
  // An equal base means that the article is still the one the proposal was made against, so the
  // full text can replace it without losing anything newer. This also holds for an edited append.
  const isAsApproved = write.baseDigest === approved.baseDigest;
  if (isAsApproved || !append) return { write, isAsApproved };
  // The edited text lacks what was added to the article meanwhile.
  forgetProposals(host, write);
  // Reduces the edited full text to its fragment and appends that to the newer article.
  // isAsApproved is false here, so the user sees the result first.
  return {
    write: await appending(editedFragment(normalizeAppendFragment(append.content), proposedText, text)),
    isAsApproved,
  };
}

/** Leaves the text of the present article as it is by now. */
function proposeBeside(
  host: CorvantaBackendHost,
  { articleId, title }: KnowledgeBaseWriteApproval,
  text: string,
  placement: "append" | "separate",
): Promise<KnowledgeBaseWriteApproval> {
  const { data, body } = parseNote(text);
  // Drops the front matter and lowers a leading heading, "# Plan" to "## Plan", because the text
  // becomes part of another article.
  if (placement === "append")
    return proposeKnowledgeWrite(host, { articleId, mode: "append", content: body.trim().replace(/^# /, "## ") });
  // The first name that isn't blank wins: the front matter's name, its title, the first top
  // heading, then the end of the old id.
  const name = [data.name, data.title, /^# (.+)$/m.exec(body)?.[1]].find(isNonBlank) ?? lastSegment(articleId);
  // Keeps the new article beside the old one: "notes/plan" gives "notes/". The check for an
  // existing file keeps it from taking the id of another article.
  const folder = articleId.slice(0, -lastSegment(articleId).length);
  const ownId = firstFreeName(folder + slugForArticle(name), (id) =>
    existsSync(pathForArticle(host.knowledgeBaseVaultDir, id)),
  );
  return proposeKnowledgeWrite(host, { articleId: ownId, title, content: text });
}

/** The fragment as the user edited it, if they changed nothing around it. */
function editedFragment(fragment: string, proposed: string, edited: string): string {
  // For the proposed text "A\nB\nC", the fragment "B" and the edited text "A\nB2\nC", start is 2
  // and two characters follow the fragment, so the slice from 2 to 4 gives "B2". If the text
  // around it was changed, or the fragment isn't found, the original fragment is used.
  const start = proposed.lastIndexOf(fragment);
  const before = proposed.slice(0, start);
  const after = proposed.slice(start + fragment.length).trimEnd();
  const text = edited.trimEnd();
  const isRestUntouched = start >= 0 && text.startsWith(before) && text.endsWith(after);
  return (isRestUntouched && text.slice(start, text.length - after.length)) || fragment;
}
