import type { DesktopUpdateInstallBlocker } from "../../../../shared/window/desktop-update.ts";
import type { InstallActivity } from "../../../workbench/update-restart/install-activity.ts";

// "planning" is left out: an idle workbench says so too, and a turn that plans counts as running work.
const activeRuntimeStates = ["executing", "verifying"];

export interface InstallBlockerInput extends InstallActivity {
  recordingActive: boolean;
}

export function collectDesktopUpdateInstallBlockers(input: InstallBlockerInput): DesktopUpdateInstallBlocker[] {
  const { liveTaskChainCount, runtimeSummary, runtimeSteps, pendingApproval } = input;
  const blockers: DesktopUpdateInstallBlocker[] = [];
  const add = (kind: string, label: string, detail: string | null = null) => blockers.push({ kind, label, detail });

  if (liveTaskChainCount > 0) add("task-chain", "任务链仍在运行", `${liveTaskChainCount} active task chain(s)`);
  const isFocusedActive =
    activeRuntimeStates.includes(runtimeSummary.state) || runtimeSteps.some(({ status }) => status === "active");
  if (isFocusedActive || input.hasRunningWork) {
    // The focused thread's state says nothing about work in another one.
    add("runtime", "命令或模型请求仍在执行", isFocusedActive ? runtimeSummary.state : null);
  }
  if (pendingApproval) add("approval", "有操作等待确认", pendingApproval.title);
  if (input.recordingActive) add("meeting-recording", "会议录音仍在进行");
  for (const task of input.unsafeBackgroundTasks) {
    if (task.trim()) add("background-task", "后台任务尚未安全结束", task.trim());
  }
  return blockers;
}
