/**
 * What the conversation calls in subjects that import it, or that load later. Each sets its members from its `glue.ts`.
 * The defaults of a feature that isn't built yet say so.
 */
import type { ApprovalRequest } from "../../shared/approvals/approval-request.ts";
import type { CloudflarePublishSource } from "../../shared/publishing/publish-source.ts";
import { showToast } from "../controls/floating/toasts.ts";
import { defineTexts } from "../texts/texts.ts";

const t = defineTexts({
  noPublishing: { "zh-CN": "发布功能尚未提供。", "en-US": "Publishing isn't available yet." },
});

export interface ConversationNeighbours {
  /** The approvals: the modal, or the right rail for a content review. */
  openApprovalView(approval: ApprovalRequest): void;
  isCheckingWecomAuthorization(approvalId: string): boolean;
  renderWecomAuthorizationControls(container: HTMLElement, approval: ApprovalRequest): void;

  /** Web publishing. */
  editHtmlArtifact(path: string): void;
  publishArtifact(source: CloudflarePublishSource): void;
}

export const neighbours: ConversationNeighbours = {
  openApprovalView() {},
  isCheckingWecomAuthorization: () => false,
  renderWecomAuthorizationControls() {},
  editHtmlArtifact() {},
  publishArtifact: () => showToast(t("noPublishing")),
};

export function joinConversation(members: Partial<ConversationNeighbours>): void {
  Object.assign(neighbours, members);
}
