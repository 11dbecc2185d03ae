/*
 * Connects the approval surfaces to the page, whose other parts reach them through the members
 * handed to `joinChrome` and `joinConversation`. On a render of the page, the permission card
 * draws itself from a view computed from `state`, and then the modal is bound to its approval and
 * drawn. The same pass compares what was shown before with what is shown after, to guard whatever
 * comes up in a card's place and to keep the focus in the composer. Opening an approval works the
 * other way round: it sets flags in `state` and then renders. `startApprovals` adds listeners, so
 * it has to run just once.
 */
import type { ApprovalRequest } from "../../shared/approvals/approval-request.ts";
import { holdEarlyPresses } from "../controls/floating/early-press.ts";
import { joinConversation } from "../conversation/neighbours.ts";
import { websiteApprovalStageNotice } from "../runtime/live/progress/website-copy.ts";
import { openSecondarySurface } from "../shell/chrome/navigation.ts";
import { joinChrome } from "../shell/chrome/neighbours.ts";
import { isContentReviewApproval } from "../shell/chrome/rail/content-review.ts";
import { el } from "../shell/elements.ts";
import { render } from "../shell/render.ts";
import { currentSessionUserPaused } from "../shell/selectors.ts";
import { responseApplied, threadLeft } from "../shell/signals.ts";
import { state } from "../shell/state.ts";
import { wecomAuthorizationChecks } from "../shell/turns/wecom-authorization.ts";
import { currentLanguage } from "../texts/texts.ts";
import { approvalRequestIdentity, isPermissionApproval } from "./approval-identity.ts";
import { closePermissionDisclosure } from "./card/disclosure-state.ts";
import { createPermissionApproval, type PermissionApprovalView } from "./card/permission-card.ts";
import { refreshPermissionPolicy } from "./card/permission-sync.ts";
import { renderApprovalModal, syncApprovalModalActions, wecomAuthorizationActions } from "./modal/approval-modal.ts";
import { cancelApprovalModalOpen, followPendingApproval } from "./modal/modal-opening.ts";
import { appendWecomAuthorizationControls } from "./modal/wecom-question.ts";
import { handleResolveApproval, sendDecision } from "./resolve-approval.ts";
import { renderContentReview } from "./review/review-rail.ts";

/** Whoever answers one card after the other by keyboard presses the same keys once more after the last. */
const HABIT_MS = 600;

/** The surfaces on which approvals are answered: join the page once, when it loads. */
export function startApprovals(): void {
  const card = createPermissionApproval(el.permissionApproval, {
    current: permissionApprovalView,
    resolve: handleResolveApproval,
    reload: refreshPermissionPolicy,
  });
  const apart = [el.composerCard, el.permissionApproval, el.approvalModal, el.composerContextPanels];
  // An Enter 300 ms after an answer by key is held back and one after 800 ms gets through, while a
  // space typed into the composer in between is kept.
  const giveWay = holdEarlyPresses(el.viewWorkbench, { apart, keysMs: HABIT_MS });
  // Reads what is drawn, not `state`, so before the draws below it still tells what the user saw
  // last.
  const isAsking = () => !el.permissionApproval.hidden || !el.approvalModal.classList.contains("hidden");
  joinChrome({
    renderApprovalPromptVisibility() {
      // Has to be taken before the draws, which change the very elements it looks at. If one
      // question follows another directly, it is true before and after, and `giveWay` isn't
      // called.
      const wasAsking = isAsking();
      card.render();
      // Goes before the draw of the modal: it may clear `approvalModalOpen`, which that draw
      // reads.
      syncApprovalModalActions();
      renderApprovalModal();
      // What comes up in the card's place takes no press meant for the card.
      if (wasAsking && !isAsking()) giveWay({});
      // The card takes the place of the skills.
      if (isAsking() && el.composerSkillBar.contains(document.activeElement)) el.composer.focus();
    },
    renderContentReview,
    // Goes to `sendDecision`, not to the imported function of the same name, which the permission
    // card uses.
    handleResolveApproval: (approval, decision) => sendDecision(approval, { decision }),
    openStatusEntry,
  });
  joinConversation({
    openApprovalView,
    isCheckingWecomAuthorization: (approvalId) => wecomAuthorizationChecks.get(approvalId)?.detecting === true,
    renderWecomAuthorizationControls(container, approval) {
      // There may be no check yet; spreading undefined adds nothing. The actions are spread last,
      // so they win over members of the same name.
      const check = wecomAuthorizationChecks.get(approval.id);
      appendWecomAuthorizationControls(container, approval, { ...check, ...wecomAuthorizationActions(approval) });
    },
  });
  responseApplied.on(({ previousApproval }) => followPendingApproval(previousApproval));
  // A refresh that ran or failed in the thread just left must not show on the card of the next
  // one.
  threadLeft.on(() => {
    cancelApprovalModalOpen();
    state.permissionSync = "idle";
  });
  // Before every other use of the key.
  addEventListener("keydown", closePermissionDisclosure, { capture: true });
}

function permissionApprovalView(): PermissionApprovalView {
  const { pendingApproval: approval, session, approvalResolution, permissionSync } = state;
  const chain = session && state.taskChainBySession[session.id];
  // `approval` is tested for null before its id is read. A commit doesn't count as paused, even
  // while the session is.
  return {
    approval,
    sessionId: session?.id ?? null,
    busy: approval !== null && approvalResolution?.approvalId === approval.id,
    refreshing: permissionSync === "refreshing",
    refreshFailed: permissionSync === "failed",
    paused: approval?.kind !== "commit" && currentSessionUserPaused(),
    failed: approval !== null && state.commandApprovalFailureOwner === approvalRequestIdentity(approval),
    stageNotice: chain?.kind === "website-cloner" ? websiteApprovalStageNotice(chain.phase, currentLanguage()) : null,
  };
}

/** Brings the surface on which the approval is answered into view. */
export function openApprovalView(approval: ApprovalRequest): void {
  const isPermission = isPermissionApproval(approval);
  // Set for a content review too, though the modal doesn't draw one; such a review is shown by
  // opening the rail below.
  state.approvalModalOpen = !isPermission;
  if (isContentReviewApproval(approval))
    Object.assign(state, { harnessCollapsed: false, rightRailMode: "agent-office" });
  render();
  // Only after the render, since a card that is still hidden can't take the focus.
  if (isPermission) el.permissionApproval.focus();
}

/** Leads to what waits for the user, or else to where trouble is looked into. */
function openStatusEntry(): void {
  const { pendingApproval, lastError, diagnostics, executionHistory } = state;
  if (pendingApproval) {
    openApprovalView(pendingApproval);
    return;
  }
  // Without diagnostics this is undefined, so the settings open, as they do after an error. Help
  // opens only if all is well and the first entry of the history has output in `stderr`.
  const isHealthy = !lastError && diagnostics?.provider.healthy;
  openSecondarySurface(isHealthy && executionHistory[0]?.stderr ? "help" : "settings");
  render();
}
