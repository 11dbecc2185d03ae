/*
 * Makes the workbench a subject of the host: it creates the saving state, tells a save which
 * members to store, and writes once more on disposal if a save is still open. The functions under
 * `save` read the host when they are called, so they give its state at that time. Several of them
 * prefer the live runtime of the focused session and otherwise use what the session or the host
 * has recorded.
 */
import type { Session } from "../../shared/session/session.ts";
import type { CorvantaBackendHost } from "../corvanta-backend-host.ts";
import type { Subject } from "../subject.ts";
import { sealedProviderSettings } from "./document/provider-record.ts";
import * as operations from "./operations.ts";
import { createSavingState, type SavingState } from "./saving/saving-state.ts";
import type { WorkbenchState } from "./workbench-state.ts";

export const workbench: Subject<SavingState & WorkbenchState, typeof operations> = {
  operations,
  // `hydrate` fills in the workbench's records before anything can read them.
  createState: (host) => createSavingState(host) as SavingState & WorkbenchState,
  save: {
    activeProject: (host) => host.activeProject,
    defaultWorkspacePath: (host) => host.defaultAccountWorkspacePath,
    welcomeStateVersion: () => 1,
    // Without a runtime this and the outline come from the host, while the summary and the steps
    // below come from the session.
    workspaceContext: (host) => focusedRuntime(host)?.getWorkspaceContext() ?? host.workspaceContext,
    executionOutline: (host) => focusedRuntime(host)?.getExecutionOutline() ?? host.executionOutline,
    executionHistory: (host) => focusedSession(host).executionHistory,
    runtimeSummary: (host) => focusedRuntime(host)?.getRuntimeSummary() ?? focusedSession(host).runtimeSummary,
    // Ends in an empty list, because a session may have no steps recorded.
    runtimeSteps: (host) => focusedRuntime(host)?.getRuntimeSteps() ?? focusedSession(host).runtimeSteps ?? [],
    providerSettings: sealedProviderSettings,
    activeSessionId: (host) => host.activeSessionId,
    pendingApproval: (host) => host.pendingApproval,
    approvalHistory: (host) => host.approvalHistory,
    permissionPolicy: (host) => host.permissionPolicy,
    developerSettings: (host) => host.developerSettings,
    commitHelper: (host) => host.commitHelper,
    recentProjects: (host) => host.recentProjects,
    recentSessions: (host) => host.recentSessions,
    planPhases: (host) => host.planPhases,
    signals: (host) => host.signals,
    activity: (host) => host.activity,
    automationQueue: (host) => host.automationQueue,
    mcpRegistry: (host) => host.mcpRegistry,
    pluginRegistry: (host) => host.pluginRegistry,
    providerUsage: (host) => host.providerUsage,
    routePolicy: (host) => host.routePolicy,
    accountAuth: (host) => host.accountAuth,
    preferences: (host) => host.preferences,
    velmoraMediaReceipts: (host) => host.velmoraMediaReceipts,
    velmoraMediaDraftOwners: (host) => host.velmoraMediaDraftOwners,
    // False becomes undefined, which JSON leaves out, so this member and the next are stored only
    // while they are set.
    velmoraMediaDraftOwnersBlocked: (host) => host.velmoraMediaDraftOwnersBlocked || undefined,
    velmoraMediaReceiptsBlocked: (host) => host.velmoraMediaReceiptsBlocked || undefined,
  },
  dispose: {
    lastSave(host) {
      host.persistenceScheduler.dispose();
      // It outranks the saves in the background, which may hold an older state.
      if (host.pendingPersistence > 0 || host.nextSave) host.persist();
    },
  },
};

/** The session that the user looks at; older sessions have their folder's path for an id. */
function focusedSession(host: CorvantaBackendHost): Session {
  const { sessions, activeSessionId, activeProject } = host;
  // The last choice means that callers get a session even when neither key is known.
  return sessions.get(activeSessionId ?? "") ?? sessions.get(activeProject.path) ?? host.buildWelcomeSession();
}

/**
 * Looks up the id of the session that was found, which differs from `activeSessionId` when a
 * fallback was used. A session may have no runtime, so callers need a fallback of their own.
 */
function focusedRuntime(host: CorvantaBackendHost) {
  return host.sessionRuntimeRegistry.get(focusedSession(host).id);
}
