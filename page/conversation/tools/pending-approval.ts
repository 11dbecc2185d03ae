// The row that says what a turn, or the thread itself, waits for. Permissions are asked above the composer and have no row.
import type { ApprovalRequest } from "../../../shared/approvals/approval-request.ts";
import {
  approvalRequestIdentity,
  isPermissionApproval,
  isPptDeliveryChoiceApproval,
} from "../../approvals/approval-identity.ts";
import { localizeApprovalPolicy, localizeApprovalTitle } from "../../approvals/approval-texts.ts";
import { currentContentReview, isContentReviewApproval } from "../../shell/chrome/rail/content-review.ts";
import { state } from "../../shell/state.ts";
import { defineTexts } from "../../texts/texts.ts";
import { button, element, icon } from "../element.ts";
import { neighbours } from "../neighbours.ts";
import type { Turn } from "../turn/turn.ts";

/**
 * The bilingual texts of these rows. The placeholder in braces is filled by the value passed to
 * `t` under the same name: `label` for a content review, `title` for the general wait.
 */
const t = defineTexts({
  reviewPending: { "zh-CN": "{label} · 待确认", "en-US": "{label} · Pending" },
  reviewHint: {
    "zh-CN": "内容在右侧栏，可直接编辑，也可以在下方聊天框提出修改要求。满意后在侧栏确认当前版本。",
    "en-US":
      "The document is in the sidebar. Edit it directly or ask for changes in chat, then confirm the version there.",
  },
  openSidebar: { "zh-CN": "查看侧栏", "en-US": "Open sidebar" },
  authorization: { "zh-CN": "需要企业微信授权", "en-US": "WeCom authorization required" },
  delivery: { "zh-CN": "等待选择 PPT 交付方式", "en-US": "Choose a PPT delivery route" },
  viewOptions: { "zh-CN": "查看选项", "en-US": "View options" },
  waiting: { "zh-CN": "{title} · 等待确认", "en-US": "{title} · Waiting for confirmation" },
  reviewAction: { "zh-CN": "查看操作", "en-US": "Review action" },
});

/**
 * Only a content review fills `hint`; the other kinds leave it undefined, and their card has no
 * paragraph under the title.
 */
interface WaitingRow {
  rowClass: string;
  title: string;
  hint?: string;
  action: string;
}

/**
 * Appends at most one card and draws nothing without an approval. The approval's id goes onto the
 * card as an attribute, by which the end of the feed later recognises that this approval is
 * already on screen.
 */
export function renderPendingApprovalCard(target: Element, { approval }: Pick<Turn, "approval">): void {
  if (!approval || isPermissionApproval(approval)) return;
  const { rowClass, title, hint, action } = waitingRow(approval);
  const card = element("article", {
    class: `thread-approval ${rowClass}`,
    "data-timeline-approval-controls": approval.id,
  });
  target.append(card);

  // During this check the card keeps only its `rowClass`. The title and action from `waitingRow`
  // go unused, because the authorization controls take the place of icon, text and button.
  if (approval.kind === "wecom_authorization" && neighbours.isCheckingWecomAuthorization(approval.id)) {
    // These controls bring their own handlers, which only an element of this class takes through a render.
    neighbours.renderWecomAuthorizationControls(card.appendChild(element("div", "message-actions")), approval);
    return;
  }
  // The button carries both the id and the identity of what it was drawn for, and
  // `openApprovalDetails` compares the two with the current approval on a click. It is disabled
  // while `state.approvalResolution` is set, whichever approval that concerns.
  const details = {
    class: "button small",
    "data-thread-approval-action": "details",
    "data-thread-approval-id": approval.id,
    "data-thread-approval-identity": approvalRequestIdentity(approval),
    disabled: state.approvalResolution !== null,
  };
  card.append(
    icon("ri-shield-check-line"),
    element("div", {}, element("strong", {}, title), hint && element("p", {}, hint)),
    button(details, action),
  );
}

/** Opens the approval's full view, unless the button was drawn for one that has changed since. */
export function openApprovalDetails({ dataset }: HTMLElement): void {
  // The approval is read from the state at the moment of the click. The same id with another
  // identity means that its contents have changed, and the click then does nothing.
  const approval = state.pendingApproval;
  if (!approval || approval.id !== dataset.threadApprovalId) return;
  if (approvalRequestIdentity(approval) === dataset.threadApprovalIdentity) neighbours.openApprovalView(approval);
}

/** For a review that the model published: it holds no turn, and stands as a block of the reply. */
export const openReviewButton = (approvalId: string): HTMLElement =>
  button({ class: "button small", "data-content-review-open": approvalId }, t("openSidebar"));

/**
 * A button in an older reply may name a review that is no longer the current one. Its id then
 * doesn't match and nothing opens.
 */
export function openContentReview(approvalId: string): void {
  const review = currentContentReview();
  if (review?.id === approvalId) neighbours.openApprovalView(review);
}

/**
 * The order of the tests decides: the first that matches supplies the texts, and a kind that none
 * of them knows falls through to the general row. A localized title of "Deploy" then reads "Deploy
 * · Waiting for confirmation" in English.
 */
function waitingRow(approval: ApprovalRequest): WaitingRow {
  if (isContentReviewApproval(approval)) {
    const title = t("reviewPending", { label: localizeApprovalPolicy(approval.permissionLabel) });
    return { rowClass: "content-review-entry", title, hint: t("reviewHint"), action: t("openSidebar") };
  }
  if (approval.kind === "wecom_authorization") {
    return { rowClass: "authorization-waiting-row", title: t("authorization"), action: t("viewOptions") };
  }
  if (isPptDeliveryChoiceApproval(approval)) {
    return { rowClass: "approval-waiting-row", title: t("delivery"), action: t("viewOptions") };
  }
  const title = t("waiting", { title: localizeApprovalTitle(approval.title) });
  return { rowClass: "approval-waiting-row", title, action: t("reviewAction") };
}
