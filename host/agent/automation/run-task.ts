import type { AutomationTask, AutomationTaskKind } from "../../../shared/session/workbench-records.ts";
import { errorMessage } from "../../../shared/text/error-message.ts";
import { executionContext } from "../../core/call-contexts.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { buildRecurringAutomationTask } from "../../sessions/automation/automation-task.ts";
import { refreshMcpHealth, refreshProviderStatus, syncAccountUsage } from "../../sessions/automation/health.ts";
import {
  enqueueAutomationTask,
  finalizeAutomationFailure,
  updateAutomationTask,
} from "../../sessions/automation/task-queue.ts";
import { executeVerificationAutomation, rescanWorkspace } from "./verification.ts";

const MAX_TASKS_AFTER_TICK = 24;

/** Each settles its task and returns the end of the result message. */
type TaskRun = (host: CorvantaBackendHost, task: AutomationTask) => string | Promise<string>;

const runs: Record<AutomationTaskKind, TaskRun> = {
  verification: executeVerificationAutomation,
  "provider-health": checkProvider,
  "mcp-health": checkMcpRoutes,
  "account-sync": syncAccount,
  recurring: runRecurringAutomationTick,
  recovery: refreshWorkspace,
  "skill-run": complete,
  "mcp-invoke": complete,
};

/** Runs a task that is marked as running, and returns the line that the page shows. */
export async function executeAutomationTask(host: CorvantaBackendHost, task: AutomationTask): Promise<string> {
  const subject = `Automation task "${task.title}"`;
  try {
    return `${subject} ${await (runs[task.kind] ?? complete)(host, task)}`;
  } catch (error) {
    finalizeAutomationFailure(host, task, `${task.detail} ${errorMessage(error)}`);
    return `${subject} failed: ${errorMessage(error)}`;
  }
}

const outcomeOf = (succeeded: boolean) => (succeeded ? "done" : "failed");

function checkProvider(host: CorvantaBackendHost, task: AutomationTask): string {
  const { healthy, summary } = refreshProviderStatus(host);
  host.pushRuntimeStep("runtime", "Provider health refresh", summary, outcomeOf(healthy));
  if (!healthy) {
    finalizeAutomationFailure(host, task, `${task.detail} Provider diagnostics still require attention.`);
    return "found provider issues that still need attention.";
  }
  const detail = `${task.detail} Provider diagnostics refreshed successfully.`;
  updateAutomationTask(host, task.id, { status: "done", detail, lastResult: summary });
  return "refreshed provider diagnostics.";
}

const mcpTexts = {
  done: {
    note: "MCP routes refreshed successfully.",
    lastResult: "MCP registry healthy.",
    step: "All enabled MCP routes passed local validation.",
    ending: "refreshed MCP health.",
  },
  failed: {
    note: "One or more MCP routes still need configuration.",
    lastResult: "MCP registry requires attention.",
    step: "At least one MCP route failed local validation.",
    ending: "found MCP routes that still need attention.",
  },
};

function checkMcpRoutes(host: CorvantaBackendHost, task: AutomationTask): string {
  const status = outcomeOf(refreshMcpHealth(host));
  const { note, lastResult, step, ending } = mcpTexts[status];
  updateAutomationTask(host, task.id, {
    status,
    detail: `${task.detail} ${note}`,
    retryable: status === "failed",
    lastResult,
  });
  host.pushRuntimeStep("provider", "MCP health refresh", step, status);
  return ending;
}

function syncAccount(host: CorvantaBackendHost, task: AutomationTask): string {
  const lastResult = syncAccountUsage(host);
  const synced = host.accountAuth.mode === "connected";
  updateAutomationTask(host, task.id, {
    status: outcomeOf(synced),
    detail: `${task.detail} ${lastResult}`,
    retryable: !synced,
    lastResult,
  });
  return synced ? "synced account usage state." : "could not sync account usage state.";
}

const tickTexts = {
  done: {
    note: "Recurring tick completed with healthy provider and MCP signals.",
    lastResult: "Recurring automation tick completed successfully.",
    title: "Recurring automation tick passed",
    step: "Recurring scheduler validated provider and MCP lifecycle health.",
    ending: "completed a recurring scheduler tick.",
  },
  failed: {
    note: "Recurring tick found degraded runtime signals and queued follow-up checks.",
    lastResult: "Recurring automation tick detected runtime degradation.",
    title: "Recurring automation tick needs attention",
    step: "Recurring scheduler detected degraded signals and queued follow-up diagnostics.",
    ending: "detected runtime degradation and queued follow-up checks.",
  },
};

function runRecurringAutomationTick(host: CorvantaBackendHost, task: AutomationTask): string {
  const isMcpHealthy = refreshMcpHealth(host);
  const status = outcomeOf(refreshProviderStatus(host).healthy && isMcpHealthy);
  const { note, lastResult, title, step, ending } = tickTexts[status];
  updateAutomationTask(host, task.id, { status, detail: `${task.detail} ${note}`, retryable: true, lastResult });
  host.pushRuntimeStep("runtime", title, step, status);
  if (status === "failed") {
    enqueueAutomationTask(
      host,
      "provider-health",
      "Recurring follow-up provider health",
      "Recurring scheduler queued provider diagnostics because runtime signals degraded.",
    );
    enqueueAutomationTask(
      host,
      "mcp-health",
      "Recurring follow-up MCP health",
      "Recurring scheduler queued MCP diagnostics because runtime signals degraded.",
    );
  }
  const next = buildRecurringAutomationTask(
    "Recurring regression smoke",
    "Scheduled next recurring desktop smoke validation tick.",
  );
  host.automationQueue = [...host.automationQueue, next].slice(-MAX_TASKS_AFTER_TICK);
  return ending;
}

async function refreshWorkspace(host: CorvantaBackendHost, task: AutomationTask): Promise<string> {
  const { activeSessionId } = host;
  await (activeSessionId === null
    ? rescanWorkspace(host)
    : executionContext.run(activeSessionId, rescanWorkspace, host));
  const detail = `${task.detail} Recovery automation refreshed local workspace context.`;
  updateAutomationTask(host, task.id, { status: "done", detail, lastResult: "Workspace context refreshed." });
  host.pushRuntimeStep(
    "recovery",
    "Automation recovery refresh",
    "Workspace context and runbook were refreshed from the Automation surface.",
    "done",
  );
  return "refreshed workspace context.";
}

function complete(host: CorvantaBackendHost, task: AutomationTask): string {
  const detail = `${task.detail} Completed from the automation task center.`;
  updateAutomationTask(host, task.id, { status: "done", detail, lastResult: "Completed from automation center." });
  host.pushRuntimeStep("runtime", `Automation: ${task.title}`, "Executed from the Automation surface.", "done");
  return "completed.";
}
