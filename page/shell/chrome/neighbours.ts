/**
 * What the window's frame calls in subjects that import the shell, and that it therefore can't import. Each sets its
 * members from its `glue.ts`. The defaults do nothing, so the frame can be mounted alone.
 */

import type { ApprovalRequest } from "../../../shared/approvals/approval-request.ts";
import type { GalleryItem } from "../../../shared/session/message-block.ts";
import type { PluginEntry } from "../../../shared/session/workbench-records.ts";
import type { ImageLightbox } from "../state/conversation.ts";

export interface Neighbours {
  /** The conversation: true for a press that one of its own controls took. */
  handleFeedInteraction(target: Element): boolean;
  imageLightboxCompletedItems(lightbox: ImageLightbox): GalleryItem[];
  updateImageLightboxZoom(zoom: number): void;

  /** The approvals: the card of a review in the right rail; null hides it. */
  renderContentReview(review: ApprovalRequest | null, executing: boolean): void;
  renderApprovalPromptVisibility(): void;
  /** Rejects when the host refuses. */
  handleResolveApproval(approval: ApprovalRequest, decision: "approve" | "reject"): Promise<void>;
  openStatusEntry(): void;

  /** The running turns: a slash command for the viewed thread, and its pause. */
  submitControlCommand(command: string): Promise<void>;
  handleSessionExecutionControl(action: "pause" | "resume"): Promise<void>;

  /** The account: asks first. */
  signOut(): Promise<void>;

  openDocumentationPage(page: string, opener: HTMLElement): void;
  /** The capability hub: the plugins as it lists them. */
  socialSourcePluginCatalog(plugins: PluginEntry[]): PluginEntry[];
}

export const neighbours: Neighbours = {
  handleFeedInteraction: () => false,
  imageLightboxCompletedItems: () => [],
  updateImageLightboxZoom() {},
  renderContentReview() {},
  renderApprovalPromptVisibility() {},
  openStatusEntry() {},
  async handleResolveApproval() {},
  async submitControlCommand() {},
  async handleSessionExecutionControl() {},
  async signOut() {},
  openDocumentationPage() {},
  socialSourcePluginCatalog: (plugins) => plugins,
};

export function joinChrome(members: Partial<Neighbours>): void {
  Object.assign(neighbours, members);
}
