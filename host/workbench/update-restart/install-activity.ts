/*
 * Collects what a restart for an update would interrupt, as the host stands at the moment of the
 * call. Turns, requests and commands of all threads become one flag, while background automation
 * and busy subjects become a list of names.
 */
import type { ApprovalRequest } from "../../../shared/approvals/approval-request.ts";
import type { TaskRuntimeStep } from "../../../shared/session/progress/runtime-step.ts";
import type { RuntimeSummary } from "../../../shared/session/progress/runtime-summary.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";

/** What a restart would interrupt. The summary, the steps and the approval are the focused thread's. */
export interface InstallActivity {
  liveTaskChainCount: number;
  /** A turn, a model request or a command runs in any thread. */
  hasRunningWork: boolean;
  runtimeSummary: RuntimeSummary;
  runtimeSteps: readonly TaskRuntimeStep[];
  pendingApproval: ApprovalRequest | null;
  /**
   * In the language of the preferences, and empty when nothing is busy.
   */
  unsafeBackgroundTasks: string[];
}

const automation = { "zh-CN": "后台自动化任务仍在运行", "en-US": "Background automation is still running" };

export function getDesktopUpdateInstallActivity(host: CorvantaBackendHost): InstallActivity {
  const running = [host.operationIdBySession, host.providerRequestAbortBySession, host.activeCommandChildBySession];
  // A subject may lack `busy` or return false; the empty list makes `flatMap` drop both cases.
  const longWork = host.subjects.flatMap((subject) => subject.busy?.(host) || []);
  // Automation has a flag on the host, so its name is added here, ahead of the others.
  const backgroundTasks = host.backgroundAutomationBusy ? [automation, ...longWork] : longWork;
  return {
    liveTaskChainCount: host.taskChains.listLiveSessions().length,
    hasRunningWork: running.some((bySession) => bySession.size > 0),
    runtimeSummary: host.runtimeSummary,
    runtimeSteps: host.runtimeSteps,
    pendingApproval: host.pendingApproval,
    unsafeBackgroundTasks: backgroundTasks.map((name) => name[host.preferences.language]),
  };
}
