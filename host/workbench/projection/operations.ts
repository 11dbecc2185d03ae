export { getBootstrapData } from "./bootstrap-data.ts";
export { getDiagnosticsSnapshot } from "./diagnostics-snapshot.ts";
export { runRecoveryAction } from "./recovery-actions.ts";
export { composeResponse, composeUnavailableResponse, getLiveContinuationOwner } from "./session-response.ts";
export { buildSignals } from "./signals.ts";
