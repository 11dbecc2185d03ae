/*
 * Updates the last part of a turn's feed from what is already in it, so that repeated calls add
 * nothing twice. It first makes sure that a pending approval is shown, then adds, keeps or removes
 * the thinking row. That order matters: a newly added approval becomes the last content, which the
 * second step examines.
 */
import type { ApprovalRequest } from "../../../shared/approvals/approval-request.ts";
import { MODEL_RETRY_STEP } from "../../../shared/session/progress/runtime-step.ts";
import type { TaskTimelineEntry } from "../../../shared/session/progress/task-timeline.ts";
import type { TurnPresentation } from "../../runtime/turn/types.ts";
import { defineTexts } from "../../texts/texts.ts";
import { renderTurnActivityText } from "../chrome/activity-text.ts";
import { element, findByAttribute } from "../element.ts";
import { renderToolTimelineRun } from "../tools/tool-run.ts";
import type { Turn } from "./turn.ts";
import { shouldShowThinking, turnProgressFlags } from "./turn-status.ts";
import { waitsFor } from "./work-status.ts";

const t = defineTexts({ thinking: { "zh-CN": "正在思考", "en-US": "Thinking" } });

/**
 * Elements that may follow an answer without being a later step. They are skipped in the search
 * for the last content.
 */
const notContent = ".thread-thinking-state, .expert-task-waterfall, .turn-work-status";

/** Brings the end of a feed up to date, in place: the approval for which it waits, or that the model is thinking. */
export function renderTurnProgressTail(feed: Element, turn: Turn, presentation: TurnPresentation): void {
  const { approval } = turn;
  if (approval && !showsApproval(feed, approval)) renderToolTimelineRun(feed, turn, [approvalEntry(turn, approval)]);

  const last = [...feed.children].findLast((child) => !child.matches(notContent));
  // An answer with no visible text yet doesn't count, so the thinking row can stay until its first
  // characters appear.
  const endsWithAnswer = last?.matches(".message.assistant") && last.textContent.trim() !== "";
  const shown = feed.querySelector(":scope > .thread-thinking-state");
  if (
    endsWithAnswer ||
    waitsFor(turn, MODEL_RETRY_STEP) ||
    !shouldShowThinking(turnProgressFlags(turn, presentation))
  ) {
    shown?.remove();
    return;
  }
  // An existing row is left alone and not built anew on each tick.
  if (shown) return;
  const row = element("div", { class: "thread-thinking-state", "data-thinking-turn": turn.id, role: "status" });
  renderTurnActivityText(row, t("thinking"));
  feed.append(row);
}

/**
 * Either mark is enough: the run carries one for any approval, the card another, and a permission
 * has no card.
 */
function showsApproval(feed: Element, { id }: ApprovalRequest): boolean {
  return ["data-tool-timeline-approval", "data-timeline-approval-controls"].some((name) =>
    findByAttribute(feed, name, id),
  );
}

/** Stands in until the host's own entry arrives. */
function approvalEntry(turn: Turn, { id, kind, title, detail, createdAt = "" }: ApprovalRequest): TaskTimelineEntry {
  // Kind, status and approval id are the three values that `holdsPendingApproval` compares; with
  // others the run would be drawn without its mark and card.
  return {
    id: `approval:${id}`,
    turnMessageId: turn.id,
    sequence: 1,
    revision: 1,
    kind: "approval",
    status: "pending",
    title,
    detail,
    approvalRef: { approvalId: id, approvalKind: kind },
    createdAt,
    updatedAt: createdAt,
    visibility: "user",
  };
}
