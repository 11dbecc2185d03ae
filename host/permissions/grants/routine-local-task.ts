/*
 * Picks out the approvals that full access can settle by itself. The kind of the approval selects
 * a check from a table, and the check looks for the data that the task can't do without. A kind
 * that has no entry is not routine.
 */
import type { KnowledgeBaseWriteApproval } from "../../../shared/approvals/approval-payloads.ts";
import type { ApprovalKind, ApprovalRequest } from "../../../shared/approvals/approval-request.ts";
import { MEETING_ARTICLE_ID_DATE_PATTERN } from "../../../shared/knowledge/meeting-article-id.ts";
import { isNonBlank } from "../../../shared/rules.ts";

const routineKinds: Partial<Record<ApprovalKind, (approval: ApprovalRequest) => boolean>> = {
  game_live_demo: ({ gameLiveDemo }) => isNonBlank(gameLiveDemo?.prompt),
  website_cloner_evidence: ({ websiteClonerEvidence }) => isNonBlank(websiteClonerEvidence?.prompt),
  node_project: ({ nodeProject }) => isNonBlank(nodeProject?.prompt),
  commit: ({ commitMessage }) => isNonBlank(commitMessage),
  kb_write: ({ knowledgeBase }) => knowledgeBase !== undefined && isRoutineArticleWrite(knowledgeBase),
};

/** True for an approval that full access lets go on without asking. A text that awaits review never does. */
export function isRoutineLocalTask(approval: ApprovalRequest): boolean {
  // An empty text counts as text here too. One that comes with a file permission passes on to the
  // check for its kind.
  if (approval.editableText !== undefined && !approval.filePermission) return false;
  return routineKinds[approval.kind]?.(approval) ?? false;
}

/**
 * An empty batch falls back to the write itself, since a check of every item in an empty list
 * would be true. A single meeting article makes the whole batch not routine.
 */
function isRoutineArticleWrite(write: KnowledgeBaseWriteApproval): boolean {
  const isMeetingMinutes = (articleId: string) => MEETING_ARTICLE_ID_DATE_PATTERN.test(articleId);
  return (write.batch?.length ? write.batch : [write]).every(
    ({ proposalId, articleId, targetPath }) => proposalId && articleId && targetPath && !isMeetingMinutes(articleId),
  );
}
