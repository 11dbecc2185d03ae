export { submitPrompt } from "./prompts/direct-prompt.ts";
export { endPausedTurnForNewPrompt, settleInterruptedTurn } from "./prompts/end-paused-turn.ts";
export { enqueuePrompt } from "./prompts/enqueue-prompt.ts";
export { createSessionAndEnqueuePrompt } from "./prompts/first-prompt.ts";
export { runProviderRequest } from "./provider-request.ts";
export { queueAcceptance, refreshSubmissionAcceptance, rememberInferenceAcceptance } from "./queue/acceptances.ts";
export {
  cancelQueuedSubmission,
  editQueuedSubmission,
  reorderQueuedSubmissions,
  restoreQueuedSubmission,
  steerQueuedSubmission,
  unsteerQueuedSubmission,
} from "./queue/queue-mutations.ts";
export {
  getSessionInbox,
  recordSessionQueueSnapshot,
} from "./queue/session-queues.ts";
export { registerSubmissionJob, withdrawSubmissionJob } from "./register-submission-job.ts";
export { pauseInterruptedSubmissions } from "./restart-repairs.ts";
export { runInterruptibleSessionTask } from "./session-tasks.ts";
