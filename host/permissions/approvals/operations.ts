export { holdReviewForTurn, restoreContentReviewApproval } from "../reviews/held-review.ts";
export {
  activatePptCorvantaWorkflow,
  askStageAgain,
  endDeck,
  goesOnWithDeckOutline,
  isPptCorvantaOutlineGeneration,
  leaveDeckForPowerPoint,
  pptCorvantaStageGateFact,
  stagePptCorvantaApproval,
} from "../reviews/ppt-workflow.ts";
export { reviseApprovalContent } from "../reviews/revise-approval-content.ts";
export { refreshFileApproval, stageFileAccessApproval } from "../staging/files/file-access-approval.ts";
export { continueFileAccessApproval } from "../staging/files/run-file-batch.ts";
export {
  interruptedRoutineTask,
  routineTaskFullAccess,
  routineTaskOwnerIsCurrent,
  routineTaskPolicy,
  tryAutoContinueRoutineApproval,
} from "../staging/routine-tasks.ts";
export { stageProviderContinuationSideEffectApproval } from "../staging/stage-side-effects.ts";
export {
  clearPendingApproval,
  createPendingApproval,
  pauseQueuedInferenceJobsForApproval,
  requestApproval,
} from "./pending-approval.ts";
export { handlePendingIntentContinuation, isPendingApprovalReply } from "./plain-reply.ts";
export { withdrawApprovalOf } from "./reject-approval.ts";
export { resolveApproval } from "./resolve-approval.ts";
