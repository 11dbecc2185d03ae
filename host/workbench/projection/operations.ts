export { getBootstrapData } from "./bootstrap-data.ts";
export { getSessionContextBudget, reportedContextTokens } from "./budget/context-budget.ts";
export { autoCompactRatioForModel, contextWindowForRoute } from "./budget/context-window.ts";
export { getDiagnosticsSnapshot } from "./diagnostics-snapshot.ts";
export { runRecoveryAction } from "./recovery-actions.ts";
export { composeResponse, composeUnavailableResponse, getLiveContinuationOwner } from "./session-response.ts";
export { buildSignals } from "./signals.ts";
