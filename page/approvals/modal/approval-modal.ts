// The card above the composer for approvals that are neither permissions nor documents to review.
import { render as draw, html, nothing } from "lit-html";
import { keyed } from "lit-html/directives/keyed.js";
import type { ApprovalRequest } from "../../../shared/approvals/approval-request.ts";
import { messageTimeLabel } from "../../../shared/text/time-labels.ts";
import { holdEarlyPresses } from "../../controls/floating/early-press.ts";
import { icon } from "../../controls/icon.ts";
import { isContentReviewApproval } from "../../shell/chrome/rail/content-review.ts";
import { el } from "../../shell/elements.ts";
import { render } from "../../shell/render.ts";
import { isViewedSession } from "../../shell/selectors.ts";
import { state } from "../../shell/state.ts";
import {
  handleOpenWecomAuthorization,
  handleWecomAuthorizationReply,
  wecomAuthorizationChecks,
} from "../../shell/turns/wecom-authorization.ts";
import { defineTexts } from "../../texts/texts.ts";
import { wecomText } from "../../texts/wecom-texts.ts";
import { approvalRequestIdentity, isPermissionApproval, isPptDeliveryChoiceApproval } from "../approval-identity.ts";
import { localizeApprovalDetail, localizeApprovalPolicy, localizeApprovalTitle } from "../approval-texts.ts";
import { longText } from "../card/long-text.ts";
import { handleResolveApproval } from "../resolve-approval.ts";
import { appendPptDeliveryChoiceQuestion, handleChoosePptDelivery, handlePptDeliveryReply } from "./deck-delivery.ts";
import {
  promotionHeading,
  renderKnowledgeBaseApprovalDetails,
  renderKnowledgeBaseApprovalSummary,
} from "./knowledge-write.ts";
import { appendWecomAuthorizationQuestion, type WecomAuthorizationActions } from "./wecom-question.ts";

/**
 * `approve` and `reject` are also the decisions sent to the host: `decisions` looks its labels up
 * by them, so the keys can't be renamed alone.
 */
const t = defineTexts({
  eyebrow: { "zh-CN": "操作确认", "en-US": "Confirm action" },
  untitled: { "zh-CN": "待确认操作", "en-US": "Action awaiting confirmation" },
  noDetail: { "zh-CN": "当前没有待处理的审批。", "en-US": "No approval is pending." },
  close: { "zh-CN": "收起确认卡片", "en-US": "Hide the confirmation card" },
  closeHint: { "zh-CN": "收起", "en-US": "Hide" },
  details: { "zh-CN": "操作详情", "en-US": "Action details" },
  policy: { "zh-CN": "策略", "en-US": "Policy" },
  noPolicy: { "zh-CN": "无审批策略", "en-US": "No approval policy" },
  action: { "zh-CN": "动作", "en-US": "Action" },
  createdAt: { "zh-CN": "创建时间", "en-US": "Created" },
  notWaiting: { "zh-CN": "未等待", "en-US": "Not waiting" },
  waiting: {
    "zh-CN": "系统正在等待你的确认。批准后会继续执行当前任务。",
    "en-US": "Waiting for your confirmation. The task goes on once you approve.",
  },
  reject: { "zh-CN": "拒绝", "en-US": "Reject" },
  approve: { "zh-CN": "接受", "en-US": "Accept" },
});

/**
 * Made at the first draw and kept, so that the modal gets its listeners once, not at each render.
 */
let showsNow: ReturnType<typeof holdEarlyPresses> | undefined;

/** Binds the modal to the approval for which it was opened; another approval closes it. */
export function syncApprovalModalActions(): void {
  // Opened without an identity, the modal is bound to the pending approval. If it is bound to A
  // and B comes, the identities differ, so it closes and the binding is cleared; B has to be
  // opened on its own. This keeps a click meant for A from answering B.
  const identity = approvalRequestIdentity(state.pendingApproval);
  if (state.approvalModalIdentity !== null && state.approvalModalIdentity !== identity) state.approvalModalOpen = false;
  state.approvalModalIdentity = state.approvalModalOpen ? identity : null;
}

/**
 * Draws the modal from `state` alone, so it can be called at any time; the details of a knowledge
 * base write get it as a callback to redraw with.
 */
export function renderApprovalModal(): void {
  const approval = state.pendingApproval;
  const modal = el.approvalModal;
  // Whether the modal is the place for this approval at all. This decides what is drawn, and
  // `isShown` only whether it can be seen.
  const belongsHere =
    approval &&
    isViewedSession(approval.sessionId) &&
    !isPermissionApproval(approval) &&
    !isContentReviewApproval(approval);
  // During a check for the authorization the card is out of the way, though it may still count as
  // open.
  const isShown = belongsHere && state.approvalModalOpen && !wecomAuthorizationChecks.get(approval.id)?.detecting;
  // Has to come before the hiding: an element that gets hidden loses the focus, and the next keys
  // would go nowhere.
  if (!isShown && modal.contains(document.activeElement)) el.composer.focus();
  // A typed answer goes, and the focus with it.
  modal.onsubmit = () => el.composer.focus();
  modal.classList.toggle("hidden", !isShown);
  modal.ariaLabel = t("eyebrow");
  // Drawn also while hidden, so that a half-typed reply outlasts closing it.
  draw(belongsHere ? card(approval) : nothing, modal);
  // Present only for a question. The template leaves this element empty and has no bindings in it,
  // so lit-html doesn't touch what `askIn` puts there on later draws.
  const choices = modal.querySelector<HTMLElement>(".approval-choice");
  if (approval && choices) askIn(choices, approval);
  showsNow ??= holdEarlyPresses(modal);
  // Told at each render which approval can be seen, or null while none can.
  showsNow(isShown ? approvalRequestIdentity(approval) : null);
}

function card(approval: ApprovalRequest) {
  // A function, so that the texts are looked up only for an approval that has an authorization.
  const wecomHeading = () => ({ title: wecomText(approval.title), detail: wecomText(approval.detail) });
  const { title, detail } = approval.wecomAuthorization ? wecomHeading() : (promotionHeading(approval) ?? approval);
  const { permissionLabel, kind, createdAt, editableText } = approval;
  // Its question says the same, and every answer has to be in view.
  const asksForRoute = isPptDeliveryChoiceApproval(approval);
  // A question brings its own answers, so it gets the empty container in place of the details and
  // no footer with accept and reject.
  const isQuestion = kind === "wecom_authorization" || asksForRoute;
  // Keys the footer: another approval gets new buttons, so neither the focus nor a half-finished
  // press carries over to it.
  const identity = approvalRequestIdentity(approval);
  return html`<header>
      ${icon("terminal-2")}
      <h2>${localizeApprovalTitle(title) || t("untitled")}</h2>
      <span>${t("eyebrow")}</span>
      <button type="button" class="icon-button small" aria-label=${t("close")} data-tooltip=${t("closeHint")} @click=${close}>
        ${icon("x")}
      </button>
    </header>
    ${renderKnowledgeBaseApprovalSummary(approval)}
    <div class="permission-body">
      ${asksForRoute ? nothing : html`<p class="permission-note">${localizeApprovalDetail(detail) || t("noDetail")}</p>`}
      ${
        isQuestion
          ? html`<div class="approval-choice"></div>`
          : (renderKnowledgeBaseApprovalDetails(approval, renderApprovalModal) ??
            (editableText && html`<pre tabindex="0">${longText(editableText)}</pre>`))
      }
      <details class="permission-details">
        <summary>${t("details")}</summary>
        <dl>
          <dt>${t("policy")}</dt>
          <dd>${localizeApprovalPolicy(permissionLabel) || t("noPolicy")}</dd>
          <dt>${t("action")}</dt>
          <dd>${kind}</dd>
          <dt>${t("createdAt")}</dt>
          <dd>${createdAt ? messageTimeLabel(createdAt) : t("notWaiting")}</dd>
        </dl>
      </details>
    </div>
    ${isQuestion ? nothing : keyed(identity, decisions(approval))}`;
}

function decisions(approval: ApprovalRequest) {
  // The buttons are disabled while any answer is under way, whichever approval it is for. The
  // click checks again, since `state` may have changed since the last draw.
  const button = (decision: "approve" | "reject", look: string) =>
    html`<button
      type="button"
      class="button ${look}"
      ?disabled=${state.approvalResolution !== null}
      @click=${() => isAnswerable(approval) && handleResolveApproval(approval, decision)}
    >
      ${t(decision)}
    </button>`;
  return html`<footer>
    <p class="permission-feedback is-syncing">${t("waiting")}</p>
    ${button("reject", "")} ${button("approve", "primary")}
  </footer>`;
}

/**
 * The approval drawn must be the one the modal is bound to and the one still pending, with no
 * answer under way. If one of these fails, the click does nothing.
 */
function isAnswerable(approval: ApprovalRequest): boolean {
  const identity = approvalRequestIdentity(approval);
  const isBound = state.approvalModalOpen && state.approvalModalIdentity === identity;
  return isBound && !state.approvalResolution && approvalRequestIdentity(state.pendingApproval) === identity;
}

/**
 * Only hides the card: the approval stays pending, and the render clears the binding.
 */
function close(): void {
  state.approvalModalOpen = false;
  render();
}

/**
 * Runs at each render. The container exists only for an authorization or the choice of a route, so
 * whatever isn't the first is the second.
 */
function askIn(container: HTMLElement, approval: ApprovalRequest): void {
  if (approval.kind === "wecom_authorization") {
    // Only the modal's question takes a typed reply; the controls in the conversation get the
    // other actions without it.
    const respond = (text: string) => handleWecomAuthorizationReply(approval, text);
    appendWecomAuthorizationQuestion(container, approval, { ...wecomAuthorizationActions(approval), respond });
    return;
  }
  appendPptDeliveryChoiceQuestion(container, approval, {
    choose: (route) => handleChoosePptDelivery(approval, route),
    respond: (text) => handlePptDeliveryReply(approval, text),
    cancel: () => rejectWhilePending(approval),
  });
}

/**
 * Shared by the modal and the controls in the conversation, so that opening and cancelling work
 * alike in both.
 */
export function wecomAuthorizationActions(approval: ApprovalRequest): WecomAuthorizationActions {
  return {
    openExternal: (url) => handleOpenWecomAuthorization(approval, url),
    cancel: () => rejectWhilePending(approval),
  };
}

/** Returns true if the approval is gone afterwards. */
async function rejectWhilePending({ id }: ApprovalRequest): Promise<boolean> {
  // The host may have renewed it since.
  const { pendingApproval } = state;
  // Compares the id alone and passes on the pending object, so a renewed approval is rejected as
  // it is now, not as it was when drawn.
  if (pendingApproval?.id === id) await handleResolveApproval(pendingApproval, "reject");
  // Reads `state` again, as the value taken above is stale after the wait. It is also true if the
  // approval was already gone, and false if the rejection didn't get through.
  return state.pendingApproval?.id !== id;
}
