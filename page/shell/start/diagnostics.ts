import type { TaskChain } from "../../../shared/session/progress/task-chain.ts";
import { buildSettlementLogEntry } from "../../runtime/settlement-log.ts";
import { t } from "../../texts/shell-texts.ts";
import { setRuntimeError } from "../notices.ts";
import { state } from "../state.ts";

/** Never rejects; what was read before a failure stays. */
export async function refreshDiagnostics(): Promise<void> {
  try {
    state.shellInfo = await corvantaApi.getShellInfo();
    state.diagnostics = await corvantaApi.getDiagnostics();
    state.recentLogs = await corvantaApi.getRecentLogs();
  } catch (error) {
    setRuntimeError(t("failedRefreshDiagnostics"), error);
    state.recentLogs = t("diagnosticsLoadFailed");
  }
}

/** Writes a record to the task log, while the host keeps one. */
export function debugRendererState(label: string, payload: Record<string, unknown>): void {
  if (!state.shellInfo?.debugLogEnabled) return;
  corvantaApi.logRendererDebug({ sessionId: state.session?.id ?? "renderer", payload: { label, ...payload } });
}

/** Notes why the page lets its operation go on or end. */
export function logSettlementDecision(scope: string, decision: Record<string, unknown>): void {
  if (!state.shellInfo?.debugLogEnabled) return;
  const { operationSessionId, operationTurnMessageId, operationStartedAt, pendingApproval } = state;
  const entry = buildSettlementLogEntry({
    scope,
    sessionId: operationSessionId ?? state.session?.id ?? null,
    operationStartedAt,
    operationTurnMessageId,
    operationSessionId,
    summaryState: state.runtimeSummary?.state ?? null,
    inFlight: {
      submitting: state.submitting,
      runningCommandId: state.runningCommandId !== null,
      approvalResolution: state.approvalResolution !== null,
      pendingApprovalTurnMatch:
        operationTurnMessageId !== null && pendingApproval?.turnMessageId === operationTurnMessageId,
    },
    decision,
  });
  corvantaApi.logRendererDebug(entry);
}

/** What a settlement decision says of a task chain. */
export function chainLogView(chain: TaskChain | null | undefined) {
  return chain ? { id: chain.chainId, state: chain.state, version: chain.version } : null;
}
