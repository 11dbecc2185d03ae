/**
 * What the conversation asks of subjects that import it themselves, or that load later. Each replaces its own members
 * from its `glue.ts`; until then they offer nothing, and say so where the user asked for something.
 */
import type { ApprovalRequest } from "../../shared/approvals/approval-request.ts";
import type { CloudflarePublishSource } from "../../shared/publishing/publish-source.ts";
import { showToast } from "../controls/toasts.ts";
import { defineTexts } from "../texts/texts.ts";

const t = defineTexts({
  noApprovals: { "zh-CN": "审批界面尚未提供。", "en-US": "Approvals can't be shown yet." },
  noHtmlStudio: { "zh-CN": "网页编辑器尚未提供。", "en-US": "The HTML studio isn't available yet." },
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
  openApprovalView: () => showToast(t("noApprovals")),
  isCheckingWecomAuthorization: () => false,
  renderWecomAuthorizationControls: (container) => container.append(t("noApprovals")),
  editHtmlArtifact: () => showToast(t("noHtmlStudio")),
  publishArtifact: () => showToast(t("noPublishing")),
};

export function joinConversation(members: Partial<ConversationNeighbours>): void {
  Object.assign(neighbours, members);
}
