/**
 * What the conversation calls in subjects that import it, or that load later. Each sets its members from its `glue.ts`.
 */
import type { ApprovalRequest } from "../../shared/approvals/approval-request.ts";
import type { CloudflarePublishSource } from "../../shared/publishing/publish-source.ts";
import type { PublishSource } from "../capabilities/gates/capability-truth.ts";

export interface ConversationNeighbours {
  /** The approvals: the modal, or the right rail for a content review. */
  openApprovalView(approval: ApprovalRequest): void;
  isCheckingWecomAuthorization(approvalId: string): boolean;
  renderWecomAuthorizationControls(container: HTMLElement, approval: ApprovalRequest): void;

  /** Web publishing. */
  editHtmlArtifact(path: string): void;
  /** A path means that one page alone. `from` tells the authorization gate where the user came from. */
  publishArtifact(source: CloudflarePublishSource | string, from?: PublishSource): void;

  /** For the file of a generated page, which belongs to a project: these act on the project. */
  previewImageToUiRecordFromArtifact(path: string): void;
  openImageToUiRecordFromArtifact(path: string): void;
  publishImageToUiRecordFromArtifact(path: string): void;
}

export const neighbours: ConversationNeighbours = {
  openApprovalView() {},
  isCheckingWecomAuthorization: () => false,
  renderWecomAuthorizationControls() {},
  editHtmlArtifact() {},
  publishArtifact() {},
  previewImageToUiRecordFromArtifact() {},
  openImageToUiRecordFromArtifact() {},
  publishImageToUiRecordFromArtifact() {},
};

export function joinConversation(members: Partial<ConversationNeighbours>): void {
  Object.assign(neighbours, members);
}
