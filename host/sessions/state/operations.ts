export { attachRuntime } from "./attach-runtime.ts";
export { syncSessionEventLog, trustSessionEventLog } from "./event-log-sync.ts";
export {
  currentExecutionRuntime,
  runtimeForTurnContext,
  runtimeTurnMessageIdForSession,
  sessionScopedStateId,
} from "./execution-scope.ts";
export {
  getLatestPromptSummary,
  nextStepFromOutline,
  restorePluginFocus,
  setContinuationFocus,
} from "./focus/focus.ts";
export { setRuntimeTurnMessageId } from "./focus/focused-turn.ts";
export { sessionEventMessagePayload } from "./logged-records.ts";
export { ensureSessionRuntime, ensureTransientHelperRuntime, openSessionRuntime } from "./open-runtime.ts";
export { setRuntimeSummary, syncSessionRuntimeDraft } from "./runtime-summary.ts";
export { appendSessionEvent, clearSessionEventLog, getSessionEventLog } from "./session-events.ts";
export { noticeWorkspaceChanges, refreshWorkspaceContext } from "./workspace-refresh.ts";
