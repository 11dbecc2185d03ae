/*
 * Maintains the rows of the thread list and works out what the page sees of them. Updates replace
 * host.recentSessions and host.recentProjects with new arrays, while a projection checks each
 * stored row against the live session, its queue, approvals and runtime, and doesn't store the
 * result. Whether a thread runs and which lifecycle state it shows are therefore derived afresh at
 * each projection, whatever the row last recorded. A row whose session isn't in host.sessions
 * passes through as stored.
 */
import { draftSessionId } from "../../../shared/media/revision/identity.ts";
import { sameWorkspacePath } from "../../../shared/paths.ts";
import { isRecord } from "../../../shared/rules.ts";
import type { SessionLifecycleState } from "../../../shared/session/progress/runtime-summary.ts";
import { activeStatuses } from "../../../shared/session/queue/submission-rules.ts";
import type { RecentSessionSummary } from "../../../shared/session/recent-session.ts";
import type { Session } from "../../../shared/session/session.ts";
import { isReusableWorkspaceDraft } from "../../../shared/session/untouched-draft.ts";
import { buildProjectSummary } from "../../core/records/project-summary.ts";
import { buildRecentSessionSummary, latestSessionPrompt } from "../../core/records/recent-session.ts";
import { lifecycleFromRuntime } from "../../core/records/runtime-summary.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { pendingApprovalOf } from "../settlement/pending-approval.ts";
import { hasLiveTaskChain, isSessionRunning } from "./running-sessions.ts";

/** Brings the session's row in the thread list up to date. Only a new row goes to the front. */
export function upsertRecentSession(host: CorvantaBackendHost, session: Session, updatedAt: string): void {
  const queue = host.sessionInboxSnapshots.get(session.id);
  // Opening an empty draft must not mark its folder as used. Messages that aren't from the user
  // don't count by themselves, but a queued item does, even before it has become a message.
  const hasContent =
    session.messages.some(({ role }) => role === "user") ||
    session.executionHistory.length > 0 ||
    session.pendingIntent ||
    session.skillInvocations?.length ||
    queue?.items.length;
  if (hasContent && session.workspacePath.trim()) markProjectUsed(host, session.workspacePath);

  const row = buildRecentSessionSummary({
    session,
    updatedAt,
    activeProject: host.activeProject,
    isRunning: isSessionRunning(host, session),
    queue,
  });
  const position = host.recentSessions.findIndex(({ id }) => id === session.id);
  host.recentSessions = position < 0 ? [row, ...host.recentSessions] : host.recentSessions.with(position, row);
}

function markProjectUsed(host: CorvantaBackendHost, workspacePath: string): void {
  const position = host.recentProjects.findIndex(({ path }) => sameWorkspacePath(path, workspacePath));
  // Without a match the position is -1, so this lookup gives undefined and a fresh summary is
  // built. The same -1 has to be caught below, because with(-1, …) would overwrite the last
  // project.
  const project = host.recentProjects[position] ?? buildProjectSummary(workspacePath);
  const used = { ...project, hasSession: true };
  host.recentProjects = position < 0 ? [used, ...host.recentProjects] : host.recentProjects.with(position, used);
}

export function markRecentSessionRunning(host: CorvantaBackendHost, sessionId: string, isRunning: boolean): void {
  host.recentSessions = host.recentSessions.map((row) => (row.id === sessionId ? { ...row, isRunning } : row));
}

/** The thread list as the page shows it now. */
export function projectRecentSessions(host: CorvantaBackendHost): RecentSessionSummary[] {
  return host.recentSessions.flatMap((row) => {
    const session = host.sessions.get(row.id);
    if (!session) return [row];
    const isRunning = isSessionRunning(host, session);
    // A revision draft with work under way stays listed, even if its pictures were dismissed.
    if (!isRunning && isDismissedRevisionDraft(host, session)) return [];
    const lastPrompt = latestSessionPrompt(session, host.sessionInboxSnapshots.get(session.id));
    const shown = { ...row, isRunning, lastPrompt, lifecycleState: shownLifecycle(host, session, isRunning) };
    return [isReusableWorkspaceDraft(session) ? { ...shown, isUnused: true } : shown];
  });
}

function shownLifecycle(host: CorvantaBackendHost, session: Session, isRunning: boolean): SessionLifecycleState {
  const { id } = session;
  // The order decides: a pause wins over a pending approval, that wins over a live task chain, and
  // the runtime's own state counts last.
  if (host.userPausedSessions.has(id)) return "paused";
  const approval = pendingApprovalOf(host, id);
  if (approval) return approval.kind === "wecom_authorization" ? "awaiting_authorization" : "awaiting_approval";
  if (hasLiveTaskChain(host, id)) {
    return host.taskChains.getChain(id)?.state === "awaiting_approval" ? "awaiting_approval" : "active";
  }
  const { state } = host.sessionRuntimeRegistry.get(id)?.getRuntimeSummary() ?? session.runtimeSummary;
  // A settled state can still be on record when new work starts. With "completed" recorded and an
  // operation id set, isRunning is true and the row reads "active".
  const hasSettled = state === "completed" || state === "failed";
  return isRunning && hasSettled ? "active" : lifecycleFromRuntime(state);
}

/** A thread that only held the revision of generated pictures and videos, all of which the user has dismissed. */
function isDismissedRevisionDraft(host: CorvantaBackendHost, session: Session): boolean {
  const { id, messages, executionHistory, pendingIntent, skillInvocations, checkpoints } = session;
  const { imageTasks = {}, videoJobs = {} } = session.promptCorvantaRevisionContext ?? {};
  const targets = [
    ...Object.entries(imageTasks).map(([taskId, target]) => ({ target, draftId: draftSessionId("image", taskId) })),
    ...Object.entries(videoJobs).map(([jobId, target]) => ({
      target,
      draftId: draftSessionId("video", jobId),
    })),
  ];
  const queue = host.sessionInboxSnapshots.get(id);
  // every() is true for an empty list, so without the length check an ordinary blank thread would
  // vanish from the list. One target that isn't dismissed, or whose draft id isn't this thread's
  // id, keeps the row.
  return (
    targets.length > 0 &&
    targets.every(({ target, draftId }) => draftId === id && isDismissed(target, id)) &&
    [messages, executionHistory, skillInvocations, checkpoints].every((list) => !list?.length) &&
    !pendingIntent &&
    !pendingApprovalOf(host, id) &&
    !queue?.items.some(({ status }) => activeStatuses.includes(status))
  );
}

function isDismissed(target: unknown, sessionId: string): boolean {
  if (!isRecord(target) || !isRecord(target.context)) return false;
  return typeof target.dismissedAtMs === "number" && target.context.sessionId === sessionId;
}
