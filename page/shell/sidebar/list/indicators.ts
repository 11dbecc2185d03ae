import { html, type TemplateResult } from "lit-html";
import type { RecentSessionSummary } from "../../../../shared/session/recent-session.ts";
import { type SidebarIndicator, sidebarThreadIndicator } from "../../../runtime/projection/sidebar-indicator.ts";
import type { WorkspaceGroup } from "../arrange/sections.ts";
import { threadMeta } from "../marks-store.ts";
import { t } from "../texts.ts";

const looks: Record<SidebarIndicator, string> = {
  approval: "pill",
  authorization: "pill",
  warning: "ti ti-alert-circle",
  unread: "dot",
  running: "spinner",
};

export function indicatorMark(indicator: SidebarIndicator): TemplateResult {
  const text = t(`sidebar.${indicator}`);
  if (looks[indicator] === "pill") return html`<span class="indicator pill">${text}</span>`;
  return html`<i class="indicator ${looks[indicator]}" role="img" aria-label=${text} data-tooltip=${text}></i>`;
}

/** What waits for the user comes before news, and that before what goes on by itself. */
const urgency: readonly SidebarIndicator[] = ["approval", "authorization", "warning", "unread", "running"];

/** The one mark that a folded workspace shows for all its threads. */
export function prioritizeSidebarIndicators(indicators: readonly (SidebarIndicator | null)[]): SidebarIndicator | null {
  return urgency.find((indicator) => indicators.includes(indicator)) ?? null;
}

export const groupIndicator = ({ sessions }: WorkspaceGroup): SidebarIndicator | null =>
  prioritizeSidebarIndicators(sessions.map(threadIndicator));

/** A turn that the user cancelled has ended, but not failed. */
export const threadIndicator = ({ id, lifecycleState, isCancelled }: RecentSessionSummary): SidebarIndicator | null =>
  sidebarThreadIndicator(isCancelled ? "completed" : lifecycleState, threadMeta(id).unread === true);
