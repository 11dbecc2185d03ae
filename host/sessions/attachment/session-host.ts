/*
 * Describes the host together with members that it may lack. SessionHost joins the host class with
 * an interface whose members are all optional, so a caller must check for one before using it,
 * unless the class itself declares it. Everything here is a type and leaves nothing at run time.
 */
import type { Session } from "../../../shared/session/session.ts";
import type { SessionResponse } from "../../../shared/session/session-response.ts";
import type { TaskChain } from "../../../shared/session/task-chain.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";

/** What belongs to subjects still to come; a host without them has nothing of theirs to show, to stop or to forget. */
interface LaterSubjects {
  readonly workspaceCommandPermissions?: { revokeSession(sessionId: string): void };
  readonly permissionAccess?: { closeSession(sessionId: string): void };
  clearPendingApproval?(sessionId: string): void;

  readonly taskChains?: { getChain(sessionId: string): TaskChain | null };
  readonly contextManager?: { forget(sessionId: string): void; clear(): void };
  readonly contextMigrationPending?: Set<string>;
  readonly contextCompactionCoordinators?: Map<string, unknown>;
  readonly providerUsageRouteBySession?: Map<string, unknown>;
  readonly providerRequestEstimateBySession?: Map<string, unknown>;

  readonly activeCommandChildBySession?: Map<string, { kill(): void }>;
  readonly activeCommandContextBySession?: Map<string, unknown>;
  readonly managedPythonWaitCancelBySession?: Map<string, () => void>;
  /**
   * Read-only through this type: entries can be looked up here, but not removed.
   */
  readonly imageToUiTaskCancels?: ReadonlyMap<string, unknown>;
  /**
   * Each value names its session, so entries can be matched to a session whatever their key is.
   */
  readonly buildVerificationContinuations?: Map<string, { sessionId: string }>;
  /**
   * May answer directly or with a promise, so a caller has to await the result before reading it.
   */
  finalizeCommandFailure?(
    session: Session,
    commandId: string,
    label: string,
    command: string,
    reason: string,
  ): Promise<SessionResponse> | SessionResponse;

  expertPreparationRetry?(sessionId: string): Record<string, unknown> | null;
  refreshSkillRegistry?(): void;
}

/** The host as the sessions' records, runtimes and logs need it. */
export type SessionHost = CorvantaBackendHost & LaterSubjects;
