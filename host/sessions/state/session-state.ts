import type { ModelPreference } from "../../../shared/account/model-preference.ts";
import type {
  ActivityEntry,
  CommitHelperState,
  ExecutionOutline,
  PlanPhase,
} from "../../../shared/agent/execution-outline.ts";
import type { ExecutionRecord } from "../../../shared/agent/execution-record.ts";
import type { ApprovalRequest } from "../../../shared/approvals/approval-request.ts";
import type { TaskRuntimeStep } from "../../../shared/session/progress/runtime-step.ts";
import type { RuntimeSummary } from "../../../shared/session/progress/runtime-summary.ts";
import type { RecentSessionSummary } from "../../../shared/session/recent-session.ts";
import type { Session } from "../../../shared/session/session.ts";
import type { WorkbenchSignal } from "../../../shared/session/workbench-records.ts";
import type { ProjectSummary, RecentProject, WorkspaceContext } from "../../../shared/workspace/workspace-context.ts";
import { createEmptyWorkspaceContext } from "../../context/workspace/workspace-context.ts";
import { createEmptyProjectSummary } from "../../core/records/project-summary.ts";
import { createRuntimeSummary } from "../../core/records/runtime-summary.ts";
import type { SessionEventLog } from "../../core/session-log/session-event-log.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { SessionExecutionRuntimeRegistry } from "../runtime/runtime-registry.ts";
import type { TaskTimelineStore } from "../timeline/timeline-store.ts";
import type { LoggedRecord } from "./logged-records.ts";

/** The sessions of the host and what it keeps about each beside its record. */
export interface SessionState {
  readonly sessions: Map<string, Session>;
  /** The session in which work last ran; the page may view another. */
  activeSessionId: string | null;
  /** The rows of the thread list, in the order in which the threads were opened, newest first. */
  recentSessions: RecentSessionSummary[];
  recentProjects: RecentProject[];
  /** The folder in which the account works when no other is chosen. */
  defaultAccountWorkspacePath: string | null;
  /** Copied into every new thread. */
  accountDefaultModelPreference: ModelPreference | null;

  readonly sessionRuntimeRegistry: SessionExecutionRuntimeRegistry;
  readonly taskTimelineBySession: Map<string, TaskTimelineStore>;
  readonly pendingApprovalBySession: Map<string, ApprovalRequest>;
  readonly sessionEventLogs: Map<string, SessionEventLog>;
  /** The highest event number that the host has written to or read from each session's log. */
  readonly sessionEventCursors: Map<string, number>;
  /**
   * The records of each session as they stand in its log. A message or an execution record that changes gives way to a
   * new object; one that is written to would go unnoticed.
   */
  readonly loggedRecords: Map<string, readonly LoggedRecord[]>;
  readonly workbenchPanelsBySession: Map<string, Partial<WorkbenchPanels>>;
  /** Of the threads whose folder is being looked at after an action. */
  readonly workspaceLooks: Map<string, { isOutdated: boolean }>;

  // What stands for the workbench where code runs outside any session's context.
  ambientActiveProject: ProjectSummary;
  ambientWorkspaceContext: WorkspaceContext;
  ambientExecutionOutline: ExecutionOutline;
  ambientExecutionHistory: ExecutionRecord[];
  ambientRuntimeSummary: RuntimeSummary;
  ambientRuntimeSteps: TaskRuntimeStep[];
  ambientPendingApproval: ApprovalRequest | null;
  ambientPanels: WorkbenchPanels;
  ambientTurn: AmbientTurn;
}

/** What the workbench shows beside the conversation. */
export interface WorkbenchPanels {
  commitHelper: CommitHelperState;
  planPhases: PlanPhase[];
  signals: WorkbenchSignal[];
  activity: ActivityEntry[];
  /** The documents with rules and memories of the workspace that the last prompt was given. */
  workspaceInstructionSources: string[];
  workspaceMemorySources: string[];
}

/** The turn to which steps belong outside any session's context. */
export interface AmbientTurn {
  sessionId: string | null;
  /** The piece of work that set the session, as `executionOwnerContext` names it; no other may write into the turn. */
  owner: object | null;
  turnMessageId: string | null;
  toolGroupId: string | null;
}

export function createSessionState(host: CorvantaBackendHost): SessionState {
  const project = createEmptyProjectSummary();
  const workspaceContext = createEmptyWorkspaceContext();
  return {
    sessions: new Map(),
    activeSessionId: null,
    recentSessions: [],
    recentProjects: [],
    defaultAccountWorkspacePath: null,
    accountDefaultModelPreference: null,

    sessionRuntimeRegistry: new SessionExecutionRuntimeRegistry(),
    taskTimelineBySession: new Map(),
    pendingApprovalBySession: new Map(),
    sessionEventLogs: new Map(),
    sessionEventCursors: new Map(),
    loggedRecords: new Map(),
    workbenchPanelsBySession: new Map(),
    workspaceLooks: new Map(),

    ambientActiveProject: project,
    ambientWorkspaceContext: workspaceContext,
    ambientExecutionOutline: host.deriveExecutionOutline(project, workspaceContext, ""),
    ambientExecutionHistory: [],
    ambientRuntimeSummary: createRuntimeSummary("draft"),
    ambientRuntimeSteps: [],
    ambientPendingApproval: null,
    ambientPanels: { ...createEmptyPanels(), commitHelper: host.buildCommitSuggestion(project, workspaceContext, "") },
    ambientTurn: createEmptyAmbientTurn(),
  };
}

export const createEmptyPanels = (): Omit<WorkbenchPanels, "commitHelper"> => ({
  planPhases: [],
  signals: [],
  activity: [],
  workspaceInstructionSources: [],
  workspaceMemorySources: [],
});

export const createEmptyAmbientTurn = (): AmbientTurn => ({
  sessionId: null,
  owner: null,
  turnMessageId: null,
  toolGroupId: null,
});
