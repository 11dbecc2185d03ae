export { isSubmissionDispatchPaused, resumePausedSessionQueue } from "./dispatch.ts";
export { buildSessionLifecycleProjection } from "./lifecycle-projection.ts";
export { publishSessionLifecycleProjection } from "./publish-projection.ts";
export { settleSubmission } from "./settle-submission.ts";
export {
  flushUserPauseStreams,
  isUserPauseConfirmed,
  releaseUserPause,
  restoreUserPauses,
  userPauseSummary,
  waitForSessionResume,
} from "./user-pause.ts";
