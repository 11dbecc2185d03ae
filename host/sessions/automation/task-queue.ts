/*
 * Keeps the host's list of automation tasks: adds and changes them, records failures and queues a
 * fixed series of repair steps. Until it is done, a task is found again by kind and title, while
 * changes go by id. A change puts a new task object into a new array, so a task read earlier is a
 * snapshot that does not follow.
 */
import type { AutomationTask, AutomationTaskKind } from "../../../shared/session/workbench-records.ts";
import { nowIso } from "../../core/clock.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { createAutomationTask } from "./automation-task.ts";

const MAX_TASKS_AFTER_ENQUEUE = 18;

type TaskChange = Partial<Pick<AutomationTask, "status" | "detail" | "attempts" | "retryable" | "lastResult">>;

/** A task of the same kind and title that is not done yet is changed in place. */
export function enqueueAutomationTask(
  host: CorvantaBackendHost,
  kind: AutomationTaskKind,
  title: string,
  detail: string,
  status: AutomationTask["status"] = "queued",
): void {
  const open = findOpenTask(host, kind, title);
  if (open) {
    // Queueing again clears the last result, but leaves the attempts as they are, so it does not
    // renew the budget.
    updateAutomationTask(host, open.id, { detail, status, lastResult: status === "queued" ? null : open.lastResult });
    return;
  }
  const task = createAutomationTask(kind, title, detail, status);
  // The slice drops tasks from the old end whatever their status: a 19th pushes out the last.
  host.automationQueue = [task, ...host.automationQueue].slice(0, MAX_TASKS_AFTER_ENQUEUE);
}

export function updateAutomationTask(
  host: CorvantaBackendHost,
  taskId: string,
  change: TaskChange,
): AutomationTask | null {
  const task = host.automationQueue.find(({ id }) => id === taskId);
  if (!task) return null;
  const changed = { ...task, ...change, updatedAt: nowIso() };
  host.automationQueue = host.automationQueue.map((other) => (other === task ? changed : other));
  return changed;
}

/** Marks the task failed; it can be retried only while its budget lasts. */
export function finalizeAutomationFailure(host: CorvantaBackendHost, task: AutomationTask, detail: string): void {
  // Attempts are read from the task passed in, so it has to be the current copy. With a budget of
  // 2, one attempt leaves a retry and two leave none.
  const retryable = task.retryable && task.attempts < task.maxAttempts;
  updateAutomationTask(host, task.id, {
    status: "failed",
    retryable,
    lastResult: detail,
    detail: `${detail} ${retryable ? "Safe retry remains available." : "Retry budget exhausted."}`,
  });
}

const repairSteps = [
  ["recovery", "Repair step 1: refresh context", "Refresh workspace context and collect a fresh recovery outline."],
  ["verification", "Repair step 2: re-verify after fix", "Re-run verification after the next safe fix lands."],
  [
    "provider-health",
    "Repair step 3: provider confidence check",
    "Refresh provider diagnostics before attempting another live response.",
  ],
] as const;

/**
 * New steps are put in front one after the other, so the last step ends up first in the list.
 */
export function queueRepairLoop(host: CorvantaBackendHost, reason: string): void {
  for (const [kind, title, sentence] of repairSteps) {
    // A failed verification starts this loop itself: without the budget a broken project would be built for ever.
    const open = findOpenTask(host, kind, title);
    if (!open || open.attempts < open.maxAttempts) enqueueAutomationTask(host, kind, title, `${reason} ${sentence}`);
  }
}

/**
 * A failed task still counts as open and is revived by the next request instead of getting a twin.
 */
function findOpenTask(host: CorvantaBackendHost, kind: AutomationTaskKind, title: string): AutomationTask | undefined {
  return host.automationQueue.find((task) => task.kind === kind && task.title === title && task.status !== "done");
}
