/*
 * Turns a snapshot of current activity into the reasons that speak against installing an update
 * now, each with a label in the chosen language. The checks don't exclude one another, so several
 * blockers can come back together, in the order of the checks. An empty list means that nothing
 * stands in the way.
 */
import type { Language } from "../../../../shared/preferences/desktop-preferences.ts";
import type { DesktopUpdateInstallBlocker } from "../../../../shared/window/desktop-update.ts";
import type { InstallActivity } from "../../../workbench/update-restart/install-activity.ts";

// "planning" is left out: an idle workbench says so too, and a turn that plans counts as running work.
const activeRuntimeStates = ["executing", "verifying"];

const labels = {
  "task-chain": { "zh-CN": "任务链仍在运行", "en-US": "A task is still running" },
  runtime: { "zh-CN": "命令或模型请求仍在执行", "en-US": "A command or model request is still running" },
  approval: { "zh-CN": "有操作等待确认", "en-US": "Something waits for your approval" },
  "meeting-recording": { "zh-CN": "会议录音仍在进行", "en-US": "A meeting is being recorded" },
  "background-task": { "zh-CN": "后台任务尚未安全结束", "en-US": "Work in the background hasn't ended" },
};

export interface InstallBlockerInput extends InstallActivity {
  recordingActive: boolean;
}

export function collectDesktopUpdateInstallBlockers(
  input: InstallBlockerInput,
  language: Language,
): DesktopUpdateInstallBlocker[] {
  const { liveTaskChainCount, runtimeSummary, runtimeSteps, pendingApproval } = input;
  const blockers: DesktopUpdateInstallBlocker[] = [];
  const add = (kind: keyof typeof labels, detail: string | null = null) =>
    blockers.push({ kind, label: labels[kind][language], detail });

  if (liveTaskChainCount > 0) add("task-chain", `${liveTaskChainCount} active task chain(s)`);
  // The steps are asked as well as the state: one active step is enough, even while the summary
  // says "planning".
  const isFocusedActive =
    activeRuntimeStates.includes(runtimeSummary.state) || runtimeSteps.some(({ status }) => status === "active");
  // With the state "planning", no active step and `hasRunningWork` true, the blocker is added with
  // a null detail.
  if (isFocusedActive || input.hasRunningWork) {
    // The focused thread's state says nothing about work in another one.
    add("runtime", isFocusedActive ? runtimeSummary.state : null);
  }
  if (pendingApproval) add("approval", pendingApproval.title);
  if (input.recordingActive) add("meeting-recording");
  for (const task of input.unsafeBackgroundTasks) {
    // Blank entries are skipped. The others get a blocker each, so this kind can occur several
    // times in the list.
    if (task.trim()) add("background-task", task.trim());
  }
  return blockers;
}
