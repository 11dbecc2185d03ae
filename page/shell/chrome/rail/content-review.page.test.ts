/*
 * Checks when a review opens the right rail and when an answer to it is let through. The tests set
 * the shared state by hand, call syncRightRail or one of the handlers, and read back the collapsed
 * flag and the edit draft. A mocked resolver takes the place of the step after the checks, so a
 * call to it means that the answer was accepted.
 */
import { beforeEach, expect, test, vi } from "vitest";
import type { ApprovalRequest } from "../../../../shared/approvals/approval-request.ts";
import { openPage, storedSession } from "../../fake-bridge.fixture.ts";
import { state } from "../../state.ts";
import { joinChrome } from "../neighbours.ts";
import { approvalEditDraft, handleConfirmContentReview, handleExitContentReview } from "./content-review.ts";
import { syncRightRail } from "./right-rail.ts";

const handleResolveApproval = vi.fn(async () => {});
joinChrome({ handleResolveApproval });

/**
 * The revision is part of contentReviewIdentity, so review(1) and review(2) count as different
 * versions although they share an id.
 */
const review = (ownershipRevision: number, changes: Partial<ApprovalRequest> = {}): ApprovalRequest => ({
  sessionId: "session",
  id: "review",
  kind: "content_review",
  title: "",
  detail: "",
  permissionLabel: "",
  editableText: "# Draft",
  ownershipRevision,
  ...changes,
});

beforeEach(() => {
  openPage({});
  handleResolveApproval.mockClear();
  // The id must equal the review's sessionId, or currentContentReview passes the review over.
  state.session = storedSession("session");
});

test("each version of a review opens the rail once, as soon as the thread has stopped working on it", () => {
  state.pendingApproval = review(1);
  // A resolution under way for the same approval counts as the thread being at work, which holds
  // the rail back.
  state.approvalResolution = { approvalId: "review", decision: "approve" };
  syncRightRail();
  expect(state.harnessCollapsed).toBe(true);
  state.approvalResolution = null;
  syncRightRail();
  expect(state.harnessCollapsed).toBe(false);
  // Stands for the user closing the rail: the same version must not open it again, but the next
  // revision does.
  state.harnessCollapsed = true;
  syncRightRail();
  expect(state.harnessCollapsed).toBe(true);
  state.pendingApproval = review(2);
  syncRightRail();
  expect(state.harnessCollapsed).toBe(false);
});

test("an answer to an older version, or while the thread works, is refused", async () => {
  // An empty knowledgeBase is enough, since only a source promotion or a batch would rule the
  // approval out as a review.
  state.pendingApproval = review(2, { kind: "kb_write", knowledgeBase: {} as ApprovalRequest["knowledgeBase"] });
  await expect(handleConfirmContentReview(review(1), "")).rejects.toThrow("侧栏版本已更新，请检查最新内容后再确认。");
  // The revision is the current one here. What gets refused is the kind "content_review", which
  // can't be exited and is answered with the same text as an outdated version.
  await expect(handleExitContentReview(review(2), "")).rejects.toThrow("侧栏版本已更新，请检查最新内容后再退出。");
  // Submitting counts as work only together with a pending user message, so the test sets both.
  state.submitting = true;
  state.pendingUserMessage = { id: "turn", role: "user", title: "", content: "", timestampLabel: "" };
  await expect(handleExitContentReview(state.pendingApproval, "")).rejects.toThrow(
    "当前内容正在处理中，请等待完成后再退出。",
  );
  expect(handleResolveApproval).not.toHaveBeenCalled();
});

test("the question how a presentation is delivered is answered without the rail", async () => {
  // The stage "delivery" keeps the question out of the rail, while currentContentReview still
  // finds it, here through the session's contentReview.
  const question = review(3, { kind: "ppt_stage", pptCorvanta: { stage: "delivery", outlineText: "" } });
  state.session = { ...storedSession("session"), contentReview: question };
  syncRightRail();
  expect(state.harnessCollapsed).toBe(true);
  await handleConfirmContentReview(question, "Route: html");
  expect(handleResolveApproval).toHaveBeenCalledWith(question, "approve");
  // The draft also has an undefined `placement`, which toEqual ignores.
  expect(approvalEditDraft).toEqual({ approvalId: "review", value: "Route: html" });
  expect(state.pendingApproval).toBe(question);
});
