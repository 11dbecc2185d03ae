/*
 * Turns a session's lifecycle state into one sidebar mark through two partial tables, the second
 * of which counts only for an unread thread.
 */
import type { SessionLifecycleState } from "../../../shared/session/progress/runtime-summary.ts";

export type SidebarIndicator = "approval" | "authorization" | "running" | "warning" | "unread";

const always: Partial<Record<SessionLifecycleState, SidebarIndicator>> = {
  awaiting_approval: "approval",
  awaiting_authorization: "authorization",
  active: "running",
  verifying: "running",
};

const whileUnread: Partial<Record<SessionLifecycleState, SidebarIndicator>> = {
  failed: "warning",
  draft: "unread",
  paused: "unread",
  completed: "unread",
};

/** The mark that a thread has in the sidebar. */
export function sidebarThreadIndicator(state: SessionLifecycleState, unread: boolean): SidebarIndicator | null {
  // The last fallback gives null, not undefined, for an unread state that neither table lists.
  return always[state] ?? (unread ? whileUnread[state] : null) ?? null;
}
