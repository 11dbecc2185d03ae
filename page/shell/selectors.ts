// What follows from the state.

import { sameWorkspacePath } from "../../shared/paths.ts";
import type { SessionLifecycleProjection } from "../../shared/session/progress/lifecycle-projection.ts";
import { type SessionLifecycleState, wasCancelled } from "../../shared/session/progress/runtime-summary.ts";
import type { RecentSessionSummary } from "../../shared/session/recent-session.ts";
import type { SessionMessage } from "../../shared/session/session.ts";
import type { WorkspaceContext } from "../../shared/workspace/workspace-context.ts";
import { sidebarThreadIndicator } from "../runtime/projection/sidebar-indicator.ts";
import { state } from "./state.ts";
import { sessionRuntimeProjectionStore } from "./stores.ts";

export function findSessionSummary(sessionId: string | null | undefined): RecentSessionSummary | undefined {
  return state.bootstrap?.recentSessions.find(({ id }) => id === sessionId);
}

/** The recent threads with what the page has heard of them since. */
export function projectedRecentSessions(sessions = state.bootstrap?.recentSessions ?? []): RecentSessionSummary[] {
  return sessions.map((summary) => {
    const projection = sessionRuntimeProjectionStore.get(summary.id)?.lifecycleProjection;
    if (!projection) return summary;
    const lifecycleState = shownLifecycle(projection);
    const isCancelled = lifecycleState === "failed" && wasCancelled(projection.runtimeSummary);
    return { ...summary, lifecycleState, isRunning: sessionSidebarShowsRunning(lifecycleState), isCancelled };
  });
}

/** The host's runtime rests as "paused" also before anything ran. */
export function shownLifecycle(projection: SessionLifecycleProjection): SessionLifecycleState {
  const { lifecycleState, runtimeSummary, userPaused } = projection;
  return lifecycleState === "paused" && runtimeSummary.state === "draft" && !userPaused ? "draft" : lifecycleState;
}

export const sessionSidebarShowsRunning = (lifecycleState: SessionLifecycleState): boolean =>
  sidebarThreadIndicator(lifecycleState, false) === "running";

export function latestUserMessageId(
  messages: readonly SessionMessage[] = state.session?.messages ?? [],
): string | null {
  return messages.findLast(({ role }) => role === "user")?.id ?? null;
}

/** Empty when the viewed thread works in no folder. */
export const activeWorkspacePath = (): string => state.session?.workspacePath ?? "";

/** The folder in which the draft would run once it is sent. */
export const draftWorkspacePath = (): string =>
  state.welcomeThreadPending ? (state.welcomeProjectSelectionPath ?? "") : activeWorkspacePath();

/** What was found in the folder that the view is about. A new thread's folder is looked at with its first prompt. */
export function shownWorkspaceContext(): WorkspaceContext | null {
  const { welcomeThreadPending, bootstrap, workspaceContext } = state;
  const isOther = welcomeThreadPending && !sameWorkspacePath(draftWorkspacePath(), bootstrap?.activeProject.path ?? "");
  return isOther ? null : workspaceContext;
}

export const isViewedSession = (sessionId: string | null | undefined): boolean =>
  state.session !== null && state.session.id === sessionId;

/** Resolves once the record of the viewed thread is there; undefined when it is, or when its thread is only being started. */
export function viewedThreadArrival(): Promise<boolean> | undefined {
  const opening = state.pendingSessionNavigation;
  return opening && isViewedSession(opening.sessionId) ? opening.arrival : undefined;
}

export function currentSessionUserPaused(): boolean {
  if (!state.session) return false;
  return sessionRuntimeProjectionStore.get(state.session.id)?.lifecycleProjection?.userPaused === true;
}

export const currentSessionRuntimeActive = (): boolean =>
  state.session !== null && sessionRuntimeProjectionStore.isRunning(state.session.id) === true;

export const isFileTreeShown = (): boolean => !state.harnessCollapsed && state.rightRailMode === "file-tree";
