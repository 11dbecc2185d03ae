import { type SessionLifecycleState, wasCancelled } from "../../../../shared/session/progress/runtime-summary.ts";
import { translated } from "../../../texts/fixed-texts.ts";
import { state } from "../../state.ts";
import { isCurrentSessionOperationActive } from "../../threads/turn-state.ts";
import { isTurnHalted } from "../../turns/composer-mode.ts";
import { type ChromeText, t } from "../texts.ts";

export function isThreadControlInFlight(): boolean {
  return state.cancelingSessionId !== null && state.cancelingSessionId === state.session?.id;
}

/** A turn that a failure or a restart has cut off is paused here too, as it is in the composer. */
export const threadLifecycle = (): SessionLifecycleState =>
  isTurnHalted() ? "paused" : (state.session?.lifecycleState ?? "draft");

const summaries: Partial<Record<SessionLifecycleState, ChromeText>> = {
  active: "activeThreadSummary",
  paused: "pausedThreadSummary",
  verifying: "verifyingThreadSummary",
  completed: "completedThreadSummary",
  failed: "failedThreadSummary",
  awaiting_authorization: "awaitingAuthorizationSummary",
  awaiting_approval: "awaitingApprovalSummary",
};

/** A denial or a cancellation ends a turn as "failed" too. */
export const threadHasFailed = (): boolean =>
  state.session?.lifecycleState === "failed" && !wasCancelled(state.runtimeSummary);

/** The state of the viewed thread and how it goes on, in one line. */
export function threadControlsSummary(): string {
  if (isThreadControlInFlight() && state.executionControlAction === "pause") return t("stoppingThreadSummary");
  const lifecycle = threadLifecycle();
  const isAtRest = ["draft", "completed", "failed"].includes(lifecycle) && !state.pendingApproval;
  if (isAtRest && state.submissionQueue?.items.some(({ status }) => status === "queued"))
    return t("queuedThreadSummary");
  if (lifecycle === "failed" && !threadHasFailed()) return t("cancelledThreadSummary");
  const summary = summaries[lifecycle];
  return t(summary ?? (state.pendingApproval ? "awaitingApprovalSummary" : "defaultThreadSummary"));
}

/** Whether models answer, as the host last found it. */
export function providerConnectivityLabel(): string {
  const provider = state.diagnostics?.provider;
  if (!provider?.healthy) return translated("Offline");
  return translated(provider.mode === "fallback" ? "Fallback" : "Connected");
}

export const systemRuntimeLabel = (): string => translated(systemRuntimeState());

const resting: Partial<Record<SessionLifecycleState, string>> = {
  completed: "Completed",
  paused: "Paused",
  verifying: "Verifying",
};

function systemRuntimeState(): string {
  const lifecycle = threadLifecycle();
  if (state.pendingApproval) return "Awaiting approval";
  if (state.runningCommandId !== null && isCurrentSessionOperationActive()) return "Running";
  if (state.lastError || threadHasFailed()) return "Failed";
  return resting[lifecycle] ?? "Ready";
}
