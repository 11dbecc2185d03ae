/*
 * Assembles the single large payload from which the page draws the workbench. The entry point
 * settles which session is looked at and enters its execution context, or leaves any context when
 * there is none, before the host is read. The builder then renews provider settings, route policy
 * and skills, gathers the host-wide values, and lets a last helper add what depends on the
 * session. The revisions already sent are kept in a map on the host, so a refresh is short only
 * after a full answer has filled that map.
 */
import { isText } from "../../../shared/rules.ts";
import type { BootstrapData } from "../../../shared/session/bootstrap-data.ts";
import type { SessionLifecycleProjection } from "../../../shared/session/progress/lifecycle-projection.ts";
import type { Session } from "../../../shared/session/session.ts";
import { sharedCompactionSnapshot } from "../../context/compaction/records.ts";
import { memoriesReplacedBy } from "../../context/memory/confirmation.ts";
import { executionContext } from "../../core/call-contexts.ts";
import { createRuntimeSummary } from "../../core/records/runtime-summary.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { sessionForPage } from "../../sessions/state/session-for-page.ts";

/**
 * The same texts go out with each payload; they don't depend on the host's state.
 */
const capabilityChecklist = [
  "Workspace picker and recent projects",
  "Persistent task threads with history",
  "Plan panel with execution timeline",
  "Suggested command execution and output trail",
  "Developer mode with gated labs",
  "Multi-provider settings for future LLM routing",
  "Session history plus diff and commit helper",
];

/**
 * The whole workbench, seen from the session that the page shows; without one from the session that worked last. A refresh
 * leaves out the lifecycles that the page has: those of thousands of old threads are megabytes.
 */
export function getBootstrapData(
  host: CorvantaBackendHost,
  viewedSessionId?: string,
  isRefresh = false,
): BootstrapData {
  // A blank id such as " " counts as none and falls back to the active session.
  const viewedId = isText(viewedSessionId) ? viewedSessionId.trim() : "";
  // A given but unknown id throws, so that the page is not quietly shown another session than the
  // one it asked for.
  if (viewedId && !host.sessions.has(viewedId)) throw new Error(`Session ${viewedId} is not owned by this host.`);
  const session = host.sessions.get(viewedId || (host.activeSessionId ?? ""));
  // The caller may be at work in some session's context. Leaving it keeps that session's values
  // out of a payload that has no session.
  if (!session) return executionContext.exit(() => buildBootstrapPayload(host, null, isRefresh));
  // Attaching the runtime and reading the host both happen inside the callback, so values that
  // depend on the context are those of this session.
  return executionContext.run(session.id, () =>
    buildBootstrapPayload(host, sessionForPage(host.attachRuntime(session)), isRefresh),
  );
}

/**
 * Only a full answer writes down the revisions; a refresh compares and leaves the record as it is.
 * A session told at revision 3 and now at 5 is therefore sent with this refresh and with later
 * ones, until the next full answer.
 */
function lifecycleProjections(host: CorvantaBackendHost, isRefresh: boolean): SessionLifecycleProjection[] {
  const { runtimeEventSequenceBySession: revisions, lifecyclesTold: told } = host;
  const ids = [...host.sessions.keys()];
  if (!isRefresh) for (const id of ids) told.set(id, revisions.get(id) ?? 0);
  // A session made since the full answer has no record, and undefined differs even from revision
  // 0, so it is sent too.
  const asked = isRefresh ? ids.filter((id) => told.get(id) !== (revisions.get(id) ?? 0)) : ids;
  // A session without a projection drops out instead of leaving a null in the list.
  return asked.flatMap((id) => host.buildSessionLifecycleProjection(id) ?? []);
}

function buildBootstrapPayload(host: CorvantaBackendHost, session: Session | null, isRefresh: boolean): BootstrapData {
  // These three calls come before the payload is put together, because it reads their results from
  // the host.
  host.providerSettings = host.providerService.getSettings();
  host.refreshRoutePolicy();
  host.refreshSkillRegistry();
  const { activeProject } = host;
  return {
    workspaceCommandPermissions: host.workspaceCommandPermissionsProjection(
      session?.workspacePath || activeProject.path,
    ),
    expertCatalog: host.getExpertCatalog(),
    activeProject,
    defaultWorkspacePath: host.buildWelcomeSession().workspacePath,
    activeSessionId: session?.id ?? null,
    workspaceContext: host.workspaceContext,
    executionOutline: host.executionOutline,
    executionHistory: session?.executionHistory ?? [],
    runtimeSummary:
      session?.runtimeSummary ??
      createRuntimeSummary("draft", { currentPhase: "Ready", nextStep: "Describe the first task." }),
    runtimeSteps: session?.runtimeSteps ?? [],
    pendingApproval: host.pendingApprovalBySession.get(session?.id ?? "") ?? null,
    approvalHistory: host.approvalHistory,
    permissionPolicy: host.permissionPolicy,
    developerSettings: host.developerSettings,
    providerSettings: host.providerSettings,
    commitHelper: host.commitHelper,
    recentProjects: host.recentProjects,
    recentSessions: host.projectRecentSessions(),
    sessionLifecycleProjections: lifecycleProjections(host, isRefresh),
    capabilityChecklist,
    planPhases: host.planPhases,
    signals: host.signals,
    starterSession: session,
    activity: host.activity,
    automationQueue: host.automationQueue,
    mcpRegistry: host.mcpRegistry,
    pluginRegistry: host.pluginRegistry,
    cloudflareDeliveryConfig: host.getCloudflareConfig(),
    chinaChannelConfig: host.getChinaChannelConfig(),
    skillRegistry: host.skillRegistry,
    providerUsage: host.providerUsage,
    routePolicy: host.routePolicy,
    accountAuth: host.accountAuth,
    preferences: host.preferences,
    ...membersOfSession(host, session),
  };
}

function membersOfSession(host: CorvantaBackendHost, session: Session | null) {
  // Without a session the contextBudget key is missing altogether, not null, and permission access
  // is asked for without an id.
  if (!session) {
    return {
      semanticMemoryCandidates: [],
      compaction: null,
      taskChain: null,
      queue: null,
      permissionAccess: host.getPermissionAccess(),
    };
  }
  // Memory is listed by folder, which several sessions may share, so the candidates are narrowed
  // to this session's own. For the queue, a snapshot kept on the host goes before one taken from
  // the inbox now.
  const { id, workspacePath } = session;
  const compaction = host.compactionSnapshots.get(id);
  return {
    contextBudget: host.getSessionContextBudget(session),
    semanticMemoryCandidates: host.workspaceMemory
      .list(workspacePath)
      .filter(({ sessionId, semanticCandidate }) => sessionId === id && semanticCandidate)
      .map((candidate) => ({
        ...candidate,
        replacedFacts: memoriesReplacedBy(host, candidate).flatMap(({ facts }) => facts),
      })),
    compaction: compaction ? sharedCompactionSnapshot(compaction) : null,
    taskChain: host.taskChains.getChain(id) ?? null,
    queue: host.sessionInboxSnapshots.get(id) ?? host.getSessionInbox(id).snapshot(),
    permissionAccess: host.getPermissionAccess(id),
  };
}
