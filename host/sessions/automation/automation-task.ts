import { randomBytes } from "node:crypto";
import type { AutomationTask, AutomationTaskKind } from "../../../shared/session/workbench-records.ts";
import { nowIso } from "../../core/clock.ts";

/** How often a task of the kind may be tried; any other kind once. */
const maxAttempts: Partial<Record<AutomationTaskKind, number>> = { verification: 2, recovery: 3, "skill-run": 2 };

/** There is nothing to repeat about them once they are done. */
const doneForGood: readonly AutomationTaskKind[] = [
  "provider-health",
  "mcp-health",
  "account-sync",
  "mcp-invoke",
  "recurring",
];

export function createAutomationTask(
  kind: AutomationTaskKind,
  title: string,
  detail: string,
  status: AutomationTask["status"],
): AutomationTask {
  return {
    id: `auto-${shortUniquePart()}`,
    kind,
    title,
    detail,
    status,
    retryable: !(status === "done" && doneForGood.includes(kind)),
    attempts: 0,
    maxAttempts: maxAttempts[kind] ?? 1,
    updatedAt: nowIso(),
    lastResult: null,
  };
}

export function buildRecurringAutomationTask(title: string, detail: string): AutomationTask {
  return createAutomationTask("recurring", title, detail, "queued");
}

/** The time in milliseconds and six random hexadecimal digits. */
export function shortUniquePart(): string {
  return `${Date.now()}-${randomBytes(3).toString("hex")}`;
}
