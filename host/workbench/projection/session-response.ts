/*
 * Puts together the answers that the page gets about one session, and finds the session and
 * runtime with which its work can go on. The normal answer attaches the runtime, takes one
 * snapshot and prefers its values to the host's. The answer for unavailable work starts from a
 * copy of the held record, or from a made-up draft, and falls back to the host's ambient values.
 * Both take their workbench-wide members from the same helper, which reads the host in the context
 * that is current at the time.
 */
import { randomUUID } from "node:crypto";
import type { RuntimeSnapshot } from "../../../shared/session/queue/execution.ts";
import type { Session } from "../../../shared/session/session.ts";
import type { SessionResponse } from "../../../shared/session/session-response.ts";
import { executionContext } from "../../core/call-contexts.ts";
import { buildProjectSummary } from "../../core/records/project-summary.ts";
import { lifecycleFromRuntime } from "../../core/records/runtime-summary.ts";
import { buildDraftSession } from "../../core/records/session-builders.ts";
import { createMessage } from "../../core/records/session-message.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import type { SessionExecutionRuntime } from "../../sessions/runtime/session-runtime.ts";
import { sessionForPage } from "../../sessions/state/session-for-page.ts";

const unavailableTitle = "Session unavailable";

/** The answer of every operation on a session. It is composed in the session's own context, as others may be at work. */
export function composeResponse(host: CorvantaBackendHost, session: Session): SessionResponse {
  // Starts over inside the session's context if the caller is in another one or in none. The
  // second call finds the right id in the store, so this repeats only once.
  if (executionContext.getStore() !== session.id) {
    return executionContext.run(session.id, () => composeResponse(host, session));
  }
  const attached = host.attachRuntime(session);
  const runtime = host.sessionRuntimeRegistry.require(session.id);
  const taskChain = host.taskChains.getChain(session.id) ?? null;
  // The chain has to be set before the snapshot is taken, so that the runtime is up to date with
  // it by then.
  runtime.setTaskChain(taskChain);
  // One snapshot serves both the projection and the answer, so the two describe the same moment.
  const shown = runtime.snapshot();
  // When there is no projection, the summary below comes from the snapshot instead.
  const projection = host.buildSessionLifecycleProjection(session.id, undefined, undefined, shown) ?? undefined;
  return {
    permissionAccess: host.getPermissionAccess(),
    session: sessionForPage(attached),
    workspaceContext: shown.workspaceContext ?? host.workspaceContext,
    executionOutline: shown.executionOutline ?? host.executionOutline,
    executionHistory: attached.executionHistory ?? [],
    runtimeSummary: projection?.runtimeSummary ?? shown.runtimeSummary,
    runtimeSteps: shown.runtimeSteps,
    sessionLifecycleProjection: projection,
    pendingApproval: shown.pendingApproval ?? host.pendingApprovalBySession.get(session.id) ?? null,
    ...workbenchMembers(host, session.id),
    taskChain,
    contextBudget: host.getSessionContextBudget(attached),
  };
}

/** The answer where a session, or the owner of the work that the page refers to, is gone; the reason is shown in it. */
export function composeUnavailableResponse(
  host: CorvantaBackendHost,
  sessionId: string | null,
  reason: string,
): SessionResponse {
  const held = host.sessions.get(sessionId ?? "");
  // The spread makes a copy, so the reason doesn't end up as the summary in the host's own record.
  const session = held
    ? { ...held, title: held.title || unavailableTitle, summary: reason }
    : unavailableSession(host, sessionId, reason);
  // The runtime may be missing even where the session is held. The steps and summary then come
  // from the session record, and the workspace context and outline from the ambient values.
  const shown = held && host.sessionRuntimeRegistry.get(held.id)?.snapshot();
  return {
    session: shown ? withRuntimeOf(session, shown) : session,
    workspaceContext: shown?.workspaceContext ?? host.ambientWorkspaceContext,
    executionOutline: shown?.executionOutline ?? host.ambientExecutionOutline,
    executionHistory: session.executionHistory ?? [],
    runtimeSummary: shown?.runtimeSummary ?? session.runtimeSummary,
    runtimeSteps: shown?.runtimeSteps ?? session.runtimeSteps ?? [],
    pendingApproval: shown?.pendingApproval ?? null,
    ...workbenchMembers(host, session.id),
  };
}

/**
 * The session and its runtime while its work can go on, else null. The runtime is bound to the session's folder again,
 * and one that was opened without anything to show takes over what the record shows.
 */
export function getLiveContinuationOwner(
  host: CorvantaBackendHost,
  sessionId: string,
): { session: Session; runtime: SessionExecutionRuntime } | null {
  const session = host.sessions.get(sessionId);
  const runtime = host.sessionRuntimeRegistry.get(sessionId);
  // Both are needed: a record without a runtime can't go on, nor can a runtime whose session is
  // gone.
  if (!session || !runtime) return null;
  const { workspacePath, runtimeSummary, runtimeSteps = [] } = session;
  runtime.setOwnerContext({ workspacePath, projectPath: workspacePath, project: buildProjectSummary(workspacePath) });
  // State passes only from the record to a runtime that is still a draft. A runtime that is
  // already planning keeps its own summary and steps, and two drafts leave nothing to copy.
  if (runtime.getRuntimeSummary().state === "draft" && runtimeSummary.state !== "draft") {
    runtime.setRuntimeSummary(runtimeSummary);
    runtime.setRuntimeSteps(runtimeSteps);
  }
  return { session, runtime };
}

/**
 * Approvals are narrowed to the session by id. Members such as the signals can differ by context
 * instead, so composeResponse calls this only after it has entered the session's context.
 */
function workbenchMembers(host: CorvantaBackendHost, sessionId: string) {
  return {
    approvalHistory: host.approvalHistory.filter((entry) => entry.sessionId === sessionId),
    permissionPolicy: host.permissionPolicy,
    developerSettings: host.developerSettings,
    providerSettings: host.providerSettings,
    commitHelper: host.commitHelper,
    planPhases: host.planPhases,
    activity: host.activity,
    signals: host.signals,
    accountAuth: host.accountAuth,
  };
}

/**
 * A given id is kept, so the answer still names the session that was asked for; null or an empty
 * id gets a random one. The draft is only returned, not added to the host's sessions.
 */
function unavailableSession(host: CorvantaBackendHost, sessionId: string | null, reason: string): Session {
  const { name, path } = host.ambientActiveProject;
  const draft = buildDraftSession({
    id: sessionId || `session-unavailable-${randomUUID()}`,
    projectName: name || "current workspace",
    workspacePath: path,
    runtimeSummary: host.ambientRuntimeSummary,
    starterMessage: createMessage("assistant", unavailableTitle, reason),
  });
  // Title and summary replace those of the draft, while the reason also stands in its starter
  // message.
  return { ...draft, title: unavailableTitle, summary: reason };
}

function withRuntimeOf(session: Session, { runtimeSummary, runtimeSteps }: RuntimeSnapshot): Session {
  // The lifecycle state is derived from the same summary that is put in, so the two can't
  // disagree. The session passed in stays unchanged.
  return { ...session, runtimeSummary, runtimeSteps, lifecycleState: lifecycleFromRuntime(runtimeSummary.state) };
}
