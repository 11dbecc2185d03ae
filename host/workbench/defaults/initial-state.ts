/*
 * Builds the complete state of a workbench that has no stored document, in two independent halves:
 * the focus, which is what the user sees, and the records kept behind it. The focus is derived
 * from a starter session, an empty project and an empty workspace context, so that its summary,
 * commit suggestion and signals agree with each other. The records come mostly from the default
 * builders of their own areas, with empty lists and tables for the rest. Nothing here reads from
 * the host or from disk.
 */
import { createDefaultDesktopPreferences } from "../../../shared/preferences/desktop-preferences.ts";
import type { RecentSessionSummary } from "../../../shared/session/recent-session.ts";
import type { RecentProject } from "../../../shared/workspace/workspace-context.ts";
import { buildCommitSuggestion } from "../../actions/outline/commit-proposal.ts";
import { createDefaultExecutionOutline } from "../../actions/outline/outline.ts";
import { createEmptyWorkspaceContext } from "../../context/workspace/workspace-context.ts";
import { createDefaultDeveloperSettings } from "../../core/records/developer-settings.ts";
import { createEmptyMediaReceipts } from "../../core/records/media-receipt-state.ts";
import { createEmptyProjectSummary } from "../../core/records/project-summary.ts";
import { createStarterSession } from "../../core/records/session-builders.ts";
import {
  createDefaultAccountAuthState,
  createDefaultPermissionPolicy,
  createDefaultRoutePolicy,
} from "../../core/records/workbench-policies.ts";
import { buildRecurringAutomationTask, createAutomationTask } from "../../sessions/automation/automation-task.ts";
import { createRuntimeStep } from "../../sessions/events/steps/runtime-step.ts";
import type { FocusedWork } from "../../sessions/state/focus/focused-work.ts";
import type { WorkbenchPanels } from "../../sessions/state/session-state.ts";
import { createDefaultMcpRegistry } from "../../skills/registries/default-mcp-registry.ts";
import { createDefaultPluginRegistry } from "../../skills/registries/default-plugin-registry.ts";
import type { WorkbenchRecords } from "../workbench-state.ts";

/** What the user sees of the workbench before any thread is open. */
export interface InitialFocus
  extends Omit<FocusedWork, "pendingApproval">,
    Pick<WorkbenchPanels, "commitHelper" | "planPhases" | "signals" | "activity"> {
  /**
   * Starts with one empty project, not as an empty list, so code that looks for a used workbench
   * must allow for an entry without a path.
   */
  recentProjects: RecentProject[];
  recentSessions: RecentSessionSummary[];
}

/** The workbench of a first start; an older document takes from it what it lacks. */
export function createInitialState(): { focus: InitialFocus; records: WorkbenchRecords } {
  // Every call builds new automation tasks with new ids, so two initial states are not equal as a
  // whole. Keep one result where both halves or repeated reads must agree.
  return { focus: createInitialFocus(), records: createInitialRecords() };
}

function createInitialFocus(): InitialFocus {
  // The starter session only lends its runtime summary and its summary text. It is not part of the
  // result, and the recent sessions stay empty, so nothing may look it up later as an open thread.
  const starter = createStarterSession();
  // The same object goes into the focus, while the signals copy its phase and next step as values.
  // Replacing the summary later leaves those two signals as they were until they are built again.
  const { runtimeSummary } = starter;
  // Shared by the focus and the commit suggestion, so the suggestion describes the project that is
  // shown. The list of recent projects makes its own call.
  const activeProject = createEmptyProjectSummary();
  const workspaceContext = createEmptyWorkspaceContext();
  return {
    activeProject,
    workspaceContext,
    executionOutline: createDefaultExecutionOutline(),
    executionHistory: [],
    runtimeSummary,
    runtimeSteps: [
      createRuntimeStep(
        "runtime",
        "Desktop shell booted",
        "The Windows desktop shell is ready to grow into a deeper agent runtime.",
        "done",
      ),
    ],
    commitHelper: buildCommitSuggestion(activeProject, workspaceContext, starter.summary),
    recentProjects: [createEmptyProjectSummary()],
    recentSessions: [],
    planPhases: [
      { name: "Shell foundation", status: "done" },
      { name: "Backend integration", status: "active" },
      { name: "Task loop persistence", status: "next" },
      { name: "Developer workflow", status: "planned" },
    ],
    signals: [
      { title: "Runtime phase", value: runtimeSummary.currentPhase },
      { title: "Next step", value: runtimeSummary.nextStep },
      { title: "UI mode", value: "Chat Workbench" },
      { title: "Scope package", value: "Package 2" },
      { title: "Platform", value: "Windows first" },
      { title: "Engine strategy", value: "Desktop host with a local backend" },
    ],
    activity: [
      {
        id: "activity-shell",
        title: "Shell ready",
        detail: "Desktop shell scaffolded and packaging path verified.",
        status: "done",
      },
      {
        id: "activity-persistence",
        title: "Persistence enabled",
        detail: "Workspace and session state can now be preserved locally.",
        status: "running",
      },
    ],
  };
}

/**
 * The queue starts with two tasks that wait and a recurring one. Both media flags start as false
 * because the empty receipts and owners are a true beginning here; reading a document sets a flag
 * to true when it had to empty broken records. Changing these defaults to true would present a
 * first start as a damaged one.
 */
function createInitialRecords(): WorkbenchRecords {
  return {
    approvalHistory: [],
    developerSettings: createDefaultDeveloperSettings(),
    automationQueue: [
      createAutomationTask(
        "verification",
        "Workspace verification pass",
        "Queued after successful command runs to validate repository state.",
        "queued",
      ),
      createAutomationTask(
        "provider-health",
        "Provider health refresh",
        "Refresh diagnostics whenever provider settings or developer mode changes.",
        "queued",
      ),
      buildRecurringAutomationTask(
        "Recurring regression smoke",
        "Runs recurring desktop smoke validation and queue health checks.",
      ),
    ],
    mcpRegistry: createDefaultMcpRegistry(),
    pluginRegistry: createDefaultPluginRegistry(),
    providerUsage: [],
    routePolicy: createDefaultRoutePolicy(),
    accountAuth: createDefaultAccountAuthState(),
    permissionPolicy: createDefaultPermissionPolicy(),
    preferences: createDefaultDesktopPreferences(),
    velmoraMediaReceipts: createEmptyMediaReceipts(),
    velmoraMediaDraftOwners: {},
    velmoraMediaReceiptsBlocked: false,
    velmoraMediaDraftOwnersBlocked: false,
  };
}
