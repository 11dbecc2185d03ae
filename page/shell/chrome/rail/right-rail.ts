import { el } from "../../elements.ts";
import type { PageState } from "../../state.ts";
import { state } from "../../state.ts";
import { neighbours } from "../neighbours.ts";
import { t } from "../texts.ts";
import {
  contentReviewExecutionActive,
  contentReviewIdentity,
  currentContentReview,
  isContentReviewApproval,
} from "./content-review.ts";

type RailState = Pick<PageState, "harnessCollapsed" | "rightRailMode">;

/** Those that have opened the rail; afterwards the user decides. */
const shownContentReviewIds = new Set<string>();

/** What a pane's switch makes of the rail: the shown pane closes, another one takes its place. */
export function toggledRail(mode: RailState["rightRailMode"], rail: RailState): RailState {
  return { harnessCollapsed: !rail.harnessCollapsed && rail.rightRailMode === mode, rightRailMode: mode };
}

export const nextAgentOfficeRailState = (rail: RailState): RailState => toggledRail("agent-office", rail);

/** The review that the rail shows, or would show if it were open. */
export function railContentReview() {
  const review = currentContentReview();
  return isContentReviewApproval(review) ? review : null;
}

/** Draws the rail, which opens by itself for a review that the user has not seen yet. */
export function syncRightRail(): void {
  const review = railContentReview();
  const executing = contentReviewExecutionActive(review);
  if (review && !executing) openOnceFor(contentReviewIdentity(review));

  const { harnessCollapsed, rightRailMode } = state;
  const showsOffice = !harnessCollapsed && rightRailMode === "agent-office";
  const showsReview = showsOffice && review !== null;
  const showsFileTree = !harnessCollapsed && rightRailMode === "file-tree";
  neighbours.renderContentReview(showsReview ? review : null, executing);

  el.shell.classList.toggle("harness-collapsed", harnessCollapsed);
  el.harnessRail.classList.toggle("collapsed", harnessCollapsed);
  el.harnessRail.classList.toggle("content-review-active", showsReview);
  el.harnessRail.classList.toggle("agent-office-active", showsOffice && !showsReview);
  el.agentOfficeHost.classList.toggle("hidden", !showsOffice || showsReview);
  el.fileTreePanel.classList.toggle("hidden", !showsFileTree);

  markSwitch(el.topbarSidebarToggle, showsOffice);
  markSwitch(el.topbarFileTreeToggle, showsFileTree);
  const label = t(showsOffice ? "closeRightRail" : "openRightRail");
  el.topbarSidebarToggle.ariaLabel = label;
  el.topbarSidebarToggle.dataset.tooltip = label;
}

function openOnceFor(identity: string): void {
  if (shownContentReviewIds.has(identity)) return;
  shownContentReviewIds.add(identity);
  state.harnessCollapsed = false;
  state.rightRailMode = "agent-office";
}

export function markSwitch(button: HTMLElement, on: boolean): void {
  button.classList.toggle("active", on);
  button.ariaPressed = String(on);
  button.ariaExpanded = String(on);
}
