/*
 * Describes, in types alone, the part of the host that work on the account touches. AccountHost
 * joins the account's own state with members picked from the workbench, the sessions and the
 * panels, so their types stay those of their owners. A few methods for rebuilding signals and
 * saving complete it.
 */
import type { Session } from "../../../shared/session/session.ts";
import type { AutomationTask, WorkbenchSignal } from "../../../shared/session/workbench-records.ts";
import type { WorkbenchState } from "../../core/workbench/workbench-state.ts";
import type { ProviderService } from "../../providers/service/provider-service.ts";
import type { SessionState, WorkbenchPanels } from "../../sessions/attachment/session-state.ts";
import type { AccountState } from "../account-state.ts";

/** What belongs to subjects still to come; a host without them has nothing of theirs to renew. */
interface LaterSubjects {
  /**
   * Optional like its neighbours, so a caller typed against this interface has to allow for its
   * absence.
   */
  refreshRoutePolicy?(): void;
  enqueueAutomationTask?(
    kind: AutomationTask["kind"],
    title: string,
    detail: string,
    status: AutomationTask["status"],
  ): void;
  recoverVelmoraMediaBilling?(): Promise<unknown>;
  recoverPendingVelmoraImages?(): Promise<unknown>;
  drainPromptCorvantaVideoQueue?(): Promise<unknown>;
}

/** The host as the operations of the account need it. */
export interface AccountHost
  extends AccountState,
    Pick<WorkbenchState, "accountAuth" | "developerSettings" | "providerRuntimeStatus" | "providerSettings">,
    Pick<SessionState, "accountDefaultModelPreference" | "activeSessionId" | "sessions">,
    Pick<WorkbenchPanels, "signals">,
    LaterSubjects {
  /**
   * The reference is fixed, yet updateSettings can still change what the service holds.
   */
  readonly providerService: Pick<ProviderService, "getSettings" | "updateSettings" | "testActiveRoute">;
  getLatestPromptSummary(): string;
  buildSignals(prompt: string): WorkbenchSignal[];
  upsertRecentSession(session: Session, updatedAt: string): void;
  persist(): void;
}
