/*
 * Carries out a maintenance action that is asked for by name, and answers with a line of text,
 * diagnostics and a bootstrap payload. A table leads from the name to a handler; handlers that
 * touch a thread's state are wrapped so that they run in that thread's context, while others work
 * on the automation queue or make a new thread. Afterwards the runner renews the policies and
 * signals and waits for the save, so a handler only has to change the host and return its text.
 */
import type { ProviderSettings } from "../../../shared/providers/provider-settings.ts";
import type { RecoveryResult } from "../../../shared/session/bootstrap-data.ts";
import type { AutomationTask } from "../../../shared/session/workbench-records.ts";
import { executionContext } from "../../core/call-contexts.ts";
import { nowIso } from "../../core/clock.ts";
import { createDefaultAccountAuthState } from "../../core/records/workbench-policies.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { updateAutomationTask } from "../../sessions/automation/task-queue.ts";
import { accountProviderId } from "../../velmora/account/account-records.ts";

/**
 * The limit for one "automation-run-all": with ten tasks queued, two are left for another call.
 */
const mostTasksAtOnce = 8;

/** Each returns the line that the page shows. */
const recoveryActions: Record<string, (host: CorvantaBackendHost, threadId?: string) => string | Promise<string>> = {
  "refresh-workspace": inFocusedThread(refreshWorkspace),
  "reset-thread": resetThread,
  "reset-provider-route": inFocusedThread(resetProviderRoute),
  "clear-command-history": inFocusedThread(clearCommandHistory),
  "automation-run-next": async (host) => (await runQueuedTasks(host, 1)) || "No queued automation task is waiting.",
  "automation-run-all": async (host) =>
    (await runQueuedTasks(host, mostTasksAtOnce)) || "No queued automation tasks are waiting.",
  "automation-retry-failed": retryFailedTasks,
  "automation-clear-completed": clearCompletedTasks,
  "account-sync": inFocusedThread((host) => host.syncAccountUsage()),
};

export async function runRecoveryAction(
  host: CorvantaBackendHost,
  action: string,
  viewedSessionId = "",
): Promise<RecoveryResult> {
  // Looks at own keys only, since a name like "toString" would otherwise find an inherited
  // function. It comes first, so an unknown action changes nothing.
  if (!Object.hasOwn(recoveryActions, action)) throw new Error(`Unknown recovery action: ${action}`);
  // An id that the host doesn't hold becomes undefined, not an error; the wrapped handlers then
  // fall back to the active session.
  const message = await recoveryActions[action]!(
    host,
    host.sessions.has(viewedSessionId) ? viewedSessionId : undefined,
  );
  // Policies and signals are renewed after the action, because it may have changed what they are
  // built from.
  host.refreshRoutePolicy();
  host.refreshPermissionPolicy();
  host.signals = host.buildSignals(host.getLatestPromptSummary());
  // The answer waits for the save; if that fails, the caller gets the error instead of a result.
  await host.saved();
  return {
    ok: true,
    action,
    message,
    diagnostics: host.getDiagnosticsSnapshot(),
    bootstrap: host.getBootstrapData(),
  };
}

async function refreshWorkspace(host: CorvantaBackendHost): Promise<string> {
  await host.refreshWorkspaceContext(host.getLatestPromptSummary());
  return host.activeProject.path ? "Workspace context was refreshed from disk." : "No workspace is currently selected.";
}

async function resetThread(host: CorvantaBackendHost): Promise<string> {
  await host.createSessionDraft();
  return "A fresh thread was created and set as active.";
}

/**
 * Which way the reset ends depends on the account's provider: if the settings hold it, it becomes
 * the active route; if not, none is active and the local fallback remains.
 */
function resetProviderRoute(host: CorvantaBackendHost): string {
  const { providerService } = host;
  host.providerSettings = providerService.updateSettings(withFirstRoute(providerService.getSettings()));
  if (host.providerSettings.activeProviderId) {
    host.providerRuntimeStatus = { ...providerService.testActiveRoute(), lastCheckedAt: nowIso() };
    return "Provider routing was reset to the account's model.";
  }
  // The result of the test is spread first, so that the summary and reason below replace its own.
  host.providerRuntimeStatus = {
    ...providerService.testActiveRoute(),
    summary: "Provider routes were disabled. The shell is back on local fallback.",
    reason: "disabled",
    lastCheckedAt: nowIso(),
  };
  host.accountAuth = createDefaultAccountAuthState();
  return "Provider routing was reset to local fallback.";
}

/** As a sign-in leaves them: whoever has an account keeps a model that answers. */
function withFirstRoute(settings: ProviderSettings): ProviderSettings {
  // Without an account provider this is undefined, which equals no provider in the list, so all
  // are disabled. With one, only that provider stays enabled. The other members of each provider,
  // such as its key, are copied over.
  const account = settings.providers.find(({ id }) => id === accountProviderId);
  const unbound = { providerId: null, model: "" };
  const binding = account ? { providerId: account.id, model: account.model } : unbound;
  return {
    ...settings,
    activeProviderId: binding.providerId,
    providers: settings.providers.map((provider) => ({ ...provider, enabled: provider === account })),
    modelBindings: { reasoning: binding, vision: binding, embedding: unbound },
    toolBindings: { webSearch: { ...settings.toolBindings.webSearch, providerId: null, enabled: false } },
  };
}

function clearCommandHistory(host: CorvantaBackendHost): string {
  host.executionHistory = [];
  host.ambientExecutionHistory = [];
  return "Command history was cleared for this local shell.";
}

/** One after the other: each may change what the next one finds, and the background cycle may take one meanwhile. */
async function runQueuedTasks(host: CorvantaBackendHost, most: number): Promise<string> {
  const isQueued = ({ status }: AutomationTask) => status === "queued";
  const results: string[] = [];
  // The ids are fixed before the first run, so tasks that are queued during the runs wait for
  // another call.
  for (const { id } of host.automationQueue.filter(isQueued).slice(0, most)) {
    // Looked up anew, since an earlier task or the background may have removed or taken it. A task
    // skipped here is not replaced by another one.
    const task = host.automationQueue.find((candidate) => candidate.id === id);
    if (!task || !isQueued(task)) continue;
    // The attempt is counted at the start, so a run that fails has used it up.
    const running = updateAutomationTask(host, id, { status: "running", attempts: task.attempts + 1 }) ?? task;
    // No thread id is given, so each task runs in the thread that is active when its turn comes.
    results.push(await inFocusedThread(() => host.executeAutomationTask(running))(host));
  }
  // The text is empty when nothing ran, which lets the callers' || put their own line in its
  // place.
  return results.join(" ");
}

function retryFailedTasks(host: CorvantaBackendHost): string {
  const failed = host.automationQueue.filter(
    ({ status, retryable, attempts, maxAttempts }) => status === "failed" && retryable && attempts < maxAttempts,
  );
  if (failed.length === 0) return "No failed automation task is available to retry.";
  // The attempts stay as they are, because the run itself counts them: a task at 1 of 2 is queued,
  // goes to 2 when it runs, and is not picked here after another failure.
  for (const task of failed) {
    const detail = `${task.detail} Safe retry requested from the automation surface.`;
    updateAutomationTask(host, task.id, { status: "queued", detail });
  }
  const detail = `Queued ${failed.length} failed automation task(s) for safe retry.`;
  host.pushRuntimeStep("recovery", "Automation retry queued", detail, "done");
  return detail;
}

function clearCompletedTasks(host: CorvantaBackendHost): string {
  // Failed, queued and running tasks stay; only those that are done go.
  const kept = host.automationQueue.filter(({ status }) => status !== "done");
  const removed = host.automationQueue.length - kept.length;
  host.automationQueue = kept;
  return removed > 0 ? `Removed ${removed} completed automation task(s).` : "No completed automation task to clear.";
}

/** What the page shows is a thread's own state, which only code in its context can change. Without one it is the thread that worked last. */
function inFocusedThread<Result>(action: (host: CorvantaBackendHost) => Result) {
  // The default is read at each call and applies to undefined alone. With no active session
  // either, the action runs in whatever context the caller has.
  return (host: CorvantaBackendHost, threadId = host.activeSessionId): Result =>
    threadId === null ? action(host) : executionContext.run(threadId, action, host);
}
