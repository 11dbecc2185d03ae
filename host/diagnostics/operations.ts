export { inspectContextForSession, logContextPipelineEvent } from "./context-records.ts";
export {
  logDebugEvent,
  logImageToUiDiagnostic,
  logImageToUiEvent,
  logLlmWikiDebug,
  logRendererDebug,
} from "./debug-records.ts";
export { emitProviderTrace } from "./provider-trace.ts";
export { logWecomPolicyRejection } from "./wecom-rejection.ts";
