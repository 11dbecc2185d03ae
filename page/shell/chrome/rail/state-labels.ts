import type { SessionLifecycleState } from "../../../../shared/session/progress/runtime-summary.ts";
import { translated } from "../../../texts/fixed-texts.ts";
import { state } from "../../state.ts";
import { isCurrentSessionOperationActive } from "../../threads/turn-state.ts";
import { type ChromeText, t } from "../texts.ts";

export function isThreadControlInFlight(): boolean {
  return state.cancelingSessionId !== null && state.cancelingSessionId === state.session?.id;
}

const summaries: Partial<Record<SessionLifecycleState, ChromeText>> = {
  paused: "pausedThreadSummary",
  verifying: "verifyingThreadSummary",
  completed: "completedThreadSummary",
  failed: "failedThreadSummary",
  awaiting_authorization: "awaitingAuthorizationSummary",
  awaiting_approval: "awaitingApprovalSummary",
};

/** Where the viewed thread stands and how it goes on, in one line. */
export function threadControlsSummary(): string {
  if (isThreadControlInFlight() && state.executionControlAction === "pause") return t("stoppingThreadSummary");
  const summary = summaries[state.session?.lifecycleState ?? "draft"];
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
  const lifecycle = state.session?.lifecycleState ?? "draft";
  if (state.pendingApproval) return "Awaiting approval";
  if (state.runningCommandId !== null && isCurrentSessionOperationActive()) return "Running";
  if (state.lastError || lifecycle === "failed") return "Failed";
  return resting[lifecycle] ?? "Ready";
}
