import type { AutomationTask, AutomationTaskKind } from "../../../shared/session/workbench-records.ts";
import { isBuildVerificationSuggestion } from "../../actions/outline/suggested-commands.ts";
import { executionContext, executionOwnerContext } from "../../core/call-contexts.ts";
import { latestUserMessage } from "../../core/records/session-message.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { updateAutomationTask } from "../../sessions/automation/task-queue.ts";
import { executeAutomationTask } from "./run-task.ts";
import { hasTurnInProgress, runsTurn } from "./turns-in-progress.ts";
import { verificationCommand } from "./verification.ts";

const CYCLE_INTERVAL_MS = 60_000;

export function startBackgroundAutomation(host: CorvantaBackendHost): void {
  if (host.options.backgroundAutomationEnabled === false) return;
  const runCycle = () => executionOwnerContext.run({}, runBackgroundAutomationCycle, host);
  const timer = setInterval(
    () => runCycle().catch((error) => console.error("The automation cycle failed:", error)),
    CYCLE_INTERVAL_MS,
  ).unref();
  host.automationAbort.signal.addEventListener("abort", () => clearInterval(timer));
}

/** Runs the first queued task, unless the user is waiting for something or is being waited for. */
export async function runBackgroundAutomationCycle(host: CorvantaBackendHost): Promise<void> {
  if (host.automationAbort.signal.aborted) return;
  const isAnyTurnRunning = [...host.sessions.keys()].some((sessionId) => runsTurn(host, sessionId));
  if (host.backgroundAutomationBusy || host.pendingApproval || isAnyTurnRunning) return;
  const task = host.automationQueue.find(
    (candidate) => candidate.status === "queued" && mayRunUnasked(host, candidate),
  );
  if (!task) return;

  const health = healthOf(host);
  host.backgroundAutomationBusy = true;
  try {
    const picked = { status: "running", attempts: task.attempts + 1 } as const;
    updateAutomationTask(host, task.id, {
      ...picked,
      detail: `${task.detail} Background runtime picked up this task.`,
    });
    const message = await executeAutomationTask(host, { ...task, ...picked });
    host.pushRuntimeStep("runtime", "Background automation cycle", message, "done");
  } finally {
    host.backgroundAutomationBusy = false;
  }
  host.signals = host.buildSignals(host.getLatestPromptSummary());
  // The checks never end. When one finds nothing new, its time can wait for the next save of something else.
  if (!healthChecks.includes(task.kind) || healthOf(host) !== health) host.schedulePersist();
}

const healthChecks: readonly AutomationTaskKind[] = ["recurring", "provider-health", "mcp-health"];

/** What the checks find, without when they looked. */
function healthOf({ providerRuntimeStatus, mcpRegistry }: CorvantaBackendHost): string {
  const servers = mcpRegistry.servers.map(({ id, status, errorMessage }) => [id, status, errorMessage]);
  return JSON.stringify([{ ...providerRuntimeStatus, lastCheckedAt: null }, servers]);
}

/**
 * A build runs the project's own scripts, also those of a project that was just downloaded, so it needs a rule, a
 * grant or full access. A verification also stays out of a thread that is still empty or whose turn is paused.
 */
function mayRunUnasked(host: CorvantaBackendHost, { kind }: AutomationTask): boolean {
  const session = host.sessions.get(host.activeSessionId ?? "");
  if (kind !== "verification" || !session) return true;
  if (!latestUserMessage(session) || hasTurnInProgress(host, session.id)) return false;
  const suggestion = session.workspacePath && executionContext.run(session.id, verificationCommand, host);
  if (!suggestion) return true;
  return host.commandPermission(session, suggestion, isBuildVerificationSuggestion(suggestion))?.decision === "allow";
}
