/*
 * Ties background automation to the host: it gathers the operations, supplies the state they
 * share, starts the cycle and, on disposal, aborts the signal that ends the cycle's timer and a
 * running verification.
 */
import { refreshMcpHealth, syncAccountUsage } from "../../sessions/automation/health.ts";
import { recordProviderUsage, refreshRoutePolicy } from "../../sessions/automation/route-policy.ts";
import { enqueueAutomationTask, queueRepairLoop } from "../../sessions/automation/task-queue.ts";
import type { Subject } from "../../subject.ts";
import { runBackgroundAutomationCycle, startBackgroundAutomation } from "./background-cycle.ts";
import { executeAutomationTask } from "./run-task.ts";

export interface AutomationState {
  backgroundAutomationBusy: boolean;
  /** Ends the cycle's timer and a running verification. */
  automationAbort: AbortController;
}

const operations = {
  enqueueAutomationTask,
  executeAutomationTask,
  queueRepairLoop,
  recordProviderUsage,
  refreshMcpHealth,
  refreshRoutePolicy,
  runBackgroundAutomationCycle,
  syncAccountUsage,
};

export const automation: Subject<AutomationState, typeof operations> = {
  operations,
  // A function, so that two calls never share a controller: an aborted one can't be reset, and
  // disposing one host would end another's automation.
  createState: () => ({ backgroundAutomationBusy: false, automationAbort: new AbortController() }),
  start: { automation: startBackgroundAutomation },
  dispose: { automation: (host) => host.automationAbort.abort("host_disposed") },
};
