/*
 * Sends an approval that was allowed to the code that carries it out, chosen by the approval's
 * kind. Three kinds go to functions of this program's approval modules, and the others to methods
 * that the host may or may not have. A kind without a continuation ends as a command failure that
 * names the kind, so the caller gets a response either way.
 */
import type { ApprovalKind, ApprovalRequest } from "../../../../shared/approvals/approval-request.ts";
import type { Session } from "../../../../shared/session/session.ts";
import type { SessionResponse } from "../../../../shared/session/session-response.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { continuePptStageApproval } from "../../reviews/ppt-continuation.ts";
import { continueCommandApproval } from "./command-continuation.ts";
import { continueFeishuDocumentCreateApproval } from "./feishu-document-approval.ts";

/** Carries out what an approval allowed. A reviewed text is in `editableText` as the user confirmed it. */
export type ApprovalContinuation = (session: Session, approval: ApprovalRequest) => Promise<SessionResponse>;

/** A confirmed document of the model's own has no continuation: it goes back as a prompt. */
type ContinuedKind = Exclude<ApprovalKind, "content_review">;

/**
 * The record type demands an entry for every continued kind, even where the value may be
 * undefined, so a kind added to ApprovalKind does not compile until it is listed here or excluded
 * above.
 */
function continuationsOf(host: CorvantaBackendHost): Record<ContinuedKind, ApprovalContinuation | undefined> {
  return {
    command: (session, approval) => continueCommandApproval(host, session, approval),
    commit: host.continueCommitApproval,
    file_access: host.continueFileAccessApproval,
    ppt_stage: (session, approval) => continuePptStageApproval(host, session, approval),
    feishu_doc_create: (session, approval) => continueFeishuDocumentCreateApproval(host, session, approval),
    image_gen: host.continueImageGenApproval,
    kb_write: host.continueKnowledgeBaseWriteApproval,
    skill_install: host.continueSkillInstallApproval,
    wecom_authorization: host.continueWecomAuthorizationApproval,
    wecom_read_grant: host.continueWecomReadGrantApproval,
    wecom_operation: host.continueWecomOperationApproval,
    website_cloner_evidence: host.continueWebsiteClonerEvidenceApproval,
    node_project: host.continueNodeProjectApproval,
    game_live_demo: host.continueGameLiveDemoProjectApproval,
  };
}

export function continueByKind(
  host: CorvantaBackendHost,
  session: Session,
  approval: ApprovalRequest,
): Promise<SessionResponse> {
  const { id, kind, title } = approval;
  // The check also narrows the type: without it, content_review could not be used as a key of the
  // table.
  const continuation = kind === "content_review" ? undefined : continuationsOf(host)[kind];
  if (continuation) return continuation(session, approval);
  // Reached by content_review and by kinds whose host method is undefined. The empty fourth
  // argument leaves the message to the last one.
  return host.finalizeCommandFailure(session, id, title, "", `Approvals of kind "${kind}" are not available yet.`);
}
