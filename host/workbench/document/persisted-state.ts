import type { Session } from "../../../shared/session/session.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { sealedProviderSettings } from "./provider-record.ts";
import { type SessionEntry, type SessionMember, sessionMembers } from "./session-members.ts";

/** The whole workbench as it is stored. */
export type PersistedWorkbenchState = ReturnType<typeof buildPersistedState>;

/** The document of the host as it is now. It refers to the host's own records, so it is to be written or copied at once. */
export function buildPersistedState(
  host: CorvantaBackendHost,
  /** The sessions' part of it, where that was made before. */
  sessions: readonly SessionEntry[] = [...host.sessions.values()].map((session) => ({
    sessionId: session.id,
    members: sessionMembers(host, session),
  })),
) {
  const { laterMembers: later } = host;
  const focused = focusedSession(host);
  const runtime = host.sessionRuntimeRegistry.get(focused.id);
  const bySession = (member: SessionMember) =>
    Object.fromEntries(sessions.map(({ sessionId, members }) => [sessionId, members[member]]));
  return {
    workspaceCommandPermissions: later.workspaceCommandPermissions,
    securityCenterSettings: later.securityCenterSettings,
    permissionAccess: later.permissionAccess,
    activeProject: host.activeProject,
    defaultWorkspacePath: host.defaultAccountWorkspacePath,
    welcomeStateVersion: 1,
    activeSessionId: host.activeSessionId,
    workspaceContext: runtime?.getWorkspaceContext() ?? host.workspaceContext,
    executionOutline: runtime?.getExecutionOutline() ?? host.executionOutline,
    executionHistory: focused.executionHistory,
    workspaceMemoryReceipts: host.workspaceMemory.list(),
    providerUsageTokensBySession: bySession("providerUsageTokensBySession"),
    runtimeSummary: runtime?.getRuntimeSummary() ?? focused.runtimeSummary,
    runtimeSteps: runtime?.getRuntimeSteps() ?? focused.runtimeSteps ?? [],
    pendingApproval: host.pendingApproval,
    approvalHistory: host.approvalHistory,
    permissionPolicy: host.permissionPolicy,
    developerSettings: host.developerSettings,
    providerSettings: sealedProviderSettings(host),
    commitHelper: host.commitHelper,
    recentProjects: host.recentProjects,
    recentSessions: host.recentSessions,
    planPhases: host.planPhases,
    signals: host.signals,
    activity: host.activity,
    automationQueue: host.automationQueue,
    mcpRegistry: host.mcpRegistry,
    pluginRegistry: host.pluginRegistry,
    cloudflareDeliveryConfig: later.cloudflareDeliveryConfig,
    fieldSalesConfig: later.fieldSalesConfig,
    chinaChannelConfig: later.chinaChannelConfig,
    skillRegistry: later.skillRegistry,
    expertPreparations: later.expertPreparations,
    expertSkillAuthorizations: later.expertSkillAuthorizations,
    providerUsage: host.providerUsage,
    routePolicy: host.routePolicy,
    accountAuth: host.accountAuth,
    preferences: host.preferences,
    sessions: sessions.map(({ members }) => members.sessions),
    sessionInboxSnapshots: bySession("sessionInboxSnapshots"),
    sessionInboxMutationResults: bySession("sessionInboxMutationResults"),
    inferenceAcceptances: bySession("inferenceAcceptances"),
    contextSurfaces: bySession("contextSurfaces"),
    compactionSnapshots: bySession("compactionSnapshots"),
    compactionStates: bySession("compactionStates"),
    sideEffectActionLedger: Object.fromEntries(host.sideEffectActionLedger),
    sessionEventCursors: bySession("sessionEventCursors"),
    sessionRuntimeSnapshots: bySession("sessionRuntimeSnapshots"),
    // Frozen, as it is a copy already: every turn adds to it.
    subagentExecutionGraph: Object.freeze(host.subagentExecutionGraph.snapshot()),
    pendingApprovalsBySession: bySession("pendingApprovalsBySession"),
    promptCorvantaAssets: later.promptCorvantaAssets,
    promptCorvantaDramaProjects: later.promptCorvantaDramaProjects,
    promptCorvantaDramaGenerationQueue: later.promptCorvantaDramaGenerationQueue,
    promptCorvantaVideoGenerationQueue: later.promptCorvantaVideoGenerationQueue,
    velmoraMediaReceipts: host.velmoraMediaReceipts,
    velmoraMediaDraftOwners: host.velmoraMediaDraftOwners,
    velmoraMediaDraftOwnersBlocked: host.velmoraMediaDraftOwnersBlocked || undefined,
    velmoraMediaReceiptsBlocked: host.velmoraMediaReceiptsBlocked || undefined,
    promptCorvantaDramaEditorHandoffs: later.promptCorvantaDramaEditorHandoffs,
    promptCorvantaDramaCanvasAssets: later.promptCorvantaDramaCanvasAssets,
    videoCorvantaRenderAuthorities: later.videoCorvantaRenderAuthorities,
    consumedVideoCorvantaRenderIdentities: later.consumedVideoCorvantaRenderIdentities,
    videoCorvantaSourceCorrectionUsedIdentities: later.videoCorvantaSourceCorrectionUsedIdentities,
  };
}

/** The session that the person looks at; older sessions have their folder's path for an id. */
function focusedSession(host: CorvantaBackendHost): Session {
  const { sessions, activeSessionId, activeProject } = host;
  return sessions.get(activeSessionId ?? "") ?? sessions.get(activeProject.path) ?? host.buildWelcomeSession();
}
